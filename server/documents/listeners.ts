import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { Caller } from '@server/accounts/tokens'
import type { DocumentQuery, Documents } from '@server/documents/documents'
import { type WebSocket, WebSocketServer } from 'ws'
import { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

const largestMessage = 65_536
const mostListeners = 500
/** A reader that is this far behind asks anew later instead of filling the server's memory. */
const mostWaitingBytes = 8_388_608
const heartbeatMs = 30_000

interface Listener {
  path?: string
  query?: DocumentQuery
  /** What was sent last, so that a change that this caller cannot see stays silent. */
  sent: string
}

interface Connection {
  socket: WebSocket
  caller: Caller | null
  listeners: Map<number, Listener>
  alive: boolean
}

interface ListenMessage {
  listen: number
  path?: string
  query?: DocumentQuery
}
type Message = { ping: true } | { token: unknown } | { stop: number } | ListenMessage

interface Needs {
  documents: Documents
  verify(token: unknown): Caller
  /** A person is there to receive what waits for them. */
  onSignedIn(caller: Caller): void
}

/** The sockets on which the app follows documents and receives notices. */
export class Listeners {
  readonly #needs: Needs
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: largestMessage })
  readonly #connections = new Set<Connection>()
  readonly #heartbeat: ReturnType<typeof setInterval>
  readonly #stopDocuments: Stop

  constructor(needs: Needs) {
    this.#needs = needs
    this.#heartbeat = setInterval(() => this.#checkConnections(), heartbeatMs)
    this.#stopDocuments = needs.documents.changed.listen((path) => this.#documentChanged(path))
  }

  accept(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    this.#server.handleUpgrade(request, stream, head, (socket) => {
      const connection: Connection = { socket, caller: null, listeners: new Map(), alive: true }
      this.#connections.add(connection)
      socket.on('message', (data) => this.#receive(connection, String(data)))
      socket.on('pong', () => (connection.alive = true))
      socket.on('error', () => socket.terminate())
      socket.on('close', () => this.#connections.delete(connection))
    })
  }

  /** Whether somebody received it. */
  notify(uid: string, notice: object): boolean {
    const receivers = [...this.#connections].filter((one) => one.caller?.uid === uid)
    for (const one of receivers) send(one, { notice })
    return receivers.length > 0
  }

  /** The session is over: whoever still listens with it is told so. */
  endSession(session: string): void {
    for (const connection of this.#connections) {
      if (connection.caller?.session !== session) continue
      connection.caller = null
      for (const n of connection.listeners.keys())
        send(connection, { listen: n, error: { code: 'permission-denied', message: 'This session has ended' } })
      connection.listeners.clear()
    }
  }

  close(): void {
    clearInterval(this.#heartbeat)
    this.#stopDocuments()
    for (const { socket } of this.#connections) socket.close(1001)
    this.#server.close()
  }

  #receive(connection: Connection, text: string): void {
    const message = readMessage(text)
    connection.alive = true
    if (!message) connection.socket.close(1007, 'This message is unknown')
    else if ('ping' in message) send(connection, { pong: true })
    else if ('stop' in message) connection.listeners.delete(message.stop)
    else if ('token' in message) this.#signIn(connection, message.token)
    else this.#listen(connection, message)
  }

  #listen(connection: Connection, { listen: n, path, query }: ListenMessage): void {
    try {
      if (!connection.caller) throw new PlatformError('unauthenticated', 'Send an ID token first')
      if (connection.listeners.size >= mostListeners)
        throw new PlatformError('resource-exhausted', 'Too many documents are followed at once')
      const listener: Listener = { path, query, sent: '' }
      this.#sendSnapshot(connection, n, listener)
      connection.listeners.set(n, listener)
    } catch (error) {
      sendError(connection, n, error)
    }
  }

  #signIn(connection: Connection, token: unknown): void {
    try {
      const caller = this.#needs.verify(token)
      if (connection.caller && connection.caller.uid !== caller.uid) connection.listeners.clear()
      const isNew = connection.caller?.uid !== caller.uid
      connection.caller = caller
      if (isNew) this.#needs.onSignedIn(caller)
    } catch {
      connection.socket.close(4401, 'The ID token is not valid')
    }
  }

  #documentChanged(path: string): void {
    const collection = path.slice(0, path.lastIndexOf('/'))
    for (const connection of this.#connections) {
      for (const [n, listener] of connection.listeners) {
        if (listener.path !== path && listener.query?.collection !== collection) continue
        try {
          this.#sendSnapshot(connection, n, listener)
        } catch (error) {
          connection.listeners.delete(n)
          sendError(connection, n, error)
        }
      }
    }
  }

  #sendSnapshot(connection: Connection, n: number, listener: Listener): void {
    const { uid } = connection.caller!
    const snapshot = listener.query
      ? { docs: this.#needs.documents.query(uid, listener.query) }
      : this.#needs.documents.get(uid, listener.path ?? '')
    const text = JSON.stringify({ listen: n, snapshot })
    if (text === listener.sent) return
    listener.sent = text
    sendText(connection, text)
  }

  #checkConnections(): void {
    for (const connection of this.#connections) {
      const { socket, caller } = connection
      if (!connection.alive) socket.terminate()
      // The app sends a fresh token in time; a page that slept signs in again.
      else if (caller && caller.expiresMs < Date.now()) socket.close(4401, 'The ID token has expired')
      else socket.ping()
      connection.alive = false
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

function send(connection: Connection, message: object): void {
  sendText(connection, JSON.stringify(message))
}

function sendText({ socket }: Connection, text: string): void {
  if (socket.bufferedAmount > mostWaitingBytes) socket.terminate()
  else if (socket.readyState === socket.OPEN) socket.send(text)
}

function sendError(connection: Connection, n: number, error: unknown): void {
  const known = error instanceof PlatformError
  if (!known) console.error('A document could not be read for its listener', error)
  send(connection, {
    listen: n,
    error: known ? { code: error.code, message: error.message } : { code: 'internal', message: 'Something went wrong' },
  })
}
