import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import styles from '@/gui_editor_video/results/ClipInWork.module.css'
import { filmResults, type ClipInWork as Work } from '@/gui_editor_video/results/FilmResults'
import type { ResultKind } from '@/gui_editor_video/results/resultKind'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, isActive } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { useJobProgress } from '@/jobs/jobProgress'
import { textNamed, useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What of this kind an item waits for. */
export function useWorkOn(clipId: string | undefined, kind: ResultKind): Work | undefined {
  const results = filmResults(useFilmSession())
  useValue(results.running)
  return clipId === undefined ? undefined : results.workOn(clipId, kind)
}

/** What of this kind the film as a whole waits for. */
export function useWorkOnFilm(kind: ResultKind): Work | undefined {
  const results = filmResults(useFilmSession())
  useValue(results.running)
  return results.workOnFilm(kind)
}

interface Unfinished {
  /** What is on its way. */
  readonly name: string
  /** Asks whether it may be missing. */
  readonly warning: string
}

/** What of a film is still on its way; null when all of it is there. */
export function useUnfinished(session: FilmSession): Unfinished | null {
  const texts = useTexts('video')
  const running = useValue(filmResults(session).running).filter(({ job }) => isActive(job))
  if (!running.length) return null
  const count = new Set(running.flatMap(({ note }) => ('clipId' in note ? [note.clipId] : []))).size
  return count
    ? { name: texts.changingClips({ count }), warning: texts.clipsStillChange({ count }) }
    : { name: texts.writingCaptions, warning: texts.captionsStillCome }
}

/** Stands in the place of a tool whose result is on its way. */
export function ClipInWork({ work }: { work: Work }) {
  const { job, kind } = work
  const session = useFilmSession()
  const common = useTexts('common')
  const working = textNamed(kind.working)
  const { share } = useJobProgress(job)
  const isLost = job.status === 'failed'
  return (
    <div className={styles.work}>
      {!isLost && <ProgressRing size={32} share={share} label={working} />}
      <p role="status">{isLost ? jobFailureText(job) : working}</p>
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
