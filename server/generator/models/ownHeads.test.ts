import { withOwnHeads } from '@server/generator/models/ownHeads'
import { expect, test } from 'vitest'

const [width, height] = [60, 60]
const box = (left: number, top: number, right: number, bottom: number) =>
  Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  })
const belt = box(34, 40, 38, 44)
const near = {
  mask: box(25, 5, 50, 60).map((value, at) => value - belt[at]!),
  head: { x: 32, y: 8, width: 10, height: 12 },
  faceless: false,
}
/** Known by a piece of the one in front. */
const far = { mask: belt, head: { x: 5, y: 20, width: 6, height: 7 }, faceless: false }

test('somebody out of focus gets their own body, and who stands before them gets their belt back', async () => {
  const people = await withOwnHeads([far, near], width, async () => [box(3, 18, 16, 60)])
  const covering = (x: number, y: number) =>
    people.filter(({ mask }) => mask[y * width + x] === 1).map(({ head }) => head)
  expect([covering(8, 24), covering(36, 42)]).toEqual([[far.head], [near.head]])
})

test('a face in the rocks is nobody', async () => {
  const people = await withOwnHeads([far, near], width, async () => [box(0, 15, 60, 30)])
  expect(people.map(({ head }) => head)).toEqual([near.head])
})
