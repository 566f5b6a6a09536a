import { platform, service } from '@/app/environment'
import { JobCancelledException, JobFailedException } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { withFeature } from '@/app/logging/eventContext'
import { Deferred } from '@/app/logging/runner'
import { backgroundJobs, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import type { GenerationJob } from '@/jobs/generationJob'
import { isWithin } from '@/jobs/jobPages'
import type { JobRequest } from '@/jobs/jobRequest'
import { isAwaited } from '@/jobs/pendingJobs'
import { submitJob, wishOf } from '@/jobs/submit'
import { digestHex } from '@/platform/digest'
import type { Watch } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { createProject, type ProjectConfig, procFolderOf, withTrailingSlash } from '@/projects/projectFolder'

export interface TrackedJobRequest extends Partial<Omit<JobRequest, 'kind'>> {
  /** The project that the result belongs to: its folder, or the configuration of a new one. */
  project?: string | ProjectConfig
  /** What the result is, when `outputPath` does not say it. Default "png". */
  extension?: 'png' | 'mp4'
}

interface RunOptions {
  /** Waits for the result, with the progress and the cancel control of the page in front. */
  foreground?: boolean
  /** Called as soon as the backend has taken the job. */
  onCreated?: (job: GenerationJob) => void | Promise<void>
  firstTry?: string
}

/** What has been asked for and is not running yet, by what it asks. */
const starting = service(() => new Map<string, Promise<JobRecord>>())

/**
 * Starts a generation that outlives its page: what is accepted is followed, also after a restart, until its result lies
 * at `outputPath`. In the foreground it answers the finished job, else the running one. Two quick taps buy one thing.
 */
export function runTrackedJob(kind: JobKind, request: TrackedJobRequest, options: RunOptions = {}): Promise<JobRecord> {
  // Whoever has more to do than to ask sees to it that this happens once.
  if (request.prepare || options.onCreated) return start(kind, request, options)
  const wish = JSON.stringify([kind, request, options])
  const job = starting().get(wish) ?? start(kind, request, options).finally(() => starting().delete(wish))
  starting().set(wish, job)
  return job
}

async function start(
  kind: JobKind,
  { project, extension = 'png', ...given }: TrackedJobRequest,
  { foreground = false, onCreated, firstTry }: RunOptions,
): Promise<JobRecord> {
  const newFolder = typeof project === 'object' ? await createProject(project) : null
  const folder = newFolder ?? (project as string | undefined)
  const outputPath = given.outputPath ?? `${folder ? procFolderOf(folder) : 'downloads/'}${nextTimeMs()}.${extension}`
  let request: JobRequest = { ...given, kind, outputPath }
  let job: GenerationJob
  try {
    if (folder && !given.prepare) request = { ...request, uploads: await filesOfProject(folder, given.uploads) }
    job = await withFeature(kind, () => submitJob(request))
  } catch (error) {
    // A job that may run all the same brings its result here.
    if (newFolder && !(await isAwaited(outputPath))) await platform().files.remove(newFolder)
    throw error
  }
  const record = newJobRecord(job.id, kind, outputPath, {
    createdAt: job.createdAt,
    pageHandled: foreground,
    wish: wishOf(request),
    firstTry,
  })
  await backgroundJobs().track(record)
  await onCreated?.(job)
  return foreground ? finishInFront(job) : record
}

/** Asks once more for what came to nothing. */
export const repeatJob = ({ id, featureName, outputPath, wish, firstTry = id }: JobRecord): Promise<JobRecord> =>
  runTrackedJob(featureName as JobKind, { ...wish, outputPath }, { firstTry })

/**
 * What is sent lies in the project: a picked photo or a face goes after a while, and the person may ask again later. The
 * same file is kept once.
 */
async function filesOfProject(project: string, uploads: JobRequest['uploads'] = {}): Promise<JobRequest['uploads']> {
  const { files } = platform()
  const own = async (name: string, path: string): Promise<string> => {
    if (isWithin(path, project)) return path
    const digest = await digestHex([await files.blob(path)])
    const copy = `${withTrailingSlash(project)}inputs/${digest.slice(0, 16)}_${name}`
    if (!files.has(copy)) await files.copy(path, copy)
    return copy
  }
  const entries = Object.entries(uploads).map(async ([name, path]) => [name, await own(name, path)] as const)
  return Object.fromEntries(await Promise.all(entries))
}

/** A backend that has said nothing after this time is busy elsewhere: nobody waits for it in front of the page. */
const estimateTimeoutMs = 60_000

/** Waits as the person in front does. A job that takes too long is left to the background, where it ends by itself. */
async function finishInFront({ id }: GenerationJob): Promise<JobRecord> {
  const jobs = backgroundJobs()
  const unanswered = new Deferred<never>()
  const timer = setTimeout(() => {
    if (!jobs.job(id)?.expectedEnd) unanswered.fail(new JobFailedException('Estimation timeout', id))
  }, estimateTimeoutMs)
  let isOver = false
  try {
    const finished = await Promise.race([jobs.finished(id), unanswered.promise])
    isOver = true
    if (!finished) throw new JobCancelledException('Job cancelled by user')
    return finished
  } catch (error) {
    // What failed on the way here, not at the backend, may still come: its record stays.
    isOver ||= error instanceof JobFailedException && error.status !== undefined
    throw error
  } finally {
    clearTimeout(timer)
    if (isOver) await jobs.stopTrackingJob(id)
    else jobs.update(id, { pageHandled: false })
  }
}

export interface ResultRequest extends Omit<TrackedJobRequest, 'project'> {
  /** Where the result is kept for the next time. While it lies there, nothing runs and nothing is charged. */
  resultPath?: string
}

/** Runs a tool's job and answers the path of its result. Nobody pays for one that was given up. */
export async function runJobForResult(
  kind: JobKind,
  { resultPath, ...request }: ResultRequest,
  { signal, onProgress }: Watch = {},
): Promise<string> {
  if (resultPath && platform().files.has(resultPath)) return resultPath
  const outputPath = resultPath ?? request.outputPath
  const jobs = backgroundJobs()
  let stopListening = () => {}
  const onCreated = ({ id }: GenerationJob) => {
    const cancel = () => void jobs.cancelJob(id)
    // Perhaps that happened while the backend took it.
    if (signal?.aborted) return cancel()
    signal?.addEventListener('abort', cancel)
    stopListening = jobs.listen(() => onProgress?.(jobs.job(id)?.progress ?? 0))
  }
  try {
    return (await runTrackedJob(kind, { ...request, outputPath }, { foreground: true, onCreated })).outputPath
  } finally {
    stopListening()
  }
}
