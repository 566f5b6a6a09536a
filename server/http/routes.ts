/*
 * Answers the HTTP requests of the server: it picks a handler by the beginning of the path, and
 * the handler checks who asks, reads the body and sends the reply. Calls of a signed-in account
 * wait for the turn of that account before they touch its data, and what they changed is flushed
 * before most of them are answered. Files go another way: their bytes come in outside the turn,
 * which is taken only to check the room and to store them. Refusals are thrown as PlatformError,
 * so the caller of the exported function has to turn them into replies.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Body } from '@server/accounts/accounts'
import { Device } from '@server/accounts/device'
import { sendOutboxPage } from '@server/accounts/outboxPage'
import type { Caller } from '@server/accounts/tokens'
import type { CommitWrite, DocumentQuery } from '@server/documents/documents'
import { decodePath } from '@server/files/addresses'
import type { StoredFile } from '@server/files/fileStore'
import { cleanPath } from '@server/files/paths'
import { blobPath } from '@server/functions/storageFunctions'
import { askerOf, isOwnPage, nameOf, originOf } from '@server/http/origins'
import { jsonOf, readOpenJson, sendJson, TooLargeError, withBody } from '@server/http/replies'
import { sendFile } from '@server/http/sendFile'
import type { Services } from '@server/services'
import { isLoopback } from '@server/settings'
import { textOf } from '@server/values'
import { PlatformError } from '@/platform/errors'

/**
 * For paths below "/code/" only: a browser keeps such a file for a year without asking, so changed
 * content needs a new path.
 */
const forever = 'public, max-age=31536000, immutable'
/**
 * The browser may keep a copy but has to ask before each use, so a replaced file shows at once.
 */
const asked = 'no-cache'

/** Whatever people uploaded is data: opened as a page of this origin it must not be able to do anything. */
const harmless = {
  'content-security-policy': "sandbox; default-src 'none'; img-src 'self'; media-src 'self'; style-src 'unsafe-inline'",
  'cache-control': 'private, no-cache',
}

/**
 * The result is awaited but not used: a handler sends its own reply or throws.
 */
type Handler = (
  services: Services,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
) => Promise<unknown> | unknown

/** By the beginning of the path; the first that fits answers. */
const routes: [prefix: string, methods: string, handler: Handler][] = [
  ['/v1/auth/', 'POST', auth],
  ['/v1/db/', 'POST', database],
  ['/v1/call/', 'POST', call],
  ['/v1/events', 'POST', events],
  ['/v1/config', 'GET HEAD', remoteConfig],
  ['/v1/blob/', 'GET HEAD PUT', blob],
  ['/v1/object/', 'GET HEAD PUT DELETE', object],
  ['/cdn/assets/', 'GET HEAD', cdn],
  ['/cdn/templates/', 'GET HEAD', cdn],
  ['/__/auth/links', 'GET', openLink],
  ['/__/auth/provider', 'GET POST', provider],
  ['/__/outbox', 'GET', outbox],
  ['/v1/', 'GET HEAD', notThere],
  ['/__/', 'GET HEAD', notThere],
  ['/cdn/', 'GET HEAD', notThere],
  ['/', 'GET HEAD', app],
]

/**
 * Host and origin are checked before a route is chosen, so they hold for static files as much as
 * for calls. Nothing is caught here; a throw or rejection reaches the caller.
 */
