import { expect, test } from 'vitest'
import { limiter } from '@/engine/audio/limiter'
import { type Blocks, joined, resampler } from '@/engine/audio/resampler'

/** Louder and louder, with a peak in the middle. */
const sound = Float32Array.from({ length: 20_000 }, (_, at) => (at === 9000 ? 3 : (at / 20_000) * Math.sin(at / 20)))

test.each<[string, () => Blocks]>([
  ['at another rate', () => resampler(44_100, 48_000)],
  ['at a much lower rate', () => resampler(48_000, 8000)],
  ['within its limit', () => limiter({ limit: 0.5, attack: 240, release: 2400 })],
])('a sound %s is the same in one piece and in many', (_, make) => {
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
