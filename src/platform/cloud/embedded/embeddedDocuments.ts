/*
 * Turns document operations into named calls to the backend and watches into subscriptions of the
 * socket, encoding fields on the way out and decoding them on the way in. Single documents that
 * arrive by `get`, `watch` or a transaction pass through `#remember`, which keeps the latest copy
 * for each path; `get` falls back on it when the server is out of reach. Results of queries are
 * not kept. The owner has to call `forgetSeen` when the person changes, since the copies carry no
 * user.
 */
import {
  type Doc,
  type Documents,
  newDocumentId,
  type Query,
  type Transaction,
  type Write,
} from '@/platform/cloud/documents'
import type { ListenSocket } from '@/platform/cloud/embedded/listenSocket'
import { decodeFields, encodeFields, type WireMap } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

/**
 * One wait for each repetition: `add` asks at most four times and spends nine seconds waiting in
 * between.
 */
const addAgainAfterMs = [1000, 3000, 5000]
/** How often a transaction starts over when others change what it read. */
const tries = 5

interface Snapshot {
  exists: boolean
  id: string
  data: WireMap | null
  version: number
}
interface Listed {
  docs: { id: string; data: WireMap }[]
}
type Call = <T>(name: string, body: object) => Promise<T>

export class EmbeddedDocuments implements Documents {
  readonly #call: Call
  readonly #socket: ListenSocket
  /**
   * `null` means that the document was seen to be absent, a missing key that it was never seen.
   * `get` may answer with the first but not with the second.
   */
  readonly #seen = new Map<string, Doc | null>()

  constructor(call: Call, socket: ListenSocket) {
    this.#call = call
    this.#socket = socket
  }

  /** What was seen belongs to the person who saw it. */
  forgetSeen(): void {
    this.#seen.clear()
  }

  async get(path: string): Promise<Doc | null> {
    try {
      return this.#remember(path, await this.#call<Snapshot>('get', { path }))
    } catch (error) {
      const seen = this.#seen.get(path)
      // Other errors pass even when a copy exists, so a refusal by the server is never hidden
      // behind old data.
      if (seen === undefined || !(error instanceof PlatformError) || error.code !== 'unavailable') throw error
      return seen
    }
  }

  async find(query: Query): Promise<Doc[]> {
    return readList(await this.#call<Listed>('query', query))
  }

  async count(collection: string): Promise<number> {
    return (await this.#call<{ count: number }>('count', { collection })).count
  }

  watch(path: string, onDoc: (doc: Doc | null) => void, onError: (error: PlatformError) => void): Stop {
    return this.#socket.watch({
      listen: { path },
      onSnapshot: (snapshot) => onDoc(this.#remember(path, snapshot as Snapshot)),
      onError,
    })
  }

  watchQuery(query: Query, onDocs: (docs: Doc[]) => void, onError: (error: PlatformError) => void): Stop {
    return this.#socket.watch({ listen: { query }, onSnapshot: (found) => onDocs(readList(found as Listed)), onError })
  }

  async add(collection: string, data: Write, id = newDocumentId()): Promise<string> {
    // The id is ours: when an answer is lost, asking again adds nothing twice.
    const body = { collection, id, data: encodeFields(data) }
    // This `tries` counts from 0 and hides the constant above. Failures at 0, 1 and 2 wait 1, 3
    // and 5 seconds; a failure at 3 is thrown.
    for (let tries = 0; ; tries++) {
      try {
        return (await this.#call<{ id: string }>('add', body)).id
      } catch (error) {
        const isLost = error instanceof PlatformError && ['network-request-failed', 'unavailable'].includes(error.code)
        if (!isLost || tries === addAgainAfterMs.length) throw error
        await new Promise((resolve) => setTimeout(resolve, addAgainAfterMs[tries]))
      }
    }
  }

  async set(path: string, data: Write, merge = false): Promise<void> {
    await this.#call('commit', { writes: [{ kind: merge ? 'merge' : 'set', path, data: encodeFields(data) }] })
  }

  async remove(path: string): Promise<void> {
    await this.#call('commit', { writes: [{ kind: 'delete', path }] })
  }

  /**
   * `steps` runs anew on each attempt, up to five times, so it must do nothing outside the
   * transaction that cannot be repeated. Writes are only collected until the commit, so a `get`
   * after a `set` still returns what the server has. An error from `steps` itself ends everything
   * at once.
   */
  async transact<T>(steps: (transaction: Transaction) => Promise<T>): Promise<T> {
    for (let left = tries; ; left--) {
      const reads: { path: string; version: number }[] = []
      const writes: object[] = []
      const result = await steps({
        get: async (path) => {
          const snapshot = await this.#call<Snapshot>('get', { path })
          // The versions go along with the commit, by which the server can tell whether something
          // read has changed since.
          reads.push({ path, version: snapshot.version })
          return this.#remember(path, snapshot)
        },
        set(path, data, merge = false) {
          writes.push({ kind: merge ? 'merge' : 'set', path, data: encodeFields(data) })
        },
      })
      try {
        await this.#call('commit', { reads, writes })
        return result
      } catch (error) {
        // Only `aborted` starts over. After a lost answer the commit may have gone through, and
        // repeating it could apply the steps twice.
        if (left === 1 || !(error instanceof PlatformError) || error.code !== 'aborted') throw error
      }
    }
  }

  #remember(path: string, { id, data }: Snapshot): Doc | null {
    const doc = data && { id, data: decodeFields(data) }
    this.#seen.set(path, doc)
    return doc
  }
}

const readList = ({ docs }: Listed): Doc[] => docs.map(({ id, data }) => ({ id, data: decodeFields(data) }))
