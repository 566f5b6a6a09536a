import { isWithinExpectedEnd, useJobProgress } from '@/generate/jobProgress'
import styles from '@/generate/ProcessingOverlay.module.css'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import { Button } from '@/gui_widgets/controls/Button'
import { jobCancelFlag } from '@/jobs/follow'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

interface ProcessingViewProps {
  /** 0 to 1. */
  progress: number
  /** Whether the end is known well enough to show a percentage. */
  showBar: boolean
}

/** What stands where a result will be: something that moves, and how far the work is. */
const ProcessingView = ({ progress, showBar }: ProcessingViewProps) => {
  const percent = Math.trunc(clamp(progress) * 100)
  return (
    <div className={styles.view}>
      <span className={styles.motion}>
        <LottieView src="assets/lotties/progressing.json" width={130} height={130} fit="cover" />
      </span>
      <span className={`${styles.bar} ${showBar ? styles.shown : ''}`} role="progressbar" aria-valuenow={percent}>
        <span className={styles.fill} style={{ inlineSize: `${percent}%` }} />
        <span className={styles.percent}>{percent}%</span>
      </span>
    </div>
  )
}

interface ProcessingOverlayProps {
  /** In place of the progress of the job that the person waits for. */
  progress?: number
  /** In place of stopping to wait for that job; null offers no way out. */
  onCancel?: (() => void) | null
}

/** Lies over a page's picture while its job runs. */
export function ProcessingOverlay({ progress, onCancel = cancelRunningJob }: ProcessingOverlayProps) {
  const texts = useTexts('common')
  const { thisMayTakeAWhile } = useTexts('io')
  const front = useJobProgress()
  return (
    <div className={styles.overlay} role="status">
      <ProcessingView progress={progress ?? front.progress} showBar={progress !== undefined || isWithinExpectedEnd()} />
      {progress === undefined && front.late && <p className={styles.hint}>{thisMayTakeAWhile}</p>}
      {onCancel && (
        <Button size="small" icon="cancel" className={styles.cancel} onClick={onCancel}>
          {texts.cancel}
        </Button>
      )}
    </div>
  )
}

/** Ends the wait for the job in front. The backend finishes it all the same. */
function cancelRunningJob(): boolean {
  jobCancelFlag().value = true
  return true
}
