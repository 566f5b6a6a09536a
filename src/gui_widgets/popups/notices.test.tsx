/*
 * Drives the notice manager without drawing anything, on fake timers and with a new manager for
 * each test. Its list is boiled down to names, with "leaving" added for a notice on its way out,
 * so that each step can be compared at a glance. The last two tests check the plain functions for
 * drags and reading times.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { leavesAfterDrag } from '@/gui_widgets/popups/NoticeHost'
import { type BannerRequest, OverlayNoticeManager, readingMs } from '@/gui_widgets/popups/notices'

let manager: OverlayNoticeManager
beforeEach(() => {
  vi.useFakeTimers()
  manager = new OverlayNoticeManager()
})
afterEach(() => {
  vi.useRealTimers()
})

const banner = (key: string, more: Partial<BannerRequest> = {}): BannerRequest => ({
  content: <p key={key} />,
  position: 'top',
  ...more,
})
const shown = () =>
  manager.notices.value.map((one) => {
    const name = one.kind === 'toast' ? one.text : one.banner.content.key
    return one.leaving ? `${name} leaving` : name
  })

it('shows the last of several banners once the current one has left', () => {
  for (const key of ['a', 'b', 'c', 'd']) manager.showBanner(banner(key))
  // Only one banner can wait: b, c and d replace each other in that place while a takes its 200 ms
  // to leave.
  expect(shown()).toEqual(['a leaving'])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['d'])
})

it('ignores a banner that is there already, unless it moves', () => {
  manager.showBanner(banner('a'))
  manager.showBanner(banner('a'))
  expect(shown()).toEqual(['a'])
  // The key and position are the same, but an offset of 10 differs from the default 0, so this
  // counts as a new banner and a makes room for it.
  manager.showBanner(banner('a', { verticalOffset: 10 }))
  expect(shown()).toEqual(['a leaving'])
})

it('puts a toast up at once, gives it its whole time, and lets a waiting banner follow', () => {
  manager.showToast('one', 2000, 'info')
  vi.advanceTimersByTime(1500)
  manager.showToast('two', 2000, 'info')
  expect(shown()).toEqual(['two'])
  // It is now 3400 ms. The timer of the first toast ran out at 2000, but must not touch the
  // second, which lasts until 3500.
  vi.advanceTimersByTime(1900)
  expect(shown()).toEqual(['two'])
  manager.showBanner(banner('a'))
  // Takes the place of the second toast while that is leaving. The banner keeps waiting until the
  // third has run its 2000 ms and left.
  manager.showToast('three', 2000, 'error')
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['three'])
  vi.advanceTimersByTime(1500)
  expect(shown()).toEqual(['a'])
})

it('tells once that a banner has gone, however often it is dismissed', () => {
  const onRemoved = vi.fn()
  manager.showBanner(banner('a', { onRemoved, duration: 100 }))
  manager.dismiss()
  manager.dismiss()
  // Also runs out the banner's own duration of 100 ms, a third dismissal while it is already
  // leaving.
  vi.runAllTimers()
  expect(onRemoved).toHaveBeenCalledOnce()
  expect(shown()).toEqual([])
})

it.each([
  ['top', -40, -300, false],
  ['top', -40, -600, true],
  ['top', 80, 900, false],
  ['bottom', 60, 0, true],
  ['center', -60, 0, true],
] as const)('a %s banner let go at %i pixels and %i a second leaves: %s', (position, offset, speed, leaves) => {
  expect(leavesAfterDrag(position, offset, speed)).toBe(leaves)
})

it('leaves a long message there for longer, and a failure for at least seven seconds', () => {
  // Both texts are so short that the minimum counts: "Saved" would need only 2000 + 5 * 70 = 2350
  // ms. The 150 letters below need 2000 + 10500 = 12500, more than the minimum for errors.
  expect([readingMs('Saved', 'info'), readingMs('Failed', 'error')]).toEqual([4000, 7000])
  expect(readingMs('x'.repeat(150), 'error')).toBeGreaterThan(12_000)
})
