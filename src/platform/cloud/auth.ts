/*
 * Describes what the app can ask of a sign-in service and what it gets back; nothing here runs. A
 * `Credential` goes into `signIn`, `link` or `reauthenticate`, and the `SignIn` that comes back
 * names the person whom the shared `user` value holds from then on. `MailSettings` goes along
 * wherever a mail may be sent.
 */
import type { Value } from '@/platform/notifier'

/**
 * Failures are told apart by these strings, not by their message. 'user-not-found', for one, can
 * also mean that nobody is signed in.
 */
export type AuthCode =
  | 'operation-not-allowed'
  | 'keychain-error'
  | 'email-already-in-use'
  | 'credential-already-in-use'
  | 'weak-password'
  | 'invalid-email'
  | 'invalid-credential'
  | 'user-not-found'
  | 'wrong-password'
  | 'user-disabled'
  | 'too-many-requests'
  | 'requires-recent-login'
  | 'user-mismatch'
  | 'provider-already-linked'
  | 'account-exists-with-different-credential'
  | 'invalid-action-code'
  | 'expired-action-code'
  | 'invalid-custom-token'
  | 'custom-token-mismatch'
  | 'unauthorized-domain'
  | 'unverified-email'
  | 'popup-blocked'
  | 'unknown'
/**
 * `provider` alone does not tell the first two shapes apart: the presence of `password` or of
 * `link` does, and that decides how `signIn` proceeds.
 */
export type Credential =
  | { provider: 'password'; email: string; password: string }
  | { provider: 'password'; email: string; link: string }
  | { provider: 'google.com'; idToken: string; accessToken?: string }
  | { provider: 'facebook.com'; accessToken: string }
/**
 * The dates are `Date` objects, which JSON turns into text, so a stored or sent user needs another
 * form.
 */
export interface User {
  uid: string
  email: string | null
  displayName: string | null
  photoUrl: string | null
  phoneNumber: string | null
  isAnonymous: boolean
  emailVerified: boolean
  providers: string[]
  createdAt: Date
  lastSignInAt: Date
}
export interface SignIn {
  user: User
  isNewUser: boolean
}
export interface MailSettings {
  continueUrl: string
  linkDomain?: string
}
export interface Auth {
  user: Value<User | null> // a successful sign-in replaces the session, a failed one leaves it
  signInAnonymously(): Promise<SignIn> // overlapping calls share one account
  signIn(credential: Credential): Promise<SignIn> // a password never creates an account
  signInConfirmed(email: string, password: string, settings: MailSettings): Promise<SignIn> // mails and refuses an unconfirmed address
  signInWithToken(customToken: string): Promise<SignIn>
  createAccount(email: string, password: string): Promise<SignIn>
  link(credential: Credential): Promise<SignIn> // keeps the uid
  reauthenticate(credential: Credential): Promise<SignIn>
  askProvider(provider: 'google.com' | 'facebook.com'): Promise<Credential | null>
  idToken(fresh?: boolean): Promise<string | null>
  reload(): Promise<void>
  rename(displayName: string): Promise<void>
  sendMail(kind: 'signIn' | 'resetPassword' | 'verifyEmail', email: string, settings: MailSettings): Promise<void>
  checkResetCode(code: string): Promise<string> // the account's e-mail address
  confirmReset(code: string, password: string): Promise<void>
  applyCode(code: string): Promise<void>
  deleteUser(): Promise<void>
  signOut(): Promise<void>
}
