/*
 * Runs `openEmbeddedCloud` against one test backend that all tests share, with a host kept in
 * memory standing in for the browser. Opening a second cloud on the same host plays a reload,
 * because the preferences are what the two have in common. The tests create awkward moments by
 * holding back or failing `fetch`, moving the clock, swapping the lifecycle value and restarting
 * the backend. The backend's data and its log file grow from test to test, so event names and
 * email addresses that are counted or created must stay unique to their test.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { TestClient } from '@server/test/client'
import { copyingGenerator, openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { Deferred } from '@/app/logging/runner'
import type { CloudHost, PushMessage } from '@/platform/cloud/cloud'
import { openEmbeddedCloud } from '@/platform/cloud/embedded/embeddedCloud'
import { memoryCloudHost, memoryPreferences } from '@/platform/fake/fakeCloudHost'
import type { Notice } from '@/platform/notices'
import type { Notifier, ValueNotifier } from '@/platform/notifier'

globalThis.WebSocket ??= WebSocket as never // Node 20 has none

let backend: TestBackend
/** Until then the job "later" runs. */
const enough = new Deferred()
beforeAll(async () => {
  backend = await openTestBackend(
    {},
    {
      ...copyingGenerator,
      // Only the prompt "later" is held; other prompts are copied at once. That lets one test
      // close the page while its job is still running.
      async generate(request) {
        if (request.parameters.prompt === 'later') await enough.promise
        return copyingGenerator.generate(request)
      },
    },
  )
})
afterAll(() => backend.close())

const opened: { close(): void }[] = []
/**
 * The default host is made anew on each call, so `open()` starts without an account. Pass the same
 * host twice to keep the session and the installation id.
 */
const open = (host: CloudHost = memoryCloudHost()) => {
  const cloud = openEmbeddedCloud(host, backend.origin)
  opened.push(cloud)
  return cloud
}
afterEach(() => {
  // `splice(0)` empties the list while handing over its clouds, so the next test does not close
  // them again. A test may have closed its cloud already, so `close` has to bear a second call.
  for (const cloud of opened.splice(0)) cloud.close()
})

/**
 * Until the first event is written there is no file; the empty text lets `expect.poll` go on
 * asking instead of failing.
 */
const events = () => readFile(join(backend.settings.dataFolder, 'events.log'), 'utf8').catch(() => '')

