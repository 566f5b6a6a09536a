import type { Distance } from '@server/generator/render/solid'
import { clamp, mix } from '@/platform/numbers'

type Place = readonly [x: number, y: number]

const [step, reach, low, high] = [0.2, 10, -13, 11]
const [columns, rows] = [Math.round(reach / step) + 1, Math.round((high - low) / step) + 1]

/**
 * How far a place seen from the front is from an outline that is the same on both sides, negative inside. `half` goes from
 * the top down to the chin.
 */
export function withinOutline(half: readonly Place[]): (x: number, y: number) => number {
  const ring = rounded([
    ...half,
    ...half
      .slice(0, -1)
      .reverse()
      .slice(0, -1)
      .map(([x, y]): Place => [-x, y]),
  ])
  const table = new Float32Array(columns * rows)
  for (let at = 0; at < table.length; at++) {
    const [x, y] = [(at % columns) * step, low + Math.floor(at / columns) * step]
    let [near, inside] = [Number.POSITIVE_INFINITY, false]
    for (let index = 0; index < ring.length; index++) {
      const [[ax, ay], [bx, by]] = [ring[index]!, ring[(index + 1) % ring.length]!]
      const [dx, dy] = [bx - ax, by - ay]
      const share = clamp(((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy + 1e-9))
      near = Math.min(near, (x - ax - dx * share) ** 2 + (y - ay - dy * share) ** 2)
      if (ay > y !== by > y && x < ax + ((y - ay) / dy) * dx) inside = !inside
    }
    table[at] = Math.sqrt(near) * (inside ? -1 : 1)
  }
  return (x, y) => {
    const [across, up] = [clamp(Math.abs(x) / step, 0, columns - 1.01), clamp((y - low) / step, 0, rows - 1.01)]
    const [column, row] = [across | 0, up | 0]
    const at = row * columns + column
    const [a, b] = [across - column, up - row]
    return mix(mix(table[at]!, table[at + 1]!, a), mix(table[at + columns]!, table[at + columns + 1]!, a), b)
  }
}

/** The same ring with four soft steps between its places. */
function rounded(ring: readonly Place[]): Place[] {
  const at = (index: number) => ring[(index + ring.length) % ring.length]!
  return ring.flatMap((_, index) =>
    [0, 0.25, 0.5, 0.75].map((share): Place => {
      const [a, b, c, d] = [at(index - 1), at(index), at(index + 1), at(index + 2)]
      return [0, 1].map(
        (axis) =>
          0.5 *
          (2 * b[axis]! +
            (c[axis]! - a[axis]!) * share +
            (2 * a[axis]! - 5 * b[axis]! + 4 * c[axis]! - d[axis]!) * share ** 2 +
            (3 * b[axis]! - a[axis]! - 3 * c[axis]! + d[axis]!) * share ** 3),
      ) as unknown as Place
    }),
  )
}

/** A cushion over an outline: `round` is how wide its edge is, `middle` and `deep` say where it lies at each height. */
export const cushion =
  (
    within: (x: number, y: number) => number,
    round: number,
    middle: (y: number) => number,
    deep: (y: number) => number,
  ): Distance =>
  (x, y, z) =>
    Math.hypot(Math.max(0, within(x, y) + round), ((z - middle(y)) * round) / deep(y)) - round
