/*
 * Assembles a whole cloud from in-memory accounts, documents and files, and runs the backend's own
 * storage and credit functions on top of them. The app's calls go through proxies or through
 * call() and http(), which fail while `server.offline` is set; `server` itself reaches the stores
 * directly, so a test can go on preparing data offline. Creating an account writes its credit
 * document, and deleting one clears its documents and files. Blobs and objects share a single file
 * map and are told apart by the prefixes 'blobs/' and 'objects/'.
 */
import type { StoredFile } from '@server/files/fileStore'
import { creditFunctions } from '@server/functions/creditFunctions'
import { newCreditDocument } from '@server/functions/credits'
import { storageFunctions } from '@server/functions/storageFunctions'
import { openWallet } from '@server/functions/wallet'
import type { Callables, Cloud, Objects, PushMessage } from '@/platform/cloud/cloud'
import { PlatformError } from '@/platform/errors'
import { FakeAuth } from '@/platform/fake/fakeAuth'
import { FakeDocuments } from '@/platform/fake/fakeDocuments'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import type { HttpRequest, Platform } from '@/platform/platform'

/** What a test can see and do that the app cannot. */
export interface FakeServer {
  /** Without rules. */
  documents: Pick<FakeDocuments, 'read' | 'write' | 'patch' | 'paths'>
  auth: Pick<FakeAuth, 'mails' | 'providerAnswer' | 'accounts'>
  /** The bytes behind `<uid>/remote/image.png`; undefined when there are none. */
  file(path: string): Blob | undefined
  /** Ends a job with this result, as the backend does. */
  finishJob(id: string, result: Blob, extension: string): void
  failJob(id: string, status: number, errorCode?: string): void
  /** Every call fails from now on, as without a connection. */
  offline: boolean
  received: Notifier<PushMessage>
}

export type FakeCloud = Cloud & {
  server: FakeServer
  /** Serves the addresses that this cloud hands out; null for any other one. */
  http(url: string, request?: HttpRequest): ReturnType<Platform['http']> | null
}

interface MemoryFile extends StoredFile {
  content: Blob
  custom: Record<string, string>
}

