/*
 * Draws flat eyes with dark discs as irises, lets them look as another head does and finds the
 * discs again by their darkness. The mean column of the dark pixels is compared with the iris
 * landmark of that head. A second test asks that a small difference leaves the picture untouched,
 * down to the same object.
 */
import { canon } from '@server/generator/characters/face'
import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { lookingAs } from '@server/generator/faces/swap/gaze'
import { emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { luminanceOf, merged } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const side = 500
const eyes = [
  { outline: leftEye, outer: 33, inner: 133, iris: 468 },
  { outline: rightEye, outer: 263, inner: 362, iris: 473 },
]

/** A face whose irises lie so many pixels to the right of the middle of their eyes. */
function looking(aside: number): FaceStudy {
  const landmarks = new Float32Array(478 * 3)
  landmarks.set(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 28, side / 2 - y * 28, -z * 28]))
  const plain = faceStudy(landmarks.slice())
  // All five points of an iris fall on one place, so the landmarks tell where it is but not how
  // large: its radius is the 14 pixels in `drawn`.
  for (const { outer, inner, iris } of eyes)
    for (let index = iris; index < iris + 5; index++)
      landmarks.set(
        [(plain.at(outer).x + plain.at(inner).x) / 2 + aside, (plain.at(outer).y + plain.at(inner).y) / 2, 0],
        index * 3,
      )
  return faceStudy(landmarks)
}

function drawn(face: FaceStudy): Picture {
  const picture = emptyPicture(side, side)
  const white = merged(...eyes.map(({ outline }) => filled(side, side, pointsAt(face.landmarks, outline), 0)))
  for (let at = 0; at < white.length; at++) {
    const isIris = eyes.some(({ iris }) => {
      const { x, y } = face.at(iris)
      return Math.hypot((at % side) - x, Math.floor(at / side) - y) < 14
    })
    for (const plane of planesOf(picture)) plane[at] = white[at]! > 0.5 ? (isIris ? 0.2 : 0.8) : 0.6
  }
  return picture
}

it.each([
  ['into the camera', 20, 0],
  ['to the other side', 16, -8],
])('lets nobody squint who looked aside: both eyes look %s as the head did', (_name, from, to) => {
  const [given, head] = [looking(from), looking(to)]
  const light = luminanceOf(lookingAs(drawn(given), given, given, head))
  const places = eyes.map(({ outline, iris }) => {
    // The outline is drawn in to 0.8 to keep clear of the blended edge of the lids.
    const open = filled(side, side, grown(pointsAt(head.landmarks, outline), 0.8), 0)
    let [sum, all] = [0, 0]
    for (let at = 0; at < open.length; at++) {
      // 0.35 lies between the iris at 0.2 and the white at 0.8, so just iris pixels count.
      if (open[at]! < 0.9 || light[at]! > 0.35) continue
      sum += at % side
      all++
    }
    // With no dark pixel left this is NaN, which fails the comparisons below as well.
    return sum / all - head.at(iris).x
  })
  for (const off of places) expect(Math.abs(off)).toBeLessThan(5)
  // Stricter than the bound for each eye: 4 to the left and 4 to the right would pass there, but
  // such eyes squint by 8.
  expect(Math.abs(places[0]! - places[1]!)).toBeLessThan(5)
})

it('leaves eyes alone that look where the head looked', () => {
  const [given, head] = [looking(3), looking(0)]
  const picture = drawn(given)
  expect(lookingAs(picture, given, given, head)).toBe(picture)
})
