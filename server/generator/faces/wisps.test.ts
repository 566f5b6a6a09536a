/*
 * Paints dark hair below row 100 under a made-up wall, with thin hair before its left half, and
 * checks how much hair `withWisps` adds above the mask it gets.
 */
import { withWisps } from '@server/generator/faces/wisps'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'
import { mix } from '@/platform/numbers'

const [width, height, size] = [240, 240, 150]
const hairColour = [0.1, 0.07, 0.06]

it('takes wisps before a calm wall along, but no pattern that looks like hair', () => {
  const plane = (value: (x: number, y: number) => number) =>
    new Float32Array(width * height).map((_, at) => value(at % width, Math.floor(at / width)))
  const share = plane((_, y) => (y > 100 ? 1 : 0))
  /** Half-transparent hair stands off to row 92. */
  const seenBefore = (wallAt: (x: number, y: number) => number) => {
    const picture = emptyPicture(width, height)
    for (const [index, values] of planesOf(picture).entries())
      values.set(plane((x, y) => mix(wallAt(x, y), hairColour[index]!, y > 100 ? 1 : y > 92 && x < 120 ? 0.6 : 0)))
    return withWisps(
      picture,
      size,
      share,
      plane(() => 0),
    )
  }
  const calm = seenBefore(() => 0.8)
  // Pixel (60, 96) is 0.6 hair though its share is 0; (180, 96) is bare wall.
  expect(calm[96 * width + 60]).toBeGreaterThan(0.4)
  expect(calm[96 * width + 180]).toBeLessThan(0.05)
  // Squares of 8 pixels alternate between 0.8 and 0.1, which is close to the hair's colour, so
  // colour alone could take them for hair.
  expect(seenBefore((x, y) => (((x >> 3) + (y >> 3)) % 2 ? 0.8 : 0.1))[96 * width + 180]).toBeLessThan(0.05)
})
