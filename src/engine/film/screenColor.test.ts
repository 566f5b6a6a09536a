/*
 * Paints small pictures, a shaded colour in the upper rows and plain grey below, and checks
 * whether a screen is found in them. Just null or not is compared, not the colour itself.
 */
import { expect, test } from 'vitest'
import { screenColorIn } from '@/engine/film/screenColor'

/** Somebody grey before this colour, which is darker towards one side. */
const before = (red: number, green: number, blue: number, share = 0.6) => ({
  width: 40,
  height: 40,
  data: Uint8ClampedArray.from({ length: 6400 }, (_, at) => {
    // Four bytes make a pixel. A share of 0.08 colours 129 of 1600, fewer than the 240 that count
    // as found.
    const pixel = at >> 2
    if (pixel / 1600 > share) return 120
    return [red, green, blue, 255][at % 4]! * (at % 4 === 3 ? 1 : 0.7 + (0.3 * (pixel % 40)) / 40)
  }),
})

test.each([
  ['a studio', before(50, 160, 75), false, true],
  ['a little of it', before(50, 160, 75, 0.08), false, false],
  ['a lawn', before(111, 166, 29), false, false],
  ['the sky', before(90, 140, 230), false, false],
  ['a blue screen that somebody taps', before(40, 70, 200), true, true],
  ['a grey wall that somebody taps', before(120, 130, 125), true, false],
])('the screen behind somebody: %s', (_, picture, isPointedAt, isScreen) => {
  const color = screenColorIn(picture, isPointedAt)
  expect(color !== null).toBe(isScreen)
})
