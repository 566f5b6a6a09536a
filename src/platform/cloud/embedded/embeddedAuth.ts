/*
 * Keeps one person signed in against the embedded backend, across reloads and tabs. Operations
 * that give a session run through `#open`, whose reply `#take` splits: the ID token stays in
 * memory, while `#keep` stores the refresh token and the user and `#show` publishes the user.
 * `#session` changes only in `#keep` and in `#restore`, which picks up what another tab has
 * stored. Since answers arrive late, code after an await checks that the session is still the one
 * it began with.
 */
import type { Auth, Credential, MailSettings, SignIn, User } from '@/platform/cloud/auth'
import type { BackendClient } from '@/platform/cloud/embedded/backendClient'
import { PlatformError } from '@/platform/errors'
import { ValueNotifier } from '@/platform/notifier'
import { oneTabAtATime } from '@/platform/oneTabAtATime'
import type { Preferences } from '@/platform/preferences'

/**
 * All tabs share this entry; under another key, stored sessions would no longer be found.
 */
const sessionKey = 'cloudSession'
/** A token is replaced this long before it ends, so that none ends on its way. */
const renewBeforeMs = 300_000

/**
 * JSON has no dates, so they travel and are stored as milliseconds; `#show` makes `Date` objects
 * of them.
 */
type WireUser = Omit<User, 'createdAt' | 'lastSignInAt'> & { createdAt: number; lastSignInAt: number }
/**
 * `expiresIn` counts seconds. A reply without `refreshToken` leaves the present one in force.
 */
interface SessionReply {
  user: WireUser
  isNewUser: boolean
  idToken: string
  refreshToken?: string
  expiresIn: number
}
/**
 * This is what gets stored. The ID token is left out, so a reloaded page fetches a new one at the
 * first `idToken()`.
 */
interface Session {
  refreshToken: string
  user: WireUser
}

export class EmbeddedAuth implements Auth {
  readonly user = new ValueNotifier<User | null>(null)
  readonly #client: BackendClient
  readonly #preferences: Preferences
  #session: Session | null = null
  /** False while the browser refuses to keep the session: then it lives in this page only. */
  #isKept = true
  #token: { text: string; expiresMs: number } | null = null
  /**
   * The renewal under way, marked with the refresh token it is for, so that it is never handed to
   * the next session.
   */
  #renewing: { refreshToken: string; token: Promise<string | null> } | null = null
  #signingIn: Promise<SignIn> | null = null

