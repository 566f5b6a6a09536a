import { platform } from '@/app/environment'
import { launchContext } from '@/app/routing/links/launchContext'
import { showJobEnd } from '@/gui_widgets/popups/JobEndBanner'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import { backgroundJobs, isActive, pictureOfJob } from '@/jobs/backgroundJobs'
import { jobFailureText, wasInterrupted } from '@/jobs/jobFailure'
import { textsOf } from '@/l10n/useTexts'
import { finishedJobKey } from '@/platform/notices'
import { openResult } from '@/projects/openProject'
import { projectOf } from '@/projects/projectFolder'

/** Who comes back by the notice of a job is on the way to its result: the link arrives a moment later. */
const tapMs = 500

/** Tells how each job ended that no page tells about: once, one after the other, and when the person is there to see it. */
export function announceJobs(): void {
  const state = backgroundJobs()
  const { lifecycle } = platform().device
  const { notices } = overlayNotices()
  const told = new Set<string>()
  let isBack = true
  const tell = () => {
    for (const job of state.jobs) {
      // One that is looked for again ends again.
      if (isActive(job)) told.delete(job.id)
      else if (state.isShown(job)) told.add(job.id)
    }
    if (!isBack || lifecycle.value !== 'resumed' || notices.value.length) return
    told.add(launchContext().link?.query[finishedJobKey] ?? '')
    const job = state.jobs.find((one) => !isActive(one) && !told.has(one.id))
    if (!job) return
    told.add(job.id)
    const hasFailed = job.status === 'failed'
    showJobEnd({
      id: job.id,
      failure: hasFailed ? jobFailureText(job) : undefined,
      picture: hasFailed ? pictureOfJob(job) : job.outputPath,
      // What belongs to no project has no page of its own.
      onOpen: projectOf(job.outputPath) ? () => void openResult(job.outputPath) : undefined,
      action: wasInterrupted(job) ? textsOf('common').continue : undefined,
    })
  }
  state.listen(tell)
  lifecycle.listen(() => {
    isBack = false
    setTimeout(() => {
      isBack = true
      tell()
    }, tapMs)
  })
  notices.listen(tell)
}
