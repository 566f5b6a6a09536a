import type { IncomingMessage, ServerResponse } from 'node:http'
import { type ErrorCode, PlatformError } from '@/platform/errors'

const statuses: Partial<Record<ErrorCode, number>> = {
  'invalid-argument': 400,
  unauthenticated: 401,
  'permission-denied': 403,
  'user-disabled': 403,
  'not-found': 404,
  'already-exists': 409,
  aborted: 409,
  'resource-exhausted': 429,
  'too-many-requests': 429,
  internal: 500,
  unavailable: 503,
  'deadline-exceeded': 504,
}

/** No call needs more; files have their own road. */
const largestBody = 2_097_152

/** A body that was refused before it was read: the connection cannot be used for another request. */
export class TooLargeError extends PlatformError {
  constructor() {
    super('resource-exhausted', 'This request is too large')
  }
}

export function sendJson(response: ServerResponse, status: number, content: unknown): void {
  const body = JSON.stringify(content ?? {})
  response.writeHead(status, {
    'content-type': 'application/json',
    'content-length': Buffer.byteLength(body),
    'cache-control': 'no-store',
  })
  response.end(body)
}

export function sendError(request: IncomingMessage, response: ServerResponse, error: unknown): void {
  const known = error instanceof PlatformError ? error : null
  if (!known && !request.destroyed) console.error(`${request.method} ${pathOf(request)} failed`, error)
  if (response.headersSent || response.destroyed) return void response.destroy()
  // Whatever of the body is still on its way would be read as the next request.
  if (!request.complete) response.setHeader('connection', 'close')
  const status = error instanceof TooLargeError ? 413 : known ? (statuses[known.code] ?? 400) : 500
  const { code, message, email, credential } = known ?? new PlatformError('internal', 'Something went wrong here')
  sendJson(response, status, { code, message, email, credential })
}

/** Without the query, which can hold a signature or a code. */
function pathOf(request: IncomingMessage): string {
  return (request.url ?? '').split('?')[0]!
}

export async function readJson(request: IncomingMessage): Promise<Record<string, unknown>> {
  if (Number(request.headers['content-length'] ?? 0) > largestBody) throw new TooLargeError()
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size > largestBody) throw new TooLargeError()
    chunks.push(chunk)
  }
  if (!size) return {}
  let body: unknown
  try {
    body = JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    body = null
  }
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    throw new PlatformError('invalid-argument', 'The body has to be a JSON object')
  return body as Record<string, unknown>
}
