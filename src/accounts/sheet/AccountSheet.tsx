/*
 * Draws the account sheet from its model and passes the person's taps back to it. The model's
 * state names the current step, AccountSheet renders the component for it, and a tap calls a model
 * method, which may change the state and so bring up another step. The outer component also ties
 * the model to the navigator and the session while it is mounted. Typed text and the countdown
 * belong to their steps and are lost when the step changes.
 */
import { useEffect, useState } from 'react'
import { authService } from '@/accounts/authService'
import { validateEmail } from '@/accounts/emailRules'
import { OrDivider } from '@/accounts/OrDivider'
import { openProviders } from '@/accounts/pages/ProviderButtons'
import styles from '@/accounts/sheet/AccountSheet.module.css'
import { type AccountSheetModel, earnsCredits } from '@/accounts/sheet/accountSheetModel'
import { sheetTexts } from '@/accounts/sheet/sheetTexts'
import { navigator } from '@/app/routing/navigator'
import { currentUser, registeredUser } from '@/app/session'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { Envelope, GiftBox } from '@/gui_widgets/popups/RewardIllustrations'
import {
  RewardAmountBadge,
  SignupDoneView,
  SignupMark,
  SignupPrimaryButton,
  SignupRewardView,
  SignupSecondaryButton,
  SignupSheetFrame,
} from '@/gui_widgets/popups/signupViews'
import { useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { openLegalPage } from '@/remote_ui/view/openUrl'

/** A link that was followed in this very tab has steps of its own, which come first. */
const elsewhereDelayMs = 1500

/**
 * Stays mounted through the steps, so the wiring below outlives them. It needs a route around it:
 * without one, sheet.close stays null, and cancel and finish in the model have nothing to close.
 */
export function AccountSheet({ sheet }: { sheet: AccountSheetModel }) {
  const route = useRoute()
  const { step } = useValue(sheet.state)

  useEffect(() => {
    if (!route) return
    sheet.close = (signedIn) => navigator().close(route, signedIn)
    // When leave() answers false it has already moved the step back, and the sheet stays; true
    // lets the route close.
    const stopGuard = navigator().guard(route, () => sheet.leave())
    let timer: ReturnType<typeof setTimeout> | undefined
    // Every change of the user starts the wait anew: with changes at 0 and 1000 ms, the model
    // hears of it at 2500 ms. It acts on that in the checkInbox step alone, so a sign-in that has
    // already led to done is left as it is.
    const stopUser = currentUser().listen(() => {
      clearTimeout(timer)
      if (registeredUser()) timer = setTimeout(() => void sheet.signedInElsewhere(), elsewhereDelayMs)
    })
    // With close back at null, a late cancel or finish closes nothing, and no timer reaches a
    // sheet that is gone.
    return () => {
      sheet.close = null
      clearTimeout(timer)
      stopGuard()
      stopUser()
    }
  }, [sheet, route])

  const Step = steps[step]
  return <Step key={step} sheet={sheet} />
}

interface StepProps {
  sheet: AccountSheetModel
}

const steps = {
  sheet: MethodStep,
  email: EmailStep,
  checkInbox: InboxStep,
  verified: VerifiedStep,
  done: DoneStep,
  linkRecovery: RecoveryStep,
}

/**
 * The gift picture and the badge depend on the reason, so a plain signIn shows the envelope and no
 * amount.
 */
function MethodStep({ sheet }: StepProps) {
  const { reason } = useValue(sheet.state)
  const texts = useTexts('common')
  const own = sheetTexts(reason, sheet.rewardAmount, texts)
  return (
    <SignupSheetFrame onClose={() => sheet.cancel()}>
      <div className={styles.step}>
        {earnsCredits(reason) ? <GiftBox /> : <Envelope />}
        {earnsCredits(reason) && <RewardAmountBadge reason={reason} credits={sheet.rewardAmount} />}
        <h1 className={styles.title}>{own.title}</h1>
        <p className={styles.text}>{own.subtitle}</p>
        <Methods sheet={sheet} emailLabel={own.emailButton} />
      </div>
    </SignupSheetFrame>
  )
}

/**
 * Closing returns to the step that the recovery interrupted, or cancels the sheet if it was opened
 * for the recovery itself. The credential is read once at mount, because the model clears it on
 * leaving, and a later read would lose the address and the method to leave out.
 */
function RecoveryStep({ sheet }: StepProps) {
  const texts = useTexts('common')
  // The method that waits does not know this account: it cannot be the one to sign in with.
  const [pending] = useState(() => authService().pendingCredential)
  return (
    <SignupSheetFrame onClose={() => sheet.leaveLinkRecovery()}>
      <div className={styles.step}>
        <Envelope />
        <h1 className={styles.title}>{texts.connectYourAccounts}</h1>
        {pending?.email && <p className={styles.address}>{pending.email}</p>}
        <p className={styles.text}>{texts.emailRegisteredWithDifferentMethod}</p>
        <Methods sheet={sheet} emailLabel={texts.signInWithEmail} without={pending?.providerLabel} />
      </div>
    </SignupSheetFrame>
  )
}

const brands = {
  'google.com': { background: '#fff', color: '#0a1030' },
  'facebook.com': { background: '#166fe5', color: '#fff' },
}

/**
 * Shared by the first step and the recovery. The value of without is compared with a provider's
 * label, not its id, so both have to be worded alike; undefined leaves out nothing.
 */
function Methods({ sheet, emailLabel, without }: StepProps & { emailLabel: string; without?: string }) {
  const texts = useTexts('common')
  const labels = { 'google.com': texts.continueWithGoogle, 'facebook.com': texts.continueWithFacebook }
  return (
    <div className={styles.methods}>
      {openProviders()
        .filter((one) => one.label !== without)
        .map(({ provider, icon }) => (
          <SignupSecondaryButton
            key={provider}
            {...brands[provider]}
            leading={<AppIcon icon={icon} size={20} label="" />}
            onClick={() => sheet.signInWith(provider)}
          >
            {labels[provider]}
          </SignupSecondaryButton>
        ))}
      <OrDivider>{texts.orWord}</OrDivider>
      <SignupSecondaryButton
        background="transparent"
        color="#fff"
        border="1px solid #14c6b4"
        leading={<AppIcon icon="mail" size={20} label="" />}
        onClick={() => sheet.chooseEmail()}
      >
        {emailLabel}
      </SignupSecondaryButton>
      <button type="button" className={styles.password} onClick={() => void sheet.choosePassword()}>
        {texts.usePassword}
      </button>
      <p className={styles.note}>{texts.byContinuingYouAgree}</p>
      <p className={`${styles.note} ${styles.legal}`}>
        <button type="button" onClick={() => void openLegalPage('terms')}>
          {texts.termsOfUse}
        </button>
        <button type="button" onClick={() => void openLegalPage('privacy')}>
          {texts.privacyPolicy}
        </button>
      </p>
    </div>
  )
}

function EmailStep({ sheet }: StepProps) {
  const { email, reason } = useValue(sheet.state)
  const texts = useTexts('common')
  const [text, setText] = useState(email)
  const address = text.trim()
  const error = validateEmail(address)
  return (
    <SignupSheetFrame onBack={() => sheet.leave()}>
      <form
        className={styles.step}
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          // Empty text is no error to validateEmail, so it is tested apart, here and for the
          // button.
          if (address && !error) void sheet.submitEmail(address)
        }}
      >
        <h1 className={styles.title}>{texts.whatsYourEmail}</h1>
        <p className={styles.text}>{sheetTexts(reason, sheet.rewardAmount, texts).emailSubtitle}</p>
        <TextField
          autoFocus
          name="email"
          type="email"
          inputMode="email"
          autoComplete="email"
          enterKeyHint="send"
          label={texts.email}
          hint={texts.noPasswordNeeded}
          className={styles.field}
          value={text}
          onChange={setText}
          error={error}
        />
        <SignupPrimaryButton type="submit" disabled={!address || error !== null}>
          {texts.sendVerificationLink}
        </SignupPrimaryButton>
      </form>
    </SignupSheetFrame>
  )
}