/** A whole cloud in memory. Accounts and owners, prices and paths are checked as by the real one. */
export function fakeCloud(config: Record<string, string> = {}): FakeCloud {
  const auth = new FakeAuth()
  const documents = new FakeDocuments(auth.user)
  const files = memoryFiles()
  const gifted = new Set<string>()
  const remoteConfig = new ValueNotifier<Record<string, string>>({})
  const received = new Notifier<PushMessage>()

  auth.onCreated = (uid) => documents.write(`userCredit/${uid}`, newCreditDocument(referralCodeOf(uid), 0))
  auth.onDeleted = (uid) => {
    for (const path of documents.paths()) if (path.split('/')[1] === uid) documents.write(path, null)
    // The closing slash keeps 'user1' from taking the files of 'user10' along.
    for (const folder of [`blobs/${uid}/`, `objects/users/${uid}/`]) files.removeFolder(folder)
  }

  const functions = {
    ...storageFunctions(files, { make: (op, uid, path) => `/v1/blob/${uid}/${path}?op=${op}` }),
    ...creditFunctions({
      database: { transact: (steps) => steps() },
      documents,
      accounts: {
        anonymousUid(token) {
          const uid = String(token).replace('token of ', '')
          if (!auth.accounts.get(uid)?.user.isAnonymous)
            throw new PlatformError('invalid-argument', 'This is not the token of an anonymous account')
          return uid
        },
        customToken: (email) => {
          throw new PlatformError('not-found', `There is no web funnel for ${email}`)
        },
      },
      table: {
        // Set.add() returns the set, so the second half is always true: the first claim of a uid
        // succeeds and later ones do not.
        claimGift: (uid) => !gifted.has(uid) && gifted.add(uid) !== null,
        byReferralCode(code) {
          // Codes are not looked up but computed afresh from each uid and compared, so 'CODEUSER1'
          // finds 'user1'.
          const uid = [...auth.accounts.keys()].find((one) => referralCodeOf(one) === code)
          return uid === undefined ? undefined : { uid }
        },
        hasShownMailbox: () => true,
        markMerged: () => {},
      },
      jobs: {
        handOver: () => {},
        cancel(uid, id) {
          const job = documents.read(`jobs/${id}`)
          const isOwn = (job?.metadata_in as { user_id?: string } | undefined)?.user_id === uid
          // A status below 200 counts as still running; a finished job or someone else's is left
          // alone without an error.
          if (isOwn && Number(job!.status) < 200) server.failJob(id, 499, 'cancelled')
        },
      },
      wallet: openWallet({ documents, mergedInto: () => null, startCredits: 0, referrals: { most: 10, credits: 10 } }),
      config,
      isTester: () => true,
      funnelCodes: {},
    }),
  }

  const server: FakeServer = {
    documents,
    auth,
    file: (path) => files.get(`blobs/${path}`)?.content,
    finishJob(id, result, extension) {
      const uid = (documents.read(`jobs/${id}`)!.metadata_in as { user_id: string }).user_id
      const path = `${uid}/results/${id}/out.${extension}`
      // Stored before the job is patched, so that a watcher who sees status 200 finds the file at
      // its address. For user1 and job j1 with 'png' that is 'blobs/user1/results/j1/out.png'.
      files.put(`blobs/${path}`, result)
      documents.patch(`jobs/${id}`, { status: 200, metadata_out: { download_url: `/v1/blob/${path}?op=get` } })
    },
    failJob: (id, status, errorCode = 'internal') => documents.patch(`jobs/${id}`, { status, error_code: errorCode }),
    offline: false,
    received,
  }
  // Wraps a part so that its methods, apart from watches, reject while the cloud is offline. The
  // flag is read at each call, so a test can switch it on a part that the app already holds.
  const online = <T>(part: T & object): T =>
    new Proxy(part, {
      get(target, name) {
        // Getters and methods must run on the target, not on the proxy: private #fields exist only
        // on the real object, and reaching for them through the proxy would throw a TypeError.
        const member = Reflect.get(target, name, target)
        if (typeof member !== 'function') return member
        return (...parameters: unknown[]) => {
          // Watches return a Stop at once rather than a promise, so a rejection would not fit;
          // they start and stay alive offline.
          if (!server.offline || String(name).startsWith('watch')) return member.apply(target, parameters)
          const code = (target as unknown) === documents ? 'unavailable' : 'network-request-failed'
          return Promise.reject(new PlatformError(code, 'The fake cloud is out of reach'))
        }
      },
    })

  return {
    server,
    auth: online(auth),
    documents: online(documents),
    objects: online(memoryObjects(files, () => auth.user.value?.uid)),
    messaging: { token: new ValueNotifier('fake-installation'), received, opened: new Notifier(), first: null },
    analytics: [],
    crashes: { log() {}, record() {}, key() {}, user() {} },
    config: remoteConfig,
    // Config stays empty until the first successful fetch, and being offline is reported by the
    // result instead of an error.
    async fetchConfig() {
      if (server.offline) return 'failure'
      remoteConfig.value = config
      return 'success'
    },
    async call<N extends keyof Callables>(name: N, request: Callables[N][0]) {
      if (server.offline) throw new PlatformError('network-request-failed', 'The fake cloud is out of reach')
      const user = auth.user.value
      if (!user) throw new PlatformError('unauthenticated', 'Sign in first')
      const caller = { uid: user.uid, anonymous: user.isAnonymous, session: '', provenMs: 0, expiresMs: 0 }
      return functions[name]!(caller, request) as Callables[N][1]
    },
    installationId: async () => 'fake-installation',
    // Null comes back at once, outside the promise, so the caller can pass other addresses on. Any
    // method but PUT reads the file.
    http(url, { method = 'GET', body, headers = {} } = {}) {
      if (!url.startsWith('/v1/blob/')) return null
      return (async () => {
        if (server.offline) throw new PlatformError('network-request-failed', 'The fake cloud is out of reach')
        // '/v1/blob/user1/a%20b.png?op=get' becomes 'blobs/user1/a b.png'; the op in the query is
        // not looked at.
        const path = `blobs/${decodeURIComponent(url.slice('/v1/blob/'.length).split('?')[0]!)}`
        if (method === 'PUT') {
          files.put(path, new Blob([body as BlobPart], { type: headers['content-type'] ?? '' }))
          return { status: 200, headers: new Headers(), body: new Uint8Array() }
        }
        const file = files.get(path)
        if (!file) return { status: 404, headers: new Headers(), body: new Uint8Array() }
        const type = { 'content-type': file.type, 'content-length': String(file.size) }
        return { status: 200, headers: new Headers(type), body: new Uint8Array(await file.content.arrayBuffer()) }
      })()
    },
  }
}

