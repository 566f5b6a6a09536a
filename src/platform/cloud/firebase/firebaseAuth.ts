/*
 * Runs accounts and sessions on the Firebase SDK and publishes the signed-in user as a plain
 * value. Sign-ins in the main app pass through one method that translates errors, publishes the
 * user and builds the result. Steps that must not touch the current session run in a temporary
 * second app, which is deleted afterwards. The SDK holds the real state; the published user is a
 * copy, renewed on token events and after calls that change the profile.
 */
import { deleteApp, type FirebaseApp, initializeApp } from 'firebase/app'
import * as sdk from 'firebase/auth'
import type { Auth, Credential, MailSettings, SignIn, User } from '@/platform/cloud/auth'
import { asPlatformError, readCredential, translated } from '@/platform/cloud/firebase/firebaseErrors'
import { PlatformError } from '@/platform/errors'
import { ValueNotifier } from '@/platform/notifier'

export class FirebaseAuth implements Auth {
  /**
   * Written only by #show, so that listeners hear of real changes only.
   */
  readonly user = new ValueNotifier<User | null>(null)
  readonly #app: FirebaseApp
  readonly #auth: sdk.Auth
  /**
   * The anonymous sign-in under way, if any; callers that come meanwhile share it.
   */
  #signingIn: Promise<SignIn> | null = null

  private constructor(app: FirebaseApp) {
    this.#app = app
    this.#auth = sdk.getAuth(app)
  }

