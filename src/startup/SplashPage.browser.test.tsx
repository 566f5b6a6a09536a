/*
 * Renders the splash in a real navigator and follows it to home, through broken animations, a
 * first run with the walkthrough, and a home that fails to load. The static start and the
 * onboarding flow are mocked, and home is a plain string. Requests and route changes are recorded
 * in lists, so the tests can check the order of events as well as the final screen.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { pageRegistry, registerPageBuilder } from '@/app/routing/pages'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { SplashPage } from '@/startup/SplashPage'

vi.mock('@/startup/staticStart', () => ({ startStatic: async () => {} }))
vi.mock('@/engagement/walkthrough/loadOnboardingFlow', () => ({
  flowOfPlacement: () => '',
  loadOnboardingFlow: async () => null,
}))
/**
 * Kept so that the replaced fetch can pass other requests on, and so that it can be put back after
 * each test.
 */
const realFetch = globalThis.fetch

beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  registerPageBuilder('page_init_base', async () => 'Home')
})
afterEach(() => {
  globalThis.fetch = realFetch
})

// The columns are the title, the files that arrive broken, and the animation files that must be
// requested, in that order.
it.each([
  ['its animation', [], ['splash.json']],
  ['the other animation when the first is broken', ['splash.json'], ['splash.json', 'splash2.json']],
  ['nothing when both are broken', ['splash.json', 'splash2.json'], ['splash.json', 'splash2.json']],
])('plays %s, and then home is there', async (_, broken, asked) => {
  const seen: string[] = []
  globalThis.fetch = async (...request) => {
    // Only the last path segment counts: '/assets/lotties/splash2.json' becomes 'splash2.json'.
    const name = String(request[0]).split('/').at(-1)!
    if (name.startsWith('splash')) seen.push(name)
    // The request itself succeeds, but the JSON string is never closed, so the failure shows only
    // on parsing.
    return broken.includes(name) ? new Response('{"broken') : realFetch(...request)
  }
  navigator().replaceAll({ name: 'splash', kind: 'page', content: <SplashPage /> })
  const { getByText } = await render(<NavigatorView />)
  await expect.element(getByText('Home')).toBeVisible()
  expect(seen).toEqual(asked)
  await milestones().walkthrough.settled()
  expect(milestones().splashAnimation.isDone).toBe(true)
})

it('leads somebody new through the walkthrough, with home beneath it and not before', async () => {
  // A count of 1 is what isFirstRun takes for a first run.
  await runtimeStore().writeStored('runCount', 1)
  navigator().replaceAll({ name: 'splash', kind: 'page', content: <SplashPage /> })
  const seen: string[] = []
  // Routes are joined from the bottom up, so 'splash,walkthrough' means the walkthrough lies on
  // top of the splash. As the first entry it proves that home was not put in before; the last
  // entry proves that home alone remains.
  navigator().routes.listen((routes) => seen.push(routes.map(({ name }) => name).join()))
  const { getByRole, getByText } = await render(<NavigatorView />)
  await getByRole('button', { name: 'Continue' }).click()
  await expect.element(getByText('Home')).toBeVisible()
  await milestones().walkthrough.settled()
  expect(seen[0]).toBe('splash,walkthrough')
  expect(seen.at(-1)).toBe('/page_init_base')
})

it('says so when home cannot be loaded, and begins nothing', async () => {
  // Replaces the builder registered before each test with one that rejects as a failed download
  // does.
  pageRegistry().set('page_init_base', () => Promise.reject(new TypeError('Failed to fetch')))
  navigator().replaceAll({ name: 'splash', kind: 'page', content: <SplashPage /> })
  const { getByRole } = await render(<NavigatorView />)
  await expect.element(getByRole('button', { name: 'Try again' })).toBeVisible()
  // The start returns early without home, so the milestone stays open and whatever waits for it
  // does not begin.
  expect(milestones().walkthrough.isDone).toBe(false)
})