  constructor(client: BackendClient, preferences: Preferences) {
    this.#client = client
    this.#preferences = preferences
    // Runs before the listener is set, so `user` is right as soon as the object exists. The
    // storage event reaches only tabs other than the one that wrote.
    this.#restore()
    // Another tab signed in or out: all tabs are one person.
    globalThis.addEventListener?.('storage', () => this.#restore())
  }

  signInAnonymously(): Promise<SignIn> {
    // Tells an account that was here already from one that arrived during the wait. With permanent
    // account A before and after, a new anonymous one is opened; with nobody before and B after, B
    // is returned.
    const before = this.user.value?.uid
    // Two tabs of a first start would otherwise make two accounts, and one of them would be lost.
    this.#signingIn ??= oneTabAtATime('sign-in', async () => {
      // Reads the store itself, since the event about another tab's sign-in may not have arrived
      // yet.
      this.#restore()
      const { value } = this.user
      // Another tab may have signed in while this one waited.
      const isThere = value !== null && (value.isAnonymous || value.uid !== before)
      return isThere ? { user: value, isNewUser: false } : this.#open('anonymous', {})
    }).finally(() => {
      // Also after a failure, or every later call would get the same failed promise.
      this.#signingIn = null
    })
    return this.#signingIn
  }

  signIn(credential: Credential): Promise<SignIn> {
    // Mailed links and provider credentials both take the second way.
    return 'password' in credential
      ? this.#open('signInPassword', { email: credential.email, password: credential.password })
      : this.#open('signInCredential', { credential })
  }

  signInConfirmed(email: string, password: string, settings: MailSettings): Promise<SignIn> {
    return this.#open('signInPassword', { email, password, settings, confirmed: true })
  }

  signInWithToken(token: string): Promise<SignIn> {
    return this.#open('signInCustomToken', { token })
  }

  createAccount(email: string, password: string): Promise<SignIn> {
    return this.#open('signUp', { email, password })
  }

  link(credential: Credential): Promise<SignIn> {
    return this.#open('link', { credential }, true)
  }

  reauthenticate(credential: Credential): Promise<SignIn> {
    return this.#open('reauthenticate', { credential }, true)
  }

  /** The window answers with a credential; closing it is an answer too. */
  askProvider(provider: 'google.com' | 'facebook.com'): Promise<Credential | null> {
    const address = `${this.#client.origin}/__/auth/provider/${provider}`
    // Opened before anything is awaited, because browsers tie a popup to the click that asked for
    // it.
    const opened = window.open(address, 'tavimo-provider', 'popup,width=480,height=680')
    if (!opened) throw new PlatformError('popup-blocked', 'The browser blocked the sign-in window')
    return new Promise((resolve) => {
      const end = (credential: Credential | null) => {
        // Stops both the timer and the listener, whichever of them brought the answer.
        clearInterval(watching)
        removeEventListener('message', receive)
        resolve(credential)
      }
      const receive = (event: MessageEvent) => {
        // Other windows and extensions post messages too; only the opened window, on this page's
        // own origin, counts.
        if (event.source === opened && event.origin === location.origin && event.data?.tavimoCredential)
          end(event.data.tavimoCredential)
      }
      // No event tells that a popup was closed, so it is looked at every 300 ms.
      const watching = setInterval(() => opened.closed && end(null), 300)
      addEventListener('message', receive)
    })
  }

  async idToken(fresh = false): Promise<string | null> {
    if (!this.#session) return null
    // A token valid for 3600 seconds is handed out for 3300 and then replaced.
    if (!fresh && this.#token && this.#token.expiresMs - renewBeforeMs > Date.now()) return this.#token.text
    const { refreshToken } = this.#session
    // Calls for the same session share one renewal, also those that ask for a fresh token.
    if (this.#renewing?.refreshToken !== refreshToken) {
      const renewing = { refreshToken, token: this.#renew(refreshToken) }
      this.#renewing = renewing
      const end = () => {
        // By now the renewal of another session may stand here, and that one must stay.
        if (this.#renewing === renewing) this.#renewing = null
      }
      // Not `finally`: that would make a second promise whose rejection nobody handles. Callers
      // get the failure from `token` itself.
      renewing.token.then(end, end)
    }
    return this.#renewing!.token
  }

  async reload(): Promise<void> {
    const { user } = await this.#client.post<{ user: WireUser }>('/v1/auth/reload', {}, await this.idToken())
    this.#changeUser(user)
  }

  async rename(displayName: string): Promise<void> {
    const reply = this.#client.post<{ user: WireUser }>('/v1/auth/update', { displayName }, await this.idToken())
    this.#changeUser((await reply).user)
  }

  async sendMail(kind: 'signIn' | 'resetPassword' | 'verifyEmail', email: string, settings: MailSettings) {
    const operation = { signIn: 'sendSignInLink', resetPassword: 'sendReset', verifyEmail: 'sendVerification' }[kind]
    // With nobody signed in the token is null and the request goes without one, as a sign-in link
    // needs.
    await this.#client.post(`/v1/auth/${operation}`, { email, settings }, await this.idToken())
  }

  async checkResetCode(oobCode: string): Promise<string> {
    return (await this.#client.post<{ email: string }>('/v1/auth/checkReset', { oobCode })).email
  }

  async confirmReset(oobCode: string, newPassword: string): Promise<void> {
    await this.#client.post('/v1/auth/confirmReset', { oobCode, newPassword })
  }

  async applyCode(oobCode: string): Promise<void> {
    await this.#client.post('/v1/auth/applyCode', { oobCode })
  }

  async deleteUser(): Promise<void> {
    // The server comes first: if it refuses, the person stays signed in here.
    await this.#client.post('/v1/auth/delete', {}, await this.idToken())
    this.#keep(null)
  }

  async signOut(): Promise<void> {
    // Read first, as `#keep(null)` drops it.
    const refreshToken = this.#session?.refreshToken
    this.#keep(null)
    // Signed out here in any case; a server that cannot be reached forgets the session when it is next used.
    if (refreshToken) await this.#client.post('/v1/auth/signOut', { refreshToken }).catch(() => {})
  }

  /** Runs an operation that gives a session. A failed one leaves the old session as it is. */
  async #open(operation: string, body: object, asCaller = false): Promise<SignIn> {
    // Compared by uid, because `idToken()` may renew the refresh token without the person
    // changing.
    const before = this.#session?.user.uid
    const token = asCaller ? await this.idToken() : null
    if (asCaller && !token) throw new PlatformError('user-not-found', 'Nobody is signed in')
    const reply = await this.#client.post<SessionReply>(`/v1/auth/${operation}`, body, token)
    if (this.#session?.user.uid !== before) {
      if (asCaller) throw new PlatformError('aborted', 'Another account was signed in meanwhile')
      // Who has signed in meanwhile did so on purpose, and stays.
      if (operation === 'anonymous' && this.user.value) return { user: this.user.value, isNewUser: false }
    }
    this.#take(reply)
    return { user: this.user.value!, isNewUser: reply.isNewUser }
  }

  async #renew(refreshToken: string): Promise<string | null> {
    // Somebody else may sign in meanwhile.
    const isCurrent = () => this.#session?.refreshToken === refreshToken
    try {
      const reply = await this.#client.post<SessionReply>('/v1/auth/refresh', { refreshToken })
      // An answer for a session that has been replaced is dropped, or it would bring the former
      // person back.
      if (isCurrent()) this.#take(reply)
    } catch (error) {
      const isOver = error instanceof PlatformError && ['user-not-found', 'user-disabled'].includes(error.code)
      // Only a missing or disabled account ends the session; after a lost connection it stays and
      // the caller gets the error.
      if (!isOver) throw error
      if (isCurrent()) this.#keep(null)
    }
    // If the session was replaced, the token of the present one is asked for; if it has ended,
    // that gives null.
    return isCurrent() ? (this.#token?.text ?? null) : this.idToken()
  }

  #take({ user, idToken, refreshToken, expiresIn }: SessionReply): void {
    // Set before `#keep`, which publishes the user: whoever reacts to that already finds the
    // matching token.
    this.#token = { text: idToken, expiresMs: Date.now() + expiresIn * 1000 }
    this.#keep({ user, refreshToken: refreshToken ?? this.#session!.refreshToken })
  }

  #changeUser(user: WireUser): void {
    // The answer may be about somebody who has signed out since.
    if (this.#session?.user.uid === user.uid) this.#keep({ ...this.#session, user })
  }

  #keep(session: Session | null): void {
    // Set before storing is tried, so a refusal by the browser still leaves the person signed in
    // on this page. The operation fails with 'keychain-error' all the same.
    this.#session = session
    if (!session) this.#token = null
    try {
      if (session) this.#preferences.set(sessionKey, JSON.stringify(session))
      else this.#preferences.remove(sessionKey)
      // Storing worked, so `#restore` may trust the entry again.
      this.#isKept = true
    } catch (cause) {
      this.#isKept = false
      this.#show(session)
      throw new PlatformError('keychain-error', 'The browser keeps no sign-in: it lasts until this page closes', {
        cause,
      })
    }
    this.#show(session)
  }

  #restore(): void {
    // The store does not hold this page's session then, and reading it would sign the person out.
    if (!this.#isKept) return
    const stored = this.#preferences.get(sessionKey)
    const session = typeof stored === 'string' ? (JSON.parse(stored) as Session) : null
    // Storage events come for other entries too. Without this, each would throw away a valid ID
    // token and cause a renewal.
    if (JSON.stringify(session) === JSON.stringify(this.#session)) return
    this.#session = session
    this.#token = null
    this.#show(session)
  }

  #show(session: Session | null): void {
    const user = session && {
      ...session.user,
      createdAt: new Date(session.user.createdAt),
      lastSignInAt: new Date(session.user.lastSignInAt),
    }
    // The same person with the same facts is no news.
    if (JSON.stringify(user) !== JSON.stringify(this.user.value)) this.user.value = user
  }
}
