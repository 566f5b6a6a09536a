import { platform } from '@/app/environment'
import { wait } from '@/app/logging/waits'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { dismissCurrentNotice, overlayNotices, showBanner } from '@/gui_widgets/popups/notices'
import { backgroundJobs, isActive } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/messaging/notificationFlyer.module.css'
import { askNotifications } from '@/messaging/notificationPermission'

const flyerKey = 'notification_permission_flyer'
/** What is done sooner needs no notice. */
const longWaitMs = 4000
const longestSeconds = 30

/** Somebody keeps a page open until the backend is done. */
const isWaiting = (): boolean => backgroundJobs().jobs.some((job) => job.pageHandled && !job.onDevice && isActive(job))
const isFlyerShown = (): boolean =>
  overlayNotices().notices.value.some((one) => one.kind === 'banner' && one.banner.content.key === flyerKey)
const mayTell = async (): Promise<boolean> =>
  !['denied', 'permanentlyDenied'].includes(await platform().permissions.status('notifications'))

/** Tells people who wait long that a notice could call them back. `isDue` says whether it is time for that at all. */
export function offerNoticesWhileWaiting(isDue: () => boolean): void {
  let isOffered = false
  backgroundJobs().listen(async () => {
    if (!isWaiting()) isOffered = false
    else if (!isOffered && isDue()) {
      isOffered = true
      await wait(longWaitMs)
      if (isWaiting()) await showNotificationFlyer()
    }
  })
}

/** Stays for as long as the person waits, half a minute at most. */
async function showNotificationFlyer(): Promise<void> {
  if (await mayTell()) return
  showBanner({ content: <Flyer key={flyerKey} />, position: 'top', verticalOffset: 10, horizontalMargin: 16 })
  for (let seconds = 0; seconds < longestSeconds && isFlyerShown(); seconds++) {
    await wait(1000)
    if (!isWaiting() || (await mayTell())) break
  }
  if (isFlyerShown()) dismissCurrentNotice()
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
      <AppIcon icon="warning2" size={48} label="" />
      <div>
        <h2 className="textStyle13">{texts.notificationPermission}</h2>
        <p>{texts.thisMayTakeAWhile}</p>
      </div>
      <Button kind="filled" wide onClick={allow}>
        {common.allow}
      </Button>
    </div>
  )
}