const resendSeconds = 47

/**
 * The countdown starts at mount, so it also begins again when a link recovery returns to this
 * step.
 */
function InboxStep({ sheet }: StepProps) {
  const { email, reason } = useValue(sheet.state)
  const texts = useTexts('common')
  const [wait, setWait] = useState(resendSeconds)
  useEffect(() => {
    // One timer runs at a time: each tick sets wait, which runs the effect again for the next
    // second, until 0 ends the chain and enables the button.
    if (wait === 0) return
    const timer = setTimeout(() => setWait(wait - 1), 1000)
    return () => clearTimeout(timer)
  }, [wait])
  const resend = async () => {
    // A link that could not be sent starts no new wait, so the person can try again at once.
    if (await sheet.resendLink()) setWait(resendSeconds)
  }
  return (
    <SignupSheetFrame onBack={() => sheet.leave()}>
      <div className={styles.step}>
        <Envelope />
        <h1 className={styles.title}>{texts.checkYourInbox}</h1>
        <p className={styles.text}>{texts.verificationLinkSent({ email })}</p>
        {earnsCredits(reason) && (
          <p className={styles.chip}>
            <AppIcon icon="lightning" size={14} label="" active />
            {sheetTexts(reason, sheet.rewardAmount, texts).reserved}
          </p>
        )}
        <div className={styles.methods}>
          <SignupPrimaryButton onClick={() => sheet.openInbox()}>{texts.openMailApp}</SignupPrimaryButton>
          <div className={styles.links}>
            <button type="button" disabled={wait > 0} onClick={resend}>
              {wait > 0 ? texts.resendLinkWithWait({ wait: minutesAndSeconds(wait) }) : texts.resendLink}
            </button>
            <button type="button" className={styles.accent} onClick={() => sheet.leave()}>
              {texts.changeEmail}
            </button>
          </div>
          <p className={styles.note}>{texts.linkSignsInWhereOpened}</p>
        </div>
      </div>
    </SignupSheetFrame>
  )
}

