/*
 * Paints two bright eyes with dark discs 12 pixels to the right of where the landmarks put the
 * irises, and expects `withSeenIrises` to move both iris centres there, to within 2 pixels.
 */
import { canon } from '@server/generator/characters/face'
import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { withSeenIrises } from '@server/generator/faces/swap/irises'
import { filled } from '@server/generator/pixels/shapes'
import { merged } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

it('finds irises that look farther aside than the landmarks say', () => {
  const side = 500
  // Room for the iris points 468 to 477: with fewer than 478 points `withSeenIrises` gives the
  // face back as it is.
  const landmarks = new Float32Array(478 * 3)
  landmarks.set(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 28, side / 2 - y * 28, -z * 28]))
  const plain = faceStudy(landmarks)
  const middles = [
    [33, 133, 468],
    [263, 362, 473],
  ].map(([outer, inner, iris]) => {
    const [start, end] = [plain.at(outer!), plain.at(inner!)]
    const middle = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
    // Pairs of x and y: the centre first, then four rim points 14 pixels away, as wide as the
    // discs painted below.
    const ways = [0, 0, 14, 0, 0, -14, -14, 0, 0, 14]
    for (let step = 0; step < 5; step++)
      landmarks.set([middle.x + ways[step * 2]!, middle.y + ways[step * 2 + 1]!], (iris! + step) * 3)
    return middle
  })
  const white = merged(...[leftEye, rightEye].map((eye) => filled(side, side, pointsAt(landmarks, eye), 0)))
  const light = white.map((value, at) => {
    const isIris = middles.some(({ x, y }) => Math.hypot((at % side) - x - 12, Math.floor(at / side) - y) < 14)
    return value * (isIris ? 0.2 : 0.8)
  })
  const found = withSeenIrises(faceStudy(landmarks), light, side, side)
  for (const [index, { x }] of middles.entries()) expect(Math.abs(found.at(468 + index * 5).x - x - 12)).toBeLessThan(2)
})
