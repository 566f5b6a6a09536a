/*
 * Feeds sine waves with random grain to the flow and checks which way the found steps point, away
 * from the picture's edges.
 */
import { strandFlow } from '@server/generator/faces/strands'
import { randomFrom } from '@server/generator/pixels/random'
import { expect, it } from 'vitest'

const side = 160

it.each([
  ['across', (_: number, y: number) => Math.sin(y), 0, 0.05],
  ['down', (x: number) => Math.sin(x), 0.95, 1.001],
])('follows strands that run %s, through the grain of a photo', (_, lightAt, least, most) => {
  const random = randomFrom(4)
  const light = Float32Array.from(
    { length: side * side },
    (_, at) => 0.5 * lightAt(at % side, Math.floor(at / side)) + random() * 0.1,
  )
  const { down } = strandFlow(light, side, side, 1, 4)
  const inside = down.filter((_, at) => at % side > 20 && at % side < 140 && at > 20 * side && at < 140 * side)
  // Each step has length 1, so the mean square of its downward part is near 0 for strands across
  // and near 1 for strands down.
  const mean = inside.reduce((sum, value) => sum + value ** 2, 0) / inside.length
  expect(mean).toBeGreaterThanOrEqual(least)
  expect(mean).toBeLessThan(most)
})
