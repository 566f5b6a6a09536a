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
  expect(at(11)).toBeCloseTo(0.1, 3)
  expect(green[0]).toBeCloseTo(0.1, 3)
})
