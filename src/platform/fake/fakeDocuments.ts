/*
 * Keeps documents in a map from path to wire-form fields and answers the app's reads, writes and
 * watches from it. The app's calls pass the backend's rule functions with the uid of the signed-in
 * user; read(), write(), patch() and paths() skip them for the server's side. Each change ends in
 * write(), which notifies the path, and the watches listen to that. Stored field maps are to be
 * replaced, not edited, because transact() recognises a change by a different object.
 */
import { writeFields } from '@server/documents/fields'
import { inOrder } from '@server/documents/order'
import { checkAdd, checkList, checkWrite, fieldsFor, ownerOf } from '@server/documents/rules'
import type { Doc, Documents, Query, Transaction, Write } from '@/platform/cloud/documents'
import { decodeFields, encodeFields, type WireMap } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'
import { Notifier, type Stop, type Value } from '@/platform/notifier'

/** Documents in memory under the very rules of the backend. */
export class FakeDocuments implements Documents {
  readonly #user: Value<{ uid: string } | null>
  readonly #all = new Map<string, WireMap>()
  readonly #changed = new Notifier<string>()
  #ids = 0

  constructor(user: Value<{ uid: string } | null>) {
    this.#user = user
  }

  // The server's side, without rules.

  read(path: string): WireMap | null {
    return this.#all.get(path) ?? null
  }

  write(path: string, fields: WireMap | null): void {
    if (fields) this.#all.set(path, fields)
    else this.#all.delete(path)
    this.#changed.notify(path)
  }

  /**
   * Merges top-level fields only: a nested map is replaced whole. A missing document is created.
   */
  patch(path: string, fields: WireMap): void {
    this.write(path, { ...this.read(path), ...fields })
  }

  paths(): string[] {
    return [...this.#all.keys()]
  }

  pathsOf(uid: string): string[] {
    return this.paths().filter((path) => ownerOf(path, this.#all.get(path)!) === uid)
  }

  // The app's side.

  async get(path: string): Promise<Doc | null> {
    return this.#read(path)
  }

  async find(query: Query): Promise<Doc[]> {
    return this.#list(query)
  }

  async count(collection: string): Promise<number> {
    return this.#list({ collection }).length
  }

  watch(path: string, onDoc: (doc: Doc | null) => void, onError: (error: PlatformError) => void): Stop {
    return this.#watch(
      (changed) => changed === path,
      () => onDoc(this.#read(path)),
      onError,
    )
  }

  watchQuery(query: Query, onDocs: (docs: Doc[]) => void, onError: (error: PlatformError) => void): Stop {
    // Only direct children count: 'jobs/1' lies in 'jobs', 'jobs/1/parts/2' does not.
    const isInside = (path: string) => path.slice(0, path.lastIndexOf('/')) === query.collection
    return this.#watch(isInside, () => onDocs(this.#list(query)), onError)
  }

  async add(collection: string, data: Write, id = `document${++this.#ids}`): Promise<string> {
    const fields = writeFields({}, encodeFields(data), 'set', Date.now())
    checkAdd(this.#caller(), collection, fields)
    this.write(`${collection}/${id}`, fields)
    return id
  }

  async set(path: string, data: Write, merge = false): Promise<void> {
    const before = this.read(path)
    const after = writeFields(before ?? {}, encodeFields(data), merge ? 'merge' : 'set', Date.now())
    this.write(path, checkWrite(this.#caller(), path, before, after))
  }

  async remove(path: string): Promise<void> {
    this.write(path, checkWrite(this.#caller(), path, this.read(path), null))
  }

  /**
   * Writes wait until the steps are done, so a get() inside does not see them. The steps run again
   * when a document they read has changed meanwhile, so they must bear being repeated.
   */
  async transact<T>(steps: (transaction: Transaction) => Promise<T>): Promise<T> {
    const writes: [path: string, data: Write, merge?: boolean][] = []
    const reads = new Map<string, WireMap | null>()
    const result = await steps({
      get: async (path) => {
        reads.set(path, this.read(path))
        return this.#read(path)
      },
      set: (...write) => void writes.push(write),
    })
    if ([...reads].some(([path, fields]) => this.read(path) !== fields)) return this.transact(steps)
    // The state before the writes, put back if the rules refuse one of them, so that the
    // transaction does not stay half done.
    const before = new Map(writes.map(([path]) => [path, this.read(path)]))
    try {
      for (const write of writes) await this.set(...write)
    } catch (error) {
      for (const [path, fields] of before) this.write(path, fields)
      throw error
    }
    return result
  }

  #caller(): string {
    const uid = this.#user.value?.uid
    if (!uid) throw new PlatformError('unauthenticated', 'Sign in first')
    return uid
  }

  #read(path: string): Doc | null {
    const fields = fieldsFor(this.#caller(), path, this.read(path))
    return fields && { id: path.slice(path.lastIndexOf('/') + 1), data: decodeFields(fields) }
  }

  #list({ collection, orderBy, descending }: Query): Doc[] {
    checkList(this.#caller(), collection)
    const inside = [...this.#all]
      .filter(([path]) => path.slice(0, path.lastIndexOf('/')) === collection)
      .map(([path, data]) => ({ id: path.slice(collection.length + 1), data }))
    return inOrder(inside, orderBy, descending).map(({ id, data }) => ({ id, data: decodeFields(data) }))
  }

  /** Tells now and on every change, and ends with the user's session. */
  #watch(concerns: (path: string) => boolean, tell: () => void, onError: (error: PlatformError) => void): Stop {
    const uid = this.#user.value?.uid
    const stops: Stop[] = []
    // Emptying `stops` also marks the watch as ended: a second stop does nothing, and a telling
    // still queued finds it empty and keeps quiet.
    const stop = () => {
      for (const one of stops.splice(0)) one()
    }
    const end = (error: unknown) => {
      if (!stops.length) return
      stop()
      onError(error as PlatformError)
    }
    const tryToTell = () => {
      try {
        if (stops.length) tell()
      } catch (error) {
        // A rule that refuses the read, or an error thrown by the listener itself, ends the watch
        // and reaches onError once.
        end(error)
      }
    }
    // A change is told in a microtask, after the writer's current step; two writes in one step
    // tell twice, both times with the latest state.
    stops.push(
      this.#changed.listen((path) => concerns(path) && queueMicrotask(tryToTell)),
      this.#user.listen((user) => {
        // A new user object with the same uid, as after a rename, keeps the watch alive.
        if (user?.uid !== uid) end(new PlatformError('permission-denied', 'This user has signed out'))
      }),
    )
    // The first telling waits too, so the caller already holds the Stop when it comes.
    queueMicrotask(() => {
      if (uid) tryToTell()
      else end(new PlatformError('permission-denied', 'Nobody is signed in'))
    })
    return stop
  }
}
