/*
 * Starts one backend over a temporary folder of small, known files and asks for them over HTTP,
 * checking bodies, status codes and headers. The app and the public content lie in two folders,
 * since the backend takes them as two settings. The tests only read, so they share the backend and
 * need no order among themselves.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

let backend: TestBackend
const folder = mkdtempSync(join(tmpdir(), 'content-'))
beforeAll(async () => {
  const write = (path: string, text: string) => {
    // Joining '..' to the file's path gives its parent folder, and recursive also accepts one that
    // exists already.
    mkdirSync(join(folder, path, '..'), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
  write('app/index.html', '<title>Tavimo</title>')
  // Twelve characters 500 times are 6000 bytes: enough to be compressed, and so repetitive that
  // very little remains.
  write('app/code/main.js', 'const a = 1;'.repeat(500))
  // Each digit is its own offset, so the text of a partial answer shows which bytes were sent.
  write('public/assets/clip.mp4', '0123456789')
  write('public/assets/models/faces.onnx', 'const a = 1;'.repeat(500))
  write('public/tpl/list.json', '[]')
  backend = await openTestBackend({ appFolder: join(folder, 'app'), contentFolder: join(folder, 'public') })
})
afterAll(async () => {
  await backend.close()
  rmSync(folder, { recursive: true })
})

const get = (path: string, headers: Record<string, string> = {}, method = 'GET') =>
  fetch(backend.origin + path, { headers, method })

describe('content', () => {
  it('serves the app at every address that is none of a file', async () => {
    for (const path of ['/', '/page_home', '/some/where?x=1'])
      expect(await (await get(path)).text()).toContain('Tavimo')
    // Without this header its models run on one thread.
    expect((await get('/')).headers.get('document-isolation-policy')).toBe('isolate-and-credentialless')
    for (const path of ['/missing.js', '/v1/none', '/cdn/none/x']) expect((await get(path)).status).toBe(404)
  })

  it('compresses code and models, and lets browsers keep code', async () => {
    for (const path of ['/code/main.js', '/assets/models/faces.onnx']) {
      const reply = await get(path, { 'accept-encoding': 'br' })
      expect(reply.headers.get('cache-control')?.includes('immutable')).toBe(path.startsWith('/code/'))
      // The header counts the compressed bytes, while fetch unpacks the body, so the same reply
      // has less than 200 here and 6000 below.
      expect(Number(reply.headers.get('content-length'))).toBeLessThan(200)
      expect(await reply.text()).toHaveLength(6000)
    }
  })

  it.each([
    ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
    ['bytes=7-', 206, '789', 'bytes 7-9/10'],
    ['bytes=-2', 206, '89', 'bytes 8-9/10'],
    ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
    ['bytes=10-', 416, '', 'bytes */10'],
    ['lines=1-2', 200, '0123456789', null],
  ])('answers the range %s', async (range, status, text, contentRange) => {
    const reply = await get('/assets/clip.mp4', { range })
    expect([reply.status, await reply.text(), reply.headers.get('content-range')]).toEqual([status, text, contentRange])
  })

  it('offers newer content by both of its bases', async () => {
    const first = await get('/cdn/assets/tavimo/assets/clip.mp4')
    expect(await first.text()).toBe('0123456789')
    const etag = first.headers.get('etag')!
    // The tag comes from size and time of the file, not from its address, so it also holds under
    // the other base.
    expect((await get('/cdn/assets/assets/clip.mp4', { 'if-none-match': etag })).status).toBe(304)
    const head = await get('/cdn/templates/tavimo/list.json', {}, 'HEAD')
    expect([head.status, head.headers.get('content-length'), await head.text()]).toEqual([200, '2', ''])
  })
})