export async function answer(services: Services, request: IncomingMessage, response: ServerResponse): Promise<void> {
  response.setHeader('x-content-type-options', 'nosniff')
  response.setHeader('referrer-policy', 'strict-origin-when-cross-origin')
  // The host is a fixed filler, so that only path and query come from the request. What cannot be
  // parsed is refused first, as the constructor would throw a TypeError, which counts as a failure
  // of the server (500) and not as a bad request.
  const target = `http://server${request.url}`
  if (!URL.canParse(target)) throw new PlatformError('invalid-argument', 'This address is malformed')
  const url = new URL(target)
  if (!services.isOwnHost(request))
    throw new PlatformError('permission-denied', 'This server does not go by that name: TAVIMO_HOSTS can add it')
  if (!isOwnPage(request, services.settings))
    throw new PlatformError('permission-denied', 'Other sites cannot use this server')
  // A parsed path begins with "/", so the last route fits whatever the others leave. Order
  // matters: a GET of "/v1/nothing" stops at "/v1/" and gets a 404, where "/" would have answered
  // with the page of the app.
  const [, methods, handler] = routes.find(([prefix]) => url.pathname.startsWith(prefix))!
  if (!methods.split(' ').includes(request.method!)) {
    // The table separates methods by spaces, the header by commas: "GET HEAD" becomes "GET, HEAD".
    response.setHeader('allow', methods.replaceAll(' ', ', '))
    return sendJson(response, 405, { code: 'invalid-argument', message: 'This method does nothing here' })
  }
  // Without the await, a handler that fails later would reject where the caller of this function
  // cannot catch it.
  await handler(services, request, response, url)
}

/** Answers once nothing of it can be lost any more. */
async function confirm({ database }: Services, response: ServerResponse, reply: unknown): Promise<void> {
  // Has to come before the reply: a client that reads 200 may forget its own copy of the change.
  await database.flushed()
  sendJson(response, 200, reply)
}

/**
 * A missing header, or one of another form, hands undefined to verify, which has to deal with it.
 */
function callerOf({ accounts }: Services, request: IncomingMessage): Caller {
  return accounts.verify(/^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1])
}

/** Does what an account asks for in a JSON body when it is its turn. Nothing is done any more for whoever has left. */
function inTurn<T>(
  { shares }: Services,
  uid: string,
  request: IncomingMessage,
  work: (body: Body) => T,
): Promise<Awaited<T>> {
  // The turn is awaited inside withBody, so the body still counts as arriving while it waits. The
  // reading itself happens before, so a slow sender does not hold up the other calls of the
  // account.
  return withBody(request, (bytes) =>
    shares.run(uid, () => {
      // Looked at when the turn comes, not when the request does, since the wait between can be
      // long. Once the work has begun it is not stopped by a hang-up.
      if (request.socket.destroyed) throw new PlatformError('aborted', 'Nobody waits for this any more')
      return work(jsonOf(bytes))
    }),
  ) as Promise<Awaited<T>>
}

/**
 * Names in "open" need no token, get the small body limit and wait for no turn, as no account is
 * known yet. Names in "own" need a caller and run in the turn of that account.
 */
async function auth(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const name = url.pathname.slice('/v1/auth/'.length)
  const { open, own } = services.accounts
  const asker = whoAsks(services, request, response)
  // The device holds the response, so it is told of the user before confirm sends the headers.
  // Replies without a user, or with one that has no email, leave it alone.
  const answered = (reply: unknown) => {
    const { user } = reply as { user?: { uid: string; email: string | null } }
    if (user?.email) asker.device.remember(user.uid)
    return confirm(services, response, reply)
  }
  // hasOwn keeps a path such as "/v1/auth/constructor" from finding a member that every object
  // inherits.
  if (Object.hasOwn(open, name)) return answered(await open[name]!(await readOpenJson(request), asker))
  if (!Object.hasOwn(own, name)) return notThere()
  const caller = callerOf(services, request)
  await answered(await inTurn(services, caller.uid, request, (body) => own[name]!(caller, body, asker)))
}

function whoAsks({ settings, signer }: Services, request: IncomingMessage, response: ServerResponse) {
  const origin = originOf(request, settings)
  const device = new Device(signer, request, response, origin.startsWith('https:'))
  return { origin, address: askerOf(request), device }
}

/**
 * The operations are built for each request, so that they close over the uid of the token; a uid
 * in the body has no effect. All of them run in the turn of the account, reads included.
 */
