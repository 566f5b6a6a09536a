/*
 * Sends the backend requests that it has to turn down, and checks the answers and that nothing of
 * Ana's has changed. Ana owns a file and an address for reading it; Eve is the other account,
 * which mostly does the asking. Most tests share one backend, while those that need other settings
 * or use up a limit open their own. The backend runs in this very process, so a replaced clock or
 * database method reaches it too and has to be put back before the next test.
 */
import { request } from 'node:http'
import { connect, type Socket } from 'node:net'
import { Database } from '@server/database'
import { Shares } from '@server/http/shares'
import { type Answer, TestClient } from '@server/test/client'
import { openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

/**
 * Uploads have this limit to themselves: JSON bodies are refused below at 2,200,000 characters
 * already.
 */
const largestUpload = 3_000_000
const addressSeconds = 3600
let backend: TestBackend
let ana: TestClient
let eve: TestClient
/**
 * Path and query without the origin. The query holds purpose, end and signature, which the rows
 * below change one at a time.
 */
let address: string

// The order matters: the file has to be there before its address is asked for, and both before the
// first state is taken.
beforeAll(async () => {
  backend = await openTestBackend({ largestUpload })
  ana = await new TestClient(backend.origin).signIn()
  eve = await new TestClient(backend.origin).signIn()
  await ana.upload('remote/image.png', 'mine')
  const request = { paths: ['remote/image.png'], expiry_seconds: addressSeconds }
  address = (await ana.post('/v1/call/s3_download_url', request)).body.urls[0]
})
afterAll(() => backend.close())

/** However it ends: one with bytes on their way fails first. */
const closed = (socket: Socket) => new Promise((resolve) => socket.once('close', resolve))

/** What Ana keeps; no refused request may change it. */
const state = async () => [
  await (await fetch(backend.origin + address)).text(),
  await ana.document(`userCredit/${ana.uid}`),
  (await ana.post('/v1/call/s3_list', { path: 'remote', recursive: true })).body,
]

describe('the backend', () => {
  // Each row brings a function instead of a reply, because the table is built before beforeAll has
  // set the clients and the address.
  it.each<
    [what: string, status: number, code: string, send: () => Promise<{ status: number; body: { code?: string } }>]
  >([
    ['no token', 401, 'unauthenticated', () => new TestClient(backend.origin).post('/v1/db/get', { path: 'jobs/x' })],
    [
      'a tampered token',
      401,
      'unauthenticated',
      () => {
        // A token is a body in base64url and a signature, with a dot between them.
        const [body, signature] = eve.idToken.split('.')
        const forged = JSON.parse(Buffer.from(body!, 'base64url').toString())
        // Only the account is exchanged. Eve's signature stays as it was and no longer fits the
        // body.
        const text = Buffer.from(JSON.stringify({ ...forged, uid: ana.uid })).toString('base64url')
        return eve.send('POST', '/v1/db/get', '{}', { authorization: `Bearer ${text}.${signature}` })
      },
    ],
    [
      'a file address as a token',
      401,
      'unauthenticated',
      () =>
        eve.send('POST', '/v1/db/get', '{}', {
          authorization: `Bearer ${new URL(address, backend.origin).searchParams.get('sig')}`,
        }),
    ],
    ['malformed JSON', 400, 'invalid-argument', () => eve.send('POST', '/v1/db/get', '{"path":')],
    ['JSON that is no object', 400, 'invalid-argument', () => eve.send('POST', '/v1/db/commit', '[1]')],
    [
      'a list where a map belongs',
      400,
      'invalid-argument',
      () => eve.post('/v1/db/commit', { writes: [{ kind: 'set', path: `users/${eve.uid}`, data: [] }] }),
    ],
    [
      'an unknown kind of write',
      400,
      'invalid-argument',
      () => eve.post('/v1/db/commit', { writes: [{ kind: 'drop', path: `users/${eve.uid}` }] }),
    ],
    [
      'a field that changes prototypes',
      400,
      'invalid-argument',
      () =>
        eve.send(
          'POST',
          '/v1/db/commit',
          `{"writes":[{"kind":"merge","path":"users/${eve.uid}","data":{"a":{"__proto__":{"x":1}}}}]}`,
        ),
    ],
    [
      'an impossible time',
      400,
      'invalid-argument',
      () =>
        eve.post('/v1/db/commit', {
          writes: [{ kind: 'set', path: `users/${eve.uid}`, data: { at: { $time: [0, 1e9] } } }],
        }),
    ],
    ['an oversized body', 413, 'resource-exhausted', () => eve.send('POST', '/v1/db/get', 'x'.repeat(2_200_000))],
    [
      'an oversized document',
      400,
      'invalid-argument',
      () =>
        eve.post('/v1/db/commit', {
          writes: [{ kind: 'set', path: `users/${eve.uid}`, data: { bio: 'x'.repeat(1_100_000) } }],
        }),
    ],
    [
      'deeply nested data',
      400,
      'invalid-argument',
      () => eve.send('POST', '/v1/db/get', `{"path":${'['.repeat(100)}${']'.repeat(100)}}`),
    ],
    [
      'more fields than others can wait for',
      400,
      'invalid-argument',
      () => eve.post('/v1/events', Object.fromEntries(Array.from({ length: 20_001 }, (_, index) => [index, 1]))),
    ],
    [
      'much data from nobody',
      413,
      'resource-exhausted',
      () => new TestClient(backend.origin).send('POST', '/v1/auth/anonymous', '['.repeat(100_000)),
    ],
    [
      'a kind that is no text',
      400,
      'invalid-argument',
      () => eve.post('/v1/call/credits_spend', { kind: { toString: null }, step: 'a' }),
    ],
    ...['x'.repeat(100_000), { toString: null }].map((prompt): [string, number, string, () => Promise<Answer>] => [
      `a request with ${typeof prompt === 'string' ? 'many pages' : 'a prompt that is no text'}`,
      400,
      'invalid-argument',
      () =>
        eve.post('/v1/db/add', {
          collection: 'jobs',
          data: { status: 0, metadata_in: { user_id: eve.uid, route: '/image/logo', prompt } },
        }),
    ]),
    [
      'more changes at once than others can wait for',
      429,
      'resource-exhausted',
      () => {
        // Five merges into one document: first a million characters, then one letter each, since
        // spreading 'abcd' gives four texts. The long one alone is shorter than the 1,100,000
        // characters of the oversized document above.
        const write = (bio: string) => ({ kind: 'merge', path: `users/${eve.uid}`, data: { bio } })
        return eve.post('/v1/db/commit', { writes: ['x'.repeat(1_000_000), ...'abcd'].map(write) })
      },
    ],
    [
      'a folder copied into itself',
      400,
      'invalid-argument',
      () => eve.post('/v1/call/s3_copy_directory', { from_path: 'remote', to_path: 'remote/more' }),
    ],
    ['an unknown operation', 404, 'not-found', () => eve.post('/v1/db/constructor')],
    ['an unknown function', 404, 'not-found', () => eve.post('/v1/call/toString')],
    ['a method that does nothing', 405, 'invalid-argument', () => eve.send('DELETE', '/v1/config')],
    [
      'another site',
      403,
      'permission-denied',
      () => eve.send('POST', '/v1/auth/anonymous', '{}', { origin: 'https://evil.example' }),
    ],
    [
      'a path out of the folder',
      400,
      'invalid-argument',
      () =>
        eve.post('/v1/call/s3_copy', {
          path_pairs: [{ from_path: `remote/../../${ana.uid}/remote/image.png`, to_path: 'remote/x' }],
        }),
    ],
    [
      'a backslash in a path',
      400,
      'invalid-argument',
      () => eve.post('/v1/call/s3_delete', { paths: ['remote\\..\\x'] }),
    ],
    [
      'a zero byte in a path',
      400,
      'invalid-argument',
      () => eve.post('/v1/call/s3_delete', { paths: ['remote/a\0.png'] }),
    ],
    ['the folder of results', 403, 'permission-denied', () => eve.post('/v1/call/s3_delete', { paths: ['results/x'] })],
    ['an address for reading used to write', 403, 'permission-denied', () => eve.send('PUT', address, 'x')],
    [
      'the same with its purpose changed',
      403,
      'permission-denied',
      () => eve.send('PUT', address.replace('op=get', 'op=put'), 'x'),
    ],
    [
      'an address made longer-lived',
      403,
      'permission-denied',
      () => eve.send('GET', address.replace(/exp=\d+/, 'exp=9999999999')),
    ],
    [
      'an address of another file',
      403,
      'permission-denied',
      () => eve.send('GET', address.replace('image.png', 'other.png')),
    ],
    [
      'an encoded way up',
      400,
      'invalid-argument',
      () => eve.send('GET', address.replace('/image.png', '/%2e%2e%2fimage.png')),
    ],
    ['a broken encoding', 400, 'invalid-argument', () => eve.send('GET', '/cdn/assets/%E0%A4%A')],
    ['a file of the server', 400, 'invalid-argument', () => eve.send('GET', '/cdn/assets/..%2f..%2fpackage.json')],
    [
      'an object of somebody else',
      403,
      'permission-denied',
      () => eve.send('PUT', `/v1/object/users/${ana.uid}/x`, 'x'),
    ],
    [
      'an oversized upload',
      413,
      'resource-exhausted',
      async () => {
        // The address is a proper one for Eve's own folder, so that only the size is left as a
        // reason to refuse.
        const { body } = await eve.post('/v1/call/s3_upload_url', { paths: ['remote/big'], expiry_seconds: 60 })
        return eve.send('PUT', body.urls[0], 'x'.repeat(largestUpload + 1))
      },
    ],
    [
      'the credits of somebody else',
      403,
      'permission-denied',
      () =>
        eve.post('/v1/db/commit', {
          writes: [{ kind: 'merge', path: `userCredit/${ana.uid}`, data: { pro_gift: 0 } }],
        }),
    ],
    [
      'merging an account that has an owner',
      400,
      'invalid-argument',
      () => eve.post('/v1/call/user_credit_merge', { anonymousIdToken: `${ana.idToken}x` }),
    ],
  ])('refuses %s', async (_what, status, code, send) => {
    // Taken anew for each row, so a change is blamed on the request that made it.
    const before = await state()
    const answer = await send()
    expect([answer.status, answer.body.code]).toEqual([status, code])
    expect(await state()).toEqual(before)
  })

  it('refuses an address whose time is over', async () => {
    // The address lives for 3600 seconds, and the clock is moved 3902 seconds ahead, well past its
    // end.
    const later = Date.now() + (addressSeconds + 300) * 1000 + 2000
    const now = Date.now
    Date.now = () => later
    const { status } = await fetch(backend.origin + address)
    // The real clock returns before the second fetch. That the same address then gives 200 shows
    // that time alone was the reason.
    Date.now = now
    expect([status, (await fetch(backend.origin + address)).status]).toEqual([403, 200])
  })

  it('knows its own pages behind a proxy that brings another host', async () => {
    const server = await openTestBackend()
    // The client keeps the origin from before the restart, so its requests still go straight to
    // the local address. Their host therefore differs from the page's, and only the origin setting
    // can make the page count as the server's own.
    const proxied = new TestClient(server.origin)
    await server.restart({ origin: 'https://app.example' })
    const statusFor = async (origin: string) =>
      (await proxied.send('POST', '/v1/auth/anonymous', '{}', { origin })).status
    expect([await statusFor('https://app.example'), await statusFor('https://evil.example')]).toEqual([200, 403])
    await server.close()
  })

  it('answers to its own names only', async () => {
    const server = await openTestBackend({ hosts: ['tavimo.lan'] })
    // The request is made with node:http to send the host exactly as given. The body is thrown
    // away by resume, since only the status counts.
    const statusFor = (host: string) =>
      new Promise((resolve) =>
        request(`${server.origin}/v1/config`, { headers: { host } }, (reply) =>
          resolve(reply.resume().statusCode),
        ).end(),
      )
    // The first four are loopback names or the one from the settings, with and without a port. The
    // last one begins like localhost, but names are compared as a whole.
    const names = [
      '127.0.0.1',
      'localhost:4180',
      '[::1]:4180',
      'tavimo.lan:4180',
      'evil.example',
      'localhost.evil.example',
    ]
    expect(await Promise.all(names.map(statusFor))).toEqual([200, 200, 200, 200, 403, 403])
    await server.close()
  })

  it('refuses values of a wrong type with a plain answer', async () => {
    // Turning this object into text throws, because its toString is no function. A handler that
    // converts before it checks would fail with 500 instead of 400.
    const odd = { toString: 1 }
    const answers = await Promise.all([
      eve.post('/v1/auth/refresh', { refreshToken: odd }),
      eve.post('/v1/auth/applyCode', { oobCode: [odd] }),
      eve.post('/v1/call/s3_list', { path: odd }),
      eve.post('/v1/call/s3_upload_url', { paths: ['remote/x'], expiry_seconds: odd }),
      eve.post('/v1/db/query', { collection: 'templates', orderBy: odd }),
      eve.post('/v1/db/add', { collection: 'reports', data: { userId: odd } }),
    ])
    // The last one is 403: a report has to carry the sender's own id, and this value is not Eve's.
    expect(answers.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400, 403])
  })

  it('writes down what failed, without what lets somebody in', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    // Set on the prototype, so it also reaches the database that the running backend has open
    // already.
    vi.spyOn(Database.prototype, 'all').mockImplementation(() => {
      throw new Error('disk I/O error')
    })
    const reply = await eve.post('/v1/db/query?token=secret', { collection: 'templates' })
    // Put back before the checks, so that a failed one leaves no broken database to the tests
    // after it.
    vi.restoreAllMocks()
    expect(reply).toMatchObject({ status: 500, body: { code: 'internal' } })
    // The logged line has method and path only; the query with its token is cut off.
    expect(log.mock.calls).toEqual([
      ['POST /v1/db/query failed', expect.objectContaining({ message: 'disk I/O error' })],
    ])
  })

  it('has room for others while somebody leaves bodies unfinished', async () => {
    const { hostname, port } = new URL(backend.origin)
    // The head announces 2,000,000 bytes, but one less follows, so the server goes on waiting for
    // the end of each body.
    const head = `POST /v1/db/get HTTP/1.1\r\nhost: ${hostname}\r\nauthorization: Bearer ${eve.idToken}\r\ncontent-length: 2000000\r\n\r\n`
    // Together they send about 72 MB. The empty error handler is needed because the server may cut
    // a connection, and an error without a listener would end the test run.
    const sockets = Array.from({ length: 36 }, () => connect(Number(port), hostname).on('error', () => {}))
    // Listening starts before the writing, since the first connection may be closed while later
    // ones are still being filled.
    const first = closed(sockets[0]!)
    for (const socket of sockets) {
      // Waiting for each write fills the sockets one after another, which makes the first one the
      // oldest.
      await new Promise((resolve) => socket.write(head, resolve))
      await new Promise((resolve) => socket.write(Buffer.alloc(1_999_999, 32), resolve))
    }
    // This goes on only once the first connection has closed, and the test itself closes none
    // until the end.
    await first
    // Null is the proper answer here, as Ana has no such document; what counts is that she gets
    // one at all.
    expect(await ana.document(`users/${ana.uid}`)).toBeNull()
    for (const socket of sockets) socket.destroy()
  })

  it('keeps an account within its storage', async () => {
    const server = await openTestBackend({ largestStorage: 1000 })
    const dan = await new TestClient(server.origin).signIn()
    const { body } = await dan.post('/v1/call/s3_upload_url', { paths: ['remote/a', 'remote/b'], expiry_seconds: 60 })
    const put = async (index: number) => (await dan.send('PUT', body.urls[index], 'x'.repeat(600))).status
    const copy = async () =>
      (await dan.post('/v1/call/s3_copy_directory', { from_path: 'remote', to_path: 'profiles' })).status
    // Of 1000 bytes the first file takes 600. A second one would make 1200, and so would a copy of
    // the first.
    expect([await put(0), await put(1), await copy()]).toEqual([200, 507, 507])
    await dan.post('/v1/call/s3_delete', { paths: ['remote/a'] })
    // The address that was refused before works now: deleting gave the room back, and the failed
    // try used none of it up.
    expect(await put(1)).toBe(200)
    // No disk has so much free, so even one byte is refused. The account itself has room, which is
    // why the code is another one.
    await server.restart({ keptFree: 1e18 })
    expect(await dan.send('PUT', body.urls[0], 'x')).toMatchObject({ status: 507, body: { code: 'server-full' } })
    await server.close()
  })

  it('gives the guests of one network the room of one account', async () => {
    const server = await openTestBackend({ largestStorage: 10_000 })
    const upload = async (from: string) => {
      const client = new TestClient(server.origin)
      // The guest signs in by hand to send this header along. It is believed because the test
      // connects from the same machine, as behind a proxy.
      const reply = await client.send('POST', '/v1/auth/anonymous', '{}', { 'x-forwarded-for': from })
      client.idToken = reply.body.idToken
      const { body } = await client.post('/v1/call/s3_upload_url', { paths: ['remote/a'], expiry_seconds: 60 })
      return (await client.send('PUT', body.urls[0], 'x'.repeat(6000))).status
    }
    // Each call makes a new guest, one after another. Two from one network would need 12,000 of
    // 10,000 bytes; the third comes from another network and has room of its own.
    expect([await upload('203.0.113.1'), await upload('203.0.113.1'), await upload('203.0.113.2')]).toEqual([
      200, 507, 200,
    ])
    await server.close()
  })

  it('keeps a turn for others while one account sends heavy work', async () => {
    const order: string[] = []
    const shares = new Shares()
    // Time stands still unless a piece of work moves it, so the order depends on the given costs
    // and not on the speed of the machine.
    let nowMs = 0
    vi.spyOn(performance, 'now').mockImplementation(() => nowMs)
    const work = (uid: string, ms: number) =>
      shares.run(uid, () => {
        order.push(uid)
        nowMs += ms
      })
    const all = Array.from({ length: 5 }, () => work('eve', 60))
    // Eve's first piece has to be over, and its 60 ms counted, before Ana asks for anything.
    await all[0]
    await Promise.all([...all, work('ana', 1), work('ana', 1)])
    vi.restoreAllMocks()
    // Ana asked last but comes right after Eve's first piece: with 0 and then 1 ms used she is
    // still behind Eve's 60.
    expect(order).toEqual(['eve', 'ana', 'ana', 'eve', 'eve', 'eve', 'eve'])
  })

  it('lets nobody shut out others by connections that ask nothing', async () => {
    const { hostname, port } = new URL(backend.origin)
    // More than the 500 idle connections that limitIdle keeps at most, so some have to give way.
    const silent = Array.from({ length: 700 }, () => connect(Number(port), hostname).on('error', () => {}))
    // Whichever is closed first will do; it shows that the limit has been reached.
    await Promise.race(silent.map(closed))
    expect((await fetch(`${backend.origin}/v1/config`)).status).toBe(200)
    for (const socket of silent) socket.destroy()
  })

  it('sends no mails to half the world', async () => {
    const server = await openTestBackend()
    // Every index is another recipient, so what is counted here can only be the network that asks.
    const mail = async (index: number, from = '203.0.113.7') => {
      const body = JSON.stringify({ email: `a${index}@example.com` })
      const client = new TestClient(server.origin)
      return (await client.send('POST', '/v1/auth/sendSignInLink', body, { 'x-forwarded-for': from })).status
    }
    for (let index = 0; index < 100; index++) expect(await mail(index)).toBe(200)
    // The 101st mail from one network is refused. The same recipient is accepted from another
    // network, so it was not the reason.
    expect([await mail(100), await mail(100, '203.0.113.8')]).toEqual([429, 200])
    await server.close()
  })

  it('takes a part of a commit only with the rest', async () => {
    // Eve may make the first write, but not the second. The allowed one comes first, so that it
    // would remain if writes were kept one by one.
    const writes = [
      { kind: 'set', path: `users/${eve.uid}`, data: { displayName: 'Eve' } },
      { kind: 'set', path: `users/${ana.uid}`, data: { displayName: 'Eve' } },
    ]
    expect((await eve.post('/v1/db/commit', { writes })).status).toBe(403)
    // This needs Eve's document to be missing until now, so no earlier test may store one
    // successfully.
    expect(await eve.document(`users/${eve.uid}`)).toBeNull()
  })

  it('gives what people uploaded no power in this origin', async () => {
    const { body } = await eve.post('/v1/call/s3_upload_url', { paths: ['remote/x.html'], expiry_seconds: 60 })
    await eve.send('PUT', body.urls[0], '<script>alert(1)</script>', { 'content-type': 'text/html' })
    const { body: read } = await eve.post('/v1/call/s3_download_url', { paths: ['remote/x.html'], expiry_seconds: 60 })
    const { headers } = await fetch(backend.origin + read.urls[0])
    // In a sandbox without further permissions the page runs no scripts and does not count as part
    // of this origin.
    expect(headers.get('content-security-policy')).toMatch(/^sandbox; default-src 'none'/)
    expect(headers.get('access-control-allow-origin')).toBeNull()
    // The same upload address replaces the file, this time with a type that a page could load as a
    // script.
    await eve.send('PUT', body.urls[0], 'postMessage(1)', { 'content-type': 'text/javascript' })
    // The read address names the path and not the bytes, so it now gives the new content, as plain
    // text.
    expect((await fetch(backend.origin + read.urls[0])).headers.get('content-type')).toBe('text/plain')
  })
})
