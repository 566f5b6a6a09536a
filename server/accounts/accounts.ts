/*
 * Turns a proof of who somebody is into a session and a signed ID token, and handles what an
 * account's owner may do with it. Operations in the open record need no ID token; those in the own
 * record get the caller that verify has read from one. A password, a mailed link or a provider's
 * token leads to an account row, then #signIn opens a session and #reply signs the token for it.
 * Slow work such as hashing happens before a transaction, and what may have changed meanwhile is
 * checked again inside it. Ending a session makes its ID tokens useless at once, since verify asks
 * for the session too.
 */
import { setImmediate } from 'node:timers/promises'
import type { AccountRow, AccountTable, Identity, NewAccount } from '@server/accounts/accountTable'
import { ActionCodes, codeOfLink } from '@server/accounts/actionCodes'
import type { Device } from '@server/accounts/device'
import type { Mailer, MailKind } from '@server/accounts/mailer'
import { AccountTries, Attempts, hashPassword, isPassword } from '@server/accounts/passwords'
import { type Session, Sessions } from '@server/accounts/sessions'
import type { Caller, Signer } from '@server/accounts/tokens'
import type { Database } from '@server/database'
import { idLetters } from '@server/ids'
import { PlatformError } from '@/platform/errors'

const idTokenMs = 3_600_000
/** Deleting an account or adding a way into it needs a credential that was shown this recently. */
const recentMs = 300_000
/**
 * Both the time over which the mails of one network address are counted and the life of a custom
 * token.
 */
const quarterHourMs = 900_000
const dayMs = 86_400_000
const emailPattern = /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>".]+$/

export type Body = Record<string, unknown>

/** What an operation knows of its request beside the body. */
export interface Asker {
  /** Where the asking page lives: mailed links open the same app. */
  origin: string
  /** The network address that asks. */
  address: string
  device: Pick<Device, 'id' | 'knows'>
}

/**
 * What the accounts are built on, and the hooks by which the rest of the server takes part. A hook
 * that throws within a transaction makes the operation around it fail.
 */
interface Needs {
  database: Database
  table: AccountTable
  signer: Signer
  mailer: Mailer
  /** Gives a new account the documents that every account has. Runs in the transaction that makes it. */
  equip(uid: string, referralCode: string): void
  /** This address had the gifts of a new account before. Runs in the transaction that gives it an account again. */
  withholdGifts(uid: string): void
  /** Removes everything else that these accounts own. Runs in the transaction that deletes them. */
  clear(uids: string[]): void
  onSessionEnded(session: string): void
}

/** Accounts, their sessions, and the ways into them. */
export class Accounts {
  readonly #needs: Needs
  readonly #database: Database
  readonly #table: AccountTable
  readonly #sessions: Sessions
  readonly #codes: ActionCodes
  /**
   * Counted by account: five tries for one asker, and a hundred for strangers together. A device
   * that the account knows can still get in after those hundred.
   */
  readonly #passwordTries = new AccountTries(5, 100)
  /**
   * Counted by account, or by address where there is no account yet.
   */
  readonly #mails = new AccountTries(10, 50)
  /** A whole school may share one network address; somebody who mails the world may not. */
  readonly #mailsOfAsker = new Attempts(100, quarterHourMs)

  constructor(needs: Needs) {
    this.#needs = needs
    this.#database = needs.database
    this.#table = needs.table
    this.#sessions = new Sessions(needs.database, needs.onSessionEnded)
    this.#codes = new ActionCodes(needs.database)
  }

