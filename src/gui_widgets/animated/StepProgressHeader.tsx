/*
 * Shows a back button, a bar and a text for the step that the caller passes in; it holds no state,
 * and going back is left to `onBack`.
 */
import styles from '@/gui_widgets/animated/StepProgressHeader.module.css'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

interface StepProgressHeaderProps {
  /** From 0. */
  step: number
  count: number
  onBack: () => void
}

/** A way back and how far a row of steps has come. Made for dark pages. */
export function StepProgressHeader({ step, count, onBack }: StepProgressHeaderProps) {
  const texts = useTexts('common')
  // The current step counts as done: step 0 of 4 fills 0.25. A count of 1 or less is full, without
  // a division by 0.
  const share = count <= 1 ? 1 : clamp((step + 1) / count)
  return (
    <div className={styles.row}>
      <button type="button" className={styles.back} aria-label={texts.back} onClick={onBack}>
        <span aria-hidden>←</span>
      </button>
      <span className={styles.track}>
        <span className={styles.fill} style={{ '--share': share } as React.CSSProperties} />
      </span>
      <span className={styles.text}>{texts.stepOfCount({ step: step + 1, count })}</span>
    </div>
  )
}
