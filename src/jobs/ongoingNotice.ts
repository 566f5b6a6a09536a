/*
 * Turns changes of the job list into one system notice. Each change is summed up as an activity,
 * which is kept as the current one; whether it is shown depends on the app being hidden, so a
 * change of the lifecycle goes through the same decision without a new summary. While a job runs,
 * a timer writes the text anew, since the time left changes without any news of the job. Calls to
 * the platform go through one queue, so that showing and cancelling keep their order.
 */
import { platform, service } from '@/app/environment'
import { jobKindByName, toolNameFor } from '@/app/features'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { backgroundJobs, isActive, isForVideo, isQuestion, type JobRecord } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { linkOfJob } from '@/platform/notices'

/** What a person who is elsewhere reads about the jobs that run. */
export interface JobActivity {
  readonly phase: 'running' | 'succeeded' | 'failed'
  readonly title: string
  readonly subtitle: string
  /**
   * The running jobs, the newest included. An end says 1, however many there were.
   */
  readonly jobCount: number
  readonly expectedEnd?: Date
  /** Only where no end is expected. */
  readonly progress?: number
  /** The job that a tap leads to. */
  readonly jobId?: string
  /** The backend tells of this end itself. */
  readonly toldElsewhere?: boolean
}

function titleOf(job: JobRecord): string {
  // An empty tool name also falls back to the product name.
  return toolNameFor(jobKindByName(job.featureName)) || flavour.productName
}

/** Sums up the jobs: the newest running one speaks for all, and the end tells how it went. */
export class JobActivities {
  /**
   * Ids of jobs that were active since the last end. A failure left in the list from before is not
   * among them and stays unmentioned.
   */
  readonly #seen = new Set<string>()
  #failed: JobRecord | null = null
  /**
   * Kept from the newest running job, because a finished one may have left the list when the end
   * is told.
   */
  #last: { title: string; isVideo: boolean; jobId: string; toldElsewhere: boolean } | null = null

  /** The news after a change; nothing while no job has run. */
  next(all: readonly JobRecord[]): JobActivity | null {
    const jobs = all.filter((job) => !isQuestion(job))
    for (const job of jobs) {
      if (isActive(job)) this.#seen.add(job.id)
      else if (job.status === 'failed' && this.#seen.has(job.id)) this.#failed ??= job
    }
    // `filter` has made a new array, so sorting leaves the caller's list as it was.
    const active = jobs.filter(isActive).sort((one, other) => one.createdAt.getTime() - other.createdAt.getTime())
    const newest = active.at(-1)
    return newest ? this.#running(newest, active.length) : this.#ended()
  }

  #running(job: JobRecord, jobCount: number): JobActivity {
    const texts = textsOf('io')
    const isVideo = isForVideo(job)
    const title = titleOf(job)
    this.#last = { title, isVideo, jobId: job.id, toldElsewhere: job.wish?.notice !== undefined }
    const running = isVideo ? texts.workingOnYourVideo : texts.workingOnYourPhoto
    const { expectedEnd } = job
    return {
      phase: 'running',
      title,
      subtitle: jobCount === 1 ? running : texts.moreInProgress({ count: jobCount - 1 }),
      jobCount,
      expectedEnd,
      progress: expectedEnd ? undefined : job.progress,
    }
  }

  /**
   * Tells the end once and forgets the round: a second call finds no last job and answers null.
   * One failure outweighs any number of successes.
   */
  #ended(): JobActivity | null {
    const [failed, last] = [this.#failed, this.#last]
    this.#seen.clear()
    this.#failed = null
    this.#last = null
    if (!last) return null
    const texts = textsOf('io')
    return failed
      ? {
          phase: 'failed',
          title: texts.itemDidntFinish({ item: titleOf(failed) }),
          subtitle: texts.tapToTryAgain,
          jobCount: 1,
          jobId: failed.id,
        }
      : {
          phase: 'succeeded',
          title: texts.itemIsReady({ item: last.title }),
          subtitle: last.isVideo ? texts.tapToWatchIt : texts.tapToSeeYourNewLook,
          jobCount: 1,
          progress: 1,
          jobId: last.jobId,
          toldElsewhere: last.toldElsewhere,
        }
  }
}