  /** Who sent this ID token. */
  verify(token: unknown): Caller {
    // A valid signature is not enough: the token lives for an hour, but its session may have ended
    // sooner.
    const caller = this.#needs.signer.read('id', token) as Caller | null
    if (!caller || !this.#sessions.isOpen(caller.session)) throw new PlatformError('unauthenticated', 'Sign in first')
    return caller
  }

  /** The account of an anonymous ID token, also after its session has ended. */
  anonymousUid(token: unknown): string {
    const caller = this.#needs.signer.read('id', token) as Caller | null
    // The token tells what was true when it was signed. The table is asked as well, because the
    // guest may have linked a way in since then, or may be gone.
    if (!caller?.anonymous || !this.#table.isAnonymous(caller.uid))
      throw new PlatformError('invalid-argument', 'This is not the token of an anonymous account')
    return caller.uid
  }

  // The operations of /v1/auth that need no ID token.

  readonly open: Record<string, (body: Body, asker: Asker) => unknown> = {
    anonymous: (_body, asker) => this.#signIn(this.#create({}, asker), true),

    signUp: async ({ email, password }, asker) => {
      const address = readEmail(email)
      // Spares the slow hash when the address is plainly taken.
      if (this.#table.byEmail(address)) throw new PlatformError('email-already-in-use', 'This address has an account')
      const hash = await hashPassword(password, asker.address)
      return this.#database.transact(() => {
        // Asked again, since somebody else may have registered the address while the hash was
        // being made.
        if (this.#table.byEmail(address)) throw new PlatformError('email-already-in-use', 'This address has an account')
        return this.#signIn(this.#create({ email: address, password: hash }, asker), true)
      })
    },

    /** An address that must be confirmed and is not gets another mail: the first may be long out of date. */
    signInPassword: async ({ email, password, confirmed }, asker) => {
      // The password comes first: whoever does not know it learns nothing about the confirmation
      // and causes no mail.
      const account = await this.#checkPassword(email, password, asker)
      if (confirmed && !account.email_verified) {
        // A mail that fails, also because too many were asked for, is just logged. The app still
        // gets to hear the real reason, which is the unconfirmed address.
        await this.#mail('verifyEmail', account.email!, asker).catch((error) =>
          console.error('No mail went out', error),
        )
        throw new PlatformError('unverified-email', 'This address is not confirmed')
      }
      return this.#signIn(account)
    },

    signInCredential: async ({ credential }, asker) => {
      const { provider, email, password, link } = readCredential(credential)
      if (provider === 'password' && link === undefined)
        return this.#signIn(await this.#checkPassword(email, password, asker))
      if (provider === 'password') return this.#signInByLink(email, link)
      const identity = this.#readIdentity(credential)
      // The provider's own id for the person decides, so they are recognised even if their address
      // there has changed.
      const known = this.#table.byIdentity(identity.provider, identity.subject)
      if (known) return this.#signIn(known)
      // Accounts are never joined by their address: whoever holds it decides, by linking after a sign-in.
      if (this.#table.byEmail(identity.email))
        throw conflict('account-exists-with-different-credential', identity, credential)
      // The spread gives the new row its address and name; the identity itself makes the table
      // store the provider as the way in, instead of a password.
      return this.#signIn(this.#create({ ...identity, verified: true, identity }, asker), true)
    },

    signInCustomToken: ({ token }) => {
      const content = this.#needs.signer.read('custom', token)
      if (!content) throw new PlatformError('invalid-custom-token', 'This token is not valid')
      // If the account was deleted after the token was made, this throws user-not-found.
      return this.#signIn(this.#table.existing(content.uid as string))
    },

    refresh: ({ refreshToken }) => {
      const session = this.#sessions.byRefreshToken(refreshToken)
      if (!session) throw new PlatformError('user-not-found', 'This session has ended')
      // The time of proof comes from the session, so a refresh does not make an old sign-in
      // recent. The app gets the same refresh token back.
      return this.#reply(session, String(refreshToken))
    },

    signOut: ({ refreshToken }) => {
      const session = this.#sessions.byRefreshToken(refreshToken)
      // An unknown or ended token gets the same empty answer, so signing out twice does no harm.
      if (session) this.#sessions.end(session.id)
      return {}
    },

    // Needs no account: the link makes one when it is opened.
    sendSignInLink: ({ email }, asker) => this.#mail('signIn', readEmail(email), asker),

    sendReset: ({ email }, asker) => {
      const address = readEmail(email)
      if (!this.#table.byEmail(address)) throw new PlatformError('user-not-found', 'This address has no account')
      return this.#mail('resetPassword', address, asker)
    },

    // Looks at the code without using it up, so the app can show the address before a new password
    // is typed.
    checkReset: ({ oobCode }) => ({ email: this.#codes.check('resetPassword', oobCode) }),

    confirmReset: async ({ oobCode, newPassword }, asker) => {
      const account = this.#table.byEmail(this.#codes.check('resetPassword', oobCode))
      if (!account) throw new PlatformError('invalid-action-code', 'The account of this link is gone')
      if (account.disabled) throw new PlatformError('user-disabled', 'This account is disabled')
      // Comes before the code is spent: a password that is refused here leaves the mailed link
      // usable.
      const hash = await hashPassword(newPassword, asker.address)
      this.#database.transact(() => {
        // The hash took time, and another request may have used the same code meanwhile. Without
        // this second look one code could set two passwords.
        this.#codes.check('resetPassword', oobCode)
        this.#codes.use(oobCode)
        // Has to come before the new password is stored, because it clears the password of an
        // account whose mailbox was not shown before.
        this.#showMailbox(account)
        this.#table.change(account.uid, { password: hash })
        this.#table.addIdentity(account.uid, 'password', account.email!)
        // Also ends the sessions of accounts whose mailbox was shown long ago, which #showMailbox
        // leaves alone.
        this.#sessions.endAllOf(account.uid)
      })
      // Whoever forgot the password has probably used up their tries; the new one should work
      // right away.
      this.#passwordTries.forget(account.uid, asker)
      return {}
    },

    applyCode: ({ oobCode }) => {
      const account = this.#table.byEmail(this.#codes.check('verifyEmail', oobCode))
      if (!account) throw new PlatformError('invalid-action-code', 'The account of this link is gone')
      this.#database.transact(() => {
        this.#codes.use(oobCode)
        this.#table.change(account.uid, { email_verified: 1, mailbox_shown: 1 })
      })
      return {}
    },
  }

  // Those that act on the caller's own account.

  readonly own: Record<string, (caller: Caller, body: Body, asker: Asker) => unknown> = {
    link: async (caller, { credential }, asker) => {
      const { provider, email, password, link } = readCredential(credential)
      // Guests are spared this, as they have no credential that they could show once more.
      if (!caller.anonymous) requireRecent(caller)
      if (provider !== 'password') return this.#linkIdentity(caller, this.#readIdentity(credential), credential)
      const address = link === undefined ? readEmail(email) : this.#checkSignInLink(email, link)
      // A link brings no password, so there is nothing to hash, and null keeps apart the two cases
      // below.
      const hash = link === undefined ? await hashPassword(password, asker.address) : null
      return this.#database.transact(() => {
        const account = this.#table.existing(caller.uid)
        const holder = this.#table.byEmail(address)
        // The caller's own address is no conflict: that is how a password is added to an account
        // that came from a provider.
        if (holder && holder.uid !== account.uid) throw conflict('email-already-in-use', { email: address }, credential)
        if (account.password && hash) throw new PlatformError('provider-already-linked', 'There is a password already')
        if (account.email && account.email !== address)
          throw new PlatformError('invalid-credential', 'This account has another e-mail address')
        if (link !== undefined) {
          // Spent after the checks above, so a link that is refused for one of those reasons has
          // not been used up.
          this.#codes.use(codeOfLink(link))
          this.#table.change(account.uid, { email_verified: 1, mailbox_shown: 1 })
        }
        // The account gets its first address here, so this is the moment to see whether that
        // address had the gifts before.
        if (!account.email) this.#checkGifts(account.uid, address)
        // Linking by mail keeps whatever password there is.
        this.#table.change(account.uid, { email: address, password: hash ?? account.password })
        this.#table.addIdentity(account.uid, 'password', address)
        // The old token of a guest still says anonymous, so a new one is needed. The time of proof
        // stays as it was, because adding a way in is not a fresh sign-in.
        return this.#renew(caller, caller.provenMs)
      })
    },

