/*
 * Runs the same tests against two clouds, an in-memory fake and the embedded client with a real
 * test backend, so that both keep to one behaviour. `settings` gives each cloud its start, stop
 * and `open`, plus helpers for what a person does outside the app: the provider's window, the
 * mailbox and the file transfer. Each test opens its own cloud through `signedIn` and begins as an
 * anonymous person. Expected refusals are compared by error code.
 */
import { openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import type { Credential } from '@/platform/cloud/auth'
import type { Cloud } from '@/platform/cloud/cloud'
import type { Doc } from '@/platform/cloud/documents'
import { openEmbeddedCloud } from '@/platform/cloud/embedded/embeddedCloud'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { memoryCloudHost } from '@/platform/fake/fakeCloudHost'

// Has to happen before a cloud is opened; a WebSocket that the runtime brings itself stays in
// place.
globalThis.WebSocket ??= WebSocket as never // Node 20 has none

interface Setting {
  cloud: Cloud
  /** What the provider's window gives for this person. */
  google(email: string): Promise<Credential>
  /** The newest mail to this address. */
  link(email: string): Promise<string>
  /**
   * Sends the body by PUT, or without one fetches by GET. A refused transfer gives null instead of
   * an error, so tests can expect it.
   */
  transfer(address: string, body?: Blob): Promise<Blob | null>
}

/**
 * `open` is called inside a test, after `start` has finished, since what it needs may exist only
 * by then.
 */
const settings: Record<string, { start(): Promise<void>; open(): Setting; stop(): Promise<void> }> = {
  'the fake cloud': {
    start: async () => {},
    stop: async () => {},
    open() {
      const cloud = fakeCloud({
        signup_free_credits: '50',
        referralCreditsPerReferee: '5',
        referralMaxRedemptions: '10',
      })
      return {
        cloud,
        // For the fake, the address itself serves as the ID token.
        google: async (email) => ({ provider: 'google.com', idToken: email }),
        // An address may get several mails in one test, and only the last one has a link that is
        // not used up. The comparison is exact, so ask with the lower-case address.
        link: async (email) => cloud.server.auth.mails.findLast((mail) => mail.email === email)!.link,
        async transfer(address, body) {
          const reply = await cloud.http(address, { method: body ? 'PUT' : 'GET', body })!
          return reply.status === 200 ? new Blob([reply.body as BlobPart]) : null
        },
      }
    },
  },
  'the embedded backend': (() => {
    // Filled by `start`. The function around it keeps this variable and `opened` private to this
    // setting.
    let backend: TestBackend
    const opened: { close(): void }[] = []
    return {
      async start() {
        backend = await openTestBackend()
      },
      async stop() {
        // The clouds close before the backend, so none is left talking to a server that has gone.
        for (const cloud of opened) cloud.close()
        await backend.close()
      },
      open() {
        // All tests of this group share one backend, so accounts and mails outlive a test. A new
        // test needs mail addresses of its own.
        const cloud = openEmbeddedCloud(memoryCloudHost(), backend.origin)
        opened.push(cloud)
        return {
          cloud,
          async google(email) {
            // Asks the backend directly for what its window would hand over, so no browser is
            // needed; the reply is used as the credential as it stands.
            const body = { provider: 'google.com', email, password: 'of the window', create: true }
            const reply = await fetch(`${backend.origin}/__/auth/provider`, {
              method: 'POST',
              body: JSON.stringify(body),
            })
            return reply.json()
          },
          async link(email) {
            const page = await (await fetch(`${backend.origin}/__/outbox`)).text()
            // Takes the first match, which relies on the page listing the newest mail first. Ben
            // gets two mails in one test, and the older link is spent by then.
            const mail = page.split('<article>').find((one) => one.includes(email))!
            // The address is escaped for HTML: unless `&#38;` becomes `&` again, the query
            // parameters run into one another.
            return /href="([^"]+)"/.exec(mail)![1]!.replaceAll('&#38;', '&')
          },
          async transfer(address, body) {
            const reply = await fetch(backend.origin + address, { method: body ? 'PUT' : 'GET', body })
            return reply.ok ? reply.blob() : null
          },
        }
      },
    }
  })(),
}

