import { bands, type Strand } from '@server/generator/characters/strands'
import { type HairTone, strandsOf } from '@server/generator/heads/groom'
import { randomFrom } from '@server/generator/pixels/random'
import type { Mesh } from '@server/generator/render/mesh'
import { cross, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

/** Hair wound into a ball, on top of the head if not elsewhere. */
export function bunOf(tone: HairTone, seed: number, middle: Vec = [0, 14.4, -5.6]): Mesh {
  const random = randomFrom(seed)
  const tints = Array.from({ length: 900 }, (): [number, number] => [random(), random()])
  const strands = tints.map((): Strand => {
    // Most of it runs around the tie.
    const axis = unit([(random() - 0.5) * 0.9, 1, (random() - 0.5) * 0.9])
    const one = unit(cross(axis, [random() - 0.5, 0.2, 1]))
    const other = cross(axis, one)
    const [high, start, size] = [random() * 1.9 - 0.95, random() * 6.28, 2.85 + random() * 0.35]
    const flat = Math.sqrt(1 - high * high)
    const out = Array.from({ length: 16 }, (_, index): Vec => {
      const turn = start + index * 0.19
      return plus(times(axis, high), plus(times(one, Math.cos(turn) * flat), times(other, Math.sin(turn) * flat)))
    })
    return { step: 0.5, out, line: out.map(([x, y, z]) => plus(middle, [x * size, y * size * 0.82, z * size])) }
  })
  return bands(
    strands,
    (_, share) => 0.24 * smoothStep(Math.abs(share - 0.5), 0.5, 0.2),
    undefined,
    strandsOf(tone, tints),
    seed,
  )
}
