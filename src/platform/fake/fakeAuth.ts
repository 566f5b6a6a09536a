/*
 * Plays the sign-in service in memory: it keeps accounts by uid, checks credentials against them
 * and throws a PlatformError with an AuthCode when one is refused. A successful sign-in or link
 * ends in #enter(), which publishes the account's user through `user`. Mails are not sent but
 * collected, and the code inside a mail's link is later redeemed by signIn(), link(),
 * confirmReset() or applyCode(). An account's `user` object is replaced on a change, not edited,
 * so a User handed out earlier keeps its old facts.
 */
import type { Auth, AuthCode, Credential, SignIn, User } from '@/platform/cloud/auth'
import { PlatformError } from '@/platform/errors'
import { ValueNotifier } from '@/platform/notifier'

export interface FakeMail {
  kind: 'signIn' | 'resetPassword' | 'verifyEmail'
  email: string
  link: string
}

interface Account {
  user: User
  password: string | null
  /**
   * When the person last proved who they are, in milliseconds. Unless the account is anonymous,
   * linking and deleting are refused once this is too old.
   */
  provenMs: number
}

const emailPattern = /^\S+@\S+\.\S+$/
const recentMs = 300_000
const fail = (code: AuthCode, about?: { email: string; credential: Credential }) =>
  new PlatformError(code, `The fake cloud says ${code}`, about)

/**
 * Accounts in memory with the answers of the real ones. A provider's token is the e-mail address of the person who
 * signed in there; an ID token is "token of" and the uid.
 */
export class FakeAuth implements Auth {
  readonly user = new ValueNotifier<User | null>(null)
  readonly accounts = new Map<string, Account>()
  readonly mails: FakeMail[] = []
  /** What the provider's window answers next; null when the person closes it. */
  providerAnswer: Credential | null = null
  /** Runs when an account begins, and when it ends. */
  onCreated: (uid: string) => void = () => {}
  onDeleted: (uid: string) => void = () => {}
  readonly #codes = new Map<string, FakeMail>()
  #signingIn: Promise<SignIn> | null = null

