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
  'server-full': 507,
}

/** No call needs more; files have their own road. */
const largestBody = 2_097_152
/** Of somebody who has not said yet who they are: the longest token takes a tenth. */
const largestAnonymousBody = 65_536
/** A document's own depth and what stands around it. */
const deepestBody = 64
/**
 * Several hundred events or documents have some thousands of fields, lists and maps. What walks through more of them keeps
 * everybody waiting.
 */
const mostParts = 20_000

const longestBodyMs = 60_000
/** All unfinished bodies together. */
const mostArriving = 67_108_864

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
  const known = error instanceof PlatformError ? error : failureOfMachine(error)
  const status = error instanceof TooLargeError ? 413 : known ? (statuses[known.code] ?? 400) : 500
  // Somebody who hangs up in the middle is no failure.
  const hasLeft = request.destroyed && !request.complete
  if (status === 500 && !hasLeft) console.error(`${request.method} ${pathOf(request)} failed`, error)
  if (response.headersSent || response.destroyed) return void response.destroy()
  // Whatever of the body is still on its way would be read as the next request.
  if (!request.complete) response.setHeader('connection', 'close')
  const { code, message, email, credential } = known ?? new PlatformError('internal', 'Something went wrong here')
  sendJson(response, status, { code, message, email, credential })
}

/** What a machine lacks is no fault of the request, and passes. */
function failureOfMachine(error: unknown): PlatformError | null {
  const { code = '' } = (error ?? {}) as NodeJS.ErrnoException
  if (/^(ENOSPC|EDQUOT|SQLITE_FULL)/.test(code))
    return new PlatformError('server-full', 'This server has no room left', { cause: error })
  if (/^(EMFILE|ENFILE|ENOMEM|EAGAIN|SQLITE_BUSY)/.test(code))
    return new PlatformError('unavailable', 'This server is busy: try again in a moment', { cause: error })
  return null
}

/** Without the query, which can hold a signature or a code. */
function pathOf(request: IncomingMessage): string {
  return (request.url ?? '').split('?')[0]!
}

/** The bodies that are on their way, the oldest first, with what each holds by now. */
const arriving = new Map<IncomingMessage, number>()

/**
 * Reads the body and does something with it. Until that is done it counts among those that are on their way, for what
 * waits for its turn fills the memory as well.
 */
export async function withBody<T>(
  request: IncomingMessage,
  use: (bytes: Buffer) => Promise<T>,
  largest = largestBody,
): Promise<T> {
  if (Number(request.headers['content-length'] ?? 0) > largest) throw new TooLargeError()
  const tooLong = setTimeout(() => request.destroy(), longestBodyMs)
  const chunks: Buffer[] = []
  let size = 0
  try {
    arriving.set(request, 0)
    for await (const chunk of request) {
      size += chunk.length
      if (size > largest) throw new TooLargeError()
      chunks.push(chunk)
      arriving.set(request, size)
      makeRoom()
    }
    clearTimeout(tooLong)
    return await use(Buffer.concat(chunks))
  } finally {
    clearTimeout(tooLong)
    arriving.delete(request)
  }
}

/** Whoever sends a part and waits would hold the memory of all: the one that began first gives way. */
function makeRoom(): void {
  let held = [...arriving.values()].reduce((sum, size) => sum + size, 0)
  for (const [request, size] of arriving) {
    if (held <= mostArriving) return
    held -= size
    arriving.delete(request)
    request.destroy()
  }
}

/** The body of a call that comes without an account. */
export const readOpenJson = (request: IncomingMessage): Promise<Record<string, unknown>> =>
  withBody(request, async (bytes) => jsonOf(bytes), largestAnonymousBody)

export function jsonOf(bytes: Buffer): Record<string, unknown> {
  if (!bytes.length) return {}
  let body: unknown
  try {
    // Reading such data takes long, and whatever walks through deep ones later would end in the middle.
    body = isExcessive(bytes) ? null : JSON.parse(bytes.toString('utf8'))
  } catch {
    body = null
  }
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    throw new PlatformError('invalid-argument', 'The body has to be a JSON object of a sensible depth and size')
  return body as Record<string, unknown>
}

const [quote, backslash, colon, openList, closeList, openMap, closeMap] = Buffer.from('"\\:[]{}')

function isExcessive(bytes: Buffer): boolean {
  let [depth, parts] = [0, 0]
  let isText = false
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at]
    if (isText) {
      if (byte === backslash) at++
      else if (byte === quote) isText = false
    } else if (byte === quote) isText = true
    else if (byte === closeList || byte === closeMap) depth--
    else {
      const isOpened = byte === openList || byte === openMap
      if (isOpened) depth++
      if (isOpened || byte === colon) parts++
      if (depth > deepestBody || parts > mostParts) return true
    }
  }
  return false
}
