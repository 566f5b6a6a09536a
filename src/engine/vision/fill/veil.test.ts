/*
 * Lays translucent bars over a computed photo, then checks that veilIn finds them and unveiled
 * brings the photo back; opaque or absent writing has to give null.
 */
import { expect, test } from 'vitest'
import { unveiled, veilIn } from '@/engine/vision/fill/veil'
import type { Pixels } from '@/platform/codec'

const [width, height] = [600, 300]
const values = Float32Array.from({ length: width * height }, (_, at) => (at % width > 40 && at % width < 560 ? 1 : 0))
const isLetter = (at: number) => {
  const [x, y] = [at % width, Math.floor(at / width)]
  return x > 80 && x < 520 && y > 100 && y < 200 && x % 40 < 14
}
/** Hills in changing light. */
const photo = (at: number, channel: number) =>
  Math.round(90 + (at % width) / 10 + 30 * Math.sin(at / width / 30 + channel) - channel * 12)

function written(share: number, ink: number): Pixels {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < width * height; at++)
    for (let channel = 0; channel < 3; channel++) {
      const value = photo(at, channel)
      // The blend that unveiled inverts: 100 under half white is stored as 178, and (178 - 127.5)
      // / 0.5 gives 101, so rounding alone costs a level.
      data[at * 4 + channel] = isLetter(at) ? share * ink + (1 - share) * value : value
    }
  return { width, height, data }
}

test.each([
  ['white', 0.5, 255],
  ['faint black', 0.4, 0],
])('the photo comes back from under %s letters', (_name, share, ink) => {
  const picture = written(share, ink)
  const veil = veilIn(picture, { width, height, values })!
  const { data } = unveiled(picture, veil)
  let [most, left] = [0, 0]
  for (let at = 0; at < values.length; at++) {
    // One index serves both picture and veil, so the veil must have the picture's size. Soft edges
    // are left out, as their share is unknown.
    if (veil.rim.values[at]) continue
    if (isLetter(at) && !veil.letters.values[at]) left++
    most = Math.max(most, Math.abs(data[at * 4]! - photo(at, 0)))
  }
  expect(left).toBe(0)
  expect(most).toBeLessThan(6)
})

test('writing that hides the photo, and no writing at all, are left to others', () => {
  // Full cover puts the letter edges at share 1, beyond the densest 0.8; a share of 0 leaves the
  // bare photo, whatever the ink.
  expect(veilIn(written(1, 255), { width, height, values })).toBeNull()
  expect(veilIn(written(0, 255), { width, height, values })).toBeNull()
})
