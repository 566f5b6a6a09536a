import type { Database } from '@server/database'
import { randomId } from '@server/ids'
import { PlatformError } from '@/platform/errors'

const referralLetters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

export interface AccountRow {
  uid: string
  email: string | null
  email_verified: number
  /** Somebody opened a link that was mailed to the address: only then it is known to be theirs. */
  mailbox_shown: number
  name: string | null
  password: string | null
  /** Set by whoever runs the server. */
  disabled: number
  created_ms: number
  signed_in_ms: number
  referral_code: string
}

/** Who somebody is at a provider. */
export interface Identity {
  provider: string
  subject: string
  email: string
  name: string | null
}

export interface NewAccount {
  email?: string
  name?: string | null
  password?: string
  verified?: boolean
  mailboxShown?: boolean
  identity?: Identity
  /** Tells from which network it was made, and nobody which one that is. */
  network?: string
}

/** The sign keeps the database from going through all guests for each letter of their ids. */
const isLeft = `+email IS NULL AND merged_into IS NULL
  AND NOT EXISTS (SELECT 1 FROM identities WHERE uid = accounts.uid)
  AND NOT EXISTS (SELECT 1 FROM sessions WHERE uid = accounts.uid)`

/** The stored accounts and their identities; an account without any identity is anonymous. */
export class AccountTable {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  existing(uid: string): AccountRow {
    const account = this.#database.get<AccountRow>('SELECT * FROM accounts WHERE uid = ?', uid)
    if (!account) throw new PlatformError('user-not-found', 'This account is gone')
    return account
  }

  byEmail(email: string): AccountRow | undefined {
    return this.#database.get<AccountRow>('SELECT * FROM accounts WHERE email = ?', email)
  }

  byIdentity(provider: string, subject: string): AccountRow | undefined {
    return this.#database.get<AccountRow>(
      'SELECT accounts.* FROM accounts JOIN identities USING (uid) WHERE provider = ? AND subject = ?',
      provider,
      subject,
    )
  }

  byReferralCode(code: string): AccountRow | undefined {
    return this.#database.get<AccountRow>('SELECT * FROM accounts WHERE referral_code = ?', code)
  }

  add({ email, name, password, verified, mailboxShown, identity, network }: NewAccount): AccountRow {
    const uid = randomId(28)
    const nowMs = Date.now()
    this.#database.run(
      `INSERT INTO accounts
       (uid, email, email_verified, mailbox_shown, name, password, created_ms, signed_in_ms, referral_code)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      uid,
      email ?? null,
      verified ? 1 : 0,
      mailboxShown ? 1 : 0,
      name ?? null,
      password ?? null,
      nowMs,
      nowMs,
      randomId(8, referralLetters),
    )
    if (network) this.#database.run('INSERT INTO account_networks (uid, network) VALUES (?, ?)', uid, network)
    if (identity) this.addIdentity(uid, identity.provider, identity.subject)
    else if (email) this.addIdentity(uid, 'password', email)
    return this.existing(uid)
  }

  change(uid: string, columns: Partial<Omit<AccountRow, 'uid'>>): void {
    const names = Object.keys(columns)
    const set = names.map((name) => `${name} = ?`).join(', ')
    this.#database.run(`UPDATE accounts SET ${set} WHERE uid = ?`, ...Object.values(columns), uid)
  }

  remove(uid: string): void {
    for (const table of ['identities', 'account_networks', 'left_guests', 'accounts'])
      this.#database.run(`DELETE FROM ${table} WHERE uid = ?`, uid)
  }

  isAnonymous(uid: string): boolean {
    const sql =
      'SELECT 1 FROM accounts WHERE uid = ? AND NOT EXISTS (SELECT 1 FROM identities WHERE uid = accounts.uid)'
    return this.#database.get(sql, uid) !== undefined
  }

  /**
   * Notes which guests nobody can open any more: they have no session, and there is no other way in. Whose account took
   * over what a guest had still has it.
   */
  noteLeftGuests(letter: string): void {
    this.#database.run(
      `INSERT OR IGNORE INTO left_guests (uid, since_ms) SELECT uid, ? FROM accounts
       WHERE uid >= ? AND uid < ? AND ${isLeft}`,
      Date.now(),
      letter,
      String.fromCharCode(letter.charCodeAt(0) + 1),
    )
  }

  /** Those who were left before that time and still are. */
  guestsLeftBefore(ms: number): string[] {
    this.#database.run(
      `DELETE FROM left_guests WHERE since_ms < ? AND uid NOT IN
       (SELECT uid FROM accounts JOIN left_guests USING (uid) WHERE ${isLeft})`,
      ms,
    )
    return this.#database
      .all<{ uid: string }>('SELECT uid FROM left_guests WHERE since_ms < ? LIMIT 1000', ms)
      .map((one) => one.uid)
  }

  /** The providers in the order in which they were linked. */
  providersOf(uid: string): string[] {
    return this.#database
      .all<{ provider: string }>('SELECT provider FROM identities WHERE uid = ? ORDER BY rowid', uid)
      .map((one) => one.provider)
  }

  addIdentity(uid: string, provider: string, subject: string): void {
    this.#database.run(
      'INSERT INTO identities (provider, subject, uid) VALUES (?, ?, ?) ON CONFLICT DO NOTHING',
      provider,
      subject,
      uid,
    )
  }

  /** Leaves only the way by e-mail. */
  removeProviders(uid: string): void {
    this.#database.run("DELETE FROM identities WHERE uid = ? AND provider <> 'password'", uid)
  }

  /** Only then it is known that somebody's address is theirs. */
  hasShownMailbox(uid: string): boolean {
    return this.existing(uid).mailbox_shown === 1
  }

  /** True once for each account. */
  claimGift(uid: string): boolean {
    return this.#database.run('UPDATE accounts SET gift_granted = 1 WHERE uid = ? AND gift_granted = 0', uid) > 0
  }

  /** What the first account had belongs to the second, which also takes it along when it is deleted. */
  markMerged(from: string, into: string): void {
    this.#database.run('UPDATE accounts SET merged_into = ? WHERE uid = ?', into, from)
  }

  targetOf(uid: string): string | null {
    return (
      this.#database.get<{ merged_into: string | null }>('SELECT merged_into FROM accounts WHERE uid = ?', uid)
        ?.merged_into ?? null
    )
  }

  mergedInto(uid: string): string[] {
    return this.#database
      .all<{ uid: string }>('SELECT uid FROM accounts WHERE merged_into = ?', uid)
      .map((one) => one.uid)
  }
}