  /** Resolves when it is known who was signed in before. */
  static async open(app: FirebaseApp): Promise<FirebaseAuth> {
    const auth = new FirebaseAuth(app)
    // Before this resolves currentUser is null even if a stored session exists, so publishing
    // earlier would show a signed-out user for a moment.
    await auth.#auth.authStateReady()
    sdk.onIdTokenChanged(auth.#auth, () => auth.#show())
    auth.#show()
    return auth
  }

  signInAnonymously(): Promise<SignIn> {
    // Two calls at once get the same promise and the same account. It is cleared on success and on
    // failure, so a failed try can be repeated.
    this.#signingIn ??= this.#enter(sdk.signInAnonymously(this.#auth)).finally(() => {
      this.#signingIn = null
    })
    return this.#signingIn
  }

  signIn(credential: Credential): Promise<SignIn> {
    if ('password' in credential)
      return this.#enter(sdk.signInWithEmailAndPassword(this.#auth, credential.email, credential.password))
    if ('link' in credential) return this.#enter(sdk.signInWithEmailLink(this.#auth, credential.email, credential.link))
    return this.#enter(sdk.signInWithCredential(this.#auth, toSdk(credential)))
  }

  /** In an app of its own, as below: nobody is signed in here before the address is known to be confirmed. */
  async signInConfirmed(email: string, password: string, settings: MailSettings): Promise<SignIn> {
    // An error thrown in these steps also ends signInConfirmed, so the sign-in below is reached
    // only with a confirmed address.
    await this.#aside(async (auth) => {
      const { user } = await translated(sdk.signInWithEmailAndPassword(auth, email, password))
      if (user.emailVerified) return
      // A mail that fails to go out is ignored: the caller should hear that the address is
      // unconfirmed, not that sending failed.
      await sdk.sendEmailVerification(user, mailOptions(settings)).catch(() => {})
      throw new PlatformError('unverified-email', 'This address is not confirmed')
    })
    // The session above ended with its app, so the same password signs in a second time, now in
    // the main app.
    return this.signIn({ provider: 'password', email, password })
  }

  signInWithToken(customToken: string): Promise<SignIn> {
    return this.#enter(sdk.signInWithCustomToken(this.#auth, customToken))
  }

  createAccount(email: string, password: string): Promise<SignIn> {
    return this.#enter(sdk.createUserWithEmailAndPassword(this.#auth, email, password))
  }

  /**
   * Being async, this turns the error that #current throws when nobody is signed in into a
   * rejection.
   */
  async link(credential: Credential): Promise<SignIn> {
    return this.#enter(sdk.linkWithCredential(this.#current(), toSdk(credential)))
  }

  async reauthenticate(credential: Credential): Promise<SignIn> {
    return this.#enter(sdk.reauthenticateWithCredential(this.#current(), toSdk(credential)))
  }

  /**
   * The SDK's window signs in at once. That happens in an app of its own, so that the session here stays until the
   * caller has decided to link or to sign in; an account that only this window made goes again.
   */
  async askProvider(provider: 'google.com' | 'facebook.com'): Promise<Credential | null> {
    const Provider = provider === 'google.com' ? sdk.GoogleAuthProvider : sdk.FacebookAuthProvider
    try {
      return await this.#aside(async (auth) => {
        const result = await sdk.signInWithPopup(auth, new Provider())
        const credential = Provider.credentialFromResult(result)
        // The popup has created this account merely by signing in. Left in place, it would own the
        // credential, and linking that to the current user would fail.
        if (sdk.getAdditionalUserInfo(result)?.isNewUser) await result.user.delete()
        return credential && readCredential(credential)
      })
    } catch (error) {
      const { code, message, credential } = asPlatformError(error)
      // Closing the window is a choice and no failure, so the caller gets null.
      if (['popup-closed-by-user', 'cancelled-popup-request', 'user-cancelled'].includes(code)) return null
      if (credential) return credential // signing in with it tells the conflict
      throw new PlatformError(code, message, { cause: error })
    }
  }

  async #aside<T>(steps: (auth: sdk.Auth) => Promise<T>): Promise<T> {
    // Same project, but another name: under the default name initializeApp would give back the
    // main app, and its session would be replaced.
    const app = initializeApp(this.#app.options, `aside ${Date.now()}`)
    try {
      // Kept in memory, the temporary session never reaches the browser's storage.
      const persistence = sdk.inMemoryPersistence
      // initializeAuth, unlike getAuth, brings no popup support of its own; without this
      // signInWithPopup fails.
      const popupRedirectResolver = sdk.browserPopupRedirectResolver
      // The await matters: without it the finally block would delete the app while the steps still
      // run.
      return await steps(sdk.initializeAuth(app, { persistence, popupRedirectResolver }))
    } finally {
      await deleteApp(app)
    }
  }

  async idToken(fresh = false): Promise<string | null> {
    // Gives null when nobody is signed in. With fresh the SDK asks the server even if its cached
    // token is still valid.
    return translated(this.#auth.currentUser?.getIdToken(fresh) ?? Promise.resolve(null))
  }

  async reload(): Promise<void> {
    await translated(this.#current().reload())
    // The SDK changes its user object in place and need not report that through the token
    // listener, so the copy is renewed by hand.
    this.#show()
  }

  async rename(displayName: string): Promise<void> {
    await translated(sdk.updateProfile(this.#current(), { displayName }))
    this.#show()
  }

  /**
   * The first two kinds go to the given address. "verifyEmail" goes to the address of the
   * signed-in user and fails when there is none.
   */
  async sendMail(kind: 'signIn' | 'resetPassword' | 'verifyEmail', email: string, settings: MailSettings) {
    const about = mailOptions(settings)
    if (kind === 'signIn') await translated(sdk.sendSignInLinkToEmail(this.#auth, email, about))
    else if (kind === 'resetPassword') await translated(sdk.sendPasswordResetEmail(this.#auth, email, about))
    else await translated(sdk.sendEmailVerification(this.#current(), about))
  }

  checkResetCode(code: string): Promise<string> {
    return translated(sdk.verifyPasswordResetCode(this.#auth, code))
  }

  confirmReset(code: string, password: string): Promise<void> {
    return translated(sdk.confirmPasswordReset(this.#auth, code, password))
  }

  applyCode(code: string): Promise<void> {
    return translated(sdk.applyActionCode(this.#auth, code))
  }

  async deleteUser(): Promise<void> {
    await translated(this.#current().delete())
  }

  signOut(): Promise<void> {
    return translated(this.#auth.signOut())
  }

  #current(): sdk.User {
    if (!this.#auth.currentUser) throw new PlatformError('user-not-found', 'Nobody is signed in')
    return this.#auth.currentUser
  }

  async #enter(signingIn: Promise<sdk.UserCredential>): Promise<SignIn> {
    const result = await translated(signingIn)
    // Publishes before returning, so a caller that awaits a sign-in already finds the new user in
    // the notifier.
    this.#show()
    return { user: toUser(result.user), isNewUser: sdk.getAdditionalUserInfo(result)?.isNewUser ?? false }
  }

  #show(): void {
    const { currentUser } = this.#auth
    const user = currentUser && toUser(currentUser)
    // toUser builds a new object each time, so identity says nothing and the contents are compared
    // as JSON. A token renewal that leaves the profile as it was therefore sets nothing.
    if (JSON.stringify(user) !== JSON.stringify(this.user.value)) this.user.value = user
  }
}

/**
 * Firebase requires handleCodeInApp for sign-in links; here it is set for all kinds of mail.
 */
const mailOptions = ({ continueUrl, linkDomain }: MailSettings) => ({
  url: continueUrl,
  linkDomain,
  handleCodeInApp: true,
})

/**
 * Copies into plain data, because the SDK's own object changes in place. A missing time becomes
 * the start of 1970.
 */
function toUser(user: sdk.User): User {
  return {
    uid: user.uid,
    email: user.email,
    displayName: user.displayName,
    photoUrl: user.photoURL,
    phoneNumber: user.phoneNumber,
    isAnonymous: user.isAnonymous,
    emailVerified: user.emailVerified,
    providers: user.providerData.map((one) => one.providerId),
    createdAt: new Date(user.metadata.creationTime ?? 0),
    lastSignInAt: new Date(user.metadata.lastSignInTime ?? 0),
  }
}

/**
 * The order of tests tells the shapes apart: a password, then a mail link, then a provider. A
 * provider other than google.com is taken as Facebook.
 */
function toSdk(credential: Credential): sdk.AuthCredential {
  if ('password' in credential) return sdk.EmailAuthProvider.credential(credential.email, credential.password)
  if ('link' in credential) return sdk.EmailAuthProvider.credentialWithLink(credential.email, credential.link)
  return credential.provider === 'google.com'
    ? sdk.GoogleAuthProvider.credential(credential.idToken, credential.accessToken)
    : sdk.FacebookAuthProvider.credential(credential.accessToken)
}
