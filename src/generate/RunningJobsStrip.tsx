/*
 * Shows a strip for work in progress on pages that no feature owns. The host decides from the top
 * route whether the strip may appear, and the strip recomputes its job whenever the background
 * jobs report a change. Its wording and expected end cover all the unseen jobs together, while its
 * picture, ring and tap target belong to the newest one.
 */
import { useEffect, useState } from 'react'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { pageIdForRoute } from '@/app/routing/pages'
import styles from '@/generate/RunningJobsStrip.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { backgroundJobs, isActive, type JobRecord, pictureOfJob } from '@/jobs/backgroundJobs'
import { jobProgress } from '@/jobs/jobProgress'
import { JobActivities, type JobActivity, writtenDuration } from '@/jobs/ongoingNotice'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { openResult } from '@/projects/openProject'

/** Lies above the app's own pages while something is being made. Feature pages show their jobs themselves. */
export function RunningJobsHost() {
  const top = useValue(navigator().routes).at(-1)
  // Drawers and routes of another kind than a page give null, which hides the strip.
  const page = top?.kind === 'page' && !top.drawer ? pageIdForRoute(top.name) : null
  if (!page || appRegistry().pageOwners.has(page)) return null
  return (
    <div className={styles.host}>
      <RunningJobsStrip />
    </div>
  )
}

interface Running extends JobActivity {
  job: JobRecord
}

/** The newest running job that no open page shows, with what is said about all. */
function runningJob(): Running | null {
  const state = backgroundJobs()
  const away = state.jobs.filter((job) => isActive(job) && !state.isShown(job))
  // Null when no job is left. Of two jobs created at the same moment, the later in the list wins.
  const job = away.reduce<JobRecord | null>(
    (one, other) => (one && one.createdAt > other.createdAt ? one : other),
    null,
  )
  const activity = new JobActivities().next(away)
  // `job` comes last so that the newest job stands beside the shared title, subtitle and end.
  return activity && job && { ...activity, job }
}

/** Says that something is being made, and how long it takes. A tap leads to its project. */
function RunningJobsStrip() {
  const { timeLeft, aLittleLonger } = useTexts('io')
  const { dismiss } = useTexts('common')
  const [running, setRunning] = useState(runningJob)
  // Holds one job id, not a flag: a newer job brings the strip back, and so does an older one that
  // becomes the newest left.
  const [hidden, setHidden] = useState<string | null>(null)
  const now = useSeconds(running !== null)
  // What `listen` returns becomes the effect's cleanup, run when the strip unmounts.
  useEffect(() => backgroundJobs().listen(() => setRunning(runningJob())), [])
  if (!running || running.job.id === hidden) return null

  const { job, title, subtitle, expectedEnd } = running
  const picture = pictureOfJob(job)
  const { share, late } = jobProgress(job, now)
  // Zero without an expected end and negative once it has passed; both hide the time left. Parts
  // of a second round up, so 61200 ms is written as 62 seconds.
  const leftMs = expectedEnd ? expectedEnd.getTime() - now : 0
  return (
    <section className={styles.strip} aria-label={title}>
      <button type="button" className={styles.open} onClick={() => void openResult(job.outputPath)}>
        <span className={styles.picture}>
          {picture && <MediaImage src={picture} fit="cover" />}
          <ProgressRing size={44} stroke={3} share={expectedEnd && share} className={styles.ring} />
        </span>
        <span className={styles.text}>
          <span className={styles.title}>{title}</span>
          <span className={styles.line}>{late ? aLittleLonger : subtitle}</span>
        </span>
        {leftMs > 0 && (
          <span className={styles.left}>{timeLeft.replace('{time}', writtenDuration(Math.ceil(leftMs / 1000)))}</span>
        )}
      </button>
      <IconButton icon="cancel" label={dismiss} size={40} iconSize={16} onClick={() => setHidden(job.id)} />
    </section>
  )
}
