/*
 * Checks the blur on small synthetic pictures: one bright pixel has to become a flat disc, and
 * hidden pixels must not bleed into the result.
 */
import { outOfFocus } from '@server/generator/pixels/lens'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('makes an even disc of a lamp at night, and leaves flat colours as they are', () => {
  const side = 61
  const picture = emptyPicture(side, side, [0.1, 0.1, 0.1])
  picture.red[30 * side + 30] = 1
  const { red, green } = outOfFocus(picture, 8)
  const at = (x: number) => red[30 * side + 30 + x]!
  expect(at(0)).toBeGreaterThan(0.12)
  // A soft smear would be brightest in the middle.
  expect(at(6)).toBeCloseTo(at(0), 3)
  // Eleven pixels away is beyond the radius of 8, so only the background remains.
  expect(at(11)).toBeCloseTo(0.1, 3)
  expect(green[0]).toBeCloseTo(0.1, 3)
})

it('goes on with the colours around behind what is not to be seen', () => {
  const picture = emptyPicture(61, 61, [0.2, 0.4, 0.2])
  const seen = picture.red.map((_, at) => (Math.abs((at % 61) - 30) < 4 ? 0 : 1))
  // The hidden columns, 27 to 33, become fully red, so a leak would lift red above 0.2.
  for (let at = 0; at < seen.length; at++) if (!seen[at]) picture.red[at] = 1
  expect(outOfFocus(picture, 8, seen).red[30 * 61 + 30]).toBeCloseTo(0.2, 2)
})
