import { authService } from '@/accounts/authService'
import { platform } from '@/app/environment'
import { trackActiveFeature } from '@/app/routing/trackActiveFeature'
import { signIn } from '@/app/session'
import { mediaSource } from '@/app/storage/mediaSource'
import { watchCreditPrices } from '@/credits/prices'
import { creditDocument, creditTotal, watchCreditBalance } from '@/credits/wallet'
import { type BarServices, barServices } from '@/gui_widgets/bars/barServices'
import { announceFinishedJob } from '@/gui_widgets/popups/JobDoneBanner'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { ongoingNotice } from '@/jobs/ongoingNotice'
import { openResult } from '@/projects/openProject'
import { projectOf } from '@/projects/projectFolder'
import { handleJobError } from '@/startup/handleJobError'
import { locateMedia } from '@/storage/pull'

/** Enters the services where the rooms below them ask for them. Runs before the first page. */
export function enterServices(): void {
  signIn().ensure = () => authService().ensureSignedIn()
  errorPresenter().present = handleJobError
  mediaSource().locate = locateMedia
  Object.assign(barServices(), {
    creditBalance: watchCreditBalance(),
    readCreditBalance: () => creditTotal(),
    saveMedia: async (...media) => (await import('@/media/pick/saveMedia')).saveSingleMedia(...media),
    shareMedia: async (...media) => (await import('@/media/pick/saveMedia')).shareMedia(...media),
    reportMedia: async (...report) => (await import('@/generate/ReportDialog')).reportResult(...report),
  } satisfies Partial<BarServices>)
  watchCreditPrices()
  // Followed all the time: prices and free photos are asked for at any moment.
  creditDocument().listen(() => {})
  trackActiveFeature()
  announceResults()
  ongoingNotice().start()
}

/** Tells about results that no open page shows, once the person is there to see it. */
function announceResults(): void {
  const jobs = backgroundJobs()
  const { lifecycle } = platform().device
  const announce = () => {
    if (lifecycle.value !== 'resumed') return
    announceFinishedJob(
      jobs.jobs.map((job) => ({
        id: job.id,
        completed: job.status === 'completed' && !job.onDevice,
        pageHandled: jobs.isShown(job),
        picture: job.outputPath,
        // What belongs to no project has no page of its own.
        onOpen: projectOf(job.outputPath) ? () => void openResult(job.outputPath) : undefined,
      })),
    )
  }
  jobs.listen(announce)
  lifecycle.listen(announce)
}
