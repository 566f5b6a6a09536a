import { platform, service } from '@/app/environment'
import { isAuthError, JobFailedException } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { analytics, logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { throughLostConnections } from '@/app/logging/waits'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { refreshCreditPrices } from '@/credits/prices'
import { isInFilm } from '@/engine/film/filmFiles'
import { currentUserId, endedBefore, fetchOwnJob, waitForSignedInUser, watchJobDocument } from '@/jobs/documents'
import {
  downloadUrlOf,
  type GenerationJob,
  isStandIn,
  type JobStatus,
  jobRouteKey,
  jobStatusOf,
  shortfallOf,
} from '@/jobs/generationJob'
import { isWithin, type JobPage, pageOfJob } from '@/jobs/jobPages'
import { jobProgress } from '@/jobs/jobProgress'
import type { JobWish } from '@/jobs/jobRequest'
import { outputPathForUrl } from '@/jobs/paths'
import {
  addPendingBackgroundJob,
  migrateLegacyPendingJob,
  movedJob,
  movePendingJobs,
  notePendingJobCancelled,
  type PendingJob,
  readPendingJobs,
  removeBackgroundJob,
} from '@/jobs/pendingJobs'
import { markStandIn } from '@/jobs/standIns'
import { downloadJobResult } from '@/jobs/transfer'
import { PlatformError } from '@/platform/errors'
import { Notifier, type Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import { projectOf } from '@/projects/projectFolder'

/** One followed job. */
export interface JobRecord {
  readonly id: string
  /** The name of its `JobKind`; "unknown" for one of an older version. */
  readonly featureName: string
  readonly outputPath: string
  readonly createdAt: Date
  readonly status: JobStatus
  /** 0 to 1. */
  readonly progress?: number
  readonly expectedEnd?: Date
  /** How far people saw it when its end was last expected anew. */
  readonly reached?: { readonly share: number; readonly atMs: number }
  readonly errorMessage?: string
  /** Why it failed: the backend's own code, or that of what went wrong on this device. */
  readonly errorCode?: string
  /** With which status the backend ended it, which gave back what it cost. Without one it failed here: its result may exist. */
  readonly errorStatus?: number
  /** The words that the backend knows nothing for. */
  readonly missing?: readonly string[]
  /** Whoever started it waits for its end: no card and no notice tells of it. */
  readonly pageHandled: boolean
  /** Runs on this device, without the backend. */
  readonly onDevice: boolean
  /** The result is the nearest that the backend could make, not what was asked for. */
  readonly standIn?: boolean
  /** What was asked for, where it can be asked for again. */
  readonly wish?: JobWish
  /** The first try, where this is a further one: whoever waited for that waits for this. */
  readonly firstTry?: string
}

/** It only asks whether the job that follows can be done: nobody has to hear of it. */
export const isQuestion = ({ featureName }: JobRecord): boolean => featureName === ('aiEditCommon' satisfies JobKind)

export function newJobRecord(
  id: string,
  featureName: string,
  outputPath: string,
  more: Partial<Omit<JobRecord, 'id' | 'featureName' | 'outputPath'>> = {},
): JobRecord {
  return {
    id,
    featureName,
    outputPath,
    createdAt: new Date(),
    status: 'pending',
    pageHandled: false,
    onDevice: false,
    ...more,
  }
}

/** The input picture, shown beside the job. */
export const pictureOfJob = ({ wish }: JobRecord): string | undefined =>
  wish?.imagePath ?? Object.values(wish?.uploads ?? {}).find((path) => mediaKindOf(path) === 'image')

/** Whether a person works on a video: what is painted around a clip is a picture, but becomes a part of that. */
export const isForVideo = ({ outputPath }: JobRecord): boolean =>
  mediaKindOf(outputPath) === 'video' || isInFilm(outputPath)

export const isActive = (job: JobRecord): boolean => job.status !== 'completed' && job.status !== 'failed'

/** The share that progress shows at most before the result is there. */
const mostBeforeEnd = 0.95
/** What a watch ends with when the session is over. */
const authCodes: readonly (string | undefined)[] = ['permission-denied', 'unauthenticated']

/**
 * Every generation that the app follows: started by a page or found again after a restart. It watches each job's
 * document, fetches the result when it is there, and tells its listeners about every change.
 */
export class BackgroundJobState extends Notifier {
  readonly #jobs = new Map<string, JobRecord>()
  readonly #watches = new Map<string, Stop>()
  readonly #authRetries = new Set<string>()
  /** Whose document it was when it was last seen. It moves along when an anonymous account becomes another one. */
  readonly #owners = new Map<string, string | null>()
  readonly #restores = new FutureStreamer()
  #isRestored = false
  /** The pages that a person sees now and that tell about jobs. */
  readonly #pages = new Set<JobPage>()
  /** Project folders of the open chats. */
  readonly openChats = new Set<string>()

  constructor() {
    super()
    platform().cloud.auth.user.listen((user) => user && this.#signedIn())
  }

  get jobs(): readonly JobRecord[] {
    return [...this.#jobs.values()]
  }

  job(id: string): JobRecord | undefined {
    return this.#jobs.get(id)
  }

  /** Enters a page for as long as it is seen; the answer takes it out again. */
  showPage(page: JobPage): Stop {
    this.#pages.add(page)
    this.notify()
    return () => {
      this.#pages.delete(page)
      this.notify()
    }
  }

  /** The page that tells about this job and gets its result. */
  pageOf(job: JobRecord): JobPage | undefined {
    return job.pageHandled ? undefined : pageOfJob(job, [...this.#pages])
  }

  /** Whether a page that works on the project of this file is seen. */
  isSeen(path: string): boolean {
    return [...this.#pages].some(({ project }) => project !== null && isWithin(path, project))
  }

  /** Whether somebody tells about this job already, so that nothing else needs to. */
  isShown(job: JobRecord): boolean {
    return job.pageHandled || this.pageOf(job) !== undefined
  }

  /** Follows a job from now on, also after a restart. */
  async track(record: JobRecord): Promise<void> {
    this.#jobs.set(record.id, record)
    if (!record.onDevice) {
      // Written first: a page killed now still finds the job at its next start.
      await addPendingBackgroundJob(record.featureName, record.id, record.outputPath, record.wish)
      this.#watch(record.id)
    }
    this.notify()
  }

  update(id: string, change: Partial<JobRecord>): void {
    const job = this.#jobs.get(id)
    if (!job) return
    this.#jobs.set(id, { ...job, ...change })
    this.notify()
  }

  /** A project has another folder now: results go there, also after a restart and when they are asked for again. */
  async followFolder(from: string, to: string): Promise<void> {
    const moved = (path: string) => (path.startsWith(from) ? to + path.slice(from.length) : path)
    for (const job of this.#jobs.values()) this.#jobs.set(job.id, movedJob(job, moved))
    this.notify()
    await movePendingJobs(moved)
  }

  /** Forgets a job: its result has been taken or nobody wants it any more. */
  stopTrackingJob(id: string): Promise<void> {
    this.#forget(id)
    return removeBackgroundJob(id)
  }

  #forget(id: string): void {
    this.#endWatch(id)
    this.#authRetries.delete(id)
    this.#owners.delete(id)
    if (this.#jobs.delete(id)) this.notify()
  }

  /**
   * Ends a job that nobody wants any more, and the backend gives back what it cost. Also a job that another window has
   * started, and without a connection as soon as there is one again.
   */
  async cancelJob(id: string): Promise<void> {
    const job = this.#jobs.get(id)
    if (job && (job.onDevice || !isActive(job))) return this.stopTrackingJob(id)
    await notePendingJobCancelled(id)
    this.#forget(id)
    void this.#endAtBackend(id)
  }

  /** The same for whoever taps "Cancel": what is finished already is paid for, and comes in. Answers whether it has ended. */
  async giveUpJob(id: string): Promise<boolean> {
    const job = this.#jobs.get(id)
    if (job && !job.onDevice && isActive(job) && (await endedBefore(id))) return false
    await this.cancelJob(id)
    return true
  }

  async #endAtBackend(id: string): Promise<void> {
    try {
      await throughLostConnections(() => platform().cloud.call('job_cancel', { id }))
    } catch (error) {
      logWarning(`BackgroundJobState: Job ${id} could not be cancelled`, error)
      // Its person may be back at the next start.
      if (isAuthError(error)) return
    }
    await removeBackgroundJob(id)
  }

  /** Ends a job as failed. It leaves the list of a restart, since nothing will come of it. */
  markJobFailed(id: string, errorMessage: string, errorCode?: string, errorStatus?: number): void {
    void removeBackgroundJob(id)
    this.#showFailed(id, { errorMessage, errorCode, errorStatus })
  }

  #showFailed(id: string, failure: Pick<JobRecord, 'errorMessage' | 'errorCode' | 'errorStatus'>): void {
    if (!this.#jobs.has(id)) return
    logWarning(`BackgroundJobState: Job ${id} failed: ${failure.errorMessage}`)
    this.#endWatch(id)
    this.update(id, { status: 'failed', ...failure })
  }

  /** Looks again for a job that failed on this device. Its result is paid for: fetching it costs nothing. */
  fetchAgain(id: string): void {
    this.update(id, { status: 'processing', errorMessage: undefined, errorCode: undefined })
    this.#watch(id)
  }

  /** Waits until the result of a job lies on the device. Null when the job is not followed any more. */
  finished(id: string): Promise<JobRecord | null> {
    return new Promise((resolve, reject) => {
      const check = () => {
        const job = this.#jobs.get(id)
        if (job && isActive(job)) return
        stop()
        if (job?.status === 'failed')
          reject(
            new JobFailedException(job.errorMessage ?? 'Failed to download result', id, job.errorStatus, job.errorCode),
          )
        else resolve(job ?? null)
      }
      const stop = this.listen(check)
      check()
    })
  }

  /** Finds the jobs of an earlier run again, and those of whoever signs in later. */
  restore(): Promise<void> {
    this.#isRestored = true
    return this.#restores.enqueue(() => this.#restorePending())
  }

  async #restorePending(): Promise<void> {
    await migrateLegacyPendingJob()
    const pending = await readPendingJobs()
    if (!pending.length) return
    if (!(await waitForSignedInUser())) logWarning('BackgroundJobState: Auth timeout, will add jobs as watchers')
    logInfo(`BackgroundJobState: Restoring ${pending.length} pending jobs`)
    await Promise.all(pending.filter((one) => !this.#jobs.has(one.jobId)).map((one) => this.#restoreJob(one)))
  }

  async #restoreJob({ jobId, featureName, outputPath, wish, userId = '', cancelled }: PendingJob): Promise<void> {
    if (cancelled) return void this.#endAtBackend(jobId)
    let job: GenerationJob | null = null
    try {
      job = await fetchOwnJob(jobId)
      // What cannot be seen may be somebody else's, who has signed out.
      if (!job && userId && userId !== currentUserId()) return
      if (!job && currentUserId()) {
        logWarning(`BackgroundJobState: Job ${jobId} not found in Firestore, removing`)
        await removeBackgroundJob(jobId)
        // Whoever waits for its result learns that none will come.
        return this.notify()
      }
    } catch (error) {
      logWarning(`BackgroundJobState: Failed to read job ${jobId}, falling back to watcher`, error)
      logAnalyticsEvent('bgjob_read_fail', { reason: error instanceof Error ? error.name : typeof error })
    }
    const status = job ? jobStatusOf(job.status) : 'pending'
    const ended = status === 'completed' || status === 'failed'
    this.#jobs.set(
      jobId,
      newJobRecord(jobId, featureName, outputPath, {
        status: ended ? 'processing' : status,
        wish,
        ...(job && { createdAt: job.createdAt }),
      }),
    )
    this.notify()
    if (job && ended) this.#changed(jobId, job)
    else this.#watch(jobId)
  }

  #watch(id: string): void {
    this.#endWatch(id)
    if (!currentUserId()) {
      // Whoever signs in later starts the watch as well.
      logInfo(`BackgroundJobState: Auth not ready, deferring watch for job ${id}`)
      return
    }
    if (!this.#owners.has(id)) this.#owners.set(id, currentUserId())
    this.#watches.set(
      id,
      watchJobDocument(
        id,
        (job) => this.#changed(id, job),
        (error) => this.#watchFailed(id, error),
      ),
    )
  }

  #endWatch(id: string): void {
    this.#watches.get(id)?.()
    this.#watches.delete(id)
  }

  /** A watch goes along with its person by itself; those begin that waited for somebody or ended with their session. */
  #signedIn(): void {
    for (const job of this.jobs) {
      const wasCutOff = job.status === 'failed' && job.errorStatus === undefined && authCodes.includes(job.errorCode)
      if (wasCutOff) this.fetchAgain(job.id)
      else if (isActive(job) && !job.onDevice && !this.#watches.has(job.id)) this.#watch(job.id)
    }
    if (this.#isRestored) void this.restore()
  }

  #changed(id: string, job: GenerationJob | null): void {
    const record = this.#jobs.get(id)
    if (!record || !isActive(record)) return
    if (!job) {
      if (this.#owners.get(id) === currentUserId()) this.markJobFailed(id, 'Job not found', 'not_found', 404)
      else this.#setAside(id)
      return
    }
    this.#owners.set(id, currentUserId())
    const status = jobStatusOf(job.status)
    if (status === 'completed') void this.#collect(id, job)
    else if (job.errorCode === 'cancelled') void this.stopTrackingJob(id)
    else if (status === 'failed') {
      reportFailure(job)
      if (job.errorCode === 'price_changed') void refreshCreditPrices()
      this.update(id, { missing: shortfallOf(job).missing })
      this.markJobFailed(id, `Job failed with status ${job.status}`, job.errorCode, job.status)
    } else if (job.estimatedProcessTime !== undefined) this.update(id, { status, ...progressOf(record, job) })
    else if (status !== record.status) this.update(id, { status })
  }

  /** The job stays with somebody who has signed out, and is followed again once they are back. */
  #setAside(id: string): void {
    this.#endWatch(id)
    this.#owners.delete(id)
    this.#jobs.delete(id)
    this.notify()
  }

  #watchFailed(id: string, error: PlatformError): void {
    logError(`BackgroundJobState: Error watching job ${id}`, error)
    this.#endWatch(id)
    if (!isAuthError(error) || this.#authRetries.has(id)) {
      this.#authRetries.delete(id)
      // The job itself goes on: the next start looks for it again.
      this.#showFailed(id, { errorMessage: `Error watching job: ${error}`, errorCode: error.code })
      return
    }
    logWarning(`BackgroundJobState: Auth error on job ${id}, refreshing token`)
    this.#authRetries.add(id)
    platform()
      .cloud.auth.idToken(true)
      .catch(() => null)
      .then((token) => {
        if (token && this.#jobs.has(id)) this.#watch(id)
        else this.#showFailed(id, { errorMessage: 'Authentication expired', errorCode: error.code })
      })
  }

  /** Fetches the result. Snapshots that follow the first finished one must not start it again. */
  async #collect(id: string, job: GenerationJob): Promise<void> {
    this.#endWatch(id)
    const record = this.#jobs.get(id)
    if (!record) return
    logInfo(`BackgroundJobState: Job ${id} completed, downloading result`)
    const url = downloadUrlOf(job)
    if (!url)
      return this.markJobFailed(id, `Job completed but no ${job.metadataOut ? 'download_url' : 'metadata_out'} found`)
    if (!record.outputPath) return this.markJobFailed(id, 'No output path specified')
    // Who waits for a file waits for exactly that one.
    const pathNow = () => {
      const { outputPath } = this.#jobs.get(id) ?? record
      return record.pageHandled ? outputPath : outputPathForUrl(outputPath, url)
    }
    try {
      await throughLostConnections(
        () => downloadJobResult(url, () => (this.#jobs.has(id) || !wasDeleted(record) ? pathNow() : null)),
        () => this.#jobs.has(id),
      )
      if (isStandIn(job)) await markStandIn(pathNow(), shortfallOf(job))
      await removeBackgroundJob(id)
      const latest = this.#jobs.get(id)
      if (!latest || !isActive(latest)) return
      const outputPath = pathNow()
      logInfo(`BackgroundJobState: Job ${id} result downloaded to ${outputPath}`)
      this.update(id, { status: 'completed', progress: 1, outputPath, standIn: isStandIn(job) })
      analytics().slotListener?.('job_done', { feature: record.featureName })
    } catch (error) {
      logError(`BackgroundJobState: Failed to download result for job ${id}`, error)
      // The result exists and is paid for: the next try fetches it, at the latest that of the next start.
      const errorCode = error instanceof PlatformError ? error.code : undefined
      this.#showFailed(id, { errorMessage: `Failed to download result: ${error}`, errorCode })
    }
  }
}

/** Whether the project is gone that the result was for. */
function wasDeleted({ outputPath }: JobRecord): boolean {
  const project = projectOf(outputPath)
  return project !== null && !platform().files.has(project)
}

function reportFailure(job: GenerationJob): void {
  logAnalyticsEvent('job_proc_fail', {
    status: job.status,
    route: jobRouteKey(job),
    ...(job.errorCode && { error_code: job.errorCode }),
  })
}

function progressOf(record: JobRecord, { createdAt, estimatedProcessTime = 1 }: GenerationJob): Partial<JobRecord> {
  const atMs = Date.now()
  const elapsed = (atMs - createdAt.getTime()) / 1000
  const expectedEnd = new Date(createdAt.getTime() + estimatedProcessTime * 1000)
  const isAnother = record.expectedEnd && record.expectedEnd.getTime() !== expectedEnd.getTime()
  return {
    progress: clamp(elapsed / Math.max(estimatedProcessTime, 1), 0, mostBeforeEnd),
    expectedEnd,
    ...(isAnother && { reached: { share: jobProgress(record, atMs).share, atMs } }),
  }
}

export const backgroundJobs = service(() => new BackgroundJobState())
