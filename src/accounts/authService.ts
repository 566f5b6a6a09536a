import { AccountError, type AccountOperation, accountOperation } from '@/accounts/accountError'
import { mergeAnonymousCredits, retryCreditMerges } from '@/accounts/creditMerge'
import { emailActionOf, mailSettings } from '@/accounts/emailActionLink'
import { isReviewAccountEmail } from '@/accounts/emailRules'
import { type MethodLabel, type PendingCredential, PendingCredentials } from '@/accounts/pendingCredential'
import { promiseGift } from '@/accounts/promisedGift'
import { platform, service } from '@/app/environment'
import { AppleSignInNotAvailableException, LoginRequiredException } from '@/app/errors'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { registeredUser } from '@/app/session'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import type { Auth, Credential, SignIn, User } from '@/platform/cloud/auth'
import { type ErrorCode, PlatformError } from '@/platform/errors'

export type Provider = 'google.com' | 'facebook.com'

const labelOf = { 'google.com': 'Google', 'facebook.com': 'Facebook' } as const

const signingIn = (label: MethodLabel | 'Apple'): AccountOperation => ({
  name: `signing in with ${label}`,
  provider: label,
  otherwise: 'providerSignInFailed',
})

/**
 * Who is signed in, and every way to change that. Everybody begins with an anonymous account; signing up keeps it, and
 * signing in elsewhere takes along what it has. Until a sign-in has worked, nothing of the old account is given up.
 */
export class AuthService {
  /** Whether the last sign-in made an account: only new ones get the welcome gift. */
  lastSignInCreatedAccount = false
  /** Runs after every sign-in in the app to an account that is not anonymous. Links have steps of their own. */
  onSignedIn: () => void = () => {}
  readonly #waiting = new PendingCredentials()

  get currentUser(): User | null {
    return this.#auth.user.value
  }

