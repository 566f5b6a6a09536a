import { useEffect, useState } from 'react'
import { barServices } from '@/gui_widgets/bars/barServices'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useClose } from '@/gui_widgets/routeContext'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/messaging/ads/CreditRewardOffer.module.css'
import type { Value } from '@/platform/notifier'

interface OfferProps {
  /** What one video earns. */
  rewardCredits: number
  title?: string
  message?: string
  /** Whether a video can be watched now. Default true. */
  watchEnabled?: boolean
}

const availabilityEveryMs = 500

/** Offers free credits for a video, in a dialog that is closed with true when the person wants to watch. */
export function CreditRewardOfferDialog({ rewardCredits, title, message, watchEnabled = true }: OfferProps) {
  const texts = useTexts('common')
  const answer = useClose<boolean>()
  return (
    <div data-theme="dark" className={`${styles.frame} ${styles.dialog}`}>
      <IconButton icon="cancel" label={texts.dismiss} className={styles.close} onClick={() => answer(false)} />
      <h2 className={styles.title}>{title ?? texts.needCredits}</h2>
      <KitText className={styles.message} maxLines={3} overflow="clip">
        {message ?? texts.watchAdEarnCredits}
      </KitText>
      <RewardBox credits={rewardCredits} iconSize={28} />
      <Balance />
      <WatchButton enabled={watchEnabled} onWatch={() => answer(true)} />
    </div>
  )
}

interface BannerProps extends OfferProps {
  /** Whether to watch; false also when the banner gives up. */
  onResult: (watch: boolean) => void
  /** The expected end of the job that the person waits for; the banner gives up when it becomes null. */
  jobEnd?: Value<unknown>
  /** Gives up after this many milliseconds. */
  autoDismissAfter?: number
  /** Asked until it says that a video is there. */
  availabilityCheck?: () => Promise<boolean>
}

/** The same offer as a banner, for people who wait. It never leaves by itself: whoever showed it dismisses it. */
export function CreditRewardOfferBanner(props: BannerProps) {
  const { rewardCredits, title, message, watchEnabled = true } = props
  const { onResult, jobEnd, autoDismissAfter, availabilityCheck } = props
  const texts = useTexts('common')
  const [enabled, setEnabled] = useState(watchEnabled)

  useEffect(() => jobEnd?.listen((end) => end === null && onResult(false)), [jobEnd, onResult])
  useEffect(() => {
    if (autoDismissAfter === undefined) return
    const timer = setTimeout(() => onResult(false), autoDismissAfter)
    return () => clearTimeout(timer)
  }, [autoDismissAfter, onResult])
  useEffect(() => {
    if (enabled || !availabilityCheck) return
    let mounted = true
    const timer = setInterval(async () => {
      if ((await availabilityCheck()) && mounted) setEnabled(true)
    }, availabilityEveryMs)
    return () => {
      mounted = false
      clearInterval(timer)
    }
  }, [enabled, availabilityCheck])

  return (
    <section data-theme="dark" className={`${styles.frame} ${styles.banner}`}>
      <div className={styles.head}>
        <div>
          <h2 className={styles.title}>{title ?? texts.earnCredits}</h2>
          <KitText className={styles.message} maxLines={3} overflow="clip">
            {message ?? texts.watchAdEarnCreditsWhileWaiting}
          </KitText>
        </div>
        <RewardBox credits={rewardCredits} iconSize={18} />
      </div>
      <Balance />
      <WatchButton enabled={enabled} onWatch={() => onResult(true)} />
    </section>
  )
}

function RewardBox({ credits, iconSize }: { credits: number; iconSize: number }) {
  const texts = useTexts('common')
  return (
    <div className={styles.reward}>
      <span className={styles.amount}>
        <AppIcon icon="lightning" size={iconSize} label="" className={styles.bolt} />
        {credits}
      </span>
      {texts.credits}
    </div>
  )
}

function Balance() {
  const texts = useTexts('common')
  const balance = useLoaded(barServices().readCreditBalance, []) ?? 0
  return (
    <div className={styles.balance}>
      {texts.currentCredits}
      <span>
        <AppIcon icon="lightning" size={16} label="" className={styles.bolt} />
        {balance}
      </span>
    </div>
  )
}

function WatchButton({ enabled, onWatch }: { enabled: boolean; onWatch: () => void }) {
  const texts = useTexts('common')
  return (
    <Button wide icon="videoIcon" disabled={!enabled} className={styles.watch} onClick={onWatch}>
      {texts.watchVideoAd}
    </Button>
  )
}
