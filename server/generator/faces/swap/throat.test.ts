/*
 * Lays hairs over the lower part of a modelled face in an evenly grey picture, so that whatever
 * differs from 0.7 afterwards was made by `withSoftThroat`.
 */
import { canon } from '@server/generator/characters/face'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { withSoftThroat } from '@server/generator/faces/swap/throat'
import { emptyPicture } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { expect, it } from 'vitest'

const [width, height] = [240, 360]
/**
 * The model's y points up and that of a picture down, hence the minus.
 */
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [width / 2 + x * 12, width / 2 - y * 12, -z * 12])),
)

it('leaves a jaw its shade where a beard was its outline', () => {
  const chin = face.at(152)
  const around = filled(width, height, grown(pointsAt(face.landmarks, oval), 1.15), 1)
  const hairs = around.map((value, at) => (Math.floor(at / width) > chin.y - 30 ? value : 0))
  const picture = emptyPicture(width, height, [0.7, 0.7, 0.7])
  const skin = new Float32Array(width * height).fill(1)
  const { red } = withSoftThroat(picture, face, skin, hairs)
  const brightAt = (below: number) => red[Math.round(chin.y + below * face.size) * width + Math.round(chin.x)]!
  expect(brightAt(-0.1)).toBeCloseTo(0.7, 2)
  // The shade takes away 0.35 at most, and 0.7 * 0.65 is 0.455: darker than 0.6, but never below
  // 0.4.
  expect(brightAt(0.02)).toBeLessThan(0.6)
  expect(brightAt(0.02)).toBeGreaterThan(0.4)
  expect(brightAt(0.1)).toBeGreaterThan(brightAt(0.02))
  // So far down nothing is left of the blurred chin that casts the shade.
  expect(brightAt(0.35)).toBeCloseTo(0.7, 2)
})
