import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { strangeOnBody } from '@server/generator/hair/likeness'
import { type Colour, emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const [width, height, size] = [200, 120, 50]
const [navy, skin, leaves] = [
  [0.08, 0.1, 0.2],
  [0.8, 0.6, 0.5],
  [0.8, 0.6, 0.1],
] as const satisfies Colour[]

/** Shoulders in navy from a third of the picture on; the left one was hidden and is thought up in `colour`. */
function strangeIn(colour: Colour): number {
  const picture = emptyPicture(width, height, leaves)
  const body = picture.red.map((_, at) => (at >= 40 * width ? 1 : 0))
  const hole = body.map((value, at) => (value && at % width > 20 && at % width < 70 ? 1 : 0))
  for (const [channel, plane] of planesOf(picture).entries())
    for (let at = 0; at < body.length; at++) if (body[at]) plane[at] = (hole[at] ? colour : navy)[channel]!
  const middle = { x: width / 2, y: 10 }
  const sides = new Map<number, number>([
    [place.leftSide, -size / 2],
    [place.rightSide, size / 2],
  ])
  const at = (index: number) => ({ ...middle, x: middle.x + (sides.get(index) ?? 0) })
  const [right, down] = [
    { x: 1, y: 0 },
    { x: 0, y: 1 },
  ]
  const face = { size, centre: middle, chin: middle, right, down, at } as unknown as FaceStudy
  const seen = body.map((value, at) => value * (1 - hole[at]!))
  return strangeOnBody({ picture, face, hole, body, seen, outline: new Float32Array(width).fill(40) })
}

test('a thought-up shoulder looks like the one that is seen, in whatever light', () => {
  expect(strangeIn(navy)).toBe(0)
  expect(strangeIn([0.11, 0.135, 0.25])).toBe(0)
  for (const colour of [skin, leaves]) expect(strangeIn(colour)).toBeGreaterThan(1)
})
