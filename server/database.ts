import { closeSync, fdatasync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { flushFolderNow, sharedFlush } from '@server/dataFolder'
import Libsql from 'libsql'

/** The device that a profile names. What SQLite cannot read, such as data nested a thousand levels deep, names none. */
export const deviceOf = "CASE WHEN json_valid(fields) THEN json_extract(fields, '$.fcm_token') END"

const schema = `
CREATE TABLE IF NOT EXISTS documents (
  path TEXT PRIMARY KEY, collection TEXT NOT NULL, owner TEXT, fields TEXT NOT NULL, version INTEGER NOT NULL);
CREATE INDEX IF NOT EXISTS documents_of_collection ON documents (collection);
CREATE INDEX IF NOT EXISTS documents_of_owner ON documents (owner);
CREATE INDEX IF NOT EXISTS documents_of_device ON documents (${deviceOf}) WHERE collection = 'users';
CREATE TABLE IF NOT EXISTS accounts (
  uid TEXT PRIMARY KEY, email TEXT UNIQUE, email_verified INTEGER NOT NULL DEFAULT 0,
  mailbox_shown INTEGER NOT NULL DEFAULT 0, name TEXT, password TEXT, disabled INTEGER NOT NULL DEFAULT 0,
  created_ms INTEGER NOT NULL, signed_in_ms INTEGER NOT NULL, gift_granted INTEGER NOT NULL DEFAULT 0,
  referral_code TEXT UNIQUE NOT NULL, merged_into TEXT);
CREATE TABLE IF NOT EXISTS account_networks (uid TEXT PRIMARY KEY, network TEXT NOT NULL) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS accounts_of_network ON account_networks (network);
CREATE TABLE IF NOT EXISTS left_guests (uid TEXT PRIMARY KEY, since_ms INTEGER NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS gifted_addresses (hash TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS identities (
  provider TEXT NOT NULL, subject TEXT NOT NULL, uid TEXT NOT NULL, PRIMARY KEY (provider, subject));
CREATE INDEX IF NOT EXISTS identities_of_account ON identities (uid);
CREATE TABLE IF NOT EXISTS sessions (
  id TEXT PRIMARY KEY, uid TEXT NOT NULL, refresh_hash TEXT UNIQUE NOT NULL, proven_ms INTEGER NOT NULL);
CREATE INDEX IF NOT EXISTS sessions_of_account ON sessions (uid);
CREATE TABLE IF NOT EXISTS action_codes (
  hash TEXT PRIMARY KEY, mode TEXT NOT NULL, email TEXT NOT NULL, expires_ms INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS provider_people (
  id TEXT PRIMARY KEY, provider TEXT NOT NULL, email TEXT NOT NULL, name TEXT, password TEXT NOT NULL,
  UNIQUE (provider, email));
CREATE TABLE IF NOT EXISTS files (
  path TEXT PRIMARY KEY, blob TEXT NOT NULL, size INTEGER NOT NULL, type TEXT NOT NULL, written_ms INTEGER NOT NULL,
  local_ms TEXT, expires_ms INTEGER) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS files_of_blob ON files (blob);
CREATE INDEX IF NOT EXISTS files_by_end ON files (expires_ms) WHERE expires_ms IS NOT NULL;
CREATE TABLE IF NOT EXISTS jobs (
  id TEXT PRIMARY KEY, uid TEXT NOT NULL, state TEXT NOT NULL, received_ms INTEGER NOT NULL,
  interruptions INTEGER NOT NULL DEFAULT 0, charged TEXT) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS job_inputs (
  job TEXT NOT NULL, name TEXT NOT NULL, blob TEXT NOT NULL, PRIMARY KEY (job, name)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS job_inputs_of_blob ON job_inputs (blob);
CREATE TABLE IF NOT EXISTS notices (id INTEGER PRIMARY KEY, uid TEXT NOT NULL, content TEXT NOT NULL);
`

/** In pages of 4 kB. The same pages come again and again: of a long log fewer have to move. */
const longestLog = 4000

const flush = promisify(fdatasync)

type Parameter = string | number | null

/** The one SQLite file. All its calls are synchronous, so a transaction is a plain function. */
export class Database {
  readonly #sql: Libsql.Database
  readonly #statements = new Map<string, Libsql.Statement>()
  #committed: (() => void)[] = []
  /** The file that commits go to first. */
  readonly #log: number
  #hasUnflushed = false
  #flushing: Promise<void> = Promise.resolve()
  readonly #flush = sharedFlush(() => {
    this.#hasUnflushed = false
    return flush(this.#log)
  })

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const file = join(folder, 'tavimo.db')
    this.#sql = new Libsql(file)
    try {
      // A commit survives the end of this process; `flushed` makes it survive a power cut too.
      this.#sql.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA busy_timeout = 5000;')
      // Whoever's commit fills the log waits until all of it has moved into the file, and everybody else with them.
      this.#sql.pragma(`wal_autocheckpoint = ${longestLog}`)
      this.#checkPages()
      this.#sql.exec(schema)
    } catch (error) {
      this.#sql.close()
      if (!/^SQLITE_(CORRUPT|NOTADB)/.test((error as { code?: string }).code ?? '')) throw error
      throw new Error(
        `The database ${file} is damaged (${(error as Error).message}): move it and its "-wal" file away, then put a ` +
          'backup in its place or start with a new one',
        { cause: error },
      )
    }
    this.#log = openSync(join(folder, 'tavimo.db-wal'), 'r+')
    flushFolderNow(folder)
  }

  all<Row>(sql: string, ...parameters: Parameter[]): Row[] {
    return this.#prepare(sql).all(...parameters) as Row[]
  }

  get<Row>(sql: string, ...parameters: Parameter[]): Row | undefined {
    return this.#prepare(sql).get(...parameters) as Row | undefined
  }

  /** How many rows it changed. */
  run(sql: string, ...parameters: Parameter[]): number {
    this.#hasUnflushed = true
    return this.#prepare(sql).run(...parameters).changes
  }

  /**
   * Resolves when everything that was written is on the disk. Callers wait here before they tell somebody that it is;
   * many of them share one flush, and the server goes on meanwhile.
   */
  flushed(): Promise<void> {
    if (this.#hasUnflushed) this.#flushing = this.#flush()
    return this.#flushing
  }

  /** All of it is stored, or nothing. Within a running transaction it belongs to that one. */
  transact<T>(steps: () => T): T {
    if (this.#sql.inTransaction) return steps()
    this.#sql.exec('BEGIN IMMEDIATE')
    let result: T
    try {
      result = steps()
      this.#sql.exec('COMMIT')
    } catch (error) {
      this.#committed = []
      if (this.#sql.inTransaction) this.#sql.exec('ROLLBACK')
      throw error
    }
    const waiting = this.#committed
    this.#committed = []
    for (const run of waiting) run()
    return result
  }

  /** Runs once the current transaction is stored, and never when it fails. */
  afterCommit(run: () => void): void {
    if (this.#sql.inTransaction) this.#committed.push(run)
    else run()
  }

  async close(): Promise<void> {
    await this.flushed()
    this.#sql.pragma('wal_checkpoint(TRUNCATE)') // so that the one file is a whole copy
    closeSync(this.#log)
    this.#sql.close()
  }

  /** Damage shows only where somebody reads: found later, half of the data would have been written anew around it. */
  #checkPages(): void {
    const [first] = this.#sql.pragma('quick_check(1)') as { quick_check: string }[]
    if (first?.quick_check !== 'ok')
      throw Object.assign(new Error(first?.quick_check.replaceAll('\n', ' ')), { code: 'SQLITE_CORRUPT' })
  }

  #prepare(sql: string): Libsql.Statement {
    const known = this.#statements.get(sql)
    if (known) return known
    const statement = this.#sql.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}