  signInAnonymously(): Promise<SignIn> {
    // Calls that arrive before the first has settled share its promise, so two at once cannot
    // create two guests. A guest who is already signed in gets the same account again, with
    // isNewUser false.
    this.#signingIn ??= Promise.resolve()
      .then(() => (this.user.value?.isAnonymous ? this.#enter(this.#own()) : this.#enter(this.#create({}), true)))
      .finally(() => {
        this.#signingIn = null
      })
    return this.#signingIn
  }

  async signIn(credential: Credential): Promise<SignIn> {
    const email = emailOf(credential)
    const holder = this.#byEmail(email)
    if ('password' in credential) {
      if (!holder) throw fail('user-not-found')
      // An account that never got a password holds null and so answers 'wrong-password' to any
      // password.
      if (holder.password !== credential.password) throw fail('wrong-password')
      return this.#enter(holder)
    }
    if ('link' in credential) {
      this.#use('signIn', credential.link, email)
      if (!holder) return this.#enter(this.#create({ email, emailVerified: true, providers: ['password'] }), true)
      holder.user = { ...holder.user, emailVerified: true }
      return this.#enter(holder)
    }
    // A matching address alone does not open the account: the provider must be among its own. The
    // error carries address and credential, so the caller can link them after signing in another
    // way.
    if (holder && !holder.user.providers.includes(credential.provider))
      throw fail('account-exists-with-different-credential', { email, credential })
    if (holder) return this.#enter(holder)
    return this.#enter(this.#create({ email, emailVerified: true, providers: [credential.provider] }), true)
  }

  async signInConfirmed(email: string, password: string): Promise<SignIn> {
    const holder = this.#byEmail(readEmail(email))
    // Only the right password for an unverified address triggers a new mail; a wrong one or an
    // unknown address falls through to signIn(), which refuses it.
    if (holder?.password === password && !holder.user.emailVerified) {
      await this.sendMail('verifyEmail', email)
      throw fail('unverified-email')
    }
    return this.signIn({ provider: 'password', email, password })
  }

  async signInWithToken(customToken: string): Promise<SignIn> {
    const account = this.accounts.get(customToken.replace('custom ', ''))
    if (!account) throw fail('invalid-custom-token')
    return this.#enter(account)
  }

  async createAccount(email: string, password: string): Promise<SignIn> {
    const address = readEmail(email)
    if (this.#byEmail(address)) throw fail('email-already-in-use')
    if (password.length < 8) throw fail('weak-password')
    const account = this.#create({ email: address, providers: ['password'] })
    account.password = password
    return this.#enter(account, true)
  }

  /**
   * Adds a way of signing in to the current account, which keeps its uid; a guest becomes a full
   * account this way. Every check that can fail comes before the first change, so a refusal leaves
   * the account as it was.
   */
  async link(credential: Credential): Promise<SignIn> {
    const account = this.#own()
    if (!account.user.isAnonymous) this.#requireRecent(account)
    const email = emailOf(credential)
    if ('password' in credential && credential.password.length < 8) throw fail('weak-password')
    const holder = this.#byEmail(email)
    if (holder && holder !== account) {
      // Another account holds the address: with the same provider the credential itself is taken,
      // otherwise only the address is.
      const isSame = credential.provider !== 'password' && holder.user.providers.includes(credential.provider)
      throw fail(isSame ? 'credential-already-in-use' : 'email-already-in-use', { email, credential })
    }
    if (account.user.providers.includes(credential.provider)) throw fail('provider-already-linked')
    if ('link' in credential) this.#use('signIn', credential.link, email)
    if ('password' in credential) account.password = credential.password
    // A guest linking a password gets the address unverified, while a mail link or a provider
    // verifies it. An account that already has an address keeps it.
    account.user = {
      ...account.user,
      email: account.user.email ?? email,
      isAnonymous: false,
      emailVerified: account.user.emailVerified || !('password' in credential),
      providers: [...account.user.providers, credential.provider],
    }
    return this.#enter(account)
  }

  async reauthenticate(credential: Credential): Promise<SignIn> {
    const account = this.#own()
    if (account.user.email !== emailOf(credential)) throw fail('user-mismatch')
    if ('password' in credential && credential.password !== account.password) throw fail('wrong-password')
    // #enter() renews this time only when the user changes, so it has to be set here.
    account.provenMs = Date.now()
    return this.#enter(account)
  }

  async askProvider(): Promise<Credential | null> {
    return this.providerAnswer
  }

  async idToken(): Promise<string | null> {
    return this.user.value && `token of ${this.user.value.uid}`
  }

  async reload(): Promise<void> {
    this.user.value = this.#own().user
  }

  async rename(displayName: string): Promise<void> {
    const account = this.#own()
    account.user = { ...account.user, displayName }
    this.user.value = account.user
  }

  async sendMail(kind: FakeMail['kind'], email: string): Promise<void> {
    const address = readEmail(email)
    if (kind === 'resetPassword' && !this.#byEmail(address)) throw fail('user-not-found')
    const code = `code${this.#codes.size + 1}`
    // The inner address is encoded so that its own '&' does not split the outer query; #use()
    // unwraps it again.
    const inner = encodeURIComponent(`https://tavimo.test/?mode=${kind}&oobCode=${code}`)
    const mail = { kind, email: address, link: `https://tavimo.test/__/auth/links?link=${inner}` }
    this.#codes.set(code, mail)
    this.mails.push(mail)
  }

  async checkResetCode(code: string): Promise<string> {
    return this.#codeFor('resetPassword', code).email
  }

  async confirmReset(code: string, password: string): Promise<void> {
    const { email } = this.#codeFor('resetPassword', code)
    // Checked before the code is deleted, so a weak password does not use it up.
    if (password.length < 8) throw fail('weak-password')
    this.#codes.delete(code)
    this.#byEmail(email)!.password = password
  }

  async applyCode(code: string): Promise<void> {
    const account = this.#byEmail(this.#codeFor('verifyEmail', code).email)!
    this.#codes.delete(code)
    // Changes the stored account only: `user` shows the verified address after reload() or the
    // next sign-in.
    account.user = { ...account.user, emailVerified: true }
  }

  async deleteUser(): Promise<void> {
    const account = this.#own()
    if (!account.user.isAnonymous) this.#requireRecent(account)
    this.accounts.delete(account.user.uid)
    this.onDeleted(account.user.uid)
    this.user.value = null
  }

  async signOut(): Promise<void> {
    this.user.value = null
  }

  #create(facts: Partial<User>): Account {
    const now = new Date()
    const user: User = {
      uid: `user${this.accounts.size + 1}`,
      email: null,
      displayName: null,
      photoUrl: null,
      phoneNumber: null,
      isAnonymous: !facts.email,
      emailVerified: false,
      providers: [],
      createdAt: now,
      lastSignInAt: now,
      ...facts,
    }
    const account = { user, password: null, provenMs: now.getTime() }
    this.accounts.set(user.uid, account)
    // Runs before #enter() publishes the user, so whatever it sets up is there when listeners hear
    // of the account.
    this.onCreated(user.uid)
    return account
  }

  #enter(account: Account, isNewUser = false): SignIn {
    if (this.user.value?.uid !== account.user.uid) account.provenMs = Date.now()
    this.user.value = account.user
    return { user: account.user, isNewUser }
  }

  #own(): Account {
    const account = this.accounts.get(this.user.value?.uid ?? '')
    if (!account) throw fail('user-not-found')
    return account
  }

  #requireRecent({ provenMs }: Account): void {
    // With 300,000 ms the limit is five minutes: a proof 299 seconds old passes, one 301 seconds
    // old does not.
    if (provenMs < Date.now() - recentMs) throw fail('requires-recent-login')
  }

  #byEmail(email: string): Account | undefined {
    return [...this.accounts.values()].find(({ user }) => user.email === email)
  }

  #use(kind: FakeMail['kind'], link: string, email: string): void {
    // Accepts the whole link from the mail or the inner one alone. The code is spent only when
    // kind and address match.
    const inner = new URL(link).searchParams.get('link') ?? link
    const code = new URL(inner).searchParams.get('oobCode') ?? ''
    if (this.#codeFor(kind, code).email !== email) throw fail('invalid-email')
    this.#codes.delete(code)
  }

  #codeFor(kind: FakeMail['kind'], code: string): FakeMail {
    const mail = this.#codes.get(code)
    // An unknown or spent code gives undefined here and fails like one of the wrong kind.
    if (mail?.kind !== kind) throw fail('invalid-action-code')
    return mail
  }
}

function readEmail(text: string): string {
  const email = text.trim().toLowerCase()
  if (!emailPattern.test(email)) throw fail('invalid-email')
  return email
}

function emailOf(credential: Credential): string {
  if (credential.provider === 'password') return readEmail(credential.email)
  const token = 'idToken' in credential ? credential.idToken : credential.accessToken
  if (!emailPattern.test(token)) throw fail('invalid-credential')
  return token
}
