/*
 * Checks that the pixels and the landmarks of a head move inward together, on a painted band of
 * skin that reaches from ear to ear.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { asNarrowAs } from '@server/generator/faces/swap/narrow'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 520
/**
 * Only x is stretched, around the middle column; y and z change sign because a photo counts y down
 * and z away from the viewer.
 */
const faceWith = (wide: number) =>
  faceStudy(
    Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * wide * 12, side / 2 - y * 12, -z * 12])),
  )

it('narrows a broad head up to what lies behind it, and no head that is narrow enough', () => {
  const [broad, plain] = [faceWith(1.1), faceWith(1)]
  const nothing = new Float32Array(side * side)
  const picture = emptyPicture(side, side, [0.2, 0.2, 0.2])
  const [left, right] = [broad.at(234).x, broad.at(454).x]
  // Skin from ear to ear, and a mark at the rim of the photo.
  for (let at = 0; at < picture.red.length; at++)
    if ((at % side > left && at % side < right) || at % side === 3) picture.red[at] = 0.8
  const head = { picture, face: broad, covered: nothing, beard: nothing, glasses: nothing }
  const after = asNarrowAs(head, plain)
  const row = Math.round(after.face.at(234).y) * side
  const bright = Array.from({ length: side }, (_, x) => x).filter((x) => after.picture.red[row + x]! > 0.5)
  // The pull fades to nothing at the rim of the photo, so the mark in column 3 must stay where it
  // was.
  expect(bright[0]).toBe(3)
  expect(Math.abs(bright[1]! - after.face.at(234).x)).toBeLessThan(2)
  expect((after.face.at(454).x - after.face.at(234).x) / (right - left)).toBeLessThan(0.95)
  // A face narrower than the other needs no narrowing, and the very same picture comes back, not a
  // copy.
  expect(asNarrowAs({ ...head, face: plain }, broad).picture).toBe(picture)
})
