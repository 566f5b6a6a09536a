/*
 * Checks on small hand-made masks which pieces join a named thing and which of several things is
 * picked, then how words are read. Masks are flat arrays, row after row, so a place lies at row *
 * width + column. The picture handed to the choice stays empty, as only a colour would make it
 * count.
 */
import { chosen, withHanging } from '@server/generator/named'
import { emptyPicture } from '@server/generator/pixels/picture'
import { kindsOf, thingAsked } from '@server/generator/words/meaning/things'
import { expect, test } from 'vitest'

const [width, height] = [100, 60]
/**
 * Right and bottom are exclusive: areas ending and starting at 60 touch without sharing a pixel.
 */
const area = (left: number, top: number, right: number, bottom: number) =>
  Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  })
const both = (one: Float32Array, other: Float32Array) => one.map((value, at) => Math.max(value, other[at]!))

test('antlers go with the deer, whoever strokes it and a bird nearby do not', () => {
  const [deer, antlers, bird, hand] = [
    area(30, 20, 60, 50),
    area(50, 10, 55, 20),
    area(80, 5, 85, 10),
    area(60, 30, 66, 35),
  ]
  // The hand touches the deer too; only the people mask keeps it out. The antlers' 50 pixels stay
  // below 0.35 of the deer's 900.
  const whole = withHanging(deer, [deer, antlers, bird, hand].reduce(both), hand, width, height)
  expect([whole[15 * width + 52], whole[7 * width + 82], whole[32 * width + 63]]).toEqual([1, 0, 0])
})

test.each([
  ['the left one of those that are clear', [10, 40, 80], 'left', [40]],
  ['the right one', [10, 40, 80], 'right', [80]],
  ['nothing on the left, where only one on the right was found', [80], 'left', []],
] as const)('who names a side means %s', (_, places, side, expected) => {
  // The one at 10 is hardly a thing of that name.
  const things = [...places]
    .map((x) => ({ inside: Uint8Array.from(area(x, 20, x + 10, 30)), area: 100, worth: 1, like: x === 10 ? 0.3 : 0.9 }))
    .sort((one, other) => other.like - one.like)
  // Likeness is measured against the first thing, hence the sorting: 0.3 is below 0.6 * 0.9 and
  // drops out. Alone, the one at 80 has its middle at 85, beyond 60, so it cannot be the left one.
  const found = chosen(things, { side }, width, emptyPicture(width, height))
  expect(found.map(({ inside }) => inside.indexOf(1) % width)).toEqual(expected)
})

test('a glass goes with its juice, a white horse is one as well, and a T-shirt is worn', () => {
  expect(thingAsked('remove the glass of juice')?.names).toEqual(['glass'])
  expect(thingAsked('make the t-shirt red')).toBeUndefined()
  expect([...kindsOf('ram')].every((kind) => kindsOf('horse').has(kind))).toBe(true)
})
