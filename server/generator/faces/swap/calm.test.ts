/*
 * Paints dark brows and lids onto a model face whose skin gets darker from left to right, and
 * checks that `calmed` brings back the skin as it was before the paint. One empty mask serves as
 * cover, beard and glasses, so nothing but the features is left out.
 */
import { canon } from '@server/generator/characters/face'
import { leftBrow, leftEye, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { calmed } from '@server/generator/faces/swap/calm'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { merged } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
const none = new Float32Array(side * side)

it('leaves nothing of bushy brows and painted lids, and keeps the light of either side', () => {
  const painted = merged(
    ...[leftBrow, rightBrow].map((brow) => filled(side, side, grown(pointsAt(face.landmarks, brow), 1.5))),
    ...[leftEye, rightEye].map((eye) => filled(side, side, grown(pointsAt(face.landmarks, eye), 1.6))),
  )
  // Falls from 0.7 at the left edge to 0.5 at the right; full paint leaves a fifth, such as 0.12
  // of 0.6.
  const skinAt = (at: number) => 0.7 - 0.2 * ((at % side) / side)
  const picture = emptyPicture(side, side)
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++) plane[at] = skinAt(at) * (1 - 0.8 * painted[at]!)
  const { green } = calmed({ picture, face, covered: none, beard: none, glasses: none })
  // Only painted places count; all others give 0 and cannot raise the maximum.
  const off = green.map((value, at) => (painted[at]! > 0.02 ? Math.abs(value - skinAt(at)) : 0))
  expect(Math.max(...off)).toBeLessThan(0.06)
})
