import { service } from '@/app/environment'
import { JobCancelledException, JobFailedException } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logDebug, logInfo, logWarning } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { watchJobDocument } from '@/jobs/documents'
import { type GenerationJob, jobRouteKey, jobStatusOf } from '@/jobs/generationJob'
import { ValueNotifier } from '@/platform/notifier'

const estimateTimeoutMs = 60_000
/** Without an estimate after this time, progress views show the job as overdue. */
const overdueAfterMs = 6000
const overdueByMs = 10_000

/** True asks the jobs that are followed in front to stop being followed. The backend goes on. */
export const jobCancelFlag = service(() => new ValueNotifier(false))

const expectedEndKey = 'expectedEndTime'
/** When the job that a person waits for is expected to end. */
export const expectedEndTime = service(() => new ValueNotifier<Date | null>(readExpectedEndTime()))

function readExpectedEndTime(): Date | null {
  return runtimeStore().readCachedTyped(expectedEndKey, 'time') ?? null
}

export async function storeExpectedEndTime(end: Date | null): Promise<void> {
  expectedEndTime().value = end
  if (end) await runtimeStore().writeStored(expectedEndKey, end)
  else await runtimeStore().remove(expectedEndKey)
}

export interface FollowOptions {
  /** Receives the estimate in seconds. */
  onEstimate?: (seconds: number) => void
  /** Whether progress views draw against this job. Default true. */
  persistExpectedEnd?: boolean
}

/** Runs while a job is waited for; the advertising service enters itself. */
export const jobWaitHook: { run: ((routeKey: string) => void) | null } = { run: null }

/** Waits for the end of a job. Answers the finished job; a failed or cancelled one throws. */
export async function followJob(job: GenerationJob, options: FollowOptions = {}): Promise<GenerationJob> {
  const { onEstimate, persistExpectedEnd = true } = options
  if (jobStatusOf(job.status) === 'completed') return job
  jobCancelFlag().value = false
  try {
    const estimated = await phase(job, 'estimation phase', persistExpectedEnd)
    if (jobStatusOf(estimated.status) === 'completed') return estimated
    const seconds = estimated.estimatedProcessTime!
    onEstimate?.(seconds)
    jobWaitHook.run?.(jobRouteKey(job))
    if (persistExpectedEnd) await storeExpectedEndTime(new Date(Date.now() + seconds * 1000))
    return await phase(job, 'completion phase', false)
  } finally {
    if (persistExpectedEnd) await storeExpectedEndTime(null)
  }
}

/** The first phase ends with the backend's estimate and gives up without one; the second ends with the job. */
async function phase(
  job: GenerationJob,
  name: 'estimation phase' | 'completion phase',
  markOverdue: boolean,
): Promise<GenerationJob> {
  const estimating = name === 'estimation phase'
  const end = new Deferred<GenerationJob>()
  const fail = (message: string, latest?: GenerationJob) =>
    end.fail(new JobFailedException(message, job.id, latest?.status, latest?.errorCode))

  const cancelled = (asked: boolean) => {
    if (!asked || end.done) return
    logInfo(`Job ${job.id}: Cancelled by user during ${name}`)
    end.fail(new JobCancelledException('Job cancelled by user'))
  }
  const stopCancel = jobCancelFlag().listen(cancelled)
  const timers = estimating
    ? [
        setTimeout(() => {
          if (markOverdue) void storeExpectedEndTime(new Date(Date.now() - overdueByMs))
        }, overdueAfterMs),
        setTimeout(() => {
          logDebug(`Job ${job.id}: Estimation timeout after ${estimateTimeoutMs / 1000}s`)
          fail('Estimation timeout')
        }, estimateTimeoutMs),
      ]
    : []

  const stopWatch = watchJobDocument(
    job.id,
    (latest) => {
      if (end.done) return
      if (!latest) return fail('Job not found or access denied')
      const status = jobStatusOf(latest.status)
      if (status === 'completed') {
        logInfo(`Job ${job.id}: Job completed successfully! Status: ${latest.status}`)
        end.complete(latest)
      } else if (status === 'failed') {
        reportFailure(latest)
        fail(`Job failed with status ${latest.status}`, latest)
      } else if (estimating && latest.estimatedProcessTime !== undefined) {
        logDebug(`Estimation time received: ${latest.estimatedProcessTime}`)
        end.complete(latest)
      }
    },
    () => fail('Error watching job'),
  )
  cancelled(jobCancelFlag().value)
  try {
    return await end.promise
  } finally {
    timers.forEach(clearTimeout)
    stopCancel()
    stopWatch()
  }
}

function reportFailure(job: GenerationJob): void {
  logWarning(`Job ${job.id}: Job failed with status ${job.status}`, job.errorCode)
  logAnalyticsEvent('job_proc_fail', {
    status: job.status,
    route: jobRouteKey(job),
    ...(job.errorCode && { error_code: job.errorCode }),
  })
}
