import { paintOf } from '@server/generator/found'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('finds the paint of a thing in light and shade, but neither its window nor its lamp', () => {
  const side = 120
  const picture = emptyPicture(side, side, [0.9, 0.45, 0.1])
  const mask = new Float32Array(side * side).fill(1)
  const fill = (top: number, [red, green, blue]: readonly [number, number, number]) => {
    for (let y = top; y < top + 30; y++)
      for (let x = 0; x < side; x++) {
        picture.red[y * side + x] = red
        picture.green[y * side + x] = green
        picture.blue[y * side + x] = blue
      }
  }
  fill(30, [0.2, 0.24, 0.28])
  fill(60, [0.45, 0.22, 0.05])
  fill(90, [0.9, 0.9, 0.8])
  const paint = paintOf(picture, mask)
  expect([15, 45, 75, 105].map((y) => Math.round(paint[y * side + 60]!))).toEqual([1, 0, 1, 0])
})
