import { platform } from '@/app/environment'
import { wait } from '@/app/logging/waits'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { dismissCurrentNotice, overlayNotices, showBanner } from '@/gui_widgets/popups/notices'
import { backgroundJobs, isActive, isQuestion } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/messaging/notificationFlyer.module.css'
import { askNotifications } from '@/messaging/notificationPermission'

const flyerKey = 'notification_permission_flyer'
const offeredKey = 'noticesOfferedTime'
/** Whoever did not want them is left alone for so long. */
const pauseAfterOfferMs = 7 * 24 * 3_600_000
/** What is done sooner needs no notice. */
const longWaitMs = 4000
const longestSeconds = 30

const wasOfferedLately = (): boolean => {
  const offered = runtimeStore().readCachedTyped(offeredKey, 'time')
  return offered !== undefined && Date.now() - offered.getTime() < pauseAfterOfferMs
}

/** Somebody looks at a page that shows how far a job is. */
const isWaiting = (): boolean => {
  const jobs = backgroundJobs()
  return jobs.jobs.some((job) => !job.onDevice && !isQuestion(job) && isActive(job) && jobs.isShown(job))
}
const isFlyerShown = (): boolean =>
  overlayNotices().notices.value.some((one) => one.kind === 'banner' && one.banner.content.key === flyerKey)
/** Only who was never asked can be asked: once notices are blocked, a browser takes no other answer. */
const canBeAsked = async (): Promise<boolean> => (await platform().permissions.status('notifications')) === 'denied'

/** Tells people who wait long that a notice could call them back. */
export function offerNoticesWhileWaiting(): void {
  let isOffered = false
  backgroundJobs().listen(async () => {
    if (!isWaiting()) isOffered = false
    else if (!isOffered && !wasOfferedLately()) {
      isOffered = true
      await wait(longWaitMs)
      if (isWaiting()) await showNotificationFlyer()
    }
  })
}

/** Stays for as long as the person waits, half a minute at most. */
async function showNotificationFlyer(): Promise<void> {
  if (!(await canBeAsked()) || !isWaiting()) return
  void runtimeStore().writeStored(offeredKey, new Date())
  showBanner({ content: <Flyer key={flyerKey} />, position: 'top', verticalOffset: 10, horizontalMargin: 16 })
  const dismiss = () => isFlyerShown() && dismissCurrentNotice()
  // Nothing may lie over the result.
  const stop = backgroundJobs().listen(() => !isWaiting() && dismiss())
  for (let seconds = 0; seconds < longestSeconds && isFlyerShown(); seconds++) {
    await wait(1000)
    if (!(await canBeAsked())) break
  }
  stop()
  dismiss()
}

function Flyer() {
  const common = useTexts('common')
  const texts = useTexts('io')
  const allow = async () => {
    dismissCurrentNotice()
    await askNotifications()
  }
  return (
    <div className={styles.flyer}>
      <AppIcon icon="bell" size={32} label="" />
      <div>
        <h2 className="textStyle13">{texts.notificationPermission}</h2>
        <p>{texts.thisMayTakeAWhile}</p>
      </div>
      <div className={styles.answers}>
        <Button wide onClick={dismissCurrentNotice}>
          {common.maybeLater}
        </Button>
        <Button kind="filled" wide onClick={allow}>
          {common.allow}
        </Button>
      </div>
    </div>
  )
}
