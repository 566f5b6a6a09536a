import { notBehind } from '@server/generator/repair/inpaint'
import { expect, test } from 'vitest'

const [width, height] = [40, 40]
const box = (left: number, top: number, right: number, bottom: number) =>
  Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  })

test.each([
  ['behind a cup on the table somebody goes on', box(12, 22, 20, 34), 0],
  ['a brooch lies on somebody', box(14, 8, 20, 14), 0],
  ['before a screen on the wall somebody ends there', box(2, 4, 14, 16), 1],
  ['a neighbour whom the photo cuts off stands beside somebody', box(0, 4, 10, 40), 1],
  ['somebody beside a bottle has nothing to do with it', box(34, 10, 38, 38), 1],
])('%s', (_, thing, share) => {
  const others = notBehind(box(10, 5, 30, 28), thing, width, height)
  expect(others[10 * width + 20]).toBe(share)
})
