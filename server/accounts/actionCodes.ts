import { randomBytes } from 'node:crypto'
import type { MailKind } from '@server/accounts/mailer'
import type { Database } from '@server/database'
import { hashOf } from '@server/ids'
import { textOf } from '@server/values'
import { PlatformError } from '@/platform/errors'

const lifetimeMs = 3_600_000
/** An old code is told apart from an unknown one for a day. */
const rememberedMs = 86_400_000

/** The codes in mailed links: valid once, for an hour, and stored in a form that opens nothing. */
export class ActionCodes {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  issue(mode: MailKind, email: string): string {
    const code = randomBytes(32).toString('base64url')
    this.#database.run('DELETE FROM action_codes WHERE expires_ms < ?', Date.now() - rememberedMs)
    this.#database.run(
      'INSERT INTO action_codes (hash, mode, email, expires_ms) VALUES (?, ?, ?, ?)',
      hashOf(code),
      mode,
      email,
      Date.now() + lifetimeMs,
    )
    return code
  }

  /** The address that the code was sent to. */
  check(mode: MailKind, code: unknown): string {
    const row = this.#database.get<{ email: string; expires_ms: number }>(
      'SELECT email, expires_ms FROM action_codes WHERE hash = ? AND mode = ?',
      hashOf(textOf(code)),
      mode,
    )
    if (!row) throw new PlatformError('invalid-action-code', 'This link is not valid or was used before')
    if (row.expires_ms < Date.now()) throw new PlatformError('expired-action-code', 'This link is too old')
    return row.email
  }

  use(code: unknown): void {
    this.#database.run('DELETE FROM action_codes WHERE hash = ?', hashOf(textOf(code)))
  }
}

/** The code in a mailed link, also when the link lies within another one. */
export function codeOfLink(link: unknown): string | null {
  if (typeof link !== 'string' || !URL.canParse(link)) return null
  const { searchParams } = new URL(link)
  const inner = searchParams.get('link')
  if (inner) return codeOfLink(inner)
  return searchParams.get('mode') === 'signIn' ? searchParams.get('oobCode') : null
}
