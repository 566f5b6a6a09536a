/*
 * Shows an account its referral code, its friends and the credits they earned, and takes a
 * friend's code as long as none has been redeemed. Anonymous and signed-out people get a sign-in
 * button instead. The code is loaded when the account's part mounts, while the friend count and
 * the redeemed mark are watched values that redraw it. A typed code goes straight to
 * redeemReferralCode; one kept from a link is redeemed after sign-in by redeemPendingReferral.
 * Both ways end in the same gift dialog.
 */
import { type FormEvent, useCallback, useEffect, useState } from 'react'
import { runSignInGate } from '@/accounts/sheet/accountGate'
import { platform } from '@/app/environment'
import { CloudFunctionException } from '@/app/errors'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { currentUser } from '@/app/session'
import { loadReferralCode, watchHasRedeemed, watchReferralCount } from '@/credits/wallet'
import styles from '@/engagement/referrals/ReferralPage.module.css'
import {
  creditsPerReferee,
  creditsPerReferral,
  isValidReferralCode,
  maxRedemptions,
  redeemReferralCode,
  tellRefusal,
} from '@/engagement/referrals/referrals'
import { redeemPendingReferral, showReferralGiftDialog } from '@/engagement/referrals/rewardDialogs'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { Card } from '@/gui_widgets/controls/Card'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { Skeleton } from '@/gui_widgets/controls/Skeleton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { GiftBox } from '@/gui_widgets/popups/RewardIllustrations'
import type { TextSet } from '@/l10n/textSet'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The own code to share, what it has earned, and a place for the code of a friend. */
export function ReferralPage() {
  const texts = useTexts('common')
  const user = useValue(currentUser())
  // An anonymous session has a user too, so a check for null alone would show it the code card.
  const signedIn = user !== null && !user.isAnonymous
  useEffect(() => logScreenView('refer'), [])
  // A code kept from a link can only be redeemed with an account, so it is tried right after the
  // gate succeeds. Without a waiting code nothing happens; a refusal is shown, as this is not the
  // quiet attempt at the start.
  const signIn = async () => {
    if (await runSignInGate('referral')) await redeemPendingReferral()
  }
  return (
    <TopLevelPageScaffold title={texts.referralsAndRewards} home hideOnScroll={false}>
      <div className={styles.page}>
        <Card className={styles.hero}>
          <div>
            <span className={styles.badge}>{texts.appReferral({ appName: flavour.productName })}</span>
            <h1 className={styles.heroTitle}>{texts.shareYourJoy}</h1>
          </div>
          <GiftBox />
        </Card>
        {signedIn ? (
          <OwnCode key={user.uid} />
        ) : (
          <Card className={styles.card}>
            <h2 className={styles.cardTitle}>{texts.signInToGetReferralCode}</h2>
            <Button kind="next" wide onClick={signIn}>
              {texts.signIn}
            </Button>
          </Card>
        )}
        <HowItWorks />
      </div>
    </TopLevelPageScaffold>
  )
}

/**
 * Mounted with the account's uid as its key: a change of account starts with empty state and loads
 * anew, instead of showing the code of the account before.
 */
function OwnCode() {
  const texts = useTexts('common')
  const friends = useValue(watchReferralCount())
  const hasRedeemed = useValue(watchHasRedeemed())
  // Undefined means still loading and shows the skeleton. Null means loaded without a code: the
  // code card is left out, but the figures and the redeem form remain.
  const [code, setCode] = useState<string | null>()
  const [failed, setFailed] = useState(false)

  // The empty dependency list keeps this function the same across renders, so the effect below
  // loads once per mount and not after each render. The retry button uses it too; clearing the
  // failure first brings the skeleton back while it loads.
  const load = useCallback(() => {
    setFailed(false)
    loadReferralCode().then(setCode, (error) => {
      logWarning('Failed to load referral code', error)
      setFailed(true)
    })
  }, [])
  useEffect(load, [load])

  // Asked before the loading check, because a failed load leaves the code undefined as well and
  // would otherwise show the skeleton for good. Both early returns stay below the hooks, which
  // React needs in the same order on each render.
  if (failed)
    return (
      <EmptyState icon="offline" title={texts.noInternet} text={texts.pleaseTryAgainLater}>
        <Button onClick={load}>{texts.tryAgain}</Button>
      </EmptyState>
    )
  if (code === undefined) return <Skeleton height={240} radius={20} />
  // The earned credits are worked out from the friend count and the current rate, not read from a
  // balance. With the default settings, 3 friends show as 3/10 and 30 credits.
  return (
    <>
      {code && (
        <Card className={styles.card}>
          <h2 className={styles.cardTitle}>{texts.yourReferralCode}</h2>
          <div className={styles.code}>
            <output>{code}</output>
            <IconButton icon="copy" label={texts.copyCode} onClick={() => copyCode(code, texts)} />
            <IconButton icon="share" onClick={() => shareCode(code, texts)} />
          </div>
        </Card>
      )}
      <div className={styles.figures}>
        <Card className={styles.figure}>
          <AppIcon icon="profile" label="" />
          <b>
            {friends}/{maxRedemptions()}
          </b>
          {texts.totalFriends}
        </Card>
        <Card className={styles.figure}>
          <AppIcon icon="lightning" label="" active className={styles.bolt} />
          <b>{friends * creditsPerReferral()}</b>
          {texts.creditsEarned.toLocaleUpperCase()}
        </Card>
      </div>
      {!hasRedeemed && <RedeemCard />}
    </>
  )
}

