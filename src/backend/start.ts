import { platform } from '@/app/environment'
import { trackActiveFeature } from '@/app/routing/trackActiveFeature'
import { mediaSource } from '@/app/storage/mediaSource'
import { backgroundJobs } from '@/backend/jobs/backgroundJobs'
import { storeExpectedEndTime } from '@/backend/jobs/follow'
import { handleJobError } from '@/backend/jobs/handleJobError'
import { ongoingNotice } from '@/backend/jobs/ongoingNotice'
import { openJobResult } from '@/backend/jobs/openJobResult'
import { locateMedia } from '@/backend/storage/pull'
import { watchCreditPrices } from '@/engagement/credits/prices'
import { creditTotal, watchCreditBalance } from '@/engagement/credits/wallet'
import { barServices } from '@/gui_widgets/bars/barServices'
import { announceFinishedJob } from '@/gui_widgets/popups/JobDoneBanner'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'

/** Enters the services of this folder where the interface asks for them. Runs before the first page. */
export function startBackendServices(): void {
  errorPresenter().present = handleJobError
  mediaSource().locate = locateMedia
  Object.assign(barServices(), { creditBalance: watchCreditBalance(), readCreditBalance: () => creditTotal() })
  watchCreditPrices()
  trackActiveFeature()
  // Nobody waits for the job that an earlier run waited for.
  void storeExpectedEndTime(null)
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
        onOpen: /^\/?projects\//.test(job.outputPath) ? () => void openJobResult(job) : undefined,
      })),
    )
  }
  jobs.listen(announce)
  lifecycle.listen(announce)
}
