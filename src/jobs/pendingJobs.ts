import { service } from '@/app/environment'
import { logInfo, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { currentUserId } from '@/jobs/documents'
import type { JobWish } from '@/jobs/jobRequest'
import { isSameResult } from '@/jobs/paths'

/** A job that may outlive the page. The list of them is what a restart reads. */
export interface PendingJob {
  jobId: string
  featureName: string
  outputPath: string
  /** Whose it is. The job of somebody who has signed out waits for them. */
  userId?: string
  /** What was asked for. */
  wish?: JobWish
  /** Nobody wants it any more, which the backend does not know yet. */
  cancelled?: boolean
}

const listKey = 'pendingBackgroundJobs'
/** An older version kept one id here. */
const legacyKey = 'pendingJobId'

// Each change reads, changes and writes the whole list.
const changes = service(() => new FutureStreamer())

export async function readPendingJobs(): Promise<PendingJob[]> {
  const text = runtimeStore().readShared(listKey, 'text')
  if (!text) return []
  try {
    const list: unknown = JSON.parse(text)
    if (!Array.isArray(list)) throw new TypeError('not a list')
    return list.filter((one) =>
      [one?.jobId, one?.featureName, one?.outputPath].every((part) => typeof part === 'string'),
    )
  } catch (error) {
    logWarning(`Failed to parse ${listKey}: ${error}`)
    return []
  }
}

const change = (next: (jobs: PendingJob[]) => PendingJob[]): Promise<void> =>
  changes().enqueue(async () => {
    const jobs = await readPendingJobs()
    const changed = next(jobs)
    if (changed !== jobs) await runtimeStore().writeStored(listKey, JSON.stringify(changed))
  })

/** The list as it stands once every change that was asked for before is written. */
export const settledPendingJobs = (): Promise<PendingJob[]> => changes().enqueue(readPendingJobs)

/** Whether a job that is not over may bring this result: the next start, or the one that is going on, looks for it. */
export const isAwaited = async (outputPath: string): Promise<boolean> =>
  (await settledPendingJobs()).some((job) => isSameResult(job.outputPath, outputPath))

export function addPendingBackgroundJob(
  featureName: string,
  jobId: string,
  outputPath: string,
  wish?: JobWish,
): Promise<void> {
  const userId = currentUserId() ?? undefined
  return change((jobs) =>
    jobs.some((job) => job.jobId === jobId) ? jobs : [...jobs, { jobId, featureName, outputPath, userId, wish }],
  )
}

/** Its result has nowhere to go from now on. */
export function notePendingJobCancelled(jobId: string): Promise<void> {
  return change((jobs) =>
    jobs.map((job) => (job.jobId === jobId ? { ...job, outputPath: '', wish: undefined, cancelled: true } : job)),
  )
}

/** The job with its files where they lie now. */
export function movedJob<J extends Pick<PendingJob, 'outputPath' | 'wish'>>(
  job: J,
  moved: (path: string) => string,
): J {
  const { outputPath, wish } = job
  const uploads = Object.entries(wish?.uploads ?? {}).map(([name, path]) => [name, moved(path)])
  const imagePath = wish?.imagePath && moved(wish.imagePath)
  return {
    ...job,
    outputPath: moved(outputPath),
    wish: wish && { ...wish, uploads: Object.fromEntries(uploads), imagePath },
  }
}

export function movePendingJobs(moved: (path: string) => string): Promise<void> {
  return change((jobs) => jobs.map((job) => movedJob(job, moved)))
}

export function removeBackgroundJob(jobId: string): Promise<void> {
  return change((jobs) => jobs.filter((job) => job.jobId !== jobId))
}

export async function migrateLegacyPendingJob(): Promise<void> {
  const id = await runtimeStore().readStoredValue(legacyKey, 'text')
  if (!id) return
  logInfo(`Migrating legacy ${legacyKey}=${id} to ${listKey}`)
  await addPendingBackgroundJob('unknown', id, '')
  await runtimeStore().remove(legacyKey)
}
