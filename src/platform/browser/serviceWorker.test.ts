/*
 * Runs the text of the service worker in a `node:vm` context against a browser held in memory, and
 * checks what its handlers store and answer. `install` evaluates the script, which registers its
 * handlers, and then fires `install` and `activate`; `ask` and `share` send fetch events to those
 * handlers, so they need an install first. Caches, shared files and the log of stored addresses
 * lie on the `Browser` and outlast a second install. Texts stored by `add` start with the version,
 * those from `fetch` with `network:`, even after `put` has kept them.
 */
import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { beforeEach, expect, it, vi } from 'vitest'

const home = 'https://app.test/'
/**
 * Read relative to the working directory, so the tests have to start in the project's root.
 */
const code = readFileSync('src/platform/browser/serviceWorker.js', 'utf8')

/** A browser as far as the worker sees it. What the network answers names the run that it came from. */
class Browser {
  /**
   * Cache name, then absolute address, then text. Each match builds a new `Response` from the
   * text, because a body can be read only once.
   */
  readonly caches = new Map<string, Map<string, string>>()
  /** What other apps have shared, by its name. */
  readonly shared = new Map<string, Blob>()
  online = true
  /** What the worker has fetched to store it ahead. */
  readonly stored: string[] = []
  /** Whether the connection breaks at this address. */
  isLost = (_: string) => false
  #handlers: Record<string, (event: object) => void> = {}

  async install(version: string): Promise<void> {
    const cacheOf = (name: string) => {
      if (!this.caches.has(name)) this.caches.set(name, new Map())
      const entries = this.caches.get(name)!
      const key = (request: string | { url: string }) =>
        new URL(typeof request === 'string' ? request : request.url, home).href
      return {
        add: async (request: string | { url: string }) => {
          // `/assets/lost.svg` from `build` below fails in every install, which shows that a
          // missing asset does not stop one.
          if (key(request).includes('lost') || this.isLost(key(request))) throw new TypeError('Failed to fetch')
          this.stored.push(key(request))
          entries.set(key(request), `${version}: ${key(request)}`)
        },
        put: async (request: { url: string }, response: Response) =>
          void entries.set(key(request), await response.text()),
        match: async (request: string) =>
          entries.has(key(request)) ? new Response(entries.get(key(request))) : undefined,
      }
    }
    this.#handlers = {}
    const self = {
      registration: { scope: home },
      location: new URL(home),
      clients: { claim: async () => {} },
      addEventListener: (name: string, handler: (event: object) => void) => {
        this.#handlers[name] = handler
      },
    }
    const caches = {
      open: async (name: string) => cacheOf(name),
      keys: async () => [...this.caches.keys()],
      delete: async (name: string) => this.caches.delete(name),
      match: async (request: string) => {
        // Searches the caches in the order they were made, and the first hit wins, as in a
        // browser.
        for (const name of this.caches.keys()) {
          const found = await cacheOf(name).match(request)
          if (found) return found
        }
      },
    }
    // Only the header makes a model large: 9,000,000 is above the worker's limit of 1,000,000, so
    // it is stored later, while 90 is kept at once.
    const fetch = async ({ url }: { url: string }) => {
      if (!this.online) throw new TypeError('Failed to fetch')
      return new Response(`network: ${url}`, {
        headers: { 'content-length': url.includes('model') ? '9000000' : '90' },
      })
    }
    /** Nobody waits a quarter of a minute here. */
    const soon = (work: () => void, ms: number) => setTimeout(work, ms > 10_000 ? 0 : ms)
    const build = { version, code: ['/code/main.js'], assets: ['/assets/lost.svg', '/assets/icon.svg'] }
    // Answers itself for any subfolder, so shared files lie flat in `shared`. `keys` gives a copy,
    // which lets the worker remove entries while it loops.
    const folder = {
      getDirectoryHandle: async () => folder,
      keys: () => [...this.shared.keys()],
      removeEntry: async (name: string) => this.shared.delete(name),
      getFileHandle: async (name: string) => ({
        createWritable: async () => ({
          write: async (file: Blob) => this.shared.set(name, file),
          close: async () => {},
        }),
      }),
    }
    // Node's own `Request` refuses a relative address such as `/code/main.js`; this one leaves it
    // to `key` to complete.
    const Request = class {
      constructor(readonly url: string) {}
    }
    const navigator = { storage: { getDirectory: async () => folder } }
    const BroadcastChannel = class {
      postMessage() {}
    }
    // The script sees only the language's built-ins and the names passed here; a further browser
    // global that the worker uses has to be added.
    runInNewContext(`const build = ${JSON.stringify(build)}\n${code}`, {
      ...{ self, caches, fetch, URL, Request, Response, AbortController, setTimeout: soon, clearTimeout, console },
      ...{ navigator, BroadcastChannel },
    })
    // `install` has to settle before `activate` starts. If it rejects, `activate` never runs and
    // older caches stay.
    for (const step of ['install', 'activate']) {
      const work: Promise<void>[] = []
      this.#handlers[step]!({ waitUntil: (one: Promise<void>) => work.push(one) })
      await Promise.all(work)
    }
  }