const noticeId = 'background_jobs'
const refreshMs = 3000

/**
 * One quiet notice for the jobs that run while the app is out of sight. In front, the app shows them itself.
 */
class OngoingNotice {
  readonly #activities = new JobActivities()
  readonly #calls = new FutureStreamer()
  #current: JobActivity | null = null
  /**
   * The text last handed to the platform; empty when nothing is shown or a call has failed.
   */
  #shown = ''
  #timer: ReturnType<typeof setInterval> | undefined

  start(): void {
    const { lifecycle } = platform().device
    // The cancel below is queued before the first summary is, so it cannot take away a notice of
    // this run.
    backgroundJobs().listen(() => this.#changed())
    lifecycle.listen(() => this.#show())
    // What an earlier run left.
    this.#call(() => platform().notices.cancel(noticeId))
    this.#changed()
  }

  #changed(): void {
    // Null means no news, not that the notice should go: an end stays current until it is dropped
    // in `#show`.
    this.#current = this.#activities.next(backgroundJobs().jobs) ?? this.#current
    this.#show()
  }

  #show(): void {
    const activity = this.#current
    const isAway = platform().device.lifecycle.value === 'hidden'
    // Each pass ends the old timer first, so at most one runs, and it holds the latest activity.
    clearInterval(this.#timer)
    if (isAway && activity?.phase === 'running') this.#timer = setInterval(() => this.#send(activity), refreshMs)
    if (isAway && activity && !activity.toldElsewhere) this.#send(activity)
    else {
      // An end that comes while the app is in front, or that the backend tells, is dropped here,
      // or it would turn up when the app is next hidden. A running activity stays for that moment.
      if (activity && activity.phase !== 'running') this.#current = null
      if (this.#shown) this.#call(() => platform().notices.cancel(noticeId))
      this.#shown = ''
    }
  }

  #send(activity: JobActivity): void {
    const { title, phase, jobId } = activity
    const body = [activity.subtitle, remaining(activity)].filter(Boolean).join(' · ')
    const text = `${title}\n${body}`
    // The timer comes by every three seconds, but the platform is called only when the words
    // differ.
    if (text === this.#shown) return
    this.#shown = text
    this.#call(() =>
      platform().notices.show({
        id: noticeId,
        title,
        body,
        quiet: phase === 'running',
        link: jobId && linkOfJob(jobId),
      }),
    )
  }

  #call(step: () => Promise<unknown>): void {
    // A failure goes no further than the log. Clearing the shown text lets the next tick or change
    // send the same words again.
    this.#calls.enqueue(step).catch((error) => {
      logWarning('LiveActivityJobSync: live activity call failed', error)
      const reason = error instanceof PlatformError ? error.code : (error as Error)?.name
      logAnalyticsEvent('bgjob_liveact_fail', { reason })
      this.#shown = ''
    })
  }
}

/** "12 s left", or how far it is. */
function remaining({ phase, expectedEnd, progress }: JobActivity): string {
  if (phase !== 'running') return ''
  // 0.456 gives "45%"; a progress of 0 or none gives no text.
  if (!expectedEnd) return progress ? `${Math.trunc(progress * 100)}%` : ''
  // Rounded up, so 200 ms still count as 1 second. Once the expected end has passed, the time is
  // left out.
  const seconds = Math.ceil((expectedEnd.getTime() - Date.now()) / 1000)
  return seconds > 0 ? textsOf('io').timeLeft.replace('{time}', writtenDuration(seconds)) : ''
}

/** In steps of five seconds, so that the notice does not change with every one. */
export function writtenDuration(seconds: number): string {
  // 12 becomes 15, while 10 and less count down singly. Rounding comes before the split into
  // minutes: 58 becomes 60 and reads "1:00", 61 reads "1:05".
  const rounded = seconds > 10 ? Math.ceil(seconds / 5) * 5 : seconds
  const rest = String(rounded % 60).padStart(2, '0')
  return rounded < 60 ? textsOf('common').secondsUnitShort({ seconds: rounded }) : `${Math.floor(rounded / 60)}:${rest}`
}

export const ongoingNotice = service(() => new OngoingNotice())
