import styles from '@/generate/ProcessingOverlay.module.css'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import { Button } from '@/gui_widgets/controls/Button'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { useJobProgress } from '@/jobs/jobProgress'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

interface ProcessingViewProps {
  label: string
  /** 0 to 1. */
  progress: number
  /** Whether the end is known well enough to show a percentage. */
  showBar: boolean
}

/** What stands where a result will be: something that moves, and how far the work is. */
const ProcessingView = ({ label, progress, showBar }: ProcessingViewProps) => {
  const percent = Math.trunc(clamp(progress) * 100)
  return (
    <div className={styles.view}>
      <span className={styles.motion}>
        <LottieView src="assets/lotties/progressing.json" width={130} height={130} fit="cover" />
      </span>
      <span
        className={`${styles.bar} ${showBar ? styles.shown : ''}`}
        role="progressbar"
        aria-label={label}
        aria-valuenow={showBar ? percent : undefined}
      >
        <span className={styles.fill} style={{ inlineSize: `${percent}%` }} />
        <span className={styles.percent} aria-hidden>
          {percent}%
        </span>
      </span>
    </div>
  )
}

interface ProcessingOverlayProps {
  job: JobRecord
  /** In place of no longer waiting for the job; null offers no way out. */
  onCancel?: (() => void) | null
}

/** Lies over a page's picture while its job runs. */
export function ProcessingOverlay({
  job,
  onCancel = () => backgroundJobs().giveUpJob(job.id),
}: ProcessingOverlayProps) {
  const texts = useTexts('common')
  const { aLittleLonger, workingOnYourPhoto } = useTexts('io')
  const { share, late } = useJobProgress(job)
  return (
    <div className={styles.overlay}>
      <ProcessingView label={workingOnYourPhoto} progress={share} showBar={job.expectedEnd !== undefined} />
      <p className={styles.hint} role="status">
        {late && isActive(job) && aLittleLonger}
      </p>
      {onCancel && (
        <Button size="small" icon="cancel" className={styles.cancel} onClick={() => void onCancel()}>
          {texts.cancel}
        </Button>
      )}
    </div>
  )
}