/**
 * The message waits for the copy, so a copy that fails is not announced as done.
 */
async function copyCode(code: string, texts: TextSet<'common'>): Promise<void> {
  await platform().handover.copyText(code)
  await showMessageBar(texts.codeCopiedToClipboard, { success: true })
}

async function shareCode(code: string, texts: TextSet<'common'>): Promise<void> {
  // Logged before the share sheet is asked for, so it counts taps and not finished shares.
  logAnalyticsEvent('refer_share_tap')
  // Built on the origin that serves the page, so the link leads back to the same deployment.
  const link = `${globalThis.location.origin}/appStates?referral=${code}`
  const text = [
    texts.referralShareMessage({ prefix: flavour.productName, code }),
    texts.orEnterTheCodeManually({ code }),
    link,
  ].join('\n\n')
  await platform().handover.share({ title: texts.appReferral({ appName: flavour.productName }), text })
}

function RedeemCard() {
  const texts = useTexts('common')
  const [text, setText] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [busy, setBusy] = useState(false)

  // Checks the form of the code before any call, then redeems and shows the gift. Busy lasts until
  // the dialog is through, since that is awaited too, and ends after a refusal as well.
  const redeem = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // state.
    event.preventDefault()
    // The field already strips other characters and cuts at eight, so what fails here is a code
    // that is too short, such as AB12CD.
    if (!isValidReferralCode(text)) return setError(texts.codeMustBe8Alphanumeric)
    setError(null)
    setBusy(true)
    try {
      const earned = await redeemReferralCode(text)
      logAnalyticsEvent('refer_manual_done')
      await showReferralGiftDialog(earned)
    } catch (cause) {
      // Errors that are no CloudFunctionException, or carry no code, become 'unknown', for which
      // tellRefusal has no entry and answers with the general error text.
      const refusal = (cause instanceof CloudFunctionException && cause.code) || 'unknown'
      if (refusal !== 'not-found') logAnalyticsEvent('refer_redeem_fail', { reason: refusal })
      // More than a lookup: for 'unverified-email' it sends a verification mail, so it should run
      // once per failed attempt.
      setError(await tellRefusal(refusal, text))
    } finally {
      setBusy(false)
    }
  }

  return (
    <Card className={styles.card}>
      <h2 className={styles.cardTitle}>{texts.redeemAReferral}</h2>
      <p id="redeemHint" className={styles.hint}>
        {texts.enterFriendsReferralCode}
      </p>
      <form className={styles.redeem} onSubmit={redeem}>
        <TextField
          aria-labelledby="redeemHint"
          autoCapitalize="characters"
          autoComplete="off"
          spellCheck={false}
          value={text}
          onChange={(next) => {
            setError(null)
            // Strips before it cuts, so separators in a pasted code take up none of the eight
            // places: "ab12-cd34" becomes AB12CD34, whereas cutting first would leave only
            // AB12CD3.
            setText(
              next
                .replace(/[^a-z0-9]/gi, '')
                .toUpperCase()
                .slice(0, 8),
            )
          }}
          error={error}
        />
        <Button type="submit" kind="filled" busy={busy}>
          {texts.redeem}
        </Button>
      </form>
    </Card>
  )
}

function HowItWorks() {
  const texts = useTexts('common')
  // The amounts come from the remote settings at each render, with defaults of 5 credits for the
  // friend and 10 for the one who shares. The icon names double as React keys below, so they must
  // differ from step to step.
  const steps = [
    {
      icon: 'share',
      title: texts.shareYourUniqueLink,
      text: texts.inviteFriendsToJoinCommunity({ appName: flavour.productName }),
    },
    {
      icon: 'add',
      title: texts.theySignUpAndRedeem,
      text: texts.onceTheyApplyYourCode({ credits: creditsPerReferee() }),
    },
    {
      icon: 'giftObject',
      title: texts.youGetRewarded,
      text: texts.rewardPerFriendCredits({ credits: creditsPerReferral() }),
    },
  ]
  return (
    <section className={styles.steps}>
      <h2 className={styles.stepsTitle}>{texts.howItWorks}</h2>
      {steps.map(({ icon, title, text }) => (
        <div key={icon} className={styles.step}>
          <span className={styles.stepIcon}>
            <AppIcon icon={icon} label="" />
          </span>
          <div>
            <h3>{title}</h3>
            <p>{text}</p>
          </div>
        </div>
      ))}
    </section>
  )
}
