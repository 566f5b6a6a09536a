/*
 * Sends links through `followLink` on a fake platform and checks what comes of them: who is
 * registered, which routes lie above home, which toasts were shown and what was logged. The setup
 * before each test builds a new environment, puts a bare home at the bottom of the route stack and
 * hands the dispatcher to the launch context. It also completes the home milestone, so a test that
 * wants to see waiting has to run that milestone again. Pages build nothing but their own name,
 * because the tests compare route names and arguments.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { authService } from '@/accounts/authService'
import { rememberMagicLinkEmail } from '@/accounts/magicLinkEmail'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { logBook } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import { milestones } from '@/app/milestones'
import { followLink, launchContext } from '@/app/routing/links/launchContext'
import { navigator } from '@/app/routing/navigator'
import { pageRegistry } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import { activeLanguage, changeLanguage } from '@/l10n/languages'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { dispatchLink } from '@/startup/linkDispatcher'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const events: [string, Readonly<Record<string, unknown>>][] = []
const app = 'https://tavimo.test/'
/**
 * Home is the first route, so it is cut off, and an empty list means that the link opened nothing.
 */
const opened = () =>
  navigator()
    .routes.value.slice(1)
    .map((route) => [route.name, route.arguments])
/**
 * A notice of another kind becomes `false` instead of dropping out, so the last entry stands for
 * the last notice of whatever kind.
 */
const toasts = () => overlayNotices().notices.value.map((notice) => notice.kind === 'toast' && notice.text)

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  for (const page of ['page_password_reset', 'page_init_avatars', 'page_aichat', 'page_editor_init'] as const)
    pageRegistry().set(page, async () => page)
  launchContext().dispatcher = dispatchLink
  // The array is shared by all tests and captured by the listener below, so it is emptied in
  // place.
  events.length = 0
  analytics().slotListener = (slot, parameters) => void events.push([slot, parameters])
  // Every link except a sign-in by mail waits for this milestone. Without it, awaiting
  // `followLink` would not come to an end.
  milestones().pageHome.complete()
  // This session does not count as registered: `registeredUser()` stays null until a link signs
  // somebody in.
  await authService().ensureSignedIn()
})

/**
 * Sending the link does not remember the address. A test that wants it known has to call
 * `rememberMagicLinkEmail` itself, or the dispatcher asks for it.
 */
const mailedLink = async (email: string) => {
  await authService().sendSignInLink(email)
  return platform.cloud.server.auth.mails.at(-1)!.link
}

describe('a sign-in link', () => {
  it('signs in the address that asked for it, before home stands', async () => {
    // Home now waits for a promise that does not settle, so the test ends only if the sign-in does
    // not wait for home.
    milestones().pageHome.run(() => new Promise(() => {}))
    await rememberMagicLinkEmail('Ana@Example.com')
    await followLink('direct', await mailedLink('ana@example.com'))
    expect(registeredUser()?.email).toBe('ana@example.com')
  })

  it('asks for the address where nobody has asked for the link, until it is the right one', async () => {
    // Not awaited, because the dispatcher stays pending until somebody answers the prompt.
    const followed = followLink('direct', await mailedLink('ana@example.com'))
    // The first answer is the wrong address, so the prompt comes a second time. The second answer
    // fits the link and signs in.
    for (const address of ['bo@example.com', 'ana@example.com']) {
      await vi.waitFor(() => expect(opened()).toHaveLength(1))
      expect(registeredUser()).toBeNull()
      navigator().pop(address)
    }
    await followed
    expect(registeredUser()?.email).toBe('ana@example.com')
    expect(toasts().at(-1)).toContain('signed in as ana@example.com in this browser')
  })

  it('is refused once it was used', async () => {
    const link = await mailedLink('ana@example.com')
    await rememberMagicLinkEmail('ana@example.com')
    await followLink('direct', link)
    await authService().signOut()
    await authService().ensureSignedIn()
    // The first sign-in has used up the remembered address. Without a new one the dispatcher would
    // stop at the prompt instead of trying the used link.
    await rememberMagicLinkEmail('ana@example.com')
    await followLink('popup', link)
    expect(toasts().at(-1)).toContain('expired or is invalid')
    expect(registeredUser()).toBeNull()
  })

  it('works again once the connection is back', async () => {
    await rememberMagicLinkEmail('ana@example.com')
    const link = await mailedLink('ana@example.com')
    platform.cloud.server.offline = true
    await followLink('direct', link)
    expect(registeredUser()).toBeNull()
    platform.cloud.server.offline = false
    // The address is not remembered again here: the failed attempt has to put it back itself, or
    // this call would hang at the prompt.
    await followLink('popup', link)
    expect(registeredUser()?.email).toBe('ana@example.com')
  })

  it('leaves its code in no event and no log', async () => {
    const logged = vi.spyOn(logBook, 'infoSink').mockImplementation(() => {})
    const link = await mailedLink('ana@example.com')
    await rememberMagicLinkEmail('ana@example.com')
    await followLink('direct', link)
    await followLink('direct', `${app}?code=s3cret&x=1`)
    const seen = JSON.stringify([logged.mock.calls, events])
    // Proves that events were captured at all. With nothing recorded, the checks below would pass
    // for no reason.
    expect(seen).toContain('dl_link_done')
    for (const code of ['code1', 's3cret']) expect(seen).not.toContain(code)
  })
})

