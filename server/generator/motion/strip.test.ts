import { stripsFrom } from '@server/generator/motion/strip'
import type { Film } from '@server/generator/video/film'
import { expect, test } from 'vitest'

test('a clip with dropped frames is followed back frame by frame, in pieces that fit into one look', async () => {
  const size = { width: 8, height: 8 }
  // 25 frames a second in the mean, but 30 where none is missing.
  const times = Array.from({ length: 90 }, (_, at) => at / 30).filter((_, at) => at < 60 || at % 2 === 0)
  const film = {
    ...size,
    fps: 25,
    async *frames(_width: number, _height: number, from = 0, until = Number.POSITIVE_INFINITY) {
      for (const [at, seconds] of times.entries())
        if ((times[at + 1] ?? 9) > from && seconds < until)
          yield { seconds, duration: 1 / 30, pixels: { ...size, data: new Uint8ClampedArray(256) } }
    },
  } as unknown as Film
  const followed: number[] = []
  for await (const strip of stripsFrom(film, size, times.at(-1)!, 0)) {
    expect(strip.filter(({ full }) => full).length).toBeLessThanOrEqual(4)
    expect(strip.at(-1)!.full).not.toBeNull()
    followed.push(...strip.map(({ seconds }) => seconds))
  }
  expect(followed).toEqual(times.slice(0, -1).reverse())
})
