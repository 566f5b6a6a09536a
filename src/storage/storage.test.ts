/*
 * Runs the storage functions against a fake platform whose `http` is wrapped: addresses under
 * `/cdn/` are answered from `content` and recorded in `asked`, and other requests go on to the
 * fake platform. Before each test both are emptied and a new environment gets an install time and
 * an anonymous account. The content host tests then set an answer, call a storage function and
 * compare the recorded requests, while the others look at the device's files and the fake server
 * directly.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { LoginRequiredException } from '@/app/errors'
import { addStorageRoots, cdnUrlFor, isRemoteOnlyPath } from '@/app/storage/storageRoot'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { HttpRequest } from '@/platform/platform'
import { objectDriver, signedDriver } from '@/storage/drivers'
import { locateMedia, pullFileIfMirrored } from '@/storage/pull'
import { downloadAddresses } from '@/storage/signedAddresses'
import {
  copyMediaFile,
  deleteDirectoryTree,
  listMediaInDirectory,
  mediaFileExists,
  readTextFile,
  writeMediaFile,
} from '@/storage/storedFiles'

interface Answer {
  status: number
  body?: string
  etag?: string
}
/** What the content host has, and what it was asked. */
let content: Record<string, Answer | 'offline'>
/**
 * An entry reads like `GET /cdn/x "1"`, without the last part when no validator was sent.
 * `splice(0)` hands out the entries and empties the list, so the next check sees only newer
 * requests.
 */
let asked: string[]
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>

beforeEach(async () => {
  content = {}
  asked = []
  const base = fakePlatform()
  const http = async (url: string, request: HttpRequest = {}) => {
    if (!url.startsWith('/cdn/')) return base.http(url, request)
    const validator = request.headers?.['if-none-match']
    asked.push([request.method ?? 'GET', url, validator].filter(Boolean).join(' '))
    const answer = content[url] ?? { status: 404 }
    if (answer === 'offline') throw new PlatformError('network-request-failed', 'offline')
    // Without the first condition, a request with no validator would match an answer with no etag
    // and wrongly get a 304.
    const isSame = validator !== undefined && validator === answer.etag
    return {
      status: isSame ? 304 : answer.status,
      headers: new Headers(answer.etag ? { etag: answer.etag } : {}),
      body: new TextEncoder().encode(isSame ? '' : answer.body),
    }
  }
  platform = { ...base, http }
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // Files without a sync time of their own are aged from this moment. If it were unset, the
  // current time would stand in and they would never become due, however far a test moves the
  // clock.
  await runtimeStore().writeStored('appInstallTime', new Date())
  await platform.cloud.auth.signInAnonymously()
})

it.each([
  ['assets/a b.png', '/cdn/assets/tavimo/assets/a%20b.png', false],
  ['/tpl/list.json', '/cdn/templates/tavimo/list.json', false],
  ['packages/x/assets/a.png', '/cdn/assets/packages/x/assets/a.png', false],
  ['remote/image.png', '/cdn/assets/tavimo/remote/image.png', true],
])('knows where %s lies', (path, url, remoteOnly) => {
  // The expected address has no `tavimo/` part, as the empty `urlFolder` of the first entry asks,
  // although a second entry has the same prefix.
  addStorageRoots([
    { prefix: 'packages/x/', syncDelay: 1, shared: true, backend: 'customDomain', urlFolder: '' },
    { prefix: 'packages/x/', syncDelay: 0, shared: true, backend: 's3' },
  ])
  expect(cdnUrlFor(path)).toBe(url)
  expect(isRemoteOnlyPath(path)).toBe(remoteOnly)
})

it('keeps a file where its root says', async () => {
  const uid = platform.cloud.auth.user.value!.uid
  // Each file holds its own path as text, so a copy still shows where it came from.
  for (const path of ['remote/a.txt', 'profiles/a.txt', 'projects/a.txt']) await writeMediaFile(path, path)
  expect(platform.files.has('remote/a.txt')).toBe(false)
  expect(platform.cloud.server.file(`${uid}/remote/a.txt`)).toBeDefined()
  expect(platform.files.has('profiles/a.txt')).toBe(true)
  expect(platform.cloud.server.file(`${uid}/profiles/a.txt`)).toBeDefined()
  expect(platform.cloud.server.file(`${uid}/projects/a.txt`)).toBeUndefined()

  // These two copies cross between host and device in both directions, so each is a read followed
  // by a write, not a copy within one place.
  await copyMediaFile('remote/a.txt', 'projects/b.txt')
  await copyMediaFile('projects/b.txt', 'remote/sub/b.txt')
  expect(await readTextFile('remote/sub/b.txt')).toBe('remote/a.txt')
  expect(await listMediaInDirectory('remote', { recursive: true, suffix: 'b.txt' })).toEqual(['remote/sub/b.txt'])
  await deleteDirectoryTree('remote/sub')
  expect(await mediaFileExists('remote/sub/b.txt')).toBe(false)
  expect(await locateMedia('remote/a.txt')).toContain(`/v1/blob/${uid}/remote/a.txt`)
})

