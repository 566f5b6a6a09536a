import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import styles from '@/gui_editor_video/results/ClipInWork.module.css'
import { filmResults, type ClipInWork as Work } from '@/gui_editor_video/results/FilmResults'
import type { ResultKind } from '@/gui_editor_video/results/resultKind'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { useJobProgress } from '@/jobs/jobProgress'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What of this kind an item waits for. */
export function useWorkOn(clipId: string | undefined, kind: ResultKind): Work | undefined {
  const results = filmResults(useFilmSession())
  useValue(results.running)
  return clipId === undefined ? undefined : results.workOn(clipId, kind)
}

/** Stands in the place of a tool whose result is on its way. */
export function ClipInWork({ work }: { work: Work }) {
  const { job, kind } = work
  const session = useFilmSession()
  const [common, texts] = [useTexts('common'), useTexts('video')]
  const { share } = useJobProgress(job)
  const isLost = job.status === 'failed'
  return (
    <div className={styles.work}>
      {!isLost && <ProgressRing size={32} share={share} label={texts[kind.working]} />}
      <p role="status">{isLost ? jobFailureText(job) : texts[kind.working]}</p>
      {isLost ? (
        <ApplyButtonBar label={common.tryAgain} onApply={() => backgroundJobs().fetchAgain(job.id)} />
      ) : (
        <Button size="small" onClick={() => void runWithBusyIndicator(() => filmResults(session).cancel(work))}>
          {common.cancel}
        </Button>
      )}
    </div>
  )
}
