/*
 * Draws a red disk on white and a blocky mask of it, and expects refining to leave less than half
 * the error of plain stretching.
 */
import { expect, test } from 'vitest'
import { refinedMask } from '@/engine/vision/refinedMask'
import { stretched } from '@/engine/vision/trained/colourFit'

test('a coarse mask takes on the edges of the picture', () => {
  const [width, height] = [600, 400]
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  const inside = (x: number, y: number) => Math.hypot(x - 300, y - 200) < 120
  for (let at = 0; at < width * height; at++) {
    if (inside(at % width, Math.floor(at / width))) data.set([180, 40, 30], at * 4)
  }
  // The mask knows the disk only in squares of 5 pixels, and half a square too far to the right.
  const mask = { width: 120, height: 80, data: new Float32Array(9600) }
  // Square 36 of row 40 is tested at its left edge, x 180, and becomes 0, though its centre at
  // 182.5 lies in the disk.
  for (let at = 0; at < 9600; at++) mask.data[at] = inside((at % 120) * 5, Math.floor(at / 120) * 5 + 2.5) ? 1 : 0

  const refined = refinedMask({ width, height, data }, mask)
  const coarse = stretched(mask.data, mask.width, mask.height, width, height)
  const errorOf = (valueAt: (at: number) => number) => {
    let sum = 0
    for (let at = 0; at < width * height; at++)
      sum += Math.abs(valueAt(at) - (inside(at % width, Math.floor(at / width)) ? 1 : 0))
    return sum
  }
  // Refined values go up to 255 and coarse ones to 1, so only the first are divided.
  expect(errorOf((at) => refined[at]! / 255)).toBeLessThan(errorOf((at) => coarse[at]!) / 2)
})
