/*
 * Compares a sound processed in one piece with the same sound in many, which shows up samples lost
 * or repeated at a seam, and measures a limited wave between its samples by raising its rate.
 */
import { expect, test } from 'vitest'
import { inOrder } from '@/engine/audio/blocks'
import { limiter, loudestPeak } from '@/engine/audio/limiter'
import { type Blocks, joined, resampler } from '@/engine/audio/resampler'

/** Louder and louder, with a peak in the middle. */
const sound = Float32Array.from({ length: 20_000 }, (_, at) => (at === 9000 ? 3 : (at / 20_000) * Math.sin(at / 20)))

test.each<[string, () => Blocks]>([
  ['at another rate', () => resampler(44_100, 48_000)],
  ['at a much lower rate', () => resampler(48_000, 8000)],
  ['within its limit', () => limiter(48_000)],
])('a sound %s is the same in one piece and in many', (_, make) => {
  // Sizes are taken in turn, such as 1, 700, 5000, 13, 1 and so on; null at the end fetches what
  // the step still holds.
  const run = (...sizes: number[]) => {
    const step = make()
    let [at, result] = [0, new Float32Array()]
    for (let turn = 0; at < sound.length; turn++) {
      const size = sizes[turn % sizes.length]!
      result = joined(result, step([sound.subarray(at, at + size)])[0]!) as Float32Array<ArrayBuffer>
      at += size
    }
    return joined(result, step(null)[0]!)
  }
  expect(run(1, 700, 5000, 13)).toEqual(run(sound.length))
})

test('a limited sound fits between its samples, too', () => {
  // Each sample lies at 0.7 of the wave's height.
  const wave = Float32Array.from({ length: 4800 }, (_, at) => 0.95 * Math.sin((Math.PI / 2) * (at + 0.5)))
  // At four times the rate the crests of 0.95 become visible, which the samples of about 0.67
  // miss.
  const [made] = inOrder(limiter(48_000), resampler(48_000, 192_000))([wave])
  const middle = made!.subarray(4 * 1000, 4 * 3000)
  expect(middle.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)).toBeCloseTo(loudestPeak, 1)
})
