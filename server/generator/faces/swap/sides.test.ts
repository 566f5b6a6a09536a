/*
 * Checks which half of a face wholeOf takes from the mirrored head. The glasses plane serves as a
 * marker: it is 0 on the laid head and 1 on the other, so its value at a landmark tells where that
 * spot came from. Hidden columns stand for hair.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/faces/swap/head'
import { wholeOf } from '@server/generator/faces/swap/sides'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240
/**
 * Picture rows count downwards, so y changes its sign.
 */
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)

const headOf = (bright: number, isHidden: (x: number) => boolean, mark = 0): Head => ({
  picture: emptyPicture(side, side, [bright, bright, bright]),
  face,
  covered: Float32Array.from({ length: side * side }, (_, at) => (isHidden(at % side) ? 1 : 0)),
  beard: new Float32Array(side * side),
  glasses: new Float32Array(side * side).fill(mark),
})

const valueAt = (values: Float32Array, index: number) => {
  const { x, y } = face.at(index)
  return values[Math.round(y) * side + Math.round(x)]
}

it('takes an eye that locks hide from the other side, but no mouth in two halves', () => {
  // Columns left of 90 are hidden here, and those right of 150 on the other head, as a mirror
  // would have it.
  const hidden = headOf(0.3, (x) => x < side / 2 - 30)
  const { picture, covered, glasses } = wholeOf(hidden, () => headOf(0.7, (x) => x > side / 2 + 30, 1))
  // The outer ends of the eyes, and the mouth with both of its corners.
  for (const [index, mark] of [[33, 1], ...[263, 13, 61, 291].map((one) => [one, 0])]) {
    expect(valueAt(glasses, index!)).toBeCloseTo(mark!, 1)
    // It comes in the light of what it joins.
    expect(valueAt(picture.red, index!)).toBeCloseTo(0.3, 0)
  }
  // Cover must travel with the pixels: it is 1 here on the laid head and 0 on the other.
  const { x, y } = face.at(33)
  expect(covered[Math.round(y) * side + Math.round(x)]).toBeLessThan(0.05)
})

it.each([
  ['the near half twice', () => false, [0, 1]],
  ['the far eye twice where locks hide the near one', (x: number) => x < side / 2 - 30, [1, 0]],
] as const)('shows a turned face from the front: %s', (_name, isHidden, [near, far]) => {
  // The last argument makes the side of landmark 263 the far one. With nothing hidden, 0 < 0 +
  // 0.12 holds and that half is replaced. With the near eye hidden it fails, and the hidden half
  // is replaced instead.
  const { glasses } = wholeOf(headOf(0.5, isHidden), () => headOf(0.5, () => false, 1), 1)
  expect(valueAt(glasses, 33)).toBeCloseTo(near, 1)
  expect(valueAt(glasses, 263)).toBeCloseTo(far, 1)
})
