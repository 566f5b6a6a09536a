/*
 * Checks how window sizes and insets turn into layout, screen class, full height and height bands;
 * some results depend on the sizes reported before.
 */
import { beforeEach, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { heightBands, isLargeScreen, isPortraitLayout, screenMetrics, updateScreenMetrics } from '@/app/screen'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))
const none = { top: 0, right: 0, bottom: 0, left: 0 }

it.each([
  ['a phone', 411, 914, true],
  ['a phone on its side', 914, 411, true],
  ['a tablet', 800, 1280, true],
  ['a tablet on its side', 1280, 800, false],
  ['a small window after a large one', 600, 480, true],
])('%s has the portrait layout: %i by %i, %s', (_, width, height, portrait) => {
  // Starts from a wide window, so a layout that stuck to the earlier size would show.
  updateScreenMetrics({ width: 1280, height: 800, safe: none })
  updateScreenMetrics({ width, height, safe: none })
  expect(isPortraitLayout().value).toBe(portrait)
})

it('counts a diagonal of exactly 6.5 inches as large', () => {
  // The diagonal of 624 by 832 is exactly 1040, which is 6.5 inches at 160 units each; 623 falls
  // just short.
  expect(isLargeScreen({ width: 624, height: 832 })).toBe(true)
  expect(isLargeScreen({ width: 623, height: 832 })).toBe(false)
})

it('knows a keyboard from a turned phone', () => {
  const heights = [
    [360, 640],
    [360, 330],
    [640, 360],
  ].map(([width, height]) => {
    // At an unchanged width of 360 the drop to 330 keeps 640 as full height; a new width of 640
    // takes over 360.
    updateScreenMetrics({ width: width!, height: height!, safe: none })
    return screenMetrics().value.fullHeight
  })
  expect(heights).toEqual([640, 640, 360])
})

it('divides the usable height', () => {
  updateScreenMetrics({ width: 400, height: 860, safe: { ...none, top: 40, bottom: 20 } })
  // 860 less the insets 40 and 20 leaves 800, of which 592 is 74 percent and 120 is 15.
  expect(heightBands()).toMatchObject({ header: 40, canvas: 592, panel: 120, tallPanel: 360 })
})