async function database(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const { documents, jobs } = services
  const { uid } = callerOf(services, request)
  const operations: Record<string, (body: Body) => unknown> = {
    get: (body) => documents.get(uid, body.path as string),
    // Only documents added to "jobs" bring the callback that hands them to jobs. A missing id
    // stays undefined, while any other value, null too, goes through textOf.
    add: (body) => ({
      id: documents.add(
        uid,
        body.collection as string,
        mapOf(body.data),
        body.collection === 'jobs' ? (id, fields) => jobs.accept(uid, id, fields) : undefined,
        body.id === undefined ? undefined : textOf(body.id),
      ),
    }),
    // Every write is checked before the first is handed on, so a malformed third one leaves the
    // first two undone. Missing lists count as empty.
    commit(body) {
      const reads = listOf(body.reads) as { path: string; version: number }[]
      const writes = listOf(body.writes) as unknown as CommitWrite[]
      for (const write of writes) {
        if (!['set', 'merge', 'update', 'delete'].includes(write.kind)) throw malformed()
        // Called for its throw alone; a delete carries no data to check.
        if (write.kind !== 'delete') mapOf(write.data)
      }
      documents.commit(uid, reads, writes)
      return {}
    },
    query: (body) => ({ docs: documents.query(uid, body as unknown as DocumentQuery) }),
    count: (body) => ({ count: documents.count(uid, body.collection as string) }),
  }
  const name = url.pathname.slice('/v1/db/'.length)
  if (!Object.hasOwn(operations, name)) return notThere()
  // Reads wait for the flush too, so an answer shows nothing that is still to be written.
  await confirm(services, response, await inTurn(services, uid, request, operations[name]!))
}

async function call(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const caller = callerOf(services, request)
  const name = url.pathname.slice('/v1/call/'.length)
  if (!Object.hasOwn(services.functions, name)) return notThere()
  const functions: Record<string, (caller: Caller, body: Body) => unknown> = services.functions
  // The caller comes from the token and the body is passed on unchecked, so each function has to
  // check its own fields.
  const reply = await inTurn(services, caller.uid, request, (body) => functions[name]!(caller, body))
  await confirm(services, response, reply)
}

async function events(services: Services, request: IncomingMessage, response: ServerResponse) {
  const { uid } = callerOf(services, request)
  // Answered without waiting for database.flushed(), unlike the other calls: a 200 here does not
  // promise that the events outlast a crash.
  await inTurn(services, uid, request, ({ events }) => services.events.write(uid, events))
  sendJson(response, 200, {})
}

/**
 * No token is read here: the address itself has to carry the permission, for "put" or for "get",
 * and names the account. HEAD counts as "get".
 */
async function blob(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const { addresses, files } = services
  const { uid, path } = addresses.check(request.method === 'PUT' ? 'put' : 'get', url)
  const key = blobPath(uid, path)
  if (request.method === 'PUT') await receiveFile(services, request, response, key)
  else await sendStored(services, request, response, files.get(key))
}

/** The files that the app keeps by name below "users/<uid>/". */
async function object(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const { files } = services
  const { uid } = callerOf(services, request)
  const path = cleanPath(decodePath(url.pathname.slice('/v1/object/'.length)))
  // The path is decoded and cleaned before it is compared. The added slash lets the folder
  // "users/ab" itself pass for uid "ab", while "users/abc/x" does not.
  if (!`${path}/`.startsWith(`users/${uid}/`)) throw new PlatformError('permission-denied', 'This is not your folder')
  const key = `objects/${path}`
  if (url.searchParams.has('list')) {
    const folder = `${key.replace(/\/$/, '')}/`
    const found = await services.shares.run(uid, () => files.below(folder))
    // With the folder "objects/users/ab/n/" and the files "a.txt", "x/b.txt" and "x/c.txt" in it,
    // items is ["users/ab/n/a.txt"] and prefixes is ["users/ab/n/x"]: deeper files show only as
    // their first folder, once.
    const inside = found.map((file) => file.path.slice(folder.length))
    const full = (name: string) => `${folder.slice('objects/'.length)}${name}`
    return sendJson(response, 200, {
      items: inside.filter((name) => !name.includes('/')).map(full),
      prefixes: [...new Set(inside.filter((name) => name.includes('/')).map((name) => full(name.split('/')[0]!)))],
    })
  }
  if (request.method === 'PUT') return receiveFile(services, request, response, key)
  if (request.method === 'DELETE') {
    if (!files.get(key)) return notThere()
    files.remove(key)
    return confirm(services, response, {})
  }
  await sendStored(services, request, response, files.get(key))
}

