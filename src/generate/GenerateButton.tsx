import type { Order } from '@/credits/priceList'
import { usePriceText } from '@/credits/prices'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'

interface GenerateButtonProps {
  id: string
  /** What its price is for; null while that is not known. */
  order: Order | null
  /** Whether free photos pay for it first. */
  mayBeFree?: boolean
  /** Absent while something is missing. */
  onClick?: () => void
  label?: string
  busy?: boolean
}

/** The button at the end of a page that makes something: what happens next, and what it costs. */
export function GenerateButton({ id, order, mayBeFree, onClick, label, busy }: GenerateButtonProps) {
  const texts = useTexts('common')
  const price = usePriceText(order, mayBeFree)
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
