import { say } from '@/gui_widgets/popups/notices'
import { backgroundJobs, isActive, isForVideo, isQuestion, type JobRecord } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { textsOf } from '@/l10n/useTexts'
import type { Stop } from '@/platform/notifier'

/**
 * Tells people who don't see the page what becomes of the jobs it shows: that one has begun, and how it ended. The ends
 * of all others are told by their banners.
 */
export function sayJobs(): Stop {
  const state = backgroundJobs()
  const said = new Map<string, string>()
  return state.listen(() => {
    for (const id of said.keys()) if (!state.jobs.some((job) => job.id === id)) said.delete(id)
    for (const job of state.jobs) {
      const stage = isActive(job) ? 'active' : job.status
      const isShown = state.isShown(job)
      // A job may begin a moment before its page is there.
      if (said.get(job.id) === stage || (stage === 'active' && !isShown)) continue
      said.set(job.id, stage)
      if (isShown && !isQuestion(job)) say(sentenceOf(job))
    }
  })
}

function sentenceOf(job: JobRecord): string {
  if (job.status === 'failed') return jobFailureText(job)
  if (job.status === 'completed') return textsOf('homepage').yourRequestIsDone
  const { workingOnYourPhoto, workingOnYourVideo } = textsOf('io')
  return isForVideo(job) ? workingOnYourVideo : workingOnYourPhoto
}