/**
 * Room is asked for twice: before the bytes, to refuse early, and again with their real size when
 * they are stored. No turn is held in between, so a long upload does not block the account.
 */
async function receiveFile(services: Services, request: IncomingMessage, response: ServerResponse, key: string) {
  const { files, settings, database, shares } = services
  // A body sent in chunks has no length and counts as 0 here, so the limit is also given to
  // receive.
  const length = Number(request.headers['content-length'] ?? 0)
  if (length > settings.largestUpload) throw new TooLargeError()
  // The uid is the second part of "blobs/<uid>/..." and the third of "objects/users/<uid>/...". A
  // new kind of key has to fit one of these forms.
  const uid = key.split('/')[key.startsWith('blobs/') ? 1 : 2]!
  await shares.run(uid, () => files.requireRoom(uid, 1, length))
  const bytes = await files.receive(request, settings.largestUpload, length)
  const localMs = request.headers['x-local-modified-time']
  const put = () => {
    // Much can have happened to the account while the bytes came in.
    files.requireRoom(uid, 1, bytes.size)
    if (!database.get('SELECT 1 FROM accounts WHERE uid = ?', uid))
      throw new PlatformError('not-found', 'No such account')
    files.put(key, bytes, {
      type: String(request.headers['content-type'] ?? 'application/octet-stream').slice(0, 200),
      localMs: typeof localMs === 'string' ? localMs.slice(0, 20) : null,
    })
  }
  try {
    await shares.run(uid, put)
  } catch (error) {
    // Bytes that got no entry are let go, whichever check failed. The flush stands outside the
    // try, so its failure does not release a blob that an entry already names.
    files.release(bytes.blob)
    throw error
  }
  await confirm(services, response, {})
}

async function sendStored(
  { files }: Services,
  request: IncomingMessage,
  response: ServerResponse,
  file: StoredFile | undefined,
) {
  // The lookup may find nothing, and each caller leaves that case to this line.
  if (!file) return notThere()
  await sendFile(request, response, {
    file: files.diskPath(file.blob),
    // No page takes a plain text for a script, a worker or a style.
    type: /script|css/i.test(file.type) ? 'text/plain' : file.type,
    etag: `"${file.blob}"`,
    modifiedMs: file.written_ms,
    headers: file.local_ms ? { ...harmless, 'x-local-modified-time': file.local_ms } : harmless,
  })
}

/**
 * The bundled content as the app fetches newer copies of it. Some of its roots put the product's name before the path;
 * templates lie in a folder of their own.
 */
async function cdn({ content }: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  // "/cdn/templates/a/b.json" gives the base "templates" and in the end "tpl/a/b.json"; below
  // "/cdn/assets/" the same rest stays "a/b.json".
  const [, , base, ...segments] = decodePath(url.pathname).split('/')
  const path = (segments[0] === 'tavimo' ? segments.slice(1) : segments).join('/')
  await content.send(request, response, base === 'templates' ? `tpl/${path}` : path, asked)
}

