import { platform } from '@/app/environment'
import { appRegistry, featureForConfigName } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import { mediaSource } from '@/app/storage/mediaSource'
import { backgroundJobs, type JobRecord } from '@/backend/jobs/backgroundJobs'
import { storeExpectedEndTime } from '@/backend/jobs/follow'
import { handleJobError } from '@/backend/jobs/handleJobError'
import { ongoingNotice } from '@/backend/jobs/ongoingNotice'
import { locateMedia } from '@/backend/storage/pull'
import { watchCreditPrices } from '@/engagement/credits/prices'
import { creditTotal, watchCreditBalance } from '@/engagement/credits/wallet'
import { barServices } from '@/gui_widgets/bars/barServices'
import { announceFinishedJob } from '@/gui_widgets/popups/JobDoneBanner'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { readProjectConfig } from '@/media/projects/projectFolder'

/** Enters the services of this folder where the interface asks for them. Runs before the first page. */
export function startBackendServices(): void {
  errorPresenter().present = handleJobError
  mediaSource().locate = locateMedia
  Object.assign(barServices(), { creditBalance: watchCreditBalance(), readCreditBalance: () => creditTotal() })
  watchCreditPrices()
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
    const isShown = (job: JobRecord) => job.pageHandled || (jobs.openJobKinds as string[]).includes(job.featureName)
    announceFinishedJob(
      jobs.jobs.map((job) => ({
        id: job.id,
        completed: job.status === 'completed' && !job.onDevice,
        pageHandled: isShown(job),
        picture: job.outputPath,
        onOpen: () => void openJobResult(job),
      })),
    )
  }
  jobs.listen(announce)
  lifecycle.listen(announce)
}

/** Opens the project that a result belongs to. */
export async function openJobResult(job: Pick<JobRecord, 'outputPath' | 'featureName'>): Promise<void> {
  const folder = /^\/?(projects\/[^/]+\/)/.exec(job.outputPath)?.[1]
  const config = folder && (await readProjectConfig(folder))
  const feature = config && featureForConfigName(config.feature)
  const open = feature && appRegistry().contributions.projectOpeners[feature]
  if (open) await open(folder)
  else logWarning(`Nothing opens the result ${job.outputPath} of ${job.featureName}`)
}
