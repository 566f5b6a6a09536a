import type { ReactNode } from 'react'
import type { Catalogues } from '@/funnel_stylmo/editor/picking'
import { useCatalogues } from '@/funnel_stylmo/editor/useCatalogues'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useTexts } from '@/l10n/useTexts'

/** Opens once everything that can be tried on is there. */
export function CatalogueGate({ children }: { children: (catalogues: Catalogues) => ReactNode }) {
  const { catalogues, again } = useCatalogues()
  const { opening, pleaseWait } = useTexts('common')
  if (catalogues) return children(catalogues)
  if (catalogues === null) return <CatalogueFailure onRetry={again} />
  return (
    <EmptyState title={opening}>
      <ProgressRing label={pleaseWait} />
    </EmptyState>
  )
}

/** Says that a catalogue could not be read, and offers to try again. */
export function CatalogueFailure({ onRetry }: { onRetry: () => void }) {
  const { networkError, tryAgain } = useTexts('common')
  return (
    <EmptyState icon="warning2" title={networkError}>
      <Button kind="next" icon="refresh" onClick={onRetry}>
        {tryAgain}
      </Button>
    </EmptyState>
  )
}
