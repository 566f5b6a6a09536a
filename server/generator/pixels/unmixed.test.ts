/*
 * Mixes two flat colours along a ramp and checks that `unmixed` finds the front one again.
 */
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { unmixed } from '@server/generator/pixels/unmixed'
import { expect, it } from 'vitest'

it('tells the colour of a soft edge from what lies behind it', () => {
  const [width, height] = [64, 40]
  const picture = emptyPicture(width, height)
  const [front, behind] = [
    [0.1, 0.05, 0.02],
    [0.9, 0.7, 0.4],
  ]
  // The share is 0 up to column 20 and reaches 1 at column 44.
  const share = new Float32Array(width * height).map((_, at) => Math.min(1, Math.max(0, ((at % width) - 20) / 24)))
  for (const [index, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = share[at]! * front[index]! + (1 - share[at]!) * behind[index]!
  const found = unmixed(picture, share)
  // The shares here are about 0.29, 0.5, 0.83 and 1; none is 0, where the front colour would leave
  // no trace.
  for (const x of [27, 32, 40, 60])
    for (const [index, plane] of found.entries()) expect(plane[20 * width + x]).toBeCloseTo(front[index]!, 1)
})
