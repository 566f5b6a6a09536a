/*
 * Checks `cutsOf` on a small mask with known edges.
 */
import { expect, it } from 'vitest'
import { cutsOf } from '@/engine/vision/bodies'

it('tells on how much of each side people are cut', () => {
  const [width, height] = [20, 10]
  const isSomebody = (x: number, y: number) => (x >= 5 && x < 15 && y >= 3) || (x >= 15 && y >= 8)
  const data = Float32Array.from({ length: width * height }, (_, at) =>
    isSomebody(at % width, Math.floor(at / width)) ? 0.9 : 0.1,
  )
  // Row 8 shows somebody in 15 of 20 places, column 18 in 2 of 10.
  expect(cutsOf({ width, height, data })).toEqual({ top: 0, right: 0.2, bottom: 0.75, left: 0 })
})