    reauthenticate: async (caller, { credential }, asker) => {
      const { provider, email, password, link } = readCredential(credential)
      let account: AccountRow | undefined
      if (provider !== 'password') {
        const identity = this.#readIdentity(credential)
        account = this.#table.byIdentity(identity.provider, identity.subject)
      } else if (link !== undefined) {
        account = this.#table.byEmail(this.#checkSignInLink(email, link))
        // A link for somebody else's account fails below without being used up.
        if (account?.uid === caller.uid) this.#codes.use(codeOfLink(link))
      } else {
        account = this.#table.byEmail(readEmail(email))
        // The password is tried for the caller's own account alone, so nobody can spend another
        // account's tries from here.
        if (account?.uid === caller.uid) await this.#checkPassword(email, password, asker)
      }
      // An unknown address ends here too, since no account is not the caller's either.
      if (account?.uid !== caller.uid) throw new PlatformError('user-mismatch', 'This belongs to another account')
      return this.#renew(caller, Date.now())
    },

    reload: (caller) => ({ user: this.#user(this.#table.existing(caller.uid)) }),

    update: (caller, { displayName }) => {
      if (typeof displayName !== 'string' || displayName.length > 200)
        throw new PlatformError('invalid-argument', 'A name has at most 200 characters')
      this.#table.change(caller.uid, { name: displayName })
      return { user: this.#user(this.#table.existing(caller.uid)) }
    },

    sendVerification: (caller, _body, asker) => {
      const { email } = this.#table.existing(caller.uid)
      if (!email) throw new PlatformError('invalid-email', 'This account has no e-mail address')
      return this.#mail('verifyEmail', email, asker)
    },

    delete: (caller) => {
      if (!caller.anonymous) requireRecent(caller)
      this.#database.transact(() => {
        // Read before the row is removed. Guests have no address, so for them nothing is marked.
        const { email } = this.#table.existing(caller.uid)
        if (email) {
          this.#needs.mailer.forget(email)
          // Stays behind after the deletion, as a mark instead of the address. Someone who deletes
          // the same address for a second time finds the mark there already.
          this.#database.run('INSERT OR IGNORE INTO gifted_addresses (hash) VALUES (?)', this.#markOf(email))
        }
        this.#remove(caller.uid)
      })
      return {}
    },
  }

