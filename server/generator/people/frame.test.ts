import type { Somebody } from '@server/generator/models/people'
import { frameWithout } from '@server/generator/people/frame'
import { expect, test } from 'vitest'

const [width, height] = [200, 100]
const standing = (left: number, right: number): Somebody => ({
  mask: Float32Array.from({ length: width * height }, (_, at) =>
    at % width >= left && at % width < right && at > 20 * width ? 1 : 0,
  ),
  head: { x: (left + right) / 2 - 8, y: 20, width: 16, height: 20 },
  faceless: false,
})

test.each([
  ['at the left', [0, 50], [[90, 130]], 'right'],
  ['at the right', [160, 200], [[60, 100]], 'left'],
  ['beside somebody who will fill the rest', [0, 50], [[52, 78]], 'right'],
  [
    'between two others',
    [80, 120],
    [
      [10, 50],
      [150, 190],
    ],
    undefined,
  ],
  ['who leaves too little', [0, 150], [[160, 190]], undefined],
  ['before a neighbour who would be cut', [0, 80], [[50, 100]], undefined],
  ['alone', [0, 50], [], undefined],
])('without somebody %s', (_, [from, until], others, side) => {
  const { mask: gone } = standing(from!, until!)
  const staying = others.map(([left, right]) => standing(left!, right!))
  const frame = frameWithout({ width, height }, gone, staying)
  if (!side) return expect(frame).toBeNull()
  expect(frame!.x === 0 ? 'left' : 'right').toBe(side)
  expect(
    gone.filter((value, at) => value && at % width >= frame!.x && at % width < frame!.x + frame!.width).length,
  ).toBeLessThan(0.02 * width * height)
})
