import { joinedPeople } from '@server/generator/models/people'
import { expect, test } from 'vitest'

const [width, height] = [60, 60]
const somebody = (left: number, top: number, right: number, bottom: number) => ({
  mask: Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  }),
  head: { x: left, y: top, width: 4, height: 4 },
  faceless: true,
})

test.each([
  ['arms held up and the body below them are one', somebody(10, 5, 40, 25), somebody(20, 15, 30, 50), 1],
  ['two who stand side by side are two', somebody(5, 10, 20, 50), somebody(22, 10, 38, 50), 2],
])('%s', (_, one, other, count) => {
  const people = joinedPeople([one, other], width)
  expect(people).toHaveLength(count)
  // Nothing of them is lost.
  const covers = (x: number, y: number) => people.some(({ mask }) => mask[y * width + x] === 1)
  expect([one, other].every(({ head }) => covers(head.x + 1, head.y + 1))).toBe(true)
})