  /**
   * Removes guests whom nobody can open any more, a day after that began: whoever has just signed out may still take along
   * what they had.
   */
  async removeLeftGuests(): Promise<void> {
    // One short query for each letter that an id can begin with, instead of one long query that
    // would hold up the server.
    for (const letter of idLetters) {
      this.#table.noteLeftGuests(letter)
      await setImmediate() // others are answered between
    }
    // The table gives at most 1000 at a time; further ones wait for the next call. Each goes in a
    // transaction of its own, so a failure does not bring back those removed before it.
    for (const uid of this.#table.guestsLeftBefore(Date.now() - dayMs)) {
      this.#database.transact(() => this.#remove(uid))
      await setImmediate()
    }
  }

  #remove(account: string): void {
    // Accounts merged into this one go along with it. They are listed first, because the list is
    // read from rows that are deleted below.
    const uids = [account, ...this.#table.mergedInto(account)]
    this.#needs.clear(uids)
    for (const uid of uids) {
      this.#sessions.endAllOf(uid)
      this.#table.remove(uid)
    }
  }

  /** A token that signs in the account of this address, made on first use. */
  customToken(email: string): { customToken: string; uid: string; email: string } {
    // Made without an asker, so no network is noted for it. Later calls find the same account by
    // its address.
    const { uid } = this.#table.byEmail(email) ?? this.#create({ email, verified: true })
    return { customToken: this.#needs.signer.token('custom', { uid }, quarterHourMs), uid, email }
  }

  async #checkPassword(email: unknown, password: unknown, asker: Asker): Promise<AccountRow> {
    const account = this.#table.byEmail(readEmail(email))
    if (!account) throw new PlatformError('user-not-found', 'This address has no account')
    // Counted before the slow check, or many guesses sent at once would all pass before the first
    // one was found wrong.
    this.#passwordTries.take(account.uid, asker)
    // The stored password is null for accounts that have none, and these answer with
    // wrong-password like the others.
    if (!(await isPassword(password, account.password, asker.address)))
      throw new PlatformError('wrong-password', 'The password is wrong')
    // A success clears the count, so a few typing errors do not add up over the day.
    this.#passwordTries.forget(account.uid, asker)
    return account
  }

  /**
   * Checks without using up the code: whoever calls this has to spend it once the rest has
   * succeeded.
   */
  #checkSignInLink(email: unknown, link: unknown): string {
    const address = readEmail(email)
    if (this.#codes.check('signIn', codeOfLink(link)) !== address)
      throw new PlatformError('invalid-email', 'This link was sent to another address')
    return address
  }