describe('other links', () => {
  it('wait for home', async () => {
    const home = new Deferred()
    void milestones().pageHome.run(() => home.promise)
    const followed = followLink('direct', `${app}?avatar_category=kids`)
    // Gives a link that does not wait enough time to open its page, so that the empty list means
    // something.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(opened()).toEqual([])
    home.complete()
    await followed
    await vi.waitFor(() => expect(opened()).toEqual([['/page_init_avatars', { avatar_category: 'kids' }]]))
  })

  it('change the language and then do what else they say', async () => {
    await followLink('direct', `${app}?locale=de&mode=resetPassword&oobCode=7`)
    expect(activeLanguage.value).toBe('de')
    await vi.waitFor(() =>
      expect(opened()).toMatchObject([['/page_password_reset', { deepLink: { source: 'direct' } }]]),
    )
    // The setup does not reset the language, so it is put back for the tests that follow.
    await changeLanguage('en')
  })

  it('keep a friend’s code for whoever signs up, before anything else in them', async () => {
    // Not awaited, because the dispatcher waits for the invitation and nobody answers it here.
    void followLink('direct', `${app}?referral=FRIEND01&code=web`)
    await vi.waitFor(() => expect(opened()).toHaveLength(1))
    expect(runtimeStore().readCachedTyped('referral:pendingCode', 'text')).toBe('FRIEND01')
  })

  it('act once, unless a popup repeats them', async () => {
    const link = `${app}?mode=resetPassword&oobCode=7`
    // Three calls open two pages: the first one acts, the second direct one is dropped as a
    // repeat, and the popup acts again.
    for (const source of ['direct', 'direct', 'popup'] as const) await followLink(source, link)
    await vi.waitFor(() => expect(opened()).toHaveLength(2))
  })

  it.each([
    ['projects/17/', 1],
    ['/projects/17', 1],
    ['projects/18/', 0],
    ['projects/17/../../secret', 0],
    ['cache/17', 0],
  ])('open the chat "%s" only when it is one', async (folder, count) => {
    await platform.files.write('projects/17/config.json', '{"feature":"aiChatEdit"}')
    await platform.files.write('projects/18/config.json', '{"feature":"avatar"}')
    await followLink('direct', `${app}?aichat_project=${encodeURIComponent(folder)}`)
    await new Promise((resolve) => setTimeout(resolve, 5))
    // Both spellings of project 17 lead to the same `projectDir` with its closing slash. A count
    // of 0 expects an empty list.
    expect(opened()).toEqual(Array(count).fill(['/page_aichat', { projectDir: 'projects/17/' }]))
  })

  it.each([
    ['cat.png', 'shared_cat.png'],
    ['../cat.png', null],
    ['.hidden', null],
    ['gone.png', null],
  ])('open the shared picture "%s" only from its folder', async (name, path) => {
    // Only this picture exists, so `gone.png` fails for want of a file, while the names with
    // leading dots fail for their form.
    await platform.files.write('SharedImages/cat.png', 'cat')
    await followLink('direct', `${app}?shared_image=${encodeURIComponent(name)}`)
    await new Promise((resolve) => setTimeout(resolve, 5))
    expect(opened()).toEqual(path ? [['/page_editor_init', { isVideo: false, imagePathIn: path }]] : [])
  })
})
