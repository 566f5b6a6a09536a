/*
 * Draws a dark figure above a waterline at row 80, with a shape of adjustable contrast below it,
 * and checks whether `reflectionOf` marks that shape.
 */
import { expect, test } from 'vitest'
import { reflectionOf } from '@/engine/vision/fill/reflection'

const [width, height] = [160, 160]
/** Somebody dark stands at the edge of bright water, which shows them `paler` than they are. */
function photo(paler: number) {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  const values = new Float32Array(width * height)
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      const isAcross = x > 70 && x < 90
      const isFigure = isAcross && y > 30 && y < 80
      const isMirrored = isAcross && y >= 80 && y < 130
      if (isFigure) values[at] = 1
      const water = y < 80 ? [200, 220, 235] : [130, 225, 235]
      // A larger `paler` takes more off the water: 120 leaves 10, 105, 115, while 45 leaves 85,
      // 180, 190 and 0 leaves plain water.
      const colour = isFigure ? [50, 40, 45] : isMirrored ? water.map((value) => value - paler) : water
      data.set(colour, at * 4)
    }
  return { picture: { width, height, data }, marked: { width, height, values } }
}

test.each([
  ['a clear mirror image', 120, true],
  ['a pale one on bright water', 45, true],
  ['water that shows nothing', 0, false],
])('%s', (_, paler, isSeen) => {
  const { picture, marked } = photo(paler)
  const reflection = reflectionOf(picture, marked)
  // Row 105 mirrors row 54 of the figure, as rows 79 and 80 meet at the waterline; null counts as
  // no reflection.
  expect((reflection?.[105 * width + 80] ?? 0) > 0.5).toBe(isSeen)
})
