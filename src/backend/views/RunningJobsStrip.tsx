import { useEffect, useState } from 'react'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { pageIdForRoute } from '@/app/routing/pages'
import { backgroundJobs, isActive, type JobRecord } from '@/backend/jobs/backgroundJobs'
import { endedActivity, JobActivities, type JobActivity, writtenDuration } from '@/backend/jobs/ongoingNotice'
import { openJobResult } from '@/backend/jobs/openJobResult'
import styles from '@/backend/views/RunningJobsStrip.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Lies above the app's own pages while something is being made. Feature pages show their jobs themselves. */
export function RunningJobsHost() {
  const top = useValue(navigator().routes).at(-1)
  const page = top?.kind === 'page' && !top.drawer ? pageIdForRoute(top.name) : null
  if (!page || appRegistry().pageOwners.has(page)) return null
  return (
    <div className={styles.host}>
      <RunningJobsStrip />
    </div>
  )
}

interface AwayJob extends JobActivity {
  job: JobRecord
}

/** The newest job that no open page shows: one that runs, with what is said about all of them, else one that has ended. */
function awayJob(): AwayJob | null {
  const state = backgroundJobs()
  const away = state.jobs.filter((job) => !state.isShown(job))
  const running = away.filter(isActive)
  const job = (running.length ? running : away).reduce<JobRecord | null>(
    (one, other) => (one && one.createdAt > other.createdAt ? one : other),
    null,
  )
  if (!job) return null
  const activity = running.length ? new JobActivities().next(running) : endedActivity(job, job.status === 'failed')
  return activity && { ...activity, job }
}

/** Says that something is being made and how long it takes, then that it is ready. A tap leads to its project. */
export function RunningJobsStrip() {
  const { timeLeft } = useTexts('io')
  const { dismiss } = useTexts('common')
  const [shown, setShown] = useState(awayJob)
  const [hidden, setHidden] = useState<string | null>(null)
  const [now, setNow] = useState(Date.now)
  const isRunning = shown?.phase === 'running'
  useEffect(() => backgroundJobs().listen(() => setShown(awayJob())), [])
  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  if (!shown || (isRunning && shown.job.id === hidden)) return null

  const { job, title, subtitle, expectedEnd, phase } = shown
  const leftMs = expectedEnd ? expectedEnd.getTime() - now : 0
  const total = expectedEnd ? expectedEnd.getTime() - job.createdAt.getTime() : 0
  const share = total > 0 ? Math.min(Math.max(1 - leftMs / total, 0.02), 0.97) : undefined
  const picture = phase === 'succeeded' ? job.outputPath : job.imagePath
  // What has ended waits to be seen, also after a restart, unless the person has had enough of it.
  const dismissJob = () => (isRunning ? setHidden(job.id) : void backgroundJobs().stopTrackingJob(job.id))
  return (
    <section className={styles.strip} aria-label={title}>
      <button type="button" className={styles.open} onClick={() => void openJobResult(job)}>
        <span className={styles.picture}>
          {picture && <MediaImage src={picture} fit="cover" />}
          {phase === 'failed' ? (
            !picture && <AppIcon icon="warning2" size={24} color="var(--warning)" label="" />
          ) : (
            <ProgressRing size={44} stroke={3} share={isRunning ? share : 1} className={styles.ring} />
          )}
        </span>
        <span className={styles.text}>
          <span className={styles.title}>{title}</span>
          <span className={styles.line}>{subtitle}</span>
        </span>
        {isRunning && leftMs > 0 && (
          <span className={styles.left}>{timeLeft.replace('{time}', writtenDuration(Math.ceil(leftMs / 1000)))}</span>
        )}
      </button>
      <IconButton icon="cancel" label={dismiss} size={40} iconSize={16} onClick={dismissJob} />
    </section>
  )
}
