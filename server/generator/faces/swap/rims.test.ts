/*
 * Draws a ring around one eye, leaves its top open, and checks that the gap is closed while the
 * lens stays empty.
 */
import { canon } from '@server/generator/characters/face'
import { centreOf, leftEye } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { rimsOf } from '@server/generator/faces/swap/rims'
import { expect, it } from 'vitest'

it('closes a rim where the brow hides it', () => {
  const side = 240
  const face = faceStudy(
    Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
  )
  const eye = centreOf(leftEye.map(face.at))
  const radius = face.size * 0.2
  const glasses = Float32Array.from({ length: side * side }, (_, at) => {
    const [x, y] = [(at % side) - eye.x, Math.floor(at / side) - eye.y]
    const isRim = Math.abs(Math.hypot(x, y) - radius) < 2
    // Everything higher than 0.8 of the radius above the eye is left out, which opens the ring by
    // about 37 degrees to each side of its top.
    return isRim && y > -radius * 0.8 ? 1 : 0
  })
  const rims = rimsOf(glasses, face, side, side)
  const at = (x: number, y: number) => rims[Math.round(eye.y + y) * side + Math.round(eye.x + x)]
  // This place was 0 in the mask, so a value here can only come from closing the ring.
  expect(at(0, -radius)).toBeGreaterThan(0.8)
  expect(at(0, radius)).toBeGreaterThan(0.8)
  expect(at(0, 0)).toBe(0)
})
