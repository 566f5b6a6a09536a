import { expect, test } from 'vitest'
import { paintedAround } from '@/engine/vision/fill/painted'

const [width, height] = [240, 120]
const block = (left: number, top: number, right: number, bottom: number) =>
  Uint8ClampedArray.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 255 : 0
  })
/** A chair on a striped floor with a leg that is missed, and a plant in the colours of the floor, all within one circle. */
const [chair, leg, plant, circle] = [
  block(100, 30, 130, 60),
  block(112, 60, 118, 80),
  block(140, 40, 155, 70),
  block(90, 20, 165, 90),
]
const data = new Uint8ClampedArray(width * height * 4).fill(255)
for (let at = 0; at < chair.length; at++) {
  const floor = (at % width) % 8 < 4 ? [200, 180, 150] : [120, 100, 80]
  data.set(chair[at] ? [250, 200, 0] : leg[at] ? [10, 10, 40] : floor, at * 4)
}

test('around a thing goes what the floor does not have, and other things that are marked as a whole', async () => {
  const goes = async (found?: Uint8ClampedArray) => {
    const painted = await paintedAround({ width, height, data }, circle, chair, async () => found)
    const share = (part: Uint8ClampedArray) =>
      part.reduce((sum, value, at) => sum + (value && painted[at]! > 127 ? 1 : 0), 0) / part.filter(Boolean).length
    return [share(chair), share(leg), share(plant), share(block(90, 70, 105, 90))]
  }
  expect(await goes()).toEqual([1, 1, 0, 0])
  expect(await goes(plant)).toEqual([1, 1, 1, 0])
  // The floor itself is marked in part only.
  expect(await goes(block(0, 0, width, height))).toEqual([1, 1, 0, 0])
})
