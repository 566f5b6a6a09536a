/*
 * Paints a grey picture with a bird's mask and an orange foot just below it, and checks that
 * `feetOf` finds the foot only while its colour is rare elsewhere.
 */
import { feetOf } from '@server/generator/feet'
import { expect, test } from 'vitest'

const [width, height] = [160, 160]
type Box = readonly [left: number, top: number, right: number, bottom: number]
const isIn = ([left, top, right, bottom]: Box, at: number) => {
  const [x, y] = [at % width, Math.floor(at / width)]
  return x >= left && x < right && y >= top && y < bottom
}
const plane = (value: (at: number) => number) => Float32Array.from({ length: width * height }, (_, at) => value(at))

test.each([
  ['orange feet on grey stones go with a bird', [] as Box[], true],
  ['flowers of the same colour all around do not', [[5, 5, 155, 40]] as Box[], false],
])('%s', async (_, flowers, isFound) => {
  // The foot starts two rows below the bird, so it is near the mask but no part of it.
  const [bird, foot]: Box[] = [
    [60, 50, 100, 110],
    [74, 112, 84, 118],
  ]
  const isOrange = (at: number) => [foot!, ...flowers].some((box) => isIn(box, at))
  const picture = {
    ...{ width, height, red: plane((at) => (isOrange(at) ? 0.9 : 0.5)) },
    ...{ green: plane((at) => (isOrange(at) ? 0.4 : 0.5)), blue: plane((at) => (isOrange(at) ? 0.1 : 0.5)) },
  }
  const feet = await feetOf(
    picture,
    plane((at) => (isIn(bird!, at) ? 1 : 0)),
    'feet',
  )
  // Pixel (79, 115) lies in the middle of the foot; a result of null counts as 0.
  expect((feet?.[115 * width + 79] ?? 0) > 0.5).toBe(isFound)
})