const referralCodeOf = (uid: string) => `CODE${uid}`.toUpperCase()

function memoryFiles() {
  const all = new Map<string, MemoryFile>()
  const put = (path: string, content: Blob, custom: Record<string, string> = {}) => {
    const file = { path, content, custom, blob: path, size: content.size, type: content.type, written_ms: Date.now() }
    all.set(path, { ...file, local_ms: null, expires_ms: null })
  }
  // Matches by plain prefix, so a folder has to end in a slash. The result is a new array, which
  // lets copyFolder() and removeFolder() change the map while they go through it.
  const below = (folder: string) =>
    [...all.values()].filter(({ path }) => path.startsWith(folder)).sort((a, b) => (a.path < b.path ? -1 : 1))
  return {
    put,
    get: (path: string) => all.get(path),
    below,
    copy(from: string, to: string) {
      const file = all.get(from)
      if (file) put(to, file.content, file.custom)
      return file !== undefined
    },
    copyFolder(from: string, to: string) {
      const found = below(from)
      for (const { path, content, custom } of found) put(to + path.slice(from.length), content, custom)
      return found.length
    },
    remove: (path: string) => void all.delete(path),
    removeFolder: (folder: string) => below(folder).filter(({ path }) => all.delete(path)).length,
    requireRoom() {},
  }
}

function memoryObjects(files: ReturnType<typeof memoryFiles>, uid: () => string | undefined): Objects {
  const key = (path: string) => {
    // The added slash lets a user list the folder 'users/user1' itself, yet keeps that user out of
    // 'users/user10'. The uid is asked for on each call, so a change of user takes effect at once.
    if (!`${path}/`.startsWith(`users/${uid()}/`))
      throw new PlatformError('permission-denied', 'This is not your folder')
    return `objects/${path}`
  }
  const existing = (path: string) => {
    // key() comes first: a file in another user's folder gives 'permission-denied' whether or not
    // it exists.
    const file = files.get(key(path))
    if (!file) throw new PlatformError('not-found', 'There is no such file')
    return file
  }
  return {
    put: async (path, data, custom) => files.put(key(path), data, custom),
    get: async (path) => existing(path).content,
    async info(path) {
      const { size, type, written_ms, custom } = existing(path)
      return { size, contentType: type, updatedAt: new Date(written_ms), custom }
    },
    async list(path) {
      const folder = `${path.replace(/\/$/, '')}/`
      // Names are relative to the folder: for 'users/user1' the files 'b.png' and 'remote/a.png'
      // yield the item 'users/user1/b.png' and the folder 'users/user1/remote', listed once
      // however many files it holds. An unknown folder yields two empty lists.
      const names = files.below(key(folder)).map((file) => file.path.slice(`objects/${folder}`.length))
      const folders = names.filter((name) => name.includes('/')).map((name) => folder + name.split('/')[0])
      return {
        items: names.filter((name) => !name.includes('/')).map((name) => folder + name),
        folders: [...new Set(folders)],
      }
    },
    // The stored path already has its 'objects/' prefix, so it must not go through key() again; a
    // missing file throws 'not-found'.
    remove: async (path) => files.remove(existing(path).path),
  }
}