  /** Where the page opens after something was posted as a share. */
  async share(file: File, from: { mode?: string; referrer?: string } = {}): Promise<string | null> {
    const body = new FormData()
    body.append('image', file)
    // The defaults are what the worker takes for a share by the system: a navigation without a
    // referrer. `from` replaces either.
    const share = { url: `${home}share`, method: 'POST', mode: 'navigate', referrer: '', ...from }
    let answer: Promise<Response> | undefined
    this.#handlers.fetch!({
      request: { ...share, formData: async () => body },
      respondWith: (response: Promise<Response>) => {
        answer = response
      },
    })
    return (await answer!).headers.get('location')
  }

  /** The text that a page gets; `null` when the worker leaves the request to the browser. */
  async ask(path: string, { mode = 'no-cors', range = false, method = 'GET' } = {}): Promise<string | null> {
    // Stays `null` when the handler returns without calling `respondWith`.
    let answer: Promise<Response> | null = null
    const request = {
      url: new URL(path, home).href,
      mode,
      method,
      headers: new Headers(range ? { range: 'bytes=0-' } : {}),
    }
    this.#handlers.fetch!({
      request,
      waitUntil: () => {},
      respondWith: (response: Promise<Response>) => {
        answer = response
      },
    })
    // TypeScript does not follow the assignment inside the callback and takes `answer` for `null`
    // here, hence the cast.
    return answer && (await (answer as Promise<Response>).then((response) => response.text()))
  }
}

let browser: Browser
beforeEach(async () => {
  browser = new Browser()
  await browser.install('one')
})

it('opens every address of the app without a connection, with code and content seen before', async () => {
  expect(await browser.ask('/?link=x', { mode: 'navigate' })).toBe(`network: ${home}?link=x`)
  expect(await browser.ask('/assets/seen.json')).toBe(`network: ${home}assets/seen.json`)
  // Content is asked for once; the list of it tells what is new.
  expect(await browser.ask('/assets/icon.svg')).toBe(`one: ${home}assets/icon.svg`)
  expect(await browser.ask('/asset-list.json')).toBe(`network: ${home}asset-list.json`)
  browser.online = false
  // This address was never asked for: the answer is the home page stored by the install.
  expect(await browser.ask('/page_settings', { mode: 'navigate' })).toBe(`one: ${home}`)
  expect(await browser.ask('/code/main.js')).toBe(`one: ${home}code/main.js`)
  expect(await browser.ask('/assets/seen.json')).toBe(`network: ${home}assets/seen.json`)
  expect(await browser.ask('/assets/icon.svg')).toBe(`one: ${home}assets/icon.svg`)
  await expect(browser.ask('/assets/new.json')).rejects.toThrow('Failed to fetch')
})

it('stores a model once nobody waits for it any more', async () => {
  expect(await browser.ask('/assets/model.onnx')).toBe(`network: ${home}assets/model.onnx`)
  // The worker's 15 seconds are cut to 0 by `soon`, but `ask` drops the promise given to
  // `waitUntil`, so the test can only ask again until the stored copy answers.
  await expect.poll(() => browser.ask('/assets/model.onnx')).toBe(`one: ${home}assets/model.onnx`)
})

it('leaves the backend, uploads, parts of videos and other sites alone', async () => {
  expect(await browser.ask('/v1/db/get')).toBeNull()
  // Left alone even as a navigation, since the worker checks the path before the mode.
  expect(await browser.ask('/__/outbox', { mode: 'navigate' })).toBeNull()
  expect(await browser.ask('/assets/clip.mp4', { range: true })).toBeNull()
  expect(await browser.ask('/assets/seen.json', { method: 'PUT' })).toBeNull()
  expect(await browser.ask('https://elsewhere.test/')).toBeNull()
})

it('goes on with what is still missing after the connection broke while it stored the app', async () => {
  const slow = new Browser()
  slow.isLost = (url) => url.endsWith('/code/main.js')
  await expect(slow.install('one')).rejects.toThrow('Failed to fetch')
  slow.isLost = () => false
  await slow.install('one')
  // The home page is added anew by each install, so it is filtered out. The first run broke at the
  // code, before any asset; the second adds both.
  expect(slow.stored.filter((url) => url !== home)).toEqual([`${home}code/main.js`, `${home}assets/icon.svg`])
})

it('keeps one version', async () => {
  await browser.install('two')
  expect([...browser.caches.keys()]).toEqual(['app-two'])
})

it('takes pictures and films that another app shares, and nothing from other sites', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The leading 1 is read as a time in milliseconds, long past the ten minutes a shared file may
  // stay, so the next share removes it.
  browser.shared.set('1_forgotten.png', new Blob())
  const photo = new File(['x'], 'a/b.png', { type: 'image/png' })
  // Claims 1,000,000,000 bytes, above the limit of 52,428,800, without allocating them.
  const large = Object.defineProperty(new File([], 'film.mp4', { type: 'video/mp4' }), 'size', { value: 1e9 })
  expect(await browser.share(photo)).toMatch(/\?shared_image=\d+_a_b\.png$/)
  expect([...browser.shared.keys()]).toEqual([expect.stringMatching(/_a_b\.png$/)])
  const refused = [
    browser.share(photo, { referrer: 'https://evil.test/' }),
    browser.share(photo, { mode: 'cors' }),
    browser.share(new File(['x'], 'page.html', { type: 'text/html' })),
    browser.share(large),
  ]
  for (const one of await Promise.all(refused)) expect(one).toBe(`${home}?shared_image_failed=1`)
  expect(browser.shared.size).toBe(1)
  vi.restoreAllMocks()
})
