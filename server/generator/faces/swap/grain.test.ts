/*
 * Lays noise on a flat skin colour and compares how much the green plane varies before and after
 * `withGrainOf`, once for smooth skin and once for skin as rough as its surroundings.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { withGrainOf } from '@server/generator/faces/swap/grain'
import { emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { statisticsOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
/**
 * Full weight everywhere, so the whole square counts as skin.
 */
const skin = new Float32Array(side * side).fill(1)
const smooth = emptyPicture(side, side, [0.6, 0.45, 0.38])
const noise = noiseFrom(5)
const rough = mapPlanes(smooth, (plane) =>
  plane.map((value, at) => value * (0.95 + 0.1 * noise(at % side, Math.floor(at / side)))),
)
const spreadOf = ({ green }: Picture) => statisticsOf(green, skin).spread

it('gives smooth skin the pores of the head around it, and none to skin that has its own', () => {
  const after = (own: Picture) => spreadOf(withGrainOf({ picture: rough, skin }, { picture: own, skin }, face))
  expect(after(smooth)).toBeGreaterThan(spreadOf(rough) * 0.5)
  // Face and surroundings are the same picture here; patches calmer than its average may still
  // gain a little, hence the 15 percent.
  expect(after(rough)).toBeLessThan(spreadOf(rough) * 1.15)
})