  get #auth(): Auth {
    return platform().cloud.auth
  }

  /** The method that events name. */
  get currentSignInProvider(): 'anon' | 'google' | 'apple' | 'facebook' | 'email' {
    const user = registeredUser()
    if (!user) return 'anon'
    const name = user.providers[0]?.replace('.com', '')
    return name === 'google' || name === 'apple' || name === 'facebook' ? name : 'email'
  }

  /** Signs in anonymously when nobody is signed in. A silent failure is only logged: the next request tries again. */
  async ensureSignedIn({ silent = false } = {}): Promise<void> {
    if (this.currentUser) return
    logInfo('No authenticated user found, signing in anonymously')
    await this.signInAnonymously({ silent })
  }

  async signInAnonymously({ silent = false } = {}): Promise<void> {
    const operation = { name: 'signing in anonymously', provider: 'Anonymous', event: 'auth_anon_fail' }
    try {
      const { user } = await accountOperation(operation, () => this.#auth.signInAnonymously())
      logInfo(`Anonymous sign in successful: ${user.uid}`)
    } catch (error) {
      if (!silent) throw error
    }
  }

  /** The service's part of the start: an account, and what an earlier run could not bring along. */
  async start(): Promise<void> {
    await this.ensureSignedIn({ silent: true })
    platform().device.online.listen((online) => online && void retryCreditMerges())
    await retryCreditMerges()
  }

  // With an address and a password

  /** Makes an account, out of the anonymous one if there is one, and mails a link that confirms the address. */
  signUpWithEmail(email: string, name: string, password: string): Promise<void> {
    return accountOperation({ name: 'signing up with email' }, async () => {
      const address = email.trim()
      await this.#held(() =>
        this.currentUser?.isAnonymous
          ? this.#auth.link({ provider: 'password', email: address, password })
          : this.#auth.createAccount(address, password),
      )
      await this.#accountCreated()
      // The account exists: what fails from here on can be made up for later.
      await this.#auth
        .rename(name.trim())
        .catch((error) => logWarning('Failed to set the name after signup, continuing', error))
      await this.sendVerificationEmail().catch((error) =>
        logWarning('Failed to send verification email after signup, continuing', error),
      )
      await this.#finishSignIn('email')
    })
  }

  /** Signs in to an account that exists; an unknown address never makes one. */
  signInWithEmail(email: string, password: string): Promise<void> {
    return accountOperation({ name: 'signing in with email' }, async () => {
      const address = email.trim()
      await this.#enter(() =>
        isReviewAccountEmail(address)
          ? this.#auth.signIn({ provider: 'password', email: address, password })
          : this.#auth.signInConfirmed(address, password, mailSettings()),
      )
      await this.#finishSignIn('email')
    })
  }

  // With another provider

  /** Answers false when the person closed the provider's window. */
  async signInWithProvider(provider: Provider): Promise<boolean> {
    const label = labelOf[provider]
    return accountOperation(signingIn(label), async () => {
      const credential = await this.#auth.askProvider(provider)
      if (!credential) {
        logInfo(`User cancelled ${label} sign-in`)
        return false
      }
      try {
        await this.#signInOrLinkCredential(credential, label)
      } catch (error) {
        if (!(error instanceof PlatformError && error.code === 'account-exists-with-different-credential')) throw error
        logWarning(`${label} ${error.code}: hasCredential=${error.credential !== undefined}`)
        this.#waiting.stash(error.credential ?? credential, error.email, label)
        throw new AccountError('accountExistsWithOtherMethod')
      }
      await this.#finishSignIn(label)
      return true
    })
  }

  signInWithGoogle = (): Promise<boolean> => this.signInWithProvider('google.com')
  signInWithFacebook = (): Promise<boolean> => this.signInWithProvider('facebook.com')

  /** Exists on the maker's own devices only. */
  signInWithApple(): Promise<never> {
    return accountOperation(signingIn('Apple'), async () => {
      throw new AppleSignInNotAvailableException('Apple Sign In is only available on iOS and macOS')
    })
  }

  // With a link

  /** Signs in with a mailed link. The first sign-in of an address makes its account. */
  signInWithEmailLink(email: string, link: string): Promise<void> {
    return accountOperation({ name: 'signing in with email link' }, async () => {
      const credential: Credential = { provider: 'password', email: email.trim(), link }
      await this.#signInOrLinkCredential(credential, 'email', ['email-already-in-use'])
      await this.#linkPendingCredential('email')
    })
  }

  signInWithCustomToken(token: string): Promise<void> {
    return accountOperation({ name: 'signing in with custom token' }, async () => {
      const { user } = await this.#enter(() => this.#auth.signInWithToken(token))
      logInfo(`Custom token sign in successful: ${user.uid}`)
    })
  }

  // Mails and their links

  sendSignInLink(email: string): Promise<void> {
    return accountOperation({ name: 'sending sign-in link' }, async () => {
      await this.#auth.sendMail('signIn', email.trim(), mailSettings())
      logInfo(`Sign-in link sent to: ${email}`)
    })
  }

  sendPasswordResetEmail(email: string): Promise<void> {
    return accountOperation({ name: 'sending password reset email' }, async () => {
      await this.#auth.sendMail('resetPassword', email.trim(), mailSettings())
      logInfo(`Password reset email sent to: ${email}`)
    })
  }

  async sendVerificationEmail(): Promise<void> {
    const email = this.currentUser?.email
    if (!email) return
    const operation: AccountOperation = {
      name: 'sending verification email',
      otherwise: 'verificationEmailFailed',
      codes: { 'too-many-requests': 'verificationEmailFailed' },
    }
    await accountOperation(operation, () => this.#auth.sendMail('verifyEmail', email, mailSettings()))
  }

  /** Sets a new password by a mailed link. Answers false when the link is none for this. */
  async confirmPasswordResetFromLink(link: URL | null, password: string): Promise<boolean> {
    const found = emailActionOf(link)
    if (found?.action !== 'resetPassword') return false
    if (!found.code) {
      logWarning('Password reset link missing oobCode parameter')
      return false
    }
    return accountOperation({ name: 'handling password reset link' }, async () => {
      const email = await this.#auth.checkResetCode(found.code)
      await this.#auth.confirmReset(found.code, password)
      logInfo(`Password reset successful for email: ${email}`)
      return true
    })
  }

  /** Confirms an address by a mailed link. */
  async applyVerificationLink(link: URL | null): Promise<void> {
    await accountOperation({ name: 'handling email verification link' }, async () => {
      await this.#auth.applyCode(emailActionOf(link)?.code ?? '')
      await this.reloadCurrentUser()
    })
  }

  /** Whether the address is known to be the person's own; asks again before it says no. */
  async isAccountVerified(): Promise<boolean> {
    if (isReviewAccountEmail(this.currentUser?.email ?? '') || this.currentUser?.emailVerified) return true
    await this.reloadCurrentUser()
    return this.currentUser?.emailVerified ?? false
  }

  async reloadCurrentUser(): Promise<void> {
    if (this.currentUser) await this.#auth.reload().catch((error) => logError('Error refreshing user data', error))
  }

  // The way out

  /** Nobody is signed in afterwards. The next request signs in anonymously again. */
  async signOut(): Promise<void> {
    this.clearPendingCredential()
    await this.#auth.signOut()
    logInfo('User signed out successfully')
  }

  /** Deletes the account with everything that it has. Answers false when the person does not confirm who they are. */
  deleteAccount(): Promise<boolean> {
    return accountOperation({ name: 'deleting user account' }, async () => {
      const user = this.currentUser
      if (!user) throw new LoginRequiredException('No user is currently signed in')
      try {
        await this.#auth.deleteUser()
      } catch (error) {
        if (!(error instanceof PlatformError && error.code === 'requires-recent-login')) throw error
        if (!(await this.#reauthenticateWithProvider(user))) return false
        await this.#auth.deleteUser()
      }
      logInfo(`User account deleted successfully: ${user.uid}`)
      return true
    })
  }

  reauthenticateWithPassword(password: string): Promise<void> {
    const operation: AccountOperation = {
      name: 're-authenticating with password',
      codes: { 'invalid-credential': 'wrongPassword' },
    }
    return accountOperation(operation, async () => {
      const email = this.currentUser?.email
      if (!email) throw new LoginRequiredException('No password account is currently signed in')
      await this.#auth.reauthenticate({ provider: 'password', email, password })
    })
  }

  async #reauthenticateWithProvider(user: User): Promise<boolean> {
    const provider = (['google.com', 'facebook.com'] as const).find((one) => user.providers.includes(one))
    if (!provider) throw new AccountError('recentLoginRequired')
    const credential = await this.#auth.askProvider(provider)
    if (credential) await this.#auth.reauthenticate(credential)
    return credential !== null
  }

  // A method that waits to be linked

  /** Whatever could not be used because its address has an account of another method. */
  get pendingCredential(): PendingCredential | null {
    return this.#waiting.current
  }

  clearPendingCredential(): void {
    this.#waiting.clear()
  }

  /** After a mailed link that was opened in another tab: this one knows the method that waits. Answers what it linked. */
  async connectPendingCredential(): Promise<MethodLabel | null> {
    const method = this.pendingCredential?.providerLabel ?? null
    await accountOperation({ name: 'linking after an email link' }, () => this.#linkPendingCredential('email'))
    return this.pendingCredential ? null : method
  }

  /** Links the waiting method to the account that was signed in to with `label`. */
  async #linkPendingCredential(label: MethodLabel): Promise<void> {
    const [pending, user] = [this.pendingCredential, this.currentUser]
    if (!pending || !user) return
    if (pending.providerLabel === label) return this.clearPendingCredential()
    if (pending.email && user.email) {
      if (pending.email.toLowerCase() !== user.email.toLowerCase())
        throw new AccountError('pendingEmailMismatch', pending.email)
      return this.#linkNow(pending)
    }
    // Nothing shows that both are one person's: they say so themselves. The sign-in does not wait for the answer.
    const account = user.email ?? user.displayName ?? user.uid
    const question = textsOf('common').connectMethodToAccount({ provider: pending.providerLabel, account })
    void showWarningConfirm(question, { harmless: true })
      .then((confirmed) => (confirmed ? this.#linkNow(pending) : this.clearPendingCredential()))
      .catch((error) => errorPresenter().present(error))
  }

  async #linkNow({ credential, providerLabel }: PendingCredential): Promise<void> {
    try {
      await this.#auth.link(credential)
      logInfo(`Linked pending ${providerLabel} credential onto ${this.currentUser?.uid}`)
    } catch (error) {
      if (!(error instanceof PlatformError)) throw error
      if (error.code === 'requires-recent-login') throw new AccountError('recentLoginRequired')
      this.clearPendingCredential()
      if (error.code === 'provider-already-linked') throw new AccountError('providerAlreadyLinked')
      logWarning(`Failed to link pending ${providerLabel} credential: ${error.code}`)
      throw new AccountError('pendingLinkFailed', providerLabel)
    }
    this.clearPendingCredential()
  }

  // Steps that the ways of signing in share

  /** Makes the anonymous account the credential's own, or signs in to the account that the credential has already. */
  async #signInOrLinkCredential(
    credential: Credential,
    label: MethodLabel,
    alreadyExists: readonly ErrorCode[] = [],
  ): Promise<void> {
    const signIn = async () => {
      const { isNewUser } = await this.#enter(() => this.#auth.signIn(credential))
      if (isNewUser) await this.#accountCreated()
    }
    if (!this.currentUser?.isAnonymous) return signIn()
    try {
      await this.#held(() => this.#auth.link(credential))
      await this.#accountCreated()
      logInfo(`Successfully linked anonymous account with ${label}`)
    } catch (error) {
      if (!(error instanceof PlatformError)) throw error
      logWarning(`${label} anonymous link failed: code=${error.code} hasCredential=${error.credential !== undefined}`)
      if (error.code === 'credential-already-in-use' || alreadyExists.includes(error.code)) {
        logWarning(`${label} account already exists, signing in instead of linking`)
        await signIn()
      } else if (error.code === 'email-already-in-use') {
        this.#waiting.stash(credential, error.email, label)
        throw new AccountError('accountExistsWithOtherMethod')
      } else throw error
    }
  }

  /** Noted at once: whoever opens the mail that confirms the address may never come back to this page. */
  async #accountCreated(): Promise<void> {
    this.lastSignInCreatedAccount = true
    await promiseGift().catch((error) => logWarning('The welcome gift could not be noted', error))
  }

  /** Signs in to another account. The anonymous one stays until that has worked, and then hands over what it has. */
  async #enter(signIn: () => Promise<SignIn>): Promise<SignIn> {
    const anonymous = this.currentUser?.isAnonymous ? this.currentUser : null
    const token = anonymous && (await this.#anonymousTokenForMerge(anonymous.uid))
    const result = await this.#held(signIn)
    this.lastSignInCreatedAccount = result.isNewUser
    if (token && result.user.uid !== anonymous?.uid) await mergeAnonymousCredits(token, result.user.uid)
    return result
  }

  async #anonymousTokenForMerge(uid: string): Promise<string | null> {
    try {
      const token = await this.#auth.idToken(true)
      if (!token) logWarning(`Anonymous session ${uid} returned no ID token; its credits will not be merged`)
      return token
    } catch (error) {
      if (!(error instanceof PlatformError)) throw error
      // Without a connection the sign-in fails as well, and the anonymous account stays with what it has.
      if (error.code === 'network-request-failed') throw error
      logWarning(`Anonymous ID token refresh failed (${error.code}); signing in without merging ${uid}`)
      return null
    }
  }

  /** The end of every sign-in from a page of the app. It has happened by now, also when linking fails. */
  async #finishSignIn(label: MethodLabel): Promise<void> {
    logInfo(`${label} sign in successful: ${this.currentUser?.uid}`)
    try {
      await this.#linkPendingCredential(label)
    } finally {
      if (registeredUser()) this.onSignedIn()
    }
  }

  /** A sign-in that worked, but that the browser could not write down, holds until the page closes: it is no failure. */
  async #held(signIn: () => Promise<SignIn>): Promise<SignIn> {
    const before = this.currentUser
    try {
      return await signIn()
    } catch (error) {
      const user = this.currentUser
      const isInMemory = user && user !== before
      if (!(error instanceof PlatformError && error.code === 'keychain-error' && isInMemory)) throw error
      logWarning(`Keychain error occurred but user is authenticated in memory: ${user.uid}`)
      return { user, isNewUser: false }
    }
  }
}

export const authService = service(() => new AuthService())
