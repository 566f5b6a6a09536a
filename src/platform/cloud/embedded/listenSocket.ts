/*
 * Keeps one WebSocket to the server while somebody is signed in, and hands what arrives to the
 * watchers and to the notifier of notices. A new connection first sends an ID token, then asks
 * again for every watcher still in the map, under its number. A lost connection is dropped and
 * tried again after a growing pause. Code that waits for a token checks afterwards whether its
 * connection still stands. A change of user ends all watches with an error.
 */
import type { EmbeddedAuth } from '@/platform/cloud/embedded/embeddedAuth'
import type { Device } from '@/platform/device'
import { type ErrorCode, PlatformError } from '@/platform/errors'
import { Notifier, type Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const heartbeatMs = 15_000
/** A cut connection says nothing by itself. */
const silentMs = 40_000
const longestPauseMs = 15_000
/** How the server closes a connection whose ID token it does not take. */
const refusedCode = 4401

export interface Listen {
  path?: string
  query?: { collection: string; orderBy?: string; descending?: boolean }
}
interface Watcher {
  listen: Listen
  onSnapshot(snapshot: unknown): void
  onError(error: PlatformError): void
}
interface Message {
  listen?: number
  snapshot?: unknown
  error?: { code: ErrorCode; message: string }
  notice?: { title: string; body: string; jobId: string }
}

/** The one connection on which the server tells what changed. It comes back by itself and asks for everything again. */
export class ListenSocket {
  readonly notices = new Notifier<{ title: string; body: string; jobId: string }>()
  readonly #address: string
  readonly #auth: EmbeddedAuth
  /**
   * Keyed by the number that the server repeats in its answers. An entry outlives reconnects and
   * leaves when it is stopped or failed.
   */
  readonly #watchers = new Map<number, Watcher>()
  readonly #stops: Stop[]
  readonly #heartbeat: ReturnType<typeof setInterval>
  #next = 1
  #uid: string | null = null
  #socket: WebSocket | null = null
  /**
   * Also the sign that this connection has signed in: while it is null, no watch or stop is sent.
   */
  #sentToken: string | null = null
  /** The server did not know the last token: its session may have ended elsewhere. */
  #isRefused = false
  #heardMs = 0
  #pauseMs = 0
  #reconnect: ReturnType<typeof setTimeout> | undefined

  constructor(origin: string, auth: EmbeddedAuth, { online, lifecycle }: Pick<Device, 'online' | 'lifecycle'>) {
    // Only the leading "http" is replaced, so "https" becomes "wss".
    this.#address = `${origin.replace(/^http/, 'ws')}/v1/db/listen`
    this.#auth = auth
    this.#stops = [
      auth.user.listen((user) => this.#userChanged(user?.uid ?? null)),
      online.listen((isOnline) => isOnline && this.#connectAnew()),
      // A page that slept had no heartbeat.
      lifecycle.listen((state) => state === 'resumed' && void this.#beat()),
    ]
    this.#heartbeat = setInterval(() => void this.#beat(), heartbeatMs)
    this.#userChanged(auth.user.value?.uid ?? null)
  }

  watch(watcher: Watcher): Stop {
    const n = this.#next++
    this.#watchers.set(n, watcher)
    // Waits for a microtask, so the caller holds its stop function before onError runs. With a
    // user but no sent token nothing goes out here, because #signIn asks for the whole map.
    if (!this.#uid) queueMicrotask(() => this.#fail(n, new PlatformError('permission-denied', 'Nobody is signed in')))
    else if (this.#sentToken) this.#send({ listen: n, ...watcher.listen })
    return () => {
      if (this.#watchers.delete(n) && this.#sentToken) this.#send({ stop: n })
    }
  }

  close(): void {
    for (const stop of this.#stops) stop()
    clearInterval(this.#heartbeat)
    // Without a user, a later #connect does nothing and a later watch fails.
    this.#uid = null
    this.#drop()
  }

  #userChanged(uid: string | null): void {
    // A change in the profile alone keeps the uid and must not cut the connection.
    if (uid === this.#uid) return
    this.#uid = uid
    this.#drop()
    // Runs over a copy, so a watcher added from within onError is not failed by this same loop.
    for (const n of [...this.#watchers.keys()])
      this.#fail(n, new PlatformError('permission-denied', 'This user has signed out'))
    if (uid) this.#connectSoon(0)
  }

  #connectSoon(pauseMs: number): void {
    clearTimeout(this.#reconnect)
    this.#reconnect = setTimeout(() => void this.#connect(), pauseMs)
  }

  /** The old connection may hang in a network that is gone. */
  #connectAnew(): void {
    this.#drop()
    this.#connectSoon(0)
  }

  async #connect(): Promise<void> {
    if (!this.#uid || this.#socket) return
    const socket = new WebSocket(this.#address)
    this.#socket = socket
    this.#heardMs = Date.now()
    socket.onopen = () => void this.#signIn(socket)
    socket.onmessage = (event) => this.#receive(JSON.parse(event.data))
    socket.onerror = () => {} // a close follows
    socket.onclose = ({ code }) => {
      // #drop forgets the socket before closing it, so a close from this side ends here and starts
      // no second reconnect.
      if (socket !== this.#socket) return
      this.#isRefused = code === refusedCode
      this.#lost()
    }
  }

  async #signIn(socket: WebSocket): Promise<void> {
    // After a refusal a new token is forced, since the cached one could be refused again.
    const token = await this.#auth.idToken(this.#isRefused).catch(() => null)
    if (socket !== this.#socket) return
    this.#isRefused = false
    if (!token) return this.#lost()
    this.#sentToken = token
    this.#send({ token })
    for (const [n, { listen }] of this.#watchers) this.#send({ listen: n, ...listen })
  }

  #receive({ listen, snapshot, error, notice }: Message): void {
    this.#heardMs = Date.now()
    // A message proves that the connection works, so the next loss starts from the shortest pause.
    this.#pauseMs = 0
    if (notice) this.notices.notify(notice)
    if (listen === undefined) return
    if (error) this.#fail(listen, new PlatformError(error.code, error.message))
    else this.#watchers.get(listen)?.onSnapshot(snapshot)
  }

  #lost(): void {
    this.#drop()
    // Repeated losses give 500, 1000, 2000, 4000, 8000 and then 15000 ms. The random factor below
    // turns the first into 250 to 500 ms, so that many clients don't return at the same moment.
    this.#pauseMs = clamp(this.#pauseMs * 2, 500, longestPauseMs)
    if (this.#uid) this.#connectSoon(this.#pauseMs * (0.5 + Math.random() / 2))
  }

  #drop(): void {
    clearTimeout(this.#reconnect)
    const socket = this.#socket
    this.#socket = null
    this.#sentToken = null
    socket?.close()
  }

  async #beat(): Promise<void> {
    // Looked at once per beat, so silence is noticed after 40 to 55 seconds while the timer runs
    // on time.
    if (this.#socket && Date.now() - this.#heardMs > silentMs) return this.#lost()
    if (!this.#sentToken) return
    this.#send({ ping: true })
    const token = await this.#auth.idToken().catch(() => null)
    // The connection may have been dropped during the wait; an unchanged token need not be sent
    // again.
    if (!token || !this.#sentToken || token === this.#sentToken) return
    this.#sentToken = token
    this.#send({ token })
  }

  #fail(n: number, error: PlatformError): void {
    const watcher = this.#watchers.get(n)
    this.#watchers.delete(n)
    watcher?.onError(error)
  }

  #send(message: object): void {
    // State 1 is OPEN. Otherwise the message is discarded, but a watch is not lost: it stays in
    // the map for the next sign-in.
    if (this.#socket?.readyState === 1) this.#socket.send(JSON.stringify(message))
  }
}
