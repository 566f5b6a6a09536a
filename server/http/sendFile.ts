/*
 * Answers one request from a single open file handle, which gives both the size and the bytes.
 * Headers are set first; then a matching tag ends the request with 304, an unreachable range with
 * 416, and what remains goes out as 206 or 200. The handle is closed on every one of these ways
 * out.
 */
import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { PlatformError } from '@/platform/errors'

export interface FileReply {
  file: string
  type: string
  /** Changes with the content. */
  etag: string
  modifiedMs: number
  headers?: Record<string, string>
}

/** Answers GET and HEAD: whole, a range of it, or "not modified". */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  { file, type, etag, modifiedMs, headers }: FileReply,
): Promise<void> {
  // Opened before any header is set, so a missing file leaves as an error while the response is
  // still untouched.
  const handle = await open(file).catch(
    ifMissing((cause) => {
      throw new PlatformError('not-found', 'There is no such file', { cause })
    }),
  )
  try {
    const { size } = await handle.stat()
    // The caller's headers go first: one of the same name as those below is replaced.
    for (const [name, value] of Object.entries(headers ?? {})) response.setHeader(name, value)
    response.setHeader('etag', etag)
    response.setHeader('last-modified', new Date(modifiedMs).toUTCString())
    response.setHeader('accept-ranges', 'bytes')
    response.setHeader('content-type', type)
    if (hasTag(request.headers['if-none-match'], etag)) {
      response.writeHead(304).end()
      return
    }
    const range = readRange(request, size, etag)
    if (range === 'impossible') {
      response.writeHead(416, { 'content-range': `bytes */${size}`, 'content-length': 0 }).end()
      return
    }
    // An empty file gives an end of -1 and so a length of 0; it must not reach the read stream,
    // which takes no negative end.
    const { start, end } = range ?? { start: 0, end: size - 1 }
    if (range) response.setHeader('content-range', `bytes ${start}-${end}/${size}`)
    response.writeHead(range ? 206 : 200, { 'content-length': end - start + 1 })
    if (request.method === 'HEAD' || size === 0) response.end()
    else await pipeline(handle.createReadStream({ start, end, autoClose: false }), response).catch(ignoreHangUp)
  } finally {
    await handle.close()
  }
}

/** Only a file that is not there is a missing one; a machine that can open no more files says so. */
export function ifMissing<T>(answer: (error: NodeJS.ErrnoException) => T): (error: NodeJS.ErrnoException) => T {
  return (error) => {
    // Running out of file handles (EMFILE), for example, is thrown on unchanged and never becomes
    // an answer.
    if (!['ENOENT', 'ENOTDIR', 'ENAMETOOLONG'].includes(error.code ?? '')) throw error
    return answer(error)
  }
}

export function hasTag(header: string | undefined, etag: string): boolean {
  // Weak tags count as equal: W/"a" matches "a". The tag passed in must therefore carry no W/
  // itself.
  const tags = header?.split(',').map((one) => one.trim().replace(/^W\//, ''))
  return tags !== undefined && (tags.includes(etag) || tags.includes('*'))
}

function readRange(
  request: IncomingMessage,
  size: number,
  etag: string,
): { start: number; end: number } | 'impossible' | null {
  const condition = request.headers['if-range']
  const match = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '')
  // Null means the whole file. That includes several ranges at once, and an If-Range that holds a
  // date or an older tag.
  if (!match || (!match[1] && !match[2]) || (condition && condition !== etag)) return null
  const [, from, to] = match
  // Of 1000 bytes, "-200" gives 800 to 999, "900-2000" is cut to 900 to 999, and "1000-" starts
  // behind the end, which is impossible.
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start > end ? 'impossible' : { start, end }
}

/** A player that seeks, or a closed page, ends a transfer early: no failure. */
function ignoreHangUp(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE' && error.code !== 'ECONNRESET' && error.code !== 'EPIPE') throw error
}
