/*
 * Builds a bun from 110 locks, each an arc on a slightly flattened ball around the given middle.
 * All chance comes from one generator, so the order of its calls decides the shape that a seed
 * gives.
 */
import type { HairTone } from '@server/generator/heads/groom'
import { type Lock, locksOf } from '@server/generator/heads/locks'
import { randomFrom } from '@server/generator/pixels/random'
import type { Mesh } from '@server/generator/render/mesh'
import { cross, plus, times, unit, type Vec } from '@server/generator/render/vector'

/** Hair wound into a ball, on top of the head if not elsewhere. */
export function bunOf(tone: HairTone, seed: number, middle: Vec = [0, 14.4, -5.6]): Mesh {
  const random = randomFrom(seed)
  const locks = Array.from({ length: 110 }, (): Lock => {
    // Most of it runs around the tie.
    const axis = unit([(random() - 0.5) * 0.9, 1, (random() - 0.5) * 0.9])
    // The helper leans mostly along z and the axis along y, so they are never parallel and the
    // cross product has a length.
    const one = unit(cross(axis, [random() - 0.5, 0.2, 1]))
    const other = cross(axis, one)
    const [high, start, size] = [random() * 1.9 - 0.95, random() * 6.28, 2.75 + random() * 0.35]
    const flat = Math.sqrt(1 - high * high)
    const out = Array.from({ length: 20 }, (_, index): Vec => {
      // 19 steps of 0.17 make 3.23, a little over half a turn.
      const turn = start + index * 0.17
      return plus(times(axis, high), plus(times(one, Math.cos(turn) * flat), times(other, Math.sin(turn) * flat)))
    })
    return {
      ...{ out, line: out.map(([x, y, z]) => plus(middle, [x * size, y * size * 0.82, z * size])) },
      half: (share) => 0.62 * Math.sin(Math.PI * share) ** 0.6,
      shade: random(),
    }
  })
  return locksOf(locks, tone)
}
