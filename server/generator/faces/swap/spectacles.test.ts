/*
 * Paints a bright ring around each eye and has bareSkinBehind remove both, though the map of
 * glasses it is given lacks a piece of one. The ring's lower part must turn into skin, also where
 * the map has its gap, and a marked pixel in the eye must come through unchanged.
 */
import { canon } from '@server/generator/characters/face'
import { centreOf, leftEye, rightEye } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { bareSkinBehind } from '@server/generator/faces/swap/spectacles'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('leaves no bit of a frame on the cheeks, and the eyes as they are', () => {
  const side = 240
  const face = faceStudy(
    Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
  )
  const eyes = [leftEye, rightEye].map((eye) => centreOf(eye.map(face.at)))
  // Rims are searched for between 0.08 and 0.3 of the face's size, so this ring lies well within
  // reach.
  const radius = face.size * 0.19
  const rim = Float32Array.from({ length: side * side }, (_, at) =>
    eyes.some(({ x, y }) => Math.abs(Math.hypot((at % side) - x, Math.floor(at / side) - y) - radius) < 1.5) ? 1 : 0,
  )
  const picture = emptyPicture(side, side, [0.7, 0.5, 0.4])
  const bright = 0.95
  for (const [at, value] of rim.entries()) if (value) picture.red[at] = picture.green[at] = picture.blue[at] = bright
  // Thin wire is not found everywhere.
  const found = rim.map((value, at) => (at % side > eyes[0]!.x && at % side < eyes[0]!.x + radius * 0.7 ? 0 : value))
  // This is the eye whose ring has the gap.
  const [eye] = eyes as [{ x: number; y: number }]
  const pupil = Math.round(eye.y) * side + Math.round(eye.x)
  picture.red[pupil] = 0
  const result = bareSkinBehind(picture, face, found, new Float32Array(side * side).fill(1))
  // Just the lower arcs count, as the upper ones run near the brows, which are left as they are.
  // 0.5 is the skin's green, against 0.95 in the ring.
  for (const [at, value] of rim.entries())
    if (value && Math.floor(at / side) > eye.y + radius * 0.6) expect(result.picture.green[at]).toBeCloseTo(0.5, 1)
  // Exact equality: not even a trace of the filling may be blended in here.
  expect(result.picture.red[pupil]).toBe(0)
})
