import { bands, type Strand } from '@server/generator/characters/strands'
import { bundles, type HairTone, strandsOf, withoutKinks } from '@server/generator/heads/groom'
import { randomFrom } from '@server/generator/pixels/random'
import type { Mesh } from '@server/generator/render/mesh'
import { cross, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

/** A pony-tail that is tied high behind the head and swings to one side, where it is seen. */
export function tailOf(tone: HairTone, curl: number, side: number, seed: number): Mesh {
  const random = randomFrom(seed)
  const way: Vec[] = [
    [1, 12.6, -9],
    [3.4, 14.3, -9.4],
    [7.2, 13.5, -9],
    [9.8, 10.3, -8.4],
    [11.4, 6.6, -8],
    [11.2, 1.8, -7.6],
    [10.4, -2.2, -7.2],
    [11.4, -5.4, -6.6],
  ]
  const steps = 34
  const middle = Array.from({ length: steps }, (_, index): Vec => {
    const at = (index / (steps - 1)) * (way.length - 1)
    const from = Math.min(way.length - 2, at | 0)
    const [x, y, z] = plus(times(way[from]!, 1 - at + from), times(way[from + 1]!, at - from))
    return [side * x, y, z]
  })
  return bundles(
    Array.from({ length: 34 }, (_, index) => {
      const [turn, away, lock] = [index * 2.399963, Math.sqrt((index + 0.5) / 34), random()]
      const line = withoutKinks(middle).map((place, at): Vec => {
        const share = at / (steps - 1)
        const thick = 2.5 * smoothStep(share, -0.12, 0.25) * (1 - 0.8 * smoothStep(share, 0.55, 1)) * away
        const swing = mix(0.25, 0.7, curl) * smoothStep(share, 0.2, 0.5)
        const angle = share * mix(7, 22, curl) + lock * mix(1, 6, curl)
        const out = Math.cos(turn) * thick + Math.cos(angle) * swing
        // Across the tail: sideways where it hangs, up where it leaves the tie.
        const rises = smoothStep(share, 0.45, 0.1)
        return plus(place, [side * out * (1 - rises), out * rises, Math.sin(turn) * thick])
      })
      const ups = line.map((): Vec => unit([Math.cos(turn) * away * side, 0.2, Math.sin(turn) * away + 0.9]))
      return { line, out: ups, lock, point: 0.7 }
    }),
    { half: 0.75, each: 45, step: 0.8 },
    tone,
    seed,
  )
}

/** Hair wound into a ball on top of the head. */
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
