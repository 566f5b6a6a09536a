import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/faces/swap/head'
import { evenlyLit, wholeOf } from '@server/generator/faces/swap/sides'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)

const headOf = (bright: number, isHidden: (x: number) => boolean, mark = 0): Head => ({
  picture: emptyPicture(side, side, [bright, bright, bright]),
  face,
  covered: Float32Array.from({ length: side * side }, (_, at) => (isHidden(at % side) ? 1 : 0)),
  beard: new Float32Array(side * side),
  guessed: new Float32Array(side * side).fill(mark),
  glasses: new Float32Array(side * side),
})

it('takes the side that locks hide from the other one, but no mouth in two halves', () => {
  const hidden = headOf(0.3, (x) => x < side / 2 - 42)
  const { picture, covered, guessed } = wholeOf(hidden, () => headOf(0.7, (x) => x > side / 2 + 42, 1))
  const valueAt = (values: Float32Array, index: number) => {
    const { x, y } = face.at(index)
    return values[Math.round(y) * side + Math.round(x)]
  }
  // The outer ends of the eyes and of the cheeks, and the mouth with both of its corners.
  for (const [index, mark] of [
    ...[33, 192].map((one) => [one, 1]),
    ...[263, 416, 13, 61, 291].map((one) => [one, 0]),
  ]) {
    expect(valueAt(guessed, index!)).toBeCloseTo(mark!, 1)
    // It comes in the light of what it joins.
    expect(valueAt(picture.red, index!)).toBeCloseTo(0.3, 0)
  }
  const { x, y } = face.at(33)
  expect(covered[Math.round(y) * side + Math.round(x)]).toBeLessThan(0.05)
})

it('gives the half in the shade the light of the lit one, and leaves even light alone', () => {
  const lit = [0.8, 0.6, 0.5]
  const shaded = [0.3, 0.27, 0.26]
  const halves = (isLit: (x: number) => boolean): Head => {
    const head = headOf(0, () => false)
    for (const [channel, plane] of planesOf(head.picture).entries())
      for (let at = 0; at < plane.length; at++) plane[at] = (isLit(at % side) ? lit : shaded)[channel]!
    return head
  }
  const { picture } = evenlyLit(
    halves((x) => x < side / 2),
    () => halves((x) => x > side / 2),
  )
  // Cheeks, wings of the nose and corners of the mouth.
  for (const index of [205, 425, 48, 278, 61, 291]) {
    const { x, y } = face.at(index)
    for (const [channel, plane] of planesOf(picture).entries())
      expect(plane[Math.round(y) * side + Math.round(x)]).toBeCloseTo(lit[channel]!, 1)
  }
  const even = headOf(0.5, () => false)
  expect(evenlyLit(even, () => headOf(0.9, () => false))).toBe(even)
})