describe.each(Object.entries(settings))('%s', (_name, { start, open, stop }) => {
  beforeAll(start)
  afterAll(stop)

  // The uid is that of the anonymous account, which a later `link` keeps and a later `signIn`
  // leaves behind.
  const signedIn = async () => {
    const setting = open()
    const { user } = await setting.cloud.auth.signInAnonymously()
    return { ...setting, uid: user.uid }
  }
  // Turns a promise into a text that can be compared. An attempt that should have failed but
  // succeeded shows up as 'done' instead of ending the test early.
  const codeOf = (work: Promise<unknown>) =>
    work.then(
      () => 'done',
      (error) => error.code,
    )
  // The codes come in the order of the attempts, whichever ends first. Pass the attempts on
  // without an await in between, or a rejection may come before anybody handles it.
  const codesOf = (attempts: Promise<unknown>[]) => Promise.all(attempts.map(codeOf))

  it('keeps the account of a person who signs up, and never makes one for a mistyped address', async () => {
    const { cloud, uid, google, link } = await signedIn()
    // An anonymous person is already there, so both overlapping calls give back that account
    // instead of opening others.
    const [one, two] = await Promise.all([cloud.auth.signInAnonymously(), cloud.auth.signInAnonymously()])
    expect([one.user.uid, two.user.uid]).toEqual([uid, uid])
    // Given while still anonymous and read again at the end of the test, to show that signing up
    // loses no credits.
    await cloud.call('credits_set', { source: 'gift', value: 7 })

    // The capitals and the outer spaces are the point: the address comes back in lower case, while
    // the password counts with its spaces, so 'with spaces' is refused below.
    const ana = { provider: 'password', email: 'Ana@Example.com', password: ' with spaces ' } as const
    const linked = await cloud.auth.link(ana)
    expect(linked.user).toMatchObject({ uid, isAnonymous: false, email: 'ana@example.com', emailVerified: false })
    expect(linked.user.providers).toEqual(['password'])

    await cloud.auth.sendMail('verifyEmail', 'ana@example.com', { continueUrl: '' })
    // The mailed address carries a second one in its `link` parameter, and only that inner one
    // holds the code, hence two rounds of parsing.
    const inner = new URL(new URL(await link('ana@example.com')).searchParams.get('link')!)
    await cloud.auth.applyCode(inner.searchParams.get('oobCode')!)
    // A code works once.
    expect(await codeOf(cloud.auth.applyCode(inner.searchParams.get('oobCode')!))).toBe('invalid-action-code')
    // Applying a code does not touch the user held here; the confirmed address shows only after a
    // reload.
    await cloud.auth.reload()
    expect(cloud.auth.user.value?.emailVerified).toBe(true)

    // Fetched before the list below, whose attempts must all start without an await between them.
    const otherWay = await google('ana@example.com')
    // Each key is the code that its attempt must fail with, so the keys in their order are also
    // the expected result.
    const refused = {
      'user-not-found': cloud.auth.signIn({ ...ana, email: 'anna@example.com' }),
      'wrong-password': cloud.auth.signIn({ ...ana, password: 'with spaces' }),
      'email-already-in-use': cloud.auth.createAccount(ana.email, 'another one'),
      'weak-password': cloud.auth.createAccount('new@example.com', 'short'),
      'invalid-email': cloud.auth.signIn({ ...ana, email: 'ana' }),
      'account-exists-with-different-credential': cloud.auth.signIn(otherWay),
      'provider-already-linked': cloud.auth.link(ana),
    }
    expect(await codesOf(Object.values(refused))).toEqual(Object.keys(refused))
    // None of the seven refusals has replaced the session or changed the account.
    expect(cloud.auth.user.value?.uid).toBe(uid)
    expect((await cloud.documents.get(`userCredit/${uid}`))?.data.pro_gift).toBe(7)
  })

  it('signs in by a mailed link and by a provider, and brings the credits along', async () => {
    const { cloud, google, link } = await signedIn()
    const email = 'ben@example.com'
    await cloud.auth.sendMail('signIn', email, { continueUrl: '' })
    const credential = { provider: 'password', email, link: await link(email) } as const
    // The wrong address is refused without using up the link: the next line signs in with the same
    // one.
    expect(await codeOf(cloud.auth.signIn({ ...credential, email: 'eve@example.com' }))).toBe('invalid-email')
    const first = await cloud.auth.signIn(credential)
    expect(first).toMatchObject({ isNewUser: true, user: { email, emailVerified: true, isAnonymous: false } })
    // The link has been used by now, even though it is the right person who comes back with it.
    expect(await codeOf(cloud.auth.signIn(credential))).toBe('invalid-action-code')
    const linked = await cloud.auth.link(await google(email))
    expect(linked.user.providers).toEqual(['password', 'google.com'])

    await cloud.auth.signOut()
    // Signing out first makes this a new anonymous person, who gathers 12 and 3 credits apart from
    // Ben's account.
    await cloud.auth.signInAnonymously()
    await cloud.call('credits_set', { source: 'gift', value: 12 })
    await cloud.call('credits_set', { source: 'adReward', value: 3 })
    // Has to be read before Ben signs in: from then on `idToken` speaks for him and the anonymous
    // account is out of reach.
    const anonymousIdToken = (await cloud.auth.idToken())!
    await cloud.auth.sendMail('signIn', email, { continueUrl: '' })
    await cloud.auth.signIn({ provider: 'password', email, link: await link(email) })
    // Merging the same account twice must count once: the amounts stay 12 and 3, not 24 and 6.
    for (let times = 0; times < 2; times++) await cloud.call('user_credit_merge', { anonymousIdToken })
    const credit = await cloud.documents.get(`userCredit/${first.user.uid}`)
    expect(credit?.data).toMatchObject({ pro_gift: 12, pro_adReward: 3, hasRedeemed: false })
    // 50 is the `signup_free_credits` the fake is opened with. The second request is no error, it
    // just grants nothing.
    expect(await cloud.call('grant_welcome_credits', { app: 'tavimo' })).toEqual({ granted: true, creditsEarned: 50 })
    expect(await cloud.call('grant_welcome_credits', { app: 'tavimo' })).toEqual({ granted: false })
  })

  it('writes documents whole and tells who follows them', async () => {
    const { cloud, uid } = await signedIn()
    const { documents } = cloud
    const path = `users/${uid}`
    const seen: (Doc | null)[] = []
    // Resolves when the watch fails, which the end of this test brings about by signing out.
    const ended = new Promise<string>((resolve) => {
      documents.watch(
        path,
        (doc) => seen.push(doc),
        (error) => resolve(error.code),
      )
    })
    // A watch reports the present state first, and a document that does not exist is null.
    await expect.poll(() => seen).toEqual([null])

    // Lower bound for the 'now' stamp, which must fall between this moment and the check.
    const beganMs = Date.now()
    // The quarter of a second shows whether milliseconds survive. Below, the date sits in a list
    // under a field name with a dollar sign, and must come back as a date.
    const born = new Date('2024-02-29T12:00:00.250Z')
    await documents.set(path, {
      displayName: 'Ana',
      $odd: [born],
      place: { city: 'Rome', code: 1 },
      lastEditedAt: { change: 'now' },
    })
    // Merging reaches into nested objects: `city` is replaced, `code` goes, `displayName` stays.
    // `visits` did not exist, so adding 2 counts from 0 and gives 2.
    await documents.set(
      path,
      { place: { city: 'Oslo', code: { change: 'remove' } }, visits: { change: 'add', by: 2 } },
      true,
    )
    const stored = (await documents.get(path))!
    expect(stored).toMatchObject({
      id: uid,
      data: { displayName: 'Ana', $odd: [born], place: { city: 'Oslo' }, visits: 2 },
    })
    // `toMatchObject` would let a leftover `code` pass; this exact comparison does not.
    expect(stored.data.place).toEqual({ city: 'Oslo' })
    const editedMs = (stored.data.lastEditedAt as Date).getTime()
    expect([editedMs >= beganMs, editedMs <= Date.now()]).toEqual([true, true])

    // Reads and writes within one transaction. Three at once must lead from 2 to 5; if two of them
    // read the same number, one step would be lost and the end would be 3 or 4.
    const raise = () =>
      documents.transact(async (transaction) => {
        const { visits } = (await transaction.get(path))!.data
        transaction.set(path, { visits: (visits as number) + 1 }, true)
      })
    await Promise.all([raise(), raise(), raise()])
    // Looks at the last report only, so it does not matter how many steps in between were told.
    await expect.poll(() => seen.at(-1)?.data.visits).toBe(5)

    await documents.remove(path)
    await expect.poll(() => seen.at(-1)).toBeNull()
    // Nobody signed in may read the document, so the running watch ends with an error instead of
    // falling silent.
    await cloud.auth.signOut()
    expect(await ended).toBe('permission-denied')
  })

  it('lets nobody read or write what is not theirs', async () => {
    const { cloud, uid } = await signedIn()
    const { documents } = cloud
    // A count of 0 is accepted here, while raising it to 9 below is refused.
    await documents.set(`users/${uid}`, { displayName: 'Ana', fcm_token: 'secret', followerCount: 0 })
    const job = { status: 0, createdAt: new Date(), metadata_in: { user_id: uid, route: '/flow/run', prompt: 'x' } }
    const id = await documents.add('jobs', job)
    // Covers what only the server may write, entries in somebody else's name, a search over
    // everybody's jobs and settings that nobody may read.
    const refused = [
      documents.set(`users/${uid}`, { followerCount: 9 }, true),
      documents.set(`userCredit/${uid}`, { pro_gift: 9000 }, true),
      documents.set(`jobs/${id}`, { status: 200 }, true),
      documents.add('jobs', { ...job, status: 200 }),
      documents.add('jobs', { ...job, metadata_in: { user_id: 'somebody' } }),
      documents.add('feedback', { userId: 'somebody', message: 'hello' }),
      documents.set('templates/t1', { name: 'mine' }),
      documents.set('templates/t1/likes/somebody', { likedAt: new Date() }),
      documents.find({ collection: 'jobs' }),
      documents.get('settings/all'),
    ]
    // As a set, ten equal codes shrink to one member; a single 'done' or other code would add a
    // second.
    expect(new Set(await codesOf(refused))).toEqual(new Set(['permission-denied']))
    // A document path alternates collection and id. These have an odd number of parts, an empty
    // part or a '..', and are refused as malformed before any question of rights.
    for (const path of ['users', 'users/../x', 'users//x', `users/${uid}/profile`])
      expect(await codeOf(documents.get(path))).toBe('invalid-argument')

    // Without signing out, the anonymous sign-in would return the same account.
    await cloud.auth.signOut()
    const { user: other } = await cloud.auth.signInAnonymously()
    expect(other.uid).not.toBe(uid)
    // Others may read the profile, but `fcm_token` is left out of what they get.
    expect((await documents.get(`users/${uid}`))?.data).toEqual({ displayName: 'Ana', followerCount: 0 })
    // Somebody else's job looks as if it did not exist, whereas the credits in the next check are
    // refused openly.
    expect(await documents.get(`jobs/${id}`)).toBeNull()
    expect(await codeOf(documents.get(`userCredit/${uid}`))).toBe('permission-denied')
    expect(await codeOf(documents.set(`users/${uid}`, { displayName: 'Eve' }, true))).toBe('permission-denied')
  })

  it('keeps files by path', async () => {
    const { cloud, transfer, uid } = await signedIn()
    const { call } = cloud
    // The space and the 'ü' test that names survive being put into an address and read back.
    const paths = ['remote/a.png', 'remote/deep/b c.png', 'remote/deep/er/ü.png']
    const { urls } = await call('s3_upload_url', { paths, expiry_seconds: 7200 })
    for (const [index, url] of urls.entries())
      await transfer(url, new Blob([`picture ${index}`], { type: 'image/png' }))

    expect(await call('s3_list', { path: 'remote', recursive: true })).toEqual({ files: paths })
    // Without `recursive` only files directly in the folder count, and a slash at the end of the
    // path changes nothing.
    expect(await call('s3_list', { path: 'remote/', recursive: false })).toEqual({ files: ['remote/a.png'] })
    // Only the direct subfolder is named, not 'remote/deep/er/', and folders end with a slash
    // here.
    expect(await call('s3_list_folders', { path: 'remote', recursive: false })).toEqual({ folders: ['remote/deep/'] })
    expect(await call('s3_copy_directory', { from_path: 'remote/deep', to_path: 'profiles/x' })).toEqual({
      copied_count: 2,
    })
    // A source that does not exist makes the copy report false rather than fail.
    const pair = { from_path: 'remote/none.png', to_path: 'remote/c.png' }
    expect(await call('s3_copy', { path_pairs: [pair] })).toEqual({ success: false })
    // Deleting what is not there counts as success.
    expect(await call('s3_delete', { paths: ['remote/deep/b c.png', 'remote/none.png'] })).toEqual({ success: true })
    expect(await call('s3_exists', { paths: [...paths, 'profiles/x/b c.png'] })).toEqual({
      exists: [true, false, true, true],
    })
    const { metadata } = await call('s3_metadata', { paths: ['remote/a.png', 'remote/none.png'] })
    // 'picture 0' has 9 bytes. Answers stand in the order of the paths, with null for a missing
    // file.
    expect([metadata[0]?.size, metadata[1]]).toEqual([9, null])
    // Three files less the one deleted above leaves two; the copies under 'profiles/x' are outside
    // and stay.
    expect(await call('s3_delete_directory', { path: 'remote' })).toEqual({ deleted_count: 2 })
    // An address is given even for a file that is gone; only the transfer shows that nothing is
    // there.
    const { urls: copies } = await call('s3_download_url', {
      paths: ['profiles/x/b c.png', paths[0]!],
      expiry_seconds: 60,
    })
    expect(await (await transfer(copies[0]!))!.text()).toBe('picture 1')
    expect(await transfer(copies[1]!)).toBeNull()
    for (const path of ['results/x', 'other/x'])
      expect(await codeOf(call('s3_exists', { paths: [path] }))).toBe('permission-denied')
    // Read literally, this path begins in an allowed folder and leads to a refused one, so the
    // '..' itself is rejected.
    expect(await codeOf(call('s3_exists', { paths: ['remote/../results/x'] }))).toBe('invalid-argument')

    const { objects } = cloud
    await objects.put(`users/${uid}/notes/one.txt`, new Blob(['one'], { type: 'text/plain' }), {
      localModifiedTime: '1700000000000',
    })
    await objects.put(`users/${uid}/two.txt`, new Blob(['two']))
    // Unlike the folder list above, these folders have no slash at the end.
    expect(await objects.list(`users/${uid}`)).toEqual({
      items: [`users/${uid}/two.txt`],
      folders: [`users/${uid}/notes`],
    })
    const info = await objects.info(`users/${uid}/notes/one.txt`)
    expect(info).toMatchObject({ size: 3, contentType: 'text/plain', custom: { localModifiedTime: '1700000000000' } })
    await objects.remove(`users/${uid}/two.txt`)
    expect(await codeOf(objects.get(`users/${uid}/two.txt`))).toBe('not-found')
    // This file does not exist either, yet the answer is about rights and not 'not-found'.
    expect(await codeOf(objects.get('users/somebody/two.txt'))).toBe('permission-denied')
  })
})
