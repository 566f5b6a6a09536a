/*
 * Runs matteFrames on a made-up film of three grey pictures in which nobody is found, and checks
 * that the gaps before and after them come out black too.
 */
import type { Film } from '@server/generator/video/film'
import type { FilmedPeople } from '@server/generator/video/filmedPeople'
import { matteFrames } from '@server/generator/video/matte'
import { expect, test } from 'vitest'

test('a film whose pictures begin late and end early never shows what was cut away', async () => {
  const size = { width: 32, height: 32 }
  const times = [0.04, 0.08, 0.12]
  const film = {
    ...size,
    seconds: 0.3,
    async *frames() {
      const pixels = { ...size, data: new Uint8ClampedArray(32 * 32 * 4).fill(90) }
      for (const seconds of times) yield { seconds, duration: 0.04, pixels }
    },
  } as unknown as Film
  const masks = new Uint8Array(new SharedArrayBuffer(3 * 32 * 32))
  // A null box makes the outline an all-zero mask, so each picture turns black.
  const nobody: FilmedPeople = { ...size, masks, seconds: Float64Array.from(times), boxes: [null, null, null] }
  const watch = { signal: new AbortController().signal, onProgress() {} }
  const shown: [number, number][] = []
  for await (const { seconds, pixels } of matteFrames(film, size, nobody, [0, 0.3], watch))
    shown.push([Math.round(seconds * 100), pixels.data[0]!])
  // The frame at 0 fills the time up to 0.04; the one at 16 starts where the last picture ends,
  // 0.12 + 0.04, and lasts until 0.3.
  expect(shown).toEqual([0, 4, 8, 12, 16].map((at) => [at, 0]))
})
