import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { untilNothingAsks } from '@/app/routing/untilNothingAsks'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { offerNoticesWhileWaiting } from '@/messaging/notificationFlyer'
import { askNotifications } from '@/messaging/notificationPermission'

const offeredKey = 'noticesOffered'
/** The person looks at what they have made first. */
const pauseAfterResultMs = 4000

const wereOffered = (): boolean => runtimeStore().readCachedTyped(offeredKey, 'flag') === true

/** Offers notices once after the first result, when it is clear what they are good for, and later to people who wait long. */
export function offerNotices(): void {
  offerNoticesWhileWaiting(wereOffered)
  if (wereOffered()) return
  const jobs = backgroundJobs()
  const stop = jobs.listen(() => {
    if (!jobs.jobs.some((job) => job.status === 'completed' && !job.onDevice)) return
    stop()
    offer().catch((error) => logError('Notices could not be offered', error))
  })
}

async function offer(): Promise<void> {
  // Only who was never asked can be asked.
  if ((await platform().permissions.status('notifications')) !== 'denied') return
  const { primers, showPrimer } = await import('@/startup/primers')
  // Some results stand in a dialog.
  await untilNothingAsks()
  await wait(pauseAfterResultMs)
  await untilNothingAsks()
  await runtimeStore().writeStored(offeredKey, true)
  await showPrimer(primers.notification(), (close) => {
    close()
    void askNotifications()
  })
}
