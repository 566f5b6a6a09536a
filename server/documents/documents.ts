import { type Database, deviceOf } from '@server/database'
import { type WriteKind, writeFields } from '@server/documents/fields'
import { inOrder, type Listed } from '@server/documents/order'
import { splitPath } from '@server/documents/paths'
import { checkAdd, checkList, checkWrite, fieldsFor, ownerOf } from '@server/documents/rules'
import { randomId } from '@server/ids'
import { textOf } from '@server/values'
import type { WireMap } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'
import { Notifier } from '@/platform/notifier'

/** The largest document; a profile photo or a project's configuration take a tenth of it. */
const largestDocument = 1_048_576
/** The largest list: tens of thousands of ordinary documents. */
const largestList = 8_388_608
const longestFieldName = 1500
/** What one account may keep. A hundred thousand jobs take a fifth of it. */
const largestStore = 1_073_741_824
/** How long a full account is taken for full without counting again. */
const fullMs = 60_000
/** What one commit may read and write, counted anew for each of its writes: others wait meanwhile. */
const mostTouched = 3 * largestDocument

export interface Snapshot {
  exists: boolean
  id: string
  data: WireMap | null
  version: number
}
export interface DocumentQuery {
  collection: string
  orderBy?: string
  descending?: boolean
}
export interface CommitWrite {
  kind: WriteKind | 'delete'
  path: string
  data?: WireMap
}
interface Row {
  path: string
  fields: string
  version: number
}
/** A document within a commit. */
interface Change {
  before: WireMap | null
  after: WireMap | null
  /** About as many characters as its text has. */
  size: number
}

export class Documents {
  /** The path of a document that was written or deleted. */
  readonly changed = new Notifier<string>()
  readonly #database: Database
  #lastVersion = 0
  /** How much room each account had when its documents were counted last, less what it wrote since. */
  readonly #room = new Map<string, { left: number; countedMs: number }>()

  constructor(database: Database) {
    this.#database = database
  }

  // For the server itself: no rules.

  read(path: string): WireMap | null {
    const row = this.#row(path)
    return row ? JSON.parse(row.fields) : null
  }

  write(path: string, fields: WireMap | null): void {
    this.#store(path, fields)
  }

