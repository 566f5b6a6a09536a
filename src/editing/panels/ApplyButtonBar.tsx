import type { JobKind } from '@/app/jobKind'
import { usePriceText } from '@/credits/prices'
import styles from '@/editing/panels/panels.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'

interface ApplyButtonBarProps {
  /** What a tap starts, whose price stands on the button. */
  kind?: JobKind
  label?: string
  disabled?: boolean
  onApply: () => void
}

/** The one thing to do next in a panel. */
export function ApplyButtonBar({ kind, label, disabled, onApply }: ApplyButtonBarProps) {
  const texts = useTexts('common')
  const price = usePriceText(kind && { kind })
  return (
    <div className={styles.apply}>
      <Button kind="next" wide price={price} disabled={disabled} onClick={onApply}>
        {label ?? texts.generate}
      </Button>
    </div>
  )
}
