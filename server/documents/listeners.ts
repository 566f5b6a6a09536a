import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { Caller } from '@server/accounts/tokens'
import type { DocumentQuery, Documents } from '@server/documents/documents'
import type { Shares } from '@server/http/shares'
import { hashOf } from '@server/ids'
import { type WebSocket, WebSocketServer } from 'ws'
import { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

const largestMessage = 65_536
const mostListeners = 500
/** Of one account, on all its pages together. Twenty pages that follow some hundred jobs each are far below. */
const mostSockets = 200
const mostListenersOfAccount = 20_000
/** A reader that is this far behind asks anew later instead of filling the server's memory. */
const mostWaitingBytes = 8_388_608
const heartbeatMs = 30_000
/** What one account is sent between two heartbeats; twenty pages that come back at once take a fifth of it. */
const mostSentBytes = 67_108_864

interface Listener {
  connection: Connection
  /** Its number on this connection. */
  n: number
  path?: string
  query?: DocumentQuery
  /** The hash of what was sent last, so that a change that this caller cannot see stays silent. */
  sent: string
}

interface Connection {
  socket: WebSocket
  caller: Caller | null
  listeners: Map<number, Listener>
  alive: boolean
  /** It was there at an earlier heartbeat. */
  isKnown: boolean
}

/** What a caller sees of a document or a list. */
interface Seen {
  text: string
  hash: string
}

interface ListenMessage {
  listen: number
  path?: string
  query?: DocumentQuery
}
type Message = { ping: true } | { token: unknown } | { stop: number } | ListenMessage

interface Needs {
  documents: Documents
  shares: Shares
  verify(token: unknown): Caller
  /** A person is there to receive what waits for them. */
  onSignedIn(caller: Caller): void
}

/** Sets by name. */
class NamedSets<T> {
  readonly #sets = new Map<string, Set<T>>()

  of(name: string): readonly T[] {
    return [...(this.#sets.get(name) ?? [])]
  }

  add(name: string, one: T): void {
    const set = this.#sets.get(name) ?? new Set()
    this.#sets.set(name, set.add(one))
  }

  delete(name: string, one: T): void {
    const set = this.#sets.get(name)
    if (set?.delete(one) && !set.size) this.#sets.delete(name)
  }
}

/** What a listener follows: no collection has the path of a document. */
const followedBy = ({ path, query }: Listener): string => query?.collection ?? path ?? ''

/** The sockets on which the app follows documents and receives notices. */
export class Listeners {
  readonly #needs: Needs
  /** One message at a time: whoever sends hundreds at once leaves turns to the others. */
  readonly #server = new WebSocketServer({
    noServer: true,
    maxPayload: largestMessage,
    allowSynchronousEvents: false,
  })
  readonly #connections = new Set<Connection>()
  readonly #ofAccount = new NamedSets<Connection>()
  readonly #followers = new NamedSets<Listener>()
  /** By account, since the last heartbeat. */
  readonly #sentBytes = new Map<string, number>()
  readonly #heartbeat: ReturnType<typeof setInterval>
  readonly #stopDocuments: Stop

  constructor(needs: Needs) {
    this.#needs = needs
    this.#heartbeat = setInterval(() => this.#checkConnections(), heartbeatMs)
    this.#stopDocuments = needs.documents.changed.listen((path) => this.#documentChanged(path))
  }

  accept(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    this.#server.handleUpgrade(request, stream, head, (socket) => {
      const connection: Connection = { socket, caller: null, listeners: new Map(), alive: true, isKnown: false }
      this.#connections.add(connection)
      socket.on('message', (data) => this.#receive(connection, String(data)))
      socket.on('pong', () => (connection.alive = true))
      socket.on('error', () => socket.terminate())
      socket.on('close', () => {
        this.#connections.delete(connection)
        this.#signOut(connection)
      })
    })
  }

  /** Whether somebody received it. A page that is just closing does not. */
  notify(uid: string, notice: object): boolean {
    const receivers = this.#ofAccount.of(uid).filter(({ socket }) => socket.readyState === socket.OPEN)
    for (const one of receivers) this.#send(one, { notice })
    return receivers.length > 0
  }

  /** The session is over: whoever still listens with it is told so. */
  endSession(session: string): void {
    for (const connection of this.#connections) {
      if (connection.caller?.session !== session) continue
      for (const n of connection.listeners.keys())
        this.#send(connection, { listen: n, error: { code: 'permission-denied', message: 'This session has ended' } })
      this.#signOut(connection)
    }
  }

  close(): void {
    clearInterval(this.#heartbeat)
    this.#stopDocuments()
    for (const { socket } of this.#connections) socket.close(1001)
    this.#server.close()
  }

  #receive(connection: Connection, text: string): void {
    if (connection.socket.readyState !== connection.socket.OPEN) return // what came along with its last messages
    const message = readMessage(text)
    connection.alive = true
    if (!message) connection.socket.close(1007, 'This message is unknown')
    else if ('ping' in message) this.#send(connection, { pong: true })
    else if ('stop' in message) this.#forget(connection, message.stop)
    else if ('token' in message) this.#signIn(connection, message.token)
    else this.#listen(connection, message)
  }

  #listen(connection: Connection, { listen: n, path, query }: ListenMessage): void {
    const { listeners } = connection
    const listener: Listener = { connection, n, path, query, sent: '' }
    const begin = () => {
      // It may have been stopped before its turn came.
      if (listeners.get(n) === listener) this.#sendSnapshot(listener)
    }
    const fail = (error: unknown) => {
      this.#forget(connection, n)
      this.#sendError(connection, n, error)
    }
    try {
      const { uid } = this.#whoListens(connection)
      this.#forget(connection, n)
      listeners.set(n, listener)
      this.#followers.add(followedBy(listener), listener)
      this.#needs.shares.run(uid, begin).catch(fail)
    } catch (error) {
      fail(error)
    }
  }

  /** Throws when this connection may follow nothing more. */
  #whoListens({ caller, listeners }: Connection): Caller {
    if (!caller) throw new PlatformError('unauthenticated', 'Send an ID token first')
    if (listeners.size >= mostListeners)
      throw new PlatformError('resource-exhausted', 'Too many documents are followed at once')
    const ofAccount = this.#ofAccount.of(caller.uid).reduce((sum, one) => sum + one.listeners.size, 0)
    if (ofAccount >= mostListenersOfAccount)
      throw new PlatformError('resource-exhausted', 'This account follows too many documents: close some pages')
    return caller
  }

  #signIn(connection: Connection, token: unknown): void {
    try {
      const caller = this.#needs.verify(token)
      const isNew = connection.caller?.uid !== caller.uid
      if (isNew && this.#ofAccount.of(caller.uid).length >= mostSockets) {
        connection.socket.close(1013, 'This account has too many pages open')
        return
      }
      if (isNew) {
        this.#signOut(connection)
        this.#ofAccount.add(caller.uid, connection)
      }
      connection.caller = caller
      if (isNew) this.#needs.onSignedIn(caller)
    } catch {
      connection.socket.close(4401, 'The ID token is not valid')
    }
  }

  #signOut(connection: Connection): void {
    for (const n of [...connection.listeners.keys()]) this.#forget(connection, n)
    if (connection.caller) this.#ofAccount.delete(connection.caller.uid, connection)
    connection.caller = null
  }

  #forget({ listeners }: Connection, n: number): void {
    const listener = listeners.get(n)
    if (!listener) return
    listeners.delete(n)
    this.#followers.delete(followedBy(listener), listener)
  }

  #documentChanged(path: string): void {
    const collection = path.slice(0, path.lastIndexOf('/'))
    const seen = new Map<string, Seen>() // many pages of one account follow the same
    for (const listener of [...this.#followers.of(path), ...this.#followers.of(collection)]) {
      const { connection, n } = listener
      try {
        this.#sendSnapshot(listener, seen)
      } catch (error) {
        this.#forget(connection, n)
        this.#sendError(connection, n, error)
      }
    }
  }

  #sendSnapshot(listener: Listener, known = new Map<string, Seen>()): void {
    const { connection, n, path = '', query } = listener
    const { uid } = connection.caller!
    const key = JSON.stringify([uid, query ?? path])
    const seen = known.get(key) ?? this.#read(uid, path, query)
    known.set(key, seen)
    if (seen.hash === listener.sent) return
    listener.sent = seen.hash
    this.#sendText(connection, `{"listen":${JSON.stringify(n)},"snapshot":${seen.text}}`)
  }

  #read(uid: string, path: string, query?: DocumentQuery): Seen {
    const { documents } = this.#needs
    const text = JSON.stringify(query ? { docs: documents.query(uid, query) } : documents.get(uid, path))
    return { text, hash: hashOf(text) }
  }

  #send(connection: Connection, message: object): void {
    this.#sendText(connection, JSON.stringify(message))
  }

  #sendText(connection: Connection, text: string): void {
    const { socket, caller } = connection
    if (socket.readyState !== socket.OPEN) return
    const uid = caller?.uid ?? ''
    const sent = (this.#sentBytes.get(uid) ?? 0) + text.length
    this.#sentBytes.set(uid, sent)
    if (socket.bufferedAmount > mostWaitingBytes || (uid && sent > mostSentBytes)) socket.terminate()
    else socket.send(text)
  }

  #sendError(connection: Connection, n: number, error: unknown): void {
    const known = error instanceof PlatformError
    if (!known) console.error('A document could not be read for its listener', error)
    const { code, message } = known ? error : { code: 'internal', message: 'Something went wrong' }
    this.#send(connection, { listen: n, error: { code, message } })
  }

  #checkConnections(): void {
    this.#sentBytes.clear()
    for (const connection of this.#connections) {
      const { socket, caller } = connection
      // Whoever has not signed in since the last time only holds a place.
      if (!connection.alive || (!caller && connection.isKnown)) socket.terminate()
      // The app sends a fresh token in time; a page that slept signs in again.
      else if (caller && caller.expiresMs < Date.now()) socket.close(4401, 'The ID token has expired')
      else socket.ping()
      connection.alive = false
      connection.isKnown = true
    }
  }
}

function readMessage(text: string): Message | null {
  try {
    const message = JSON.parse(text)
    const isKnown = message.ping === true || 'token' in message || typeof (message.stop ?? message.listen) === 'number'
    return isKnown ? message : null
  } catch {
    return null
  }
}