describe('the embedded cloud', () => {
  it('is the same person after a reload, and follows a document through a restart of the server', async () => {
    const host = memoryCloudHost()
    const { user } = await open(host).auth.signInAnonymously()
    const cloud = open(host)
    // Nothing is awaited between opening and this check, so the user has to come from the
    // preferences, not from an answer of the server.
    expect(cloud.auth.user.value).toEqual(user)

    const path = `users/${user.uid}`
    const names: unknown[] = []
    // Errors land in the same list as names, so a watch that fails shows up as a wrong last entry.
    // Only the last entry is compared, because the number of snapshots before it is not fixed.
    cloud.documents.watch(
      path,
      (doc) => names.push(doc?.data.displayName),
      (error) => names.push(error.code),
    )
    await cloud.documents.set(path, { displayName: 'Ana' })
    await expect.poll(() => names.at(-1)).toBe('Ana')
    // "Ana" has arrived by now, so the watch is known to work before its connection goes. "Ben"
    // can arrive only if the same watch has found its way back by itself.
    await backend.restart()
    await cloud.documents.set(path, { displayName: 'Ben' })
    await expect.poll(() => names.at(-1)).toBe('Ben')
  })

  it('stays with whoever signed in last, and notices a session that ended elsewhere', async () => {
    const host = memoryCloudHost()
    const { auth } = open(host)
    await auth.signInAnonymously()
    const { fetch } = globalThis
    const others = new Deferred()
    // The server really handles the request, but its answer is held until `others` completes. Only
    // the first call is caught; the sign-out and sign-in that follow go straight through.
    const asked = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
      const answer = await fetch(...request)
      await others.promise
      return answer
    })
    const linking = auth.link({ provider: 'password', email: 'late@example.com', password: 'long enough' })
    // The expectation is attached before the answer is let go, so the rejection has a handler when
    // it comes. An unhandled one would fail the run.
    const refused = expect(linking).rejects.toThrow()
    // Without this wait a request of `signOut` or of the next sign-in could be the one that is
    // held, and the test would wait for itself.
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    await auth.signOut()
    const { user } = await auth.signInAnonymously()
    others.complete()
    await refused
    asked.mockRestore()
    // Forces a new token after the late answer has come in: the session behind it must still be
    // that of the second person, not just the value on display.
    await auth.idToken(true)
    expect(auth.user.value).toEqual(user)

    const { refreshToken } = JSON.parse(host.preferences.get('cloudSession') as string)
    // Another client ends the session with the stored refresh token, so this cloud is not told
    // directly. The restart breaks its connection, and the user has to become null without any
    // call on `auth`.
    await new TestClient(backend.origin).post('/v1/auth/signOut', { refreshToken })
    await backend.restart()
    await expect.poll(() => auth.user.value).toBeNull()
  })

  it('stays with whoever has signed in while an answer about somebody else was on its way', async () => {
    const { auth } = open()
    const { fetch } = globalThis
    /** Signs up while this is being asked. */
    const signUpDuring = async (ask: () => Promise<unknown>, email: string) => {
      // Two gates fix the order: `isAsked` opens once the server has answered, `hasSignedUp` lets
      // that answer reach the caller only after the new account is in place.
      const [isAsked, hasSignedUp] = [new Deferred(), new Deferred()]
      const asked = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
        const answer = await fetch(...request)
        isAsked.complete()
        await hasSignedUp.promise
        return answer
      })
      // Not awaited here: the answer is held until the sign-up below is done, so waiting now would
      // never end.
      const answer = ask()
      await isAsked.promise
      const { user } = await auth.createAccount(email, 'long enough')
      hasSignedUp.complete()
      await answer
      asked.mockRestore()
      expect(auth.user.value).toEqual(user)
    }
    await signUpDuring(() => auth.signInAnonymously(), 'first@example.com')
    await signUpDuring(() => auth.reload(), 'second@example.com')
  })

  it('connects anew as soon as a page is back whose connection broke in its sleep', async () => {
    const host = memoryCloudHost()
    // Swallows the first interval started while the cloud opens, so its callback never runs and
    // cannot notice the broken connection first. The spy goes right after opening, which leaves
    // later intervals alone.
    const heartbeat = vi.spyOn(globalThis, 'setInterval').mockReturnValueOnce(0 as never)
    const cloud = open(host)
    heartbeat.mockRestore()
    const { user } = await cloud.auth.signInAnonymously()
    const seen = vi.fn()
    // `seen` takes snapshots and errors alike, so the counts of 1 and 2 below include either kind.
    cloud.documents.watch(`users/${user.uid}`, seen, seen)
    await expect.poll(() => seen.mock.calls.length).toBe(1)
    const wokeMs = Date.now() + 60_000
    // Jumps a minute ahead without waiting. `wokeMs` is worked out before the spy is in place, and
    // the clock then stands still at that value.
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => wokeMs)
    const lifecycle = host.device.lifecycle as ValueNotifier<'resumed' | 'hidden' | 'detached'>
    lifecycle.value = 'hidden'
    lifecycle.value = 'resumed'
    // It asks for everything again.
    await expect.poll(() => seen.mock.calls.length).toBe(2)
    clock.mockRestore()
  })

  it('keeps an account in memory when the browser keeps nothing, and says so', async () => {
    const full = {
      ...memoryPreferences(),
      set: () => {
        throw new Error('full')
      },
    }
    const cloud = open(memoryCloudHost(full))
    // The sign-in rejects, yet the user is set: the error tells only that the account will not
    // outlast the page. Opening the cloud has already survived the same failing `set`, which
    // `readInstallationId` catches.
    await expect(cloud.auth.signInAnonymously()).rejects.toMatchObject({ code: 'keychain-error' })
    const { uid } = cloud.auth.user.value!
    await cloud.documents.set(`users/${uid}`, { displayName: 'Ana' })
    expect((await cloud.documents.get(`users/${uid}`))?.data.displayName).toBe('Ana')
  })

  it('shows the last copy without a connection, but never that of somebody else', async () => {
    const cloud = open()
    const { user } = await cloud.auth.signInAnonymously()
    // This read leaves the copy that is served once `fetch` fails. `users/…` is deliberately not
    // read, so the same failure has nothing to fall back on there.
    await cloud.documents.get(`userCredit/${user.uid}`)
    const lost = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('no connection'))
    expect((await cloud.documents.get(`userCredit/${user.uid}`))?.data.pro_gift).toBe(0)
    await expect(cloud.documents.get(`users/${user.uid}`)).rejects.toMatchObject({ code: 'unavailable' })
    // Only documents turn a lost connection into `unavailable`; a call keeps the code of the
    // client.
    await expect(cloud.call('s3_exists', { paths: [] })).rejects.toMatchObject({ code: 'network-request-failed' })
    expect(await cloud.fetchConfig()).toBe('failure')
    await cloud.auth.signOut()
    lost.mockRestore()
    await cloud.auth.signInAnonymously()
    // The connection is back, so this refusal is the server's own. A kept copy steps in only for
    // `unavailable`, never for `permission-denied`.
    await expect(cloud.documents.get(`userCredit/${user.uid}`)).rejects.toMatchObject({ code: 'permission-denied' })
  })

  it('tells of a finished job once: in the app, by the system while it is hidden, or at the next start', async () => {
    const host = memoryCloudHost()
    const shown: Notice[] = []
    // `push` returns the new length, so this is true each time: the notice counts as shown, and
    // the app does not tell of the job a second time.
    host.notices.show = async (notice) => shown.push(notice) > 0
    const lifecycle = host.device.lifecycle as ValueNotifier<'resumed' | 'hidden' | 'detached'>
    const cloud = open(host)
    const { user } = await cloud.auth.signInAnonymously()
    const received: PushMessage[] = []
    cloud.messaging.received.listen((message) => received.push(message))
    const submit = (prompt = 'x') =>
      cloud.documents.add('jobs', {
        status: 0,
        createdAt: new Date(),
        metadata_in: {
          user_id: user.uid,
          route: '/flow/run',
          kind: 'flow',
          prompt,
          notify_title: 'Ready',
          notify_body: 'Look',
        },
      })

    const first = await submit()
    await expect.poll(() => received).toMatchObject([{ title: 'Ready', body: 'Look', data: { jobId: first } }])
    lifecycle.value = 'hidden'
    const second = await submit()
    await expect.poll(() => shown).toMatchObject([{ id: `job_${second}`, title: 'Ready', body: 'Look' }])
    const tapped: string[] = []
    cloud.messaging.opened.listen((message) => tapped.push(message.id))
    ;(host.device.links as Notifier<string>).notify(shown[0]!.link!)
    // No poll is needed, since `notify` reaches the listeners at once. The job id comes back out
    // of the link that was shown with the notice.
    expect(tapped).toEqual([second])

    const third = await submit('later')
    cloud.close()
    // By the next answer the server knows that the page has gone.
    await cloud.documents.get(`jobs/${third}`)
    enough.complete()
    // Documents travel by `fetch`, not by the socket, so the closed cloud can still ask. Waiting
    // for 200 makes sure that the job ends before anybody listens again.
    await expect.poll(async () => (await cloud.documents.get(`jobs/${third}`))?.data.status).toBe(200)
    const later = open(host)
    // The lifecycle is still "hidden", so the news comes as a notice. The exact list also proves
    // that the second job is not told again at the next start.
    await expect.poll(() => shown.map((notice) => notice.id)).toEqual([`job_${second}`, `job_${third}`])
    later.close()
  })

  it('logs events without what lets somebody in', async () => {
    // Faked before the cloud opens, so the log's timer is a fake one and the five seconds pass at
    // once. `Date` stays real.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    const cloud = open()
    await cloud.auth.signInAnonymously()
    cloud.analytics[1]!.event('dl_link_recv', { link: 'https://a.b/?mode=signIn&oobCode=SECRET', token: 'SECRET' })
    cloud.crashes.record(new Error('a fault'), false)
    vi.advanceTimersByTime(5000)
    vi.useRealTimers()
    // The event and the crash leave in one bundle, so once the crash is in the file the event can
    // be looked for as well.
    await expect.poll(events).toContain('a fault')
    expect(await events()).toContain('mode=signIn&oobCode=***')
    expect(await events()).not.toContain('SECRET')
  })

  it('logs an event once, with everybody who takes it, and before the person has gone', async () => {
    const host = memoryCloudHost()
    const cloud = open(host)
    await cloud.auth.signInAnonymously()
    // The sinks speak in turn, as the app would have them do. `image_save` is merged from three of
    // them, `home_edit_tap` from two, and the screen is taken by one; the fourth takes none of
    // these.
    for (const sink of cloud.analytics) {
      sink.event('image_save', {})
      sink.event('home_edit_tap', {})
      sink.screen('editor')
    }
    ;(host.device.lifecycle as ValueNotifier<string>).value = 'hidden'
    await expect.poll(events).toContain('home_edit_tap')
    // Each line of the file is JSON with the entry under `event`. The empty piece after the last
    // line break is dropped, as it would not parse.
    const logged = (await events()).split('\n').flatMap((line) => (line ? [JSON.parse(line).event] : []))
    const takenBy = (name: string) => logged.filter((one) => one.event === name).map((one) => one.sinks)
    expect(takenBy('image_save')).toEqual([['AnalyticsGoogle', 'AnalyticsFacebook', 'AnalyticsAdjust']])
    expect(takenBy('home_edit_tap')).toEqual([['AnalyticsGoogle', 'AnalyticsFacebook']])
    expect(logged.filter((one) => one.screen === 'editor')).toHaveLength(1)
  })
})