  #signInByLink(email: unknown, link: unknown) {
    const address = this.#checkSignInLink(email, link)
    return this.#database.transact(() => {
      // Nothing is awaited between the check above and this line, so no other request can slip in
      // with the same code.
      this.#codes.use(codeOfLink(link))
      const account = this.#table.byEmail(address)
      // The mailbox counts as shown from the start, so a later link does not take away a password
      // that the owner adds.
      if (!account) return this.#signIn(this.#create({ email: address, verified: true, mailboxShown: true }), true)
      this.#showMailbox(account)
      return this.#signIn(this.#table.existing(account.uid))
    })
  }

  /**
   * The person holds the mailbox. Whoever made the account before without showing that may be somebody else, who
   * registered this address to wait for its owner: their ways in end here.
   */
  #showMailbox(account: AccountRow): void {
    // Taken once in the life of an account, as the mark is set below. Example: someone signs up
    // with a password, then the owner opens a mailed link. The uid stays, but the password is
    // cleared and the earlier sessions end.
    if (!account.mailbox_shown) {
      this.#table.removeProviders(account.uid)
      this.#table.change(account.uid, { password: null })
      this.#sessions.endAllOf(account.uid)
    }
    this.#table.change(account.uid, { email_verified: 1, mailbox_shown: 1 })
    // Without an identity the account would count as a guest's, and it may just have lost its
    // others.
    this.#table.addIdentity(account.uid, 'password', account.email!)
  }

  #linkIdentity(caller: Caller, identity: Identity, credential: unknown) {
    return this.#database.transact(() => {
      const holder = this.#table.byIdentity(identity.provider, identity.subject)
      // An identity that the caller already has passes here and is refused by the next check
      // instead.
      if (holder && holder.uid !== caller.uid) throw conflict('credential-already-in-use', identity, credential)
      // One identity for each provider: a second Google account cannot be linked beside the first.
      if (this.#table.providersOf(caller.uid).includes(identity.provider))
        throw new PlatformError('provider-already-linked', 'This sign-in method is linked already')
      const account = this.#table.existing(caller.uid)
      const addressHolder = this.#table.byEmail(identity.email)
      // Applies even if the caller keeps another address, so that an identity does not point to
      // one account while its address belongs to another.
      if (addressHolder && addressHolder.uid !== caller.uid)
        throw conflict('email-already-in-use', identity, credential)
      this.#table.addIdentity(caller.uid, identity.provider, identity.subject)
      // An account with an address keeps it. One without takes the provider's, and the provider's
      // name if it has none of its own.
      if (!account.email) {
        this.#checkGifts(caller.uid, identity.email)
        this.#table.change(caller.uid, {
          email: identity.email,
          email_verified: 1,
          name: account.name ?? identity.name,
        })
      }
      return this.#renew(caller, caller.provenMs)
    })
  }

  #create(about: NewAccount, asker?: Asker): AccountRow {
    // Several callers are in a transaction already, so transact has to bear being nested. The row,
    // its documents and the check of the gifts belong together.
    return this.#database.transact(() => {
      const network = asker && this.#needs.signer.sign(`network ${asker.address}`)
      const account = this.#table.add({ ...about, network })
      this.#needs.equip(account.uid, account.referral_code)
      if (account.email) this.#checkGifts(account.uid, account.email)
      return account
    })
  }

  /** Whoever deletes an account and makes it again is no new person. */
  #checkGifts(uid: string, email: string): void {
    if (!this.#database.get('SELECT 1 FROM gifted_addresses WHERE hash = ?', this.#markOf(email))) return
    // Uses up the one gift of this account, so a later claim finds it taken.
    this.#table.claimGift(uid)
    this.#needs.withholdGifts(uid)
  }

  /** Tells an address again, and nobody which one it is. */
  #markOf(email: string): string {
    // The same address has to give the same mark each time, or the lookup would fail. The word in
    // front keeps these marks apart from those made for networks.
    return this.#needs.signer.sign(`gifted ${email}`)
  }

  #signIn({ uid, disabled }: AccountRow, isNewUser = false) {
    // Comes before anything is written, so a disabled account gets neither a session nor a new
    // sign-in time.
    if (disabled) throw new PlatformError('user-disabled', 'This account is disabled')
    const { session, refreshToken } = this.#database.transact(() => {
      this.#table.change(uid, { signed_in_ms: Date.now() })
      return this.#sessions.open(uid)
    })
    return this.#reply(session, refreshToken, isNewUser)
  }

  /** The same session with a token that tells what changed. */
  #renew({ uid, session: id }: Caller, provenMs: number) {
    this.#sessions.prove(id, provenMs)
    return this.#reply({ id, uid, proven_ms: provenMs })
  }

  /** Without a refresh token the app keeps the one it has. */
  #reply({ id, uid, proven_ms: provenMs }: Session, refreshToken?: string, isNewUser = false) {
    // Reads the row anew, so the answer tells what the operation has just changed. The check below
    // also stops a disabled account from refreshing a session that is still open.
    const account = this.#table.existing(uid)
    if (account.disabled) throw new PlatformError('user-disabled', 'This account is disabled')
    const user = this.#user(account)
    const content = { uid, session: id, anonymous: user.isAnonymous, provenMs }
    const idToken = this.#needs.signer.token('id', content, idTokenMs)
    // The app counts in seconds: 3,600,000 milliseconds become 3600.
    return { user, isNewUser, idToken, refreshToken, expiresIn: idTokenMs / 1000 }
  }

  /**
   * What the app may see of a row; the password stays here. Having no identities is what makes a
   * guest, the same rule that the table uses.
   */
  #user(account: AccountRow) {
    const providers = this.#table.providersOf(account.uid)
    return {
      uid: account.uid,
      email: account.email,
      displayName: account.name,
      photoUrl: null,
      phoneNumber: null,
      isAnonymous: providers.length === 0,
      emailVerified: account.email_verified === 1,
      providers,
      createdAt: account.created_ms,
      lastSignInAt: account.signed_in_ms,
    }
  }

  #readIdentity(credential: unknown): Identity {
    const { provider, idToken, accessToken } = readCredential(credential)
    // Either token will do, as long as the server's own signer reads it as a provider's. The
    // provider named inside must be the one that the request claims.
    const identity = this.#needs.signer.read('provider', idToken ?? accessToken) as unknown as Identity | null
    if (!identity || identity.provider !== provider)
      throw new PlatformError('invalid-credential', 'This sign-in is not valid: try again')
    return identity
  }

  async #mail(kind: MailKind, address: string, asker: Asker) {
    const { origin } = asker
    // The asker's own limit comes first: someone who is over it does not use up the tries of the
    // address they name.
    this.#mailsOfAsker.take(asker.address)
    this.#mails.take(this.#table.byEmail(address)?.uid ?? address, asker)
    // The code is made after both limits have passed. This address is encoded whole into the outer
    // one, or its second parameter would be read as belonging to the outer address.
    const inner = `${origin}/?mode=${kind}&oobCode=${this.#codes.issue(kind, address)}`
    await this.#needs.mailer.send(kind, address, `${origin}/__/auth/links?link=${encodeURIComponent(inner)}`)
    return {}
  }
}

export function readEmail(email: unknown): string {
  const address = typeof email === 'string' ? email.trim().toLowerCase() : ''
  if (address.length > 254 || !emailPattern.test(address))
    throw new PlatformError('invalid-email', 'This is not an e-mail address')
  return address
}

/**
 * Vouches for the provider's name and nothing more: the other fields are still unknown and are
 * checked where they are used.
 */
function readCredential(credential: unknown): Body {
  const given = credential as Body | null | undefined
  if (!given || !['password', 'google.com', 'facebook.com'].includes(given.provider as string))
    throw new PlatformError('invalid-credential', 'This sign-in method is unknown')
  return given
}

function requireRecent(caller: Caller): void {
  // Exactly five minutes still count as recent; one millisecond more does not.
  if (caller.provenMs < Date.now() - recentMs)
    throw new PlatformError('requires-recent-login', 'Sign in once more first')
}

/** Tells which account the credential meets, so that the app can offer to join them after a sign-in. */
function conflict(
  code: 'account-exists-with-different-credential' | 'credential-already-in-use' | 'email-already-in-use',
  { email }: { email: string },
  credential: unknown,
): PlatformError {
  return new PlatformError(code, 'This belongs to another account', { email, credential: credential as never })
}