/**
 * Seconds are padded, minutes are not: 47 gives 0:47 and 125 gives 2:05.
 */
const minutesAndSeconds = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

/**
 * Claiming asks for the gift and goes on to done with what came of it. When the call yields no
 * outcome, this step stays and the button can be pressed again.
 */
function VerifiedStep({ sheet }: StepProps) {
  const { reason } = useValue(sheet.state)
  const texts = useTexts('common')
  const own = sheetTexts(reason, sheet.rewardAmount, texts)
  return (
    // The gift comes at the next start when nobody claims it now.
    <SignupSheetFrame onClose={() => sheet.cancel()}>
      <div className={styles.step}>
        <SignupMark />
        <h1 className={styles.title}>{texts.emailVerified}</h1>
        <p className={styles.text}>{own.verified}</p>
        <div className={styles.methods}>
          <SignupPrimaryButton onClick={() => sheet.claimWelcomeGift()}>{own.claimButton}</SignupPrimaryButton>
        </div>
      </div>
    </SignupSheetFrame>
  )
}

/**
 * When showDone leads here it has rewritten the reason, so earnsCredits then tells of a gift that
 * was given, not of one that was offered. An old account that came for signUpFreeCredits arrives
 * with signIn and existingAccount true, and is welcomed as returning.
 */
function DoneStep({ sheet }: StepProps) {
  const { reason, existingAccount } = useValue(sheet.state)
  const finish = () => sheet.finish()
  return (
    <SignupSheetFrame>
      {earnsCredits(reason) ? (
        <SignupRewardView reason={reason} credits={sheet.rewardAmount} onContinue={finish} />
      ) : (
        <SignupDoneView returning={existingAccount} name={registeredUser()?.displayName} onContinue={finish} />
      )}
    </SignupSheetFrame>
  )
}
