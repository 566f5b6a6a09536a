import { useEffect, useState } from 'react'
import { backgroundJobs, isActive, type JobRecord } from '@/backend/jobs/backgroundJobs'
import { JobActivities, type JobActivity, writtenDuration } from '@/backend/jobs/ongoingNotice'
import styles from '@/backend/views/RunningJobsStrip.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface Running extends JobActivity {
  job: JobRecord
}

/** The newest running job that no open page shows, with what is said about all. */
function runningJob(): Running | null {
  const { jobs, openJobKinds } = backgroundJobs()
  const away = jobs.filter(
    (job) => isActive(job) && !job.pageHandled && !(openJobKinds as string[]).includes(job.featureName),
  )
  const activity = new JobActivities().next(away)
  const job = away.reduce<JobRecord | null>(
    (one, other) => (one && one.createdAt > other.createdAt ? one : other),
    null,
  )
  return activity && job && { ...activity, job }
}

/** Says on pages that show no jobs of their own that something is being made, and how long it takes. */
export function RunningJobsStrip() {
  const { timeLeft } = useTexts('io')
  const [running, setRunning] = useState(runningJob)
  const [now, setNow] = useState(Date.now)
  const isRunning = running !== null
  useEffect(() => backgroundJobs().listen(() => setRunning(runningJob())), [])
  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  if (!running) return null

  const { job, title, subtitle, expectedEnd } = running
  const leftMs = expectedEnd ? expectedEnd.getTime() - now : 0
  const total = expectedEnd ? expectedEnd.getTime() - job.createdAt.getTime() : 0
  const share = total > 0 ? Math.min(Math.max(1 - leftMs / total, 0.02), 0.97) : undefined
  return (
    <section className={styles.strip} role="status" aria-label={title}>
      <span className={styles.picture}>
        {job.imagePath && <MediaImage src={job.imagePath} fit="cover" />}
        <ProgressRing size={44} stroke={3} share={share} className={styles.ring} />
      </span>
      <span className={styles.text}>
        <span className={styles.title}>{title}</span>
        <span className={styles.line}>{subtitle}</span>
      </span>
      {leftMs > 0 && (
        <span className={styles.left}>{timeLeft.replace('{time}', writtenDuration(Math.ceil(leftMs / 1000)))}</span>
      )}
    </section>
  )
}
