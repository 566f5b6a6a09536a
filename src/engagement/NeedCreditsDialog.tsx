/*
 * Offers ways to get credits and tells the caller whether the price can be paid afterwards.
 * `showNeedCredits` gathers the balance and the video offer, opens the dialog with them and waits
 * for the way it closes with. It then goes that way and asks for the balance again, so the answer
 * rests on the credits there are and not on which way was chosen.
 */
import { showAccountGate } from '@/accounts/sheet/accountGate'
import { isWelcomeGiftEnabled, welcomeGiftAmount } from '@/accounts/welcomeGift'
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { creditTotal, hasEnoughCredits } from '@/credits/wallet'
import styles from '@/engagement/NeedCreditsDialog.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Videos that earn credits; the advertising service enters itself where there are some. */
export const rewardedVideo = service(() => ({
  // With these defaults no kind has a video, so the dialog leaves that button out and `watch` is
  // not reached from here.
  isOffered: (_kind: string): boolean => false,
  watch: async (): Promise<boolean> => false,
}))

/**
 * What the dialog closes with; "maybe later" closes it without any.
 */
type Way = 'signUp' | 'invite' | 'video'

/** Shows how to get the credits that something costs. Answers whether the balance covers it afterwards. */
export async function showNeedCredits(price: number, kind: string): Promise<boolean> {
  // Read once, so the dialog and the analytics work with the same number.
  const balance = await creditTotal()
  const hasVideo = rewardedVideo().isOffered(kind)
  const way = await showAppPopup<Way>(<NeedCreditsDialog price={price} balance={balance} hasVideo={hasVideo} />, {
    popupName: 'need_credits',
    extraParams: { price, balance },
    actionNamer: (chosen) => chosen,
  })
  // Each way is awaited, because the balance is checked right after it. What `watch` answers is
  // not used. Closing without a way returns false at once, without the event below.
  if (way === 'signUp') await showAccountGate('signUpFreeCredits', 'credits')
  else if (way === 'video') await rewardedVideo().watch()
  else if (way === 'invite') await pushPage('page_referral_status')
  else return false
  const isCovered = await hasEnoughCredits(price)
  // "dismissed" also covers a person who went one of the ways and still has too few credits.
  logAnalyticsEvent('gate_feat_done', { source: 'gate', gate_result: isCovered ? 'had_quota' : 'dismissed' })
  return isCovered
}

interface NeedCreditsProps {
  price: number
  balance: number
  hasVideo: boolean
}

/**
 * One way stands out and the others are quiet: signing up if it is offered, else the video, else
 * the invitation. A new button has to fit into that order. A balance below zero is shown as 0,
 * though the analytics get it as it is.
 */
function NeedCreditsDialog({ price, balance, hasVideo }: NeedCreditsProps) {
  const texts = useTexts('common')
  const choose = useClose<Way>()
  // The gift is for people without a registered account, and can be switched off.
  const canSignUp = !registeredUser() && isWelcomeGiftEnabled()
  return (
    <PopupCard>
      <div className={styles.head}>
        <span className={styles.bolt}>
          <AppIcon icon="lightning" size={34} label="" active />
        </span>
        <h2 className="textStyle05">{texts.needCredits}</h2>
        <p className={styles.message}>{texts.thisCostsCredits({ price, balance: Math.max(0, balance) })}</p>
      </div>
      <div className={styles.ways}>
        {canSignUp && (
          <Button kind="next" size="large" wide onClick={() => choose('signUp')}>
            {texts.claimYourCredits({ credits: welcomeGiftAmount() })}
          </Button>
        )}
        {hasVideo && (
          <Button
            kind={canSignUp ? 'quiet' : 'next'}
            size="large"
            wide
            icon="videoIcon"
            onClick={() => choose('video')}
          >
            {texts.watchVideoAd}
          </Button>
        )}
        <Button
          kind={canSignUp || hasVideo ? 'quiet' : 'next'}
          size="large"
          wide
          icon="giftObject"
          onClick={() => choose('invite')}
        >
          {texts.inviteFriends}
        </Button>
        <Button kind="text" wide onClick={() => choose()}>
          {texts.maybeLater}
        </Button>
      </div>
    </PopupCard>
  )
}
