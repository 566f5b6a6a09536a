/*
 * Checks how a moment maps to the progress from 0 to 1 of an animation whose text asks for 0.8 s:
 * a repeating one runs in whole laps, any other stretches over the full length.
 */
import { expect, it } from 'vitest'
import { animationTime } from '@/engine/film/moving/animations'

const text = '#define seconds 0.8\nvec4 animate(vec2 uv) { return getVideoColor(uv); }'

it.each([
  // Three laps fit best into 2.5 seconds, and the last one ends with them.
  { repeats: true, of: 2.5, at: [0, 2.5 / 6, 2.5 / 3, 2.499], times: [0, 0.5, 0, 1] },
  { repeats: true, of: 0.3, at: [0.15], times: [0.5] },
  { repeats: false, of: 2.5, at: [0, 1.25, 2.5], times: [0, 0.5, 1] },
])('runs an animation of 0.8 s for $of s, repeating: $repeats', ({ repeats, of, at, times }) => {
  const found = at.map((seconds) => animationTime(text, { seconds, of, repeats }))
  for (const [index, time] of times.entries()) expect(found[index]).toBeCloseTo(time, 2)
})
