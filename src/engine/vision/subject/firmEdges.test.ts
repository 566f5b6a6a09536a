import { expect, it } from 'vitest'
import { withFirmEdges } from '@/engine/vision/subject/firmEdges'

const side = 640

/** A cheek that ends at x = 320, with a splinter of the ground on it and hazy places beside it. */
const mask = new Uint8ClampedArray(side * side).map((_, at) => {
  const [x, y] = [at % side, Math.floor(at / side)]
  return x < 320 || (x < 327 && y === 300) ? 255 : x < 330 && y < 200 ? 40 : 0
})
const outlineWith = (hair: number) =>
  withFirmEdges(mask, side, side, { width: 64, height: 64, data: new Float32Array(64 * 64).fill(hair) })

it('takes splinters and haze from skin and clothes, and leaves hair alone', () => {
  const at = (x: number, y: number) => y * side + x
  const skin = outlineWith(0)
  expect([at(325, 300), at(328, 100), at(310, 300)].map((place) => skin[place]! > 20)).toEqual([false, false, true])
  expect(outlineWith(1)).toEqual(mask)
})
