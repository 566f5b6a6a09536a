import { authService } from '@/accounts/authService'
import { isReviewAccountEmail } from '@/accounts/emailRules'
import { rememberMagicLinkEmail } from '@/accounts/magicLinkEmail'
import { openMailInbox } from '@/accounts/sheet/mailInbox'
import { promptForPassword } from '@/accounts/sheet/prompts'
import { storeSignupPendingPlacement } from '@/accounts/signupPlacement'
import { grantWelcomeCredits, isWelcomeGiftEnabled, welcomeGiftAmount } from '@/accounts/welcomeGift'
import { service } from '@/app/environment'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import { pushPage } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import type { GateReason } from '@/gui_widgets/popups/signupViews'
import { textsOf } from '@/l10n/useTexts'
import { ValueNotifier } from '@/platform/notifier'

export type AccountSheetStep = 'sheet' | 'email' | 'checkInbox' | 'verified' | 'done' | 'linkRecovery'

interface SheetState {
  step: AccountSheetStep
  reason: GateReason
  /** Whether the person had the account before. */
  existingAccount: boolean
  /** Where the link went. */
  email: string
}

export interface SheetOpening {
  reason: GateReason
  /** The part of the app that asked. */
  source: string
  start?: AccountSheetStep
  existingAccount?: boolean
}

/** What came of a sign-in: an old account, or a new one with or without its gift. */
type SignInOutcome = 'existingAccount' | 'newAccount' | 'newAccountWithGift'

const screens: Record<AccountSheetStep, string> = {
  sheet: 'signup_sheet',
  email: 'signup_email',
  checkInbox: 'signup_inbox',
  verified: 'signup_verified',
  done: 'signup_done',
  linkRecovery: 'signup_recovery',
}

export const earnsCredits = (reason: GateReason): boolean => reason !== 'signIn'

/** How the gift is called that somebody gets: as it was promised, if it was. */
export const rewardReason = (reason: GateReason): GateReason => (earnsCredits(reason) ? reason : 'signUpFreeCredits')

/** The steps from "Who are you?" to "Welcome", and what each button on the way does. */
export class AccountSheetModel {
  readonly state: ValueNotifier<SheetState>
  readonly source: string
  readonly rewardAmount = welcomeGiftAmount()
  /** Closes the sheet with whether somebody is signed in; set by the view while it stands. */
  close: ((signedIn: boolean) => void) | null = null
  /** Who the person was when the sheet opened. */
  readonly #guest = authService().currentUser?.uid
  /** A sign-in elsewhere met an account of another method, and waits for the person to sign in there. */
  #recovery: { solved: Deferred<boolean>; returnTo: AccountSheetStep } | null = null

  constructor({ reason, source, start = 'sheet', existingAccount = false }: SheetOpening) {
    this.source = source
    this.state = new ValueNotifier<SheetState>({ step: start, reason, existingAccount, email: '' })
    this.#logStep()
  }

  goTo(step: AccountSheetStep, more: Partial<SheetState> = {}): void {
    this.state.value = { ...this.state.value, ...more, step }
    this.#logStep()
  }

  /** The last step. Only a gift that was given is told of, and only somebody who was here before is welcomed back. */
  showDone(outcome: SignInOutcome): void {
    void storeSignupPendingPlacement(null)
    const reason = outcome === 'newAccountWithGift' ? rewardReason(this.state.value.reason) : 'signIn'
    this.goTo('done', { existingAccount: outcome === 'existingAccount', reason })
  }