it('asks for new addresses when somebody else signs in', async () => {
  await signedDriver.write('remote/x.png', new Blob(['one']))
  await platform.cloud.auth.createAccount('eva@example.com', 'Secret-123')
  // Addresses are remembered by path alone, so they must be dropped when the uid changes; a kept
  // one would send this upload to the first person's folder.
  await signedDriver.write('remote/x.png', new Blob(['two']))
  expect(await platform.cloud.server.file(`${platform.cloud.auth.user.value!.uid}/remote/x.png`)!.text()).toBe('two')
})

it('knows an address also when its file is removed while others are asked for', async () => {
  for (const name of ['a', 'b']) await writeMediaFile(`remote/${name}.txt`, name)
  const paths = ['remote/a.txt', 'remote/b.txt']
  const [address] = await downloadAddresses().of(paths.slice(0, 1))
  // Deliberately not awaited: `of` has already picked up the known address of the first path when
  // `forget` removes it from the shared map, and must still return it.
  const both = downloadAddresses().of(paths)
  downloadAddresses().forget(paths[0]!)
  expect(await both).toEqual([address, expect.stringContaining(paths[1]!)])
})

it('never shares a folder between people without an account', async () => {
  await objectDriver.write('notes/a.txt', new Blob(['mine']))
  expect(await objectDriver.list('notes/', true)).toEqual(['notes/a.txt'])
  await platform.cloud.auth.signOut()
  await expect(objectDriver.read('notes/a.txt')).rejects.toThrow(LoginRequiredException)
})

it('pulls published files once, and renews them by their validator', async () => {
  addStorageRoots([
    { prefix: 'remote_ui/', syncDelay: 3_600_000, shared: true, backend: 'customDomain', validate: true },
  ])
  const url = '/cdn/assets/tavimo/remote_ui/a.json'
  // The two simultaneous calls share one GET. Its 404 marks the path as missing, so the later call
  // asks with HEAD only.
  await Promise.all([pullFileIfMirrored('remote_ui/a.json'), pullFileIfMirrored('remote_ui/a.json')])
  await pullFileIfMirrored('remote_ui/a.json')
  expect(asked.splice(0)).toEqual([`GET ${url}`, `HEAD ${url}`]) // a missing file costs no download the second time

  content[url] = { status: 200, body: 'first', etag: '"1"' }
  expect(await readTextFile('remote_ui/a.json')).toBe('first')
  expect(await readTextFile('remote_ui/a.json')).toBe('first')
  // The HEAD finds the file, the GET stores it with its etag, and the second read needs no request
  // because the copy is fresh.
  expect(asked.splice(0)).toEqual([`HEAD ${url}`, `GET ${url}`])

  // Two hours exceed the root's delay of 3,600,000 ms, so the copy is due. Only `Date` is faked,
  // which leaves real timers running for asynchronous work.
  vi.useFakeTimers({ now: Date.now() + 7_200_000, toFake: ['Date'] })
  await pullFileIfMirrored('remote_ui/a.json')
  await pullFileIfMirrored('remote_ui/a.json')
  // The 304 keeps the stored body but still renews the sync time, so the second call asks nothing.
  expect(asked.splice(0)).toEqual([`GET ${url} "1"`])
  vi.useRealTimers()
})

it('reads the copy it has while the content host is out of reach', async () => {
  await platform.files.write('assets/old.txt', 'old')
  content['/cdn/assets/tavimo/assets/old.txt'] = 'offline'
  vi.useFakeTimers({ now: Date.now() + 30 * 86_400_000, toFake: ['Date'] })
  expect(await readTextFile('assets/old.txt')).toBe('old')
  // The request is recorded before it fails, which proves that a renewal was tried and its failure
  // did not reach the reader.
  expect(asked).toHaveLength(1)
  vi.useRealTimers()
})
