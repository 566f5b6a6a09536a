/*
 * Keeps a database row for each session and a set in memory that spares `isOpen` the repeated
 * lookups. The set is only a shortcut: an id enters it after its row was found and leaves it when
 * the session ends.
 */
import { randomBytes } from 'node:crypto'
import type { Database } from '@server/database'
import { hashOf, randomId } from '@server/ids'
import { textOf } from '@server/values'

const mostRemembered = 10_000

export interface Session {
  id: string
  uid: string
  /** When the person last showed a credential. */
  proven_ms: number
}

/** Who is signed in where. Refresh tokens are stored in a form that opens nothing. */
export class Sessions {
  readonly #database: Database
  readonly #onEnded: (id: string) => void
  /** Some that are open for sure: each request asks. */
  readonly #open = new Set<string>()

  constructor(database: Database, onEnded: (id: string) => void) {
    this.#database = database
    this.#onEnded = onEnded
  }

  /**
   * The refresh token leaves in clear only here; the row keeps its hash, which `byRefreshToken`
   * computes again to find the session.
   */
  open(uid: string): { session: Session; refreshToken: string } {
    const refreshToken = randomBytes(32).toString('base64url')
    const session = { id: randomId(), uid, proven_ms: Date.now() }
    this.#database.run(
      'INSERT INTO sessions (id, uid, refresh_hash, proven_ms) VALUES (?, ?, ?, ?)',
      session.id,
      uid,
      hashOf(refreshToken),
      session.proven_ms,
    )
    return { session, refreshToken }
  }

  isOpen(id: string): boolean {
    if (this.#open.has(id)) return true
    if (!this.#database.get('SELECT 1 FROM sessions WHERE id = ?', id)) return false
    // A full set is emptied at once. That costs one query for each session on its next request and
    // signs nobody out.
    if (this.#open.size >= mostRemembered) this.#open.clear()
    this.#open.add(id)
    return true
  }

  byRefreshToken(token: unknown): Session | undefined {
    return this.#database.get<Session>(
      'SELECT id, uid, proven_ms FROM sessions WHERE refresh_hash = ?',
      hashOf(textOf(token)),
    )
  }

  prove(id: string, provenMs: number): void {
    this.#database.run('UPDATE sessions SET proven_ms = ? WHERE id = ?', provenMs, id)
  }

  end(id: string): void {
    // Without this, `isOpen` would go on answering true from memory after the row is gone.
    this.#open.delete(id)
    this.#database.run('DELETE FROM sessions WHERE id = ?', id)
    this.#database.afterCommit(() => this.#onEnded(id))
  }

  endAllOf(uid: string): void {
    // These rows hold only `id`. Each goes through `end`, so that the set and the callback are
    // served too.
    for (const { id } of this.#database.all<Session>('SELECT id FROM sessions WHERE uid = ?', uid)) this.end(id)
  }
}
