/*
 * Puts a reddish, darker blot on a cheek and a red spot on the lips of a plain face, then compares
 * colours after `withEvenSkin`. Red divided by green stands for the tint, and green alone for the
 * light.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { withEvenSkin } from '@server/generator/faces/swap/even'
import { type Colour, emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)

it('takes blots off the skin, but neither its light nor the red of lips', () => {
  const picture = emptyPicture(side, side, [0.6, 0.45, 0.38])
  const paint = (index: number, reach: number, colour: Colour) => {
    const { x, y } = face.at(index)
    for (const [channel, plane] of planesOf(picture).entries())
      for (let at = 0; at < plane.length; at++)
        if (Math.hypot((at % side) - x, Math.floor(at / side) - y) < reach) plane[at] = colour[channel]!
  }
  paint(50, 14, [0.5, 0.3, 0.3])
  paint(17, 3, [0.6, 0.2, 0.2])
  const nothing = new Float32Array(side * side)
  const after = withEvenSkin({ picture, face, covered: nothing, beard: nothing, glasses: nothing }).picture
  const colourAt = (index: number) => {
    const { x, y } = face.at(index)
    return planesOf(after).map((plane) => plane[Math.round(y) * side + Math.round(x)]!) as [number, number, number]
  }
  const redness = (index: number) => colourAt(index)[0] / colourAt(index)[1]
  // Landmark 280 has no paint and serves as the measure. The blot starts at 1.67 against 1.33, a
  // ratio of 1.25, so leaving it alone would fail.
  expect(redness(50) / redness(280)).toBeLessThan(1.08)
  // The blot's green was 0.3 against 0.45, about 0.67; it may rise a little as red falls, but the
  // shade must remain.
  expect(colourAt(50)[1]).toBeLessThan(colourAt(280)[1] * 0.85)
  expect(redness(17)).toBeGreaterThan(2.5)
})
