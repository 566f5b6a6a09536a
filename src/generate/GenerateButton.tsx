import type { JobKind } from '@/app/jobKind'
import { usePriceText } from '@/credits/prices'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'

interface GenerateButtonProps {
  id: string
  /** The job whose price stands on the button. */
  kind: JobKind
  /** Absent while something is missing. */
  onClick?: () => void
  label?: string
  busy?: boolean
}

/** The button at the end of every portrait page: what happens next, and what it costs. */
export function GenerateButton({ id, kind, onClick, label, busy }: GenerateButtonProps) {
  const texts = useTexts('common')
  const price = usePriceText(kind && { kind: kind })
  return (
    <Button
      id={id}
      kind="next"
      size="large"
      wide
      icon="effect"
      price={price}
      busy={busy}
      disabled={!onClick}
      onClick={onClick}
    >
      {label ?? texts.generate}
    </Button>
  )
}
