/*
 * Builds a head whose skin ends at its chin, gives it the jaw of the same face with a longer chin,
 * and checks that the edge in the picture and the chin landmark went down together while eyes and
 * forehead kept their height.
 */
import { canon } from '@server/generator/characters/face'
import { place } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { withJawOf } from '@server/generator/faces/swap/jaw'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 320
/**
 * The canon's y points up and a picture's down, hence the minus; a `chinDown` of 1.6 puts points
 * below -4 lower by 1.6 * 12 = 19.2 pixels.
 */
const faceWith = (chinDown: number) =>
  faceStudy(
    Float32Array.from(
      canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - (y < -4 ? y - chinDown : y) * 12, -z * 12]),
    ),
  )

it('gives a head the chin of the new face, picture and landmarks alike, and leaves eyes and forehead', () => {
  const face = faceWith(0)
  const nothing = new Float32Array(side * side)
  const picture = emptyPicture(side, side, [0.2, 0.2, 0.2])
  const chin = face.at(place.chin)
  // Skin ends at the chin.
  for (const plane of [picture.red, picture.green, picture.blue]) plane.fill(0.8, 0, Math.round(chin.y) * side)
  const after = withJawOf({ picture, face, covered: nothing, beard: nothing, glasses: nothing }, faceWith(1.6))
  const moved = after.face.at(place.chin)
  expect(moved.y - chin.y).toBeGreaterThan(face.size * 0.02)
  const column = Math.round(moved.x)
  // Without a dark pixel `end` would be -1, and the check below would fail.
  const end = Array.from({ length: side }, (_, y) => after.picture.red[y * side + column]!).findIndex(
    (red) => red < 0.5,
  )
  expect(Math.abs(end - moved.y)).toBeLessThan(3)
  for (const index of [place.leftEyeOuter, place.rightEyeInner, place.top])
    expect(after.face.at(index).y).toBeCloseTo(face.at(index).y, 0)
})
