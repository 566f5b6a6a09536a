import { authService } from '@/accounts/authService'
import { appRegistry } from '@/app/features'
import { trackActiveFeature } from '@/app/routing/trackActiveFeature'
import { signIn } from '@/app/session'
import { mediaSource } from '@/app/storage/mediaSource'
import { watchCreditPrices } from '@/credits/prices'
import { creditDocument, creditTotal, watchCreditBalance } from '@/credits/wallet'
import { type BarServices, barServices } from '@/gui_widgets/bars/barServices'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { ongoingNotice } from '@/jobs/ongoingNotice'
import { followPushMessages } from '@/messaging/pushMessages'
import { announceJobs } from '@/startup/announceJobs'
import { handleJobError } from '@/startup/handleJobError'
import { showWalkthrough } from '@/startup/walkthrough'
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
  appRegistry().add({
    entrances: { walkthrough: showAround },
  })
  watchCreditPrices()
  // Followed all the time: prices and free photos are asked for at any moment.
  creditDocument().listen(() => {})
  trackActiveFeature()
  announceJobs()
  ongoingNotice().start()
  followPushMessages()
}

/** For those who ask at home: what the app can do, and then where that is. */
async function showAround(): Promise<void> {
  const { startHomeTour } = await import('@/startup/tours')
  await showWalkthrough()
  await startHomeTour()
}
