import type { Credential } from '@/platform/cloud/auth'
import { type ErrorCode, PlatformError } from '@/platform/errors'

/** Every call but a file's ends within seconds; a longer silence is a lost connection. */
const answerWithinMs = 30_000

interface Failure {
  code?: ErrorCode
  message?: string
  email?: string
  credential?: Credential
}

/** Talks to the embedded backend; every failure is a `PlatformError`. */
export class BackendClient {
  readonly origin: string

  constructor(origin: string) {
    this.origin = origin
  }

  /** A call with a JSON body. `token` is the caller's ID token; sign-in calls have none. */
  async post<T>(path: string, body: object, token?: string | null): Promise<T> {
    const signal = AbortSignal.timeout(answerWithinMs)
    const reply = await this.send(path, { method: 'POST', body: JSON.stringify(body), signal }, token)
    return reply.json() as Promise<T>
  }

  async send(path: string, request: RequestInit, token?: string | null): Promise<Response> {
    const headers = new Headers(request.headers)
    if (token) headers.set('authorization', `Bearer ${token}`)
    let reply: Response
    try {
      reply = await fetch(this.origin + path, { ...request, headers })
    } catch (cause) {
      throw new PlatformError('network-request-failed', 'The server cannot be reached: check the connection', { cause })
    }
    if (reply.ok) return reply
    const failure: Failure = await reply.json().catch(() => ({}))
    const code = failure.code ?? (reply.status === 404 ? 'not-found' : 'unavailable')
    throw new PlatformError(code, failure.message ?? `The server answered with ${reply.status}`, failure)
  }
}
