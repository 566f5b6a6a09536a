/*
 * Draws dark stripes on a shaded forehead and checks that a calm face smooths them while the
 * shading stays, and that an equally lined face changes nothing.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { withForeheadLike } from '@server/generator/faces/swap/forehead'
import type { Head } from '@server/generator/faces/swap/head'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 320
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
/**
 * All masks of both heads share this array, so nothing may write to it.
 */
const nothing = new Float32Array(side * side)

const isLine = (y: number) => y < face.at(9).y && y % 12 < 4

/** Lines across the forehead, `depth` deep, on skin that is darker to the right. */
function headWith(depth: number): Head {
  const picture = emptyPicture(side, side)
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++)
      plane[at] = (0.6 - (0.2 * (at % side)) / side) * (isLine(Math.floor(at / side)) ? 1 - depth : 1)
  return { picture, face, covered: nothing, beard: nothing, glasses: nothing }
}

const linesOn = ({ picture }: Head) => {
  const { x, y } = face.at(151)
  // Twelve rows are one full period of the stripes, so line and bare skin are both among them: a
  // depth of 0.4 gives 1 - 0.36 / 0.6 = 0.4 where skin is 0.6.
  const column = Array.from({ length: 12 }, (_, row) => picture.green[Math.round(y + row - 6) * side + Math.round(x)]!)
  return 1 - Math.min(...column) / Math.max(...column)
}

it('smooths a lined forehead above a calm face, and leaves it to a face that frowns, too', () => {
  const lined = headWith(0.4)
  const after = withForeheadLike(lined, headWith(0))
  expect(linesOn(after)).toBeLessThan(0.1)
  const greenAt = (index: number) => {
    const { x, y } = face.at(index)
    return after.picture.green[Math.round(y) * side + Math.round(x)]!
  }
  // The left stays brighter: skin is evened out nearby, not across the whole forehead.
  expect(greenAt(103)).toBeGreaterThan(greenAt(332) * 1.05)
  // Equal lines make `calm` 1 - 1 = 0, and the very same head comes back.
  expect(withForeheadLike(lined, headWith(0.4))).toBe(lined)
})