  /** The person wants to leave: closes the sheet, or goes a step back. Answers whether it may close. */
  leave(): boolean {
    const { step } = this.state.value
    if (step === 'checkInbox') this.goTo('email')
    else if (step === 'email') this.goTo('sheet')
    else if (step === 'linkRecovery' && this.#recovery) this.leaveLinkRecovery()
    else {
      void storeSignupPendingPlacement(null)
      authService().clearPendingCredential()
      return true
    }
    return false
  }

  /**
   * Somebody has signed in while the sheet asks them to open their inbox: in another tab, by the mailed link. That tab
   * gives a new account its gift; this one knows the method that was to be connected.
   */
  async signedInElsewhere(): Promise<void> {
    if (this.state.value.step !== 'checkInbox') return
    // A guest who signs up stays the same account.
    this.showDone(authService().currentUser?.uid === this.#guest ? 'newAccount' : 'existingAccount')
    const method = await runWithBusyIndicator(() => authService().connectPendingCredential())
    if (method) await tellConnected(method)
  }

  cancel(): void {
    logAnalyticsEvent('signup_close_tap')
    void storeSignupPendingPlacement(null)
    authService().clearPendingCredential()
    this.close?.(false)
  }

  finish(): void {
    logAnalyticsEvent('signup_start_tap')
    void storeSignupPendingPlacement(null)
    this.close?.(true)
  }

  // Signing in

  async signInWith(provider: 'google.com' | 'facebook.com'): Promise<void> {
    const isRecovery = this.state.value.step === 'linkRecovery'
    const event = provider === 'google.com' ? 'signup_google_tap' : 'signup_fb_tap'
    logAnalyticsEvent(event, isRecovery ? { source: 'recovery' } : {})
    const signIn = () => authService().signInWithProvider(provider)
    await (isRecovery ? this.#signInForRecovery(signIn) : this.#completeSheetSignIn(signIn))
  }

  chooseEmail(): void {
    const isRecovery = this.state.value.step === 'linkRecovery'
    logAnalyticsEvent('signup_email_tap', isRecovery ? { source: 'recovery' } : {})
    const email = isRecovery ? (authService().pendingCredential?.email ?? '') : this.state.value.email
    this.goTo('email', { email })
    this.#endRecovery(false)
  }

  /** The pages for signing in with a password lie above the sheet, which goes on when they have led to an account. */
  async choosePassword(): Promise<void> {
    const { step, reason } = this.state.value
    await pushPage('page_login', { isNew: step === 'sheet' && earnsCredits(reason) })
    if (registeredUser()) await this.#completeSheetSignIn(async () => true)
  }

  async submitEmail(address: string): Promise<void> {
    if (isReviewAccountEmail(address)) {
      const password = await promptForPassword(textsOf('common').password)
      if (password) await this.#completeSheetSignIn(() => authService().signInWithEmail(address, password))
      return
    }
    logAnalyticsEvent('signup_link_submit')
    if (!(await this.#sendLink(address))) return
    const { reason } = this.state.value
    await storeSignupPendingPlacement({ reason, source: this.source })
    this.goTo('checkInbox', { email: address })
  }

  async resendLink(): Promise<boolean> {
    logAnalyticsEvent('signup_resend_tap')
    return this.#sendLink(this.state.value.email)
  }

  async openInbox(): Promise<void> {
    if (!openMailInbox()) await showMessageBar(textsOf('common').couldNotOpenMailApp)
  }

  async #sendLink(address: string): Promise<boolean> {
    const sent = await runWithBusyIndicator(async () => {
      await authService().sendSignInLink(address)
      await rememberMagicLinkEmail(address)
      return true
    })
    return sent ?? false
  }

  async #completeSheetSignIn(signIn: () => Promise<unknown>): Promise<void> {
    const outcome = await runWithBusyIndicator(async () => {
      if ((await signIn()) === false) return null
      return outcomeWithGift().catch((error): SignInOutcome => {
        // It stays asked for and comes with the next start.
        logWarning('Welcome-gift grant on social sign-in deferred', error)
        return 'newAccount'
      })
    })
    if (outcome) this.showDone(outcome)
  }

  // The reward

  async claimWelcomeGift(): Promise<void> {
    logAnalyticsEvent('signup_claim_tap')
    const outcome = await runWithBusyIndicator(outcomeWithGift)
    if (outcome) this.showDone(outcome)
  }

  // An account of another method

  /** Asks the person to sign in with the method that the account has. Answers whether they did. */
  beginLinkRecovery(): Promise<boolean> {
    if (this.#recovery) return Promise.resolve(false)
    const solved = new Deferred<boolean>()
    this.#recovery = { solved, returnTo: this.state.value.step }
    this.goTo('linkRecovery')
    return solved.promise
  }

  leaveLinkRecovery(): void {
    authService().clearPendingCredential()
    const back = this.#recovery?.returnTo
    if (back) this.goTo(back)
    else this.cancel()
    this.#endRecovery(false)
  }

  async #signInForRecovery(signIn: () => Promise<boolean>): Promise<void> {
    const method = authService().pendingCredential?.providerLabel ?? ''
    const signedIn = await runWithBusyIndicator(signIn)
    if (!signedIn || !registeredUser() || authService().pendingCredential) return
    if (this.#recovery) {
      this.showDone('existingAccount')
      this.#endRecovery(true)
    } else this.close?.(true)
    if (method) await tellConnected(method)
  }

  #endRecovery(solved: boolean): void {
    this.#recovery?.solved.complete(solved)
    this.#recovery = null
  }

  #logStep(): void {
    const { step, reason } = this.state.value
    logScreenView(step === 'done' && earnsCredits(reason) ? 'signup_granted' : screens[step])
  }
}

const tellConnected = (method: string): Promise<void> =>
  showMessageBar(textsOf('common').methodIsNowConnected({ method }), { success: true })

/** Every new account gets its gift, whatever brought the person to sign up. */
async function outcomeWithGift(): Promise<SignInOutcome> {
  if (!authService().lastSignInCreatedAccount) return 'existingAccount'
  return isWelcomeGiftEnabled() && (await grantWelcomeCredits()) ? 'newAccountWithGift' : 'newAccount'
}

export const accountSheetRoute = 'account_sheet'

/** The sheet on the screen, for sign-ins that end while it stands. */
export const openAccountSheet = service(() => ({ current: null as AccountSheetModel | null }))
