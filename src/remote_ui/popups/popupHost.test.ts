/*
 * Runs the popup host and the rule engine against an app with in-memory files, a replaced
 * analytics sink and fake timers. The tests open popups through the host, through an id named by a
 * link, or through an analytics event that matches a rule, then read the navigator's top route and
 * the recorded events. Closing is done by popping the route, which settles the pending show.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { analytics, logAnalyticsEvent } from '@/app/logging/analytics'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import type { Platform } from '@/platform/platform'
import { parseLinkValue, popupHost } from '@/remote_ui/popups/popupHost'
import { popupRuleEngine } from '@/remote_ui/popups/popupRules'
import { appWithFiles } from '@/remote_ui/testing'

/**
 * Names one screen, whose layout reads args.text. Shows without that argument fail the layout
 * check, which the tests use to get a popup with no usable design.
 */
const design = { screens: ['rate'], popup: {} }
const files = {
  'assets/rfw/rate_popup.json': JSON.stringify(design),
  'assets/rfw/rate.rfwtxt': 'import app widget root = AppText(text: data.args.text)',
  'assets/rfw/popups.json': '{}',
}
const rules = (...list: object[]) => ({ 'remote_ui/popups/popups.json': JSON.stringify({ rules: list }) })

/** A started app; given a platform, the same device after a reload. */
async function start(published: Record<string, string>, platform?: Platform) {
  const app = appWithFiles(files, published, platform)
  const events: string[] = []
  // The replacement does not run the real method, so it passes the event to slotListener itself;
  // without that no rule would hear of it. Empty fields are dropped, giving entries such as
  // "rfw_surface_fail busy".
  vi.spyOn(analytics(), 'event').mockImplementation((name, { popup, action, reason }: Record<string, unknown> = {}) => {
    events.push([name, popup, action, reason].filter(Boolean).join(' '))
    analytics().slotListener?.(`event:${name}`, {})
  })
  void navigator().push({ name: 'home', kind: 'page', content: null })
  // The gate refuses popups until the start is over, so its milestones are completed by hand.
  for (const step of Object.values(milestones())) step.complete()
  popupRuleEngine().start()
  await vi.advanceTimersByTimeAsync(500)
  return { ...app, events }
}
const topRoute = () => navigator().top?.name

beforeEach(() => {
  // Months count from zero, so this is noon on 1 June 2025 in local time, well away from a change
  // of day.
  vi.useFakeTimers({ now: new Date(2025, 5, 1, 12) })
})
afterEach(() => {
  vi.useRealTimers()
})

it('shows one popup at a time and tells how it ended', async () => {
  const { events } = await start({})
  // Not awaited, because it settles only when the popup closes. The second request therefore meets
  // a busy host and is refused.
  const first = popupHost().showPopup('rate_popup', 'code', { args: { text: 'Hi' } })
  expect(await popupHost().showPopup('rate_popup', 'code')).toEqual({ shown: false })
  await vi.advanceTimersByTimeAsync(100)
  expect(topRoute()).toBe('rate_popup')
  navigator().pop({ action: '4', result: '4' })
  expect(await first).toEqual({ shown: true, result: '4' })
  expect(events).toContain('rfw_surface_fail busy')
  // The show is recorded after the close because no layout reported itself as drawn, which leaves
  // the host to report the first copy afterwards.
  expect(events.slice(-2)).toEqual(['ui_popup_done rate_popup 4', 'rfw_surface_show'])
})

it('shows the built-in content when no design can show, and else nothing', async () => {
  await start({})
  const onWillShow = vi.fn(async () => {})
  // Nothing can appear here, neither a design nor built-in content, so the callback must stay
  // unused.
  expect(await popupHost().showPopup('rate_popup', 'home', { onWillShow })).toEqual({ shown: false })
  expect(onWillShow).not.toHaveBeenCalled()
  const shown = popupHost().showPopup('rate_popup', 'home', { onWillShow, builtIn: 'Rate us' })
  await vi.advanceTimersByTimeAsync(100)
  expect(navigator().top?.content).toBe('Rate us')
  navigator().pop('yes')
  expect(await shown).toEqual({ shown: true, result: 'yes' })
  expect(onWillShow).toHaveBeenCalledOnce()
})

it('waits up to 30 s for other dialogs when a link names a popup', async () => {
  const { events } = await start({})
  // The hyphen makes the id invalid, so it is refused at once without waiting.
  expect(await popupHost().showPopupById('a-b')).toBe(false)
  void navigator().push({ name: 'other', kind: 'dialog', content: null })
  const late = popupHost().showPopupById('rate_popup', 'deeplink', { text: 'Hi' })
  // The other dialog is never closed. The gate looks again every 250 ms and gives up after 30 s,
  // so 31 s is enough to see the refusal.
  await vi.advanceTimersByTimeAsync(31_000)
  expect(await late).toBe(false)
  expect(events.at(-1)).toBe('rfw_surface_fail busy')
})

it('follows rules, and their limits across reloads and days', async () => {
  const args = { text: 'Hi' }
  const published = rules(
    { id: 'low', popup: 'rate_popup', slot: 'event:x_y_tap', args, frequency: { perDay: 1 } },
    { id: 'high', popup: 'rate_popup', slot: 'event:x_y_tap', args, priority: 1, frequency: { once: true } },
  )
  const { platform } = await start(published)
  /** The rule whose popup the event brings up; the popup is closed again. */
  const fire = async () => {
    const sources: unknown[] = []
    // The spy lets the real method run and only records the calls; the second argument names the
    // rule that won.
    const show = vi.spyOn(popupHost(), 'showPopup')
    logAnalyticsEvent('x_y_tap')
    await vi.advanceTimersByTimeAsync(200)
    for (const [, source] of show.mock.calls) sources.push(source)
    show.mockRestore()
    if (navigator().top?.kind === 'dialog') navigator().pop()
    await vi.advanceTimersByTimeAsync(100)
    return sources
  }
  // Both rules match the event. The higher priority wins first and is then used up by "once"; the
  // other follows and reaches its limit of one a day, so the third event brings nothing.
  expect(await fire()).toEqual(['rule:high'])
  expect(await fire()).toEqual(['rule:low'])
  expect(await fire()).toEqual([])
  // The same platform keeps the stored counters, so a restart does not reset the limits.
  await start(published, platform)
  expect(await fire()).toEqual([])
  // One minute past local midnight the stored day "2025-6-1" no longer matches, which frees the
  // daily rule but not the one that shows once.
  vi.setSystemTime(new Date(2025, 5, 2, 0, 1))
  expect(await fire()).toEqual(['rule:low'])

  void navigator().push({ name: 'sheet', kind: 'sheet', content: null })
  // On a new day the daily limit would allow the popup again, so only the open sheet can be what
  // holds it back.
  vi.setSystemTime(new Date(2025, 5, 3, 0, 1))
  expect(await fire()).toEqual([])
})

// Exponents match neither number pattern and stay text. So does the long row of digits, which lies
// beyond the safe integers and would lose precision as a number.
it.each([
  ['TRUE', true],
  ['007', 7],
  ['-3.50', -3.5],
  ['1e5', '1e5'],
  ['99999999999999999999', '99999999999999999999'],
])('reads the link value %s', (text, value) => expect(parseLinkValue(text)).toBe(value))
