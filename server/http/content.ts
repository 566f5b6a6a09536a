/*
 * Looks a path up in several folders and answers with the file, either as it lies on disk through
 * sendFile or compressed with brotli from memory. The size, the type and the request's headers
 * decide between the two. Both ways start from one tag made of size and time of change, which also
 * names the compressed copy, so a changed file is compressed anew. Requests that come while a file
 * is being compressed wait for the same promise.
 */
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'
import { contentTypeOf } from '@server/files/contentTypes'
import { cleanPath } from '@server/files/paths'
import { hasTag, ifMissing, sendFile } from '@server/http/sendFile'
import { PlatformError } from '@/platform/errors'

const brotli = promisify(brotliCompress)
/** An octet stream is a model, of which up to a quarter is spared. */
const compressible = /^(text\/|application\/(json|wasm|xml|manifest|octet-stream)|image\/svg)/
const largestCompressed = 33_554_432
const smallestCompressed = 1024
/** A good deal smaller than at the usual levels, and done once. */
const brotliQuality = 9
/** Of files above so many bytes nearly as small, while somebody waits for them. */
const large = 2_000_000
const quickQuality = 5

/** Files that everybody may read and that only a new build changes. */
export class Content {
  readonly #folders: string[]
  readonly #compressed = new Map<string, Promise<Buffer>>()

  /** The first folder that has a file wins. */
  constructor(...folders: string[]) {
    this.#folders = folders
  }

  async send(request: IncomingMessage, response: ServerResponse, path: string, cacheControl: string): Promise<void> {
    const found = await this.#find(cleanPath(path))
    if (!found) throw new PlatformError('not-found', 'There is no such file')
    const type = contentTypeOf(path)
    // In base 36, a file of 6000 bytes gets a tag that starts with 4mo, followed by its time in
    // whole milliseconds.
    const etag = `"${found.size.toString(36)}-${Math.floor(found.mtimeMs).toString(36)}"`
    const headers = { 'cache-control': cacheControl, vary: 'accept-encoding' }
    const small = found.size <= largestCompressed && found.size >= smallestCompressed
    // A range counts bytes of the file as it is stored, so such a request never gets the
    // compressed form.
    const accepted = /\bbr\b/.test(String(request.headers['accept-encoding'] ?? '')) && !request.headers.range
    if (!small || !accepted || !compressible.test(type))
      return sendFile(request, response, { file: found.file, type, etag, modifiedMs: found.mtimeMs, headers })

    // The closing quote makes way for the suffix: "4mo-x" becomes "4mo-x-br". Both forms need
    // their own tag, since their bytes differ.
    const compressedTag = `${etag.slice(0, -1)}-br"`
    const shared = { ...headers, etag: compressedTag, 'last-modified': new Date(found.mtimeMs).toUTCString() }
    // This comes before compressing, so a browser that still has its copy costs no such work.
    if (hasTag(request.headers['if-none-match'], compressedTag)) return void response.writeHead(304, shared).end()
    const body = await this.#compress(found.file, etag)
    response.writeHead(200, {
      ...shared,
      'content-type': type,
      'content-encoding': 'br',
      'content-length': body.length,
    })
    response.end(request.method === 'HEAD' ? undefined : body)
  }

  async has(path: string): Promise<boolean> {
    return (await this.#find(cleanPath(path))) !== null
  }

  async #find(path: string): Promise<{ file: string; size: number; mtimeMs: number } | null> {
    for (const folder of this.#folders) {
      const file = join(folder, path)
      const found = await stat(file).catch(ifMissing(() => null))
      // A folder of that name does not count, and the search goes on in the next one.
      if (found?.isFile()) return { file, size: found.size, mtimeMs: found.mtimeMs }
    }
    return null
  }

  #compress(file: string, etag: string): Promise<Buffer> {
    const key = `${file} ${etag}`
    let body = this.#compressed.get(key)
    if (!body) {
      // Nothing is awaited before the promise is in the map, or two requests could both start
      // compressing.
      body = readFile(file).then((bytes) => {
        const quality = bytes.length > large ? quickQuality : brotliQuality
        return brotli(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } })
      })
      // A failed run is forgotten so that the next request tries again; those waiting for this one
      // still get its error.
      body.catch(() => this.#compressed.delete(key))
      this.#compressed.set(key, body)
    }
    return body
  }
}