/** A mailed link opens the app with what stands in it, never another site. */
function openLink(_services: Services, _request: IncomingMessage, response: ServerResponse, url: URL) {
  const link = url.searchParams.get('link') ?? ''
  // Only the query of the link is used, and of it two keys: one with "mode=a&oobCode=b&next=c"
  // leads to "/?mode=a&oobCode=b". A missing or malformed link leads to the start page without
  // values.
  const inner = URL.canParse(link) ? new URL(link).searchParams : new URLSearchParams()
  const known = ['mode', 'oobCode'].filter((key) => inner.has(key)).map((key) => [key, inner.get(key)!])
  response.writeHead(302, { location: `/?${new URLSearchParams(known)}`, 'cache-control': 'no-store' }).end()
}

/**
 * Nobody has a token yet at this point, so the body is read with the small limit for anonymous
 * callers.
 */
async function provider(services: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  const { providers } = services
  if (request.method === 'POST') {
    const asker = whoAsks(services, request, response)
    sendJson(response, 200, await providers.signIn(await readOpenJson(request), asker))
  } else providers.sendPage(response, url.pathname.slice('/__/auth/provider/'.length))
}

/** The app's own values, and where its mails can be read when they are sent nowhere. */
function remoteConfig(services: Services, request: IncomingMessage, response: ServerResponse) {
  const { config } = services
  // Spread into a new object, so that the shared config does not keep the extra entry for callers
  // who may not see it.
  sendJson(response, 200, hasOutbox(services, request) ? { ...config, mail_outbox: '/__/outbox' } : config)
}

function outbox(services: Services, request: IncomingMessage, response: ServerResponse) {
  if (!hasOutbox(services, request)) return notThere()
  sendOutboxPage(response, services.mailer)
}

/**
 * Only for this machine. The name counts too: a page elsewhere could point its own name here, and a proxy brings
 * everybody's requests.
 */
function hasOutbox({ mailer, settings }: Services, { socket, headers }: IncomingMessage): boolean {
  // Every name has to be a loopback one. A configured origin counts as well, so a server with a
  // public name hides its outbox even from requests made on the machine itself.
  const names = [socket.remoteAddress ?? '', nameOf(headers.host ?? '')]
  if (settings.origin) names.push(new URL(settings.origin).hostname)
  const isForwarded = headers.forwarded !== undefined || headers['x-forwarded-for'] !== undefined
  return mailer.hasOutbox && !isForwarded && names.every(isLoopback)
}

async function app({ app }: Services, request: IncomingMessage, response: ServerResponse, url: URL) {
  // The path keeps its leading slash, but "/" alone becomes empty, skips the file lookup and ends
  // at index.html.
  const path = decodePath(url.pathname).replace(/\/$/, '')
  if (path && (await app.has(path)))
    return app.send(request, response, path, path.startsWith('/code/') ? forever : asked)
  // Every address without a file is one of the app's own pages.
  if (/\.[a-z0-9]+$/i.test(path)) return notThere()
  if (!(await app.has('index.html')))
    throw new PlatformError('unavailable', 'The app is not built yet: start it with "npm start"')
  // Keeps the page apart from others, so that its workers may share memory; sign-in windows still answer it.
  response.setHeader('document-isolation-policy', 'isolate-and-credentialless')
  // What the page may load stands in itself; this one it cannot say.
  response.setHeader('content-security-policy', "frame-ancestors 'self'")
  await app.send(request, response, 'index.html', asked)
}

/**
 * The return type never lets TypeScript know that a file is defined after the check that calls
 * this.
 */
function notThere(): never {
  throw new PlatformError('not-found', 'There is nothing here')
}

const malformed = () => new PlatformError('invalid-argument', 'This request is malformed')

/**
 * Undefined and null give an empty list, and 500 entries pass where 501 are refused. One entry
 * that is no map refuses the whole list.
 */
function listOf(value: unknown): Record<string, unknown>[] {
  const list = value ?? []
  if (!Array.isArray(list) || list.length > 500) throw malformed()
  return list.map(mapOf) as Record<string, unknown>[]
}

/**
 * Null and lists are objects to typeof as well, so they are refused by name. The values inside are
 * not looked at.
 */
function mapOf(value: unknown) {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw malformed()
  return value as CommitWrite['data'] & object
}
