import { service } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { findResultFile, isSameResult } from '@/jobs/paths'
import { isAwaited } from '@/jobs/pendingJobs'
import { runTrackedJob, type TrackedJobRequest } from '@/jobs/runJob'

/*
 * Results that outlive the page which asked for them. Whoever waits for one knows the place where it will lie, and asks here
 * what has become of it: after each change of the jobs, after a restart, and when there is a new place for it.
 */

/** What has become of a result. */
export type LateResult =
  /** On its way. Its job is not known while it is being sent, or until the start of the app has found it again. */
  | { readonly state: 'coming'; readonly job?: JobRecord }
  /** Made and paid for, but it did not get here: fetching it again costs nothing. */
  | { readonly state: 'unfetched'; readonly job: JobRecord }
  | { readonly state: 'there'; readonly path: string; readonly job?: JobRecord }
  /** Nothing will come, and the backend has given back what it cost. */
  | { readonly state: 'none'; readonly job?: JobRecord }

/** The job that brings a result to this place: the newest, where it was asked for again. */
export const jobFor = (outputPath: string): JobRecord | undefined =>
  backgroundJobs().jobs.findLast((job) => isSameResult(job.outputPath, outputPath))

/** Whether a job failed on this device alone: what it made is paid for, and may be there. */
export const isPaidFor = ({ status, errorStatus, onDevice }: JobRecord): boolean =>
  status === 'failed' && errorStatus === undefined && !onDevice

/** Places of results whose jobs are on their way to the backend. */
const beingSent = service(() => new Set<string>())

export async function lateResult(outputPath: string): Promise<LateResult> {
  // Asked first: a job that leaves this list has left its result on the device.
  const mayRun = beingSent().has(outputPath) || (await isAwaited(outputPath))
  const job = jobFor(outputPath)
  if (job && isActive(job)) return { state: 'coming', job }
  if (job && isPaidFor(job)) return { state: 'unfetched', job }
  if (job?.status === 'failed') return { state: 'none', job }
  const path = findResultFile(outputPath)
  if (path) return { state: 'there', path, job }
  return { state: mayRun ? 'coming' : 'none', job }
}

/** Until this work is over its result counts as coming: it has a job, or somebody is still asked for what is missing. */
export async function whileSending<T>(outputPath: string, work: () => Promise<T>): Promise<T> {
  const isPart = beingSent().has(outputPath)
  beingSent().add(outputPath)
  try {
    return await work()
  } finally {
    if (!isPart) beingSent().delete(outputPath)
  }
}

/**
 * Starts a job whose result is waited for at `outputPath`. Throws only when it surely does not run: one of which no answer
 * came back is followed like any other, and answers null.
 */
export const startLateJob = (
  kind: JobKind,
  request: TrackedJobRequest & { readonly outputPath: string },
  options?: Parameters<typeof runTrackedJob>[2],
): Promise<JobRecord | null> =>
  whileSending(request.outputPath, async () => {
    try {
      return await runTrackedJob(kind, request, options)
    } catch (error) {
      if (!(await isAwaited(request.outputPath))) throw error
      void backgroundJobs().restore()
      return null
    }
  })
