/*
 * Checks how a job's result gets back into a photo, with grey pictures small enough to work out
 * each value by hand. `intoPhoto` gets a striped photo, its half-size copy and a changed copy;
 * `surrounded` gets the photo with an empty border and a plain painting of the same size.
 */
import { expect, it } from 'vitest'
import { intoPhoto, surrounded } from '@/engine/vision/jobResults'
import { withBorders } from '@/engine/vision/pictures'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

type Paint = (x: number, y: number) => number
const painted = (width: number, height: number, grey: Paint): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < width * height; at++) data.fill(grey(at % width, Math.floor(at / width)), at * 4, at * 4 + 3)
  return { width, height, data }
}
const greyAt = ({ width, data }: Pixels, x: number, y: number) => data[(y * width + x) * 4]!
const breathe = async () => {}

/** Stripes so fine that the smaller copy which is sent has none of them. */
const photo = painted(64, 64, (x) => (x % 2 ? 140 : 100))
const sent = resized(photo, 32, 32)

it('keeps the photo where a job changed nothing, its detail under new light, and none of it under new things', async () => {
  // The left half is unchanged, the upper right is evenly 40 lighter, and the lower right is a
  // checkerboard, uneven enough to count as new.
  const result = painted(32, 32, (x, y) => (x < 16 ? 120 : y < 16 ? 160 : (x + y) % 2 ? 0 : 255))
  const whole = await intoPhoto(photo, sent, result, false, breathe)
  expect([greyAt(whole, 10, 40), greyAt(whole, 11, 40)]).toEqual([100, 140])
  // Stripes of 100 and 140 lie 20 below and above the copy's 120, so under the new 160 they become
  // 140 and 180.
  expect([greyAt(whole, 50, 8), greyAt(whole, 51, 8)]).toEqual([140, 180])
  // A photo without the stripes comes to the same there.
  const plain = await intoPhoto(
    painted(64, 64, () => 120),
    sent,
    result,
    false,
    breathe,
  )
  expect([50, 51, 52].map((x) => greyAt(whole, x, 50))).toEqual([50, 51, 52].map((x) => greyAt(plain, x, 50)))
  expect(await intoPhoto(photo, sent, sent, false, breathe)).toEqual(photo)
})

it('puts the photo itself back into what was painted around it', () => {
  const borders = { left: 0.5, top: 0, right: 0, bottom: 0 }
  const whole = surrounded(
    withBorders(photo, borders),
    painted(96, 64, () => 7),
    borders,
  )
  // The photo starts at column 32, half its width of 64. Column 10 is painted, while 60 and 61 are
  // the photo's columns 28 and 29; sides without a border don't fade, so the last corner stays
  // 140.
  expect([greyAt(whole, 10, 5), greyAt(whole, 60, 5), greyAt(whole, 61, 5), greyAt(whole, 95, 63)]).toEqual([
    7, 100, 140, 140,
  ])
})
