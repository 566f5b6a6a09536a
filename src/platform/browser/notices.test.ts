/*
 * Checks when notices appear, using a fake clock, a fake service worker that writes down what it
 * shows, and preferences in memory. Calling openNotices twice on the same preferences plays two
 * pages, or a page and its next start.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openNotices, registerServiceWorker } from '@/platform/browser/notices'
import { memoryPreferences } from '@/platform/fake/fakeCloudHost'

const minute = 60_000
const shown: string[] = []
const worker = {
  showNotification: async (title: string, { tag, silent }: NotificationOptions) => {
    shown.push(`${tag}: ${title}${silent ? ' (quiet)' : ''}`)
  },
  getNotifications: async () => [],
} as unknown as ServiceWorkerRegistration
/**
 * Without minutes there is no `atMs`, and the notice is due at once.
 */
const notice = (id: string, inMinutes?: number) => ({
  id,
  title: `about ${id}`,
  body: '',
  ...(inMinutes && { atMs: Date.now() + inMinutes * minute }),
})

beforeEach(() => {
  // The clock behind Date.now is fake as well, so due times and timers advance together.
  vi.useFakeTimers()
  vi.stubGlobal('Notification', { permission: 'granted' })
  shown.length = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('shows a later notice once, however many pages wait for it', async () => {
  const preferences = memoryPreferences()
  const notices = openNotices(preferences, Promise.resolve(worker))
  // Thirty days are 2,592,000,000 ms, more than the 2,147,483,647 a single setTimeout can hold; a
  // longer delay would fire at once.
  await notices.show(notice('gift', 30 * 24 * 60))
  await notices.show(notice('cancelled', 5))
  openNotices(preferences, Promise.resolve(worker))
  await notices.cancel('cancelled')
  // One millisecond before it is due, nothing may have been shown.
  await vi.advanceTimersByTimeAsync(30 * 24 * 60 * minute - 1)
  expect(shown).toEqual([])
  await vi.advanceTimersByTimeAsync(minute)
  expect(shown).toEqual(['gift: about gift'])
  // Both the shown and the cancelled notice must be gone from the preferences.
  expect(preferences.keys()).toEqual([])
})

it('shows at the next start what came due while no page lived', async () => {
  const preferences = memoryPreferences()
  await openNotices(preferences, Promise.resolve(worker)).show(notice('result', 5))
  // Without its timers the first page is as good as closed; only the preferences remain.
  vi.clearAllTimers()
  vi.setSystemTime(Date.now() + 60 * minute)
  openNotices(preferences, Promise.resolve(worker))
  await vi.advanceTimersByTimeAsync(1)
  expect(shown).toEqual(['result: about result'])
})

it('tells when nothing could be shown', async () => {
  const notices = openNotices(memoryPreferences(), Promise.resolve(worker))
  expect(await notices.show({ ...notice('background_jobs'), quiet: true })).toBe(true)
  vi.stubGlobal('Notification', { permission: 'default' })
  expect(await notices.show(notice('refused'))).toBe(false)
  expect(shown).toEqual(['background_jobs: about background_jobs (quiet)'])
})

it('gets its worker also when the line breaks at the first try, and does without where that is refused', async () => {
  vi.stubGlobal('document', { readyState: 'complete' })
  const register = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValueOnce(worker)
  vi.stubGlobal('navigator', { serviceWorker: { controller: {}, ready: Promise.resolve(worker), register } })
  const registration = registerServiceWorker()
  // Leaves time for the second try after the broken line.
  await vi.advanceTimersByTimeAsync(minute)
  expect(await registration).toBe(worker)
  register.mockRejectedValueOnce(new DOMException('The operation is insecure', 'SecurityError'))
  // The clock stands still here, so a refusal has to give null without waiting for another try.
  expect(await registerServiceWorker()).toBeNull()
})
