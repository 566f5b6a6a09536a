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

/** A video that earns credits; the advertising service enters itself while it has one to show. */
export const rewardedVideo = service(() => ({ offer: null as (() => Promise<boolean>) | null }))

type Way = 'signUp' | 'invite' | 'video'

/** Shows how to get the credits that something costs. Answers whether the balance covers it afterwards. */
export async function showNeedCredits(price: number): Promise<boolean> {
  const balance = await creditTotal()
  const way = await showAppPopup<Way>(<NeedCreditsDialog price={price} balance={balance} />, {
    popupName: 'need_credits',
    extraParams: { price, balance },
    actionNamer: (chosen) => chosen,
  })
  if (way === 'signUp') await showAccountGate('signUpFreeCredits', 'credits')
  else if (way === 'video') await rewardedVideo().offer?.()
  else if (way === 'invite') await pushPage('page_referral_status')
  else return false
  const isCovered = await hasEnoughCredits(price)
  logAnalyticsEvent('gate_feat_done', { source: 'gate', gate_result: isCovered ? 'had_quota' : 'dismissed' })
  return isCovered
}

function NeedCreditsDialog({ price, balance }: { price: number; balance: number }) {
  const texts = useTexts('common')
  const choose = useClose<Way>()
  const canSignUp = !registeredUser() && isWelcomeGiftEnabled()
  const hasVideo = rewardedVideo().offer !== null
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