  /** Answers how many bytes the document takes from now on. */
  #store(path: string, fields: WireMap | null): number {
    const text = JSON.stringify(fields)
    if (text.length > largestDocument) throw new PlatformError('invalid-argument', 'This document is too large')
    if (fields) {
      // From the clock, so that a version never comes back, also for a document that was deleted in between.
      this.#lastVersion = Math.max(this.#lastVersion + 1, Date.now())
      this.#database.run(
        `INSERT INTO documents (path, collection, owner, fields, version) VALUES (?, ?, ?, ?, ?)
         ON CONFLICT (path) DO UPDATE SET owner = excluded.owner, fields = excluded.fields, version = excluded.version`,
        path,
        path.slice(0, path.lastIndexOf('/')),
        ownerOf(path, fields),
        text,
        this.#lastVersion,
      )
    } else {
      this.#database.run('DELETE FROM documents WHERE path = ?', path)
    }
    this.#database.afterCommit(() => this.changed.notify(path))
    return fields ? Buffer.byteLength(path) + Buffer.byteLength(text) : 0
  }

  /** Changes some fields of a document that exists. */
  patch(path: string, fields: WireMap): void {
    const before = this.read(path)
    if (before) this.write(path, { ...before, ...fields })
  }

  /** Everything that belongs to an account. */
  pathsOf(uid: string): string[] {
    return this.#database.all<Row>('SELECT path FROM documents WHERE owner = ?', uid).map((row) => row.path)
  }

  removeOf(uid: string): void {
    for (const path of this.pathsOf(uid)) this.write(path, null)
  }

  // For the app: every call names its caller.

  get(caller: string, path: string): Snapshot {
    const id = splitPath(path, 'document').at(-1)!
    const row = this.#row(path)
    const data = fieldsFor(caller, path, row ? JSON.parse(row.fields) : null)
    return { exists: data !== null, id, data, version: data && row ? row.version : 0 }
  }

  query(caller: string, { collection, orderBy, descending }: DocumentQuery): Listed[] {
    checkList(caller, collection)
    if (orderBy !== undefined && (typeof orderBy !== 'string' || orderBy.length > longestFieldName))
      throw new PlatformError('invalid-argument', '"orderBy" has to name a field')
    if (this.#bytes('collection', collection) > largestList)
      throw new PlatformError('resource-exhausted', 'This list is too large to be sent at once')
    const found = this.#database
      .all<Row>('SELECT path, fields FROM documents WHERE collection = ? ORDER BY path', collection)
      .map((row) => ({ id: row.path.slice(collection.length + 1), data: JSON.parse(row.fields) as WireMap }))
    return inOrder(found, orderBy, descending)
  }

  count(caller: string, collection: string): number {
    checkList(caller, collection)
    return this.#database.get<{ n: number }>('SELECT count(*) AS n FROM documents WHERE collection = ?', collection)!.n
  }

  /**
   * Adds a document. `accept` belongs to the same transaction and may still refuse it. Whoever got no answer asks again
   * with the same id, and the document is there once.
   */
  add(
    caller: string,
    collection: string,
    data: WireMap,
    accept?: (id: string, fields: WireMap) => WireMap,
    id: string = randomId(),
  ): string {
    const fields = writeFields({}, data, 'set', Date.now())
    checkAdd(caller, collection, fields)
    const path = `${collection}/${id}`
    if (!/^\w{20}$/.test(id)) throw new PlatformError('invalid-argument', 'An id has 20 letters and digits')
    this.#database.transact(() => {
      const before = this.read(path)
      if (!before) this.#writeFor(caller, path, accept ? accept(id, fields) : fields)
      else if (ownerOf(path, before) !== caller) throw new PlatformError('already-exists', 'This id is taken')
    })
    return id
  }

  /** All or nothing. Each document is read once and written once, however often it is named. */
  commit(caller: string, reads: { path: string; version: number }[], writes: CommitWrite[]): void {
    const nowMs = Date.now()
    this.#database.transact(() => {
      const versions = new Map<string, number>()
      for (const { path, version } of reads) {
        const now = versions.get(path) ?? this.#versionFor(caller, path)
        if (now !== version) throw new PlatformError('aborted', 'The data changed in the meantime: read it again')
        versions.set(path, now)
      }
      const changes = new Map<string, Change>()
      let touched = 0
      for (const { kind, path, data = {} } of writes) {
        const change = changes.get(path) ?? this.#toChange(path)
        changes.set(path, change)
        const added = JSON.stringify(data).length
        touched += change.size + added
        if (touched > mostTouched)
          throw new PlatformError('resource-exhausted', 'This changes too much at once: write it in parts')
        if (kind === 'update' && !change.after) throw new PlatformError('not-found', `There is no document ${path}`)
        const after = kind === 'delete' ? null : writeFields(change.after ?? {}, data, kind, nowMs)
        change.after = checkWrite(caller, path, change.after, after)
        change.size = kind === 'merge' || kind === 'update' ? change.size + added : added
      }
      for (const [path, { before, after }] of changes) {
        const device = /^users\/[^/]+$/.test(path) && after?.fcm_token
        if (typeof device === 'string' && device && device !== before?.fcm_token) this.#releaseDevice(device)
        this.#writeFor(caller, path, after)
      }
    })
  }

  /** 0 for a document that this caller does not see. */
  #versionFor(caller: string, path: string): number {
    const row = this.#database.get<{ owner: string | null; version: number }>(
      'SELECT owner, version FROM documents WHERE path = ?',
      textOf(path),
    )
    return fieldsFor(caller, path, row ? {} : null, row?.owner) ? row!.version : 0
  }

  #toChange(path: string): Change {
    splitPath(path, 'document')
    const row = this.#row(path)
    const before: WireMap | null = row ? JSON.parse(row.fields) : null
    return { before, after: before, size: row?.fields.length ?? 0 }
  }

  /** A device brings its messages to one person: whoever used it before gets no more there. */
  #releaseDevice(token: string): void {
    const sql = `SELECT path FROM documents WHERE collection = 'users' AND ${deviceOf} = ?`
    for (const { path } of this.#database.all<Row>(sql, token)) {
      const { fcm_token: _, ...others } = this.read(path)!
      this.write(path, others)
    }
  }

  /** Within what an account may keep; deleting always works. */
  #writeFor(caller: string, path: string, fields: WireMap | null): void {
    const size = this.#store(path, fields)
    if (!fields) return
    const nowMs = Date.now()
    let room = this.#room.get(caller)
    if (room) room.left -= size
    if (!room || (room.left < 0 && nowMs > room.countedMs + fullMs)) {
      room = { left: largestStore - this.#bytes('owner', caller), countedMs: nowMs }
      this.#room.set(caller, room)
    }
    if (room.left < 0) throw new PlatformError('server-full', 'This account is full: delete something, then try again')
  }

  /** SQLite knows the length of a text without reading it. */
  #bytes(column: 'owner' | 'collection', value: string): number {
    const sql = `SELECT total(octet_length(path) + octet_length(fields)) AS bytes FROM documents WHERE ${column} = ?`
    return this.#database.get<{ bytes: number }>(sql, value)!.bytes
  }

  #row(path: string): Row | undefined {
    return this.#database.get<Row>('SELECT path, fields, version FROM documents WHERE path = ?', path)
  }
}
