/*
 * Checks black, white paper and the brightest lamp on both curves for grey input.
 */
import { shownOnScreen } from '@server/generator/video/brightLight'
import { expect, test } from 'vitest'

test.each([
  ['pq', 0.5807],
  ['hlg', 0.75],
] as const)(
  'in a bright film by %s white paper takes half the light of a screen, and lamps the rest',
  (curve, paper) => {
    // Equal inputs must stay grey; rounding may part the channels by one step.
    const greyOf = (value: number) => {
      const shown = shownOnScreen(curve, [value, value, value]).map((share) => Math.round(share * 255))
      expect(Math.max(...shown) - Math.min(...shown)).toBeLessThanOrEqual(1)
      return shown[0]!
    }
    // Half the light is about 187 of 255 in sRGB.
    expect([greyOf(0), greyOf(paper), greyOf(1)]).toEqual([0, expect.closeTo(187, -0.5), 255])
  },
)
