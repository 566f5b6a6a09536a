import type { Step } from '@/engine/vision/fill/periods'

/** How a plane that repeats, seen in perspective, is laid on itself: a projection of eight numbers. */
export type Shift = readonly number[]

/** It is fitted to an ever wider part of the surroundings, in shares of the side, with ever more of its numbers. */
const growth = [
  { reach: 0.16, free: [0, 3], rounds: 3 },
  { reach: 0.22, free: [0, 1, 2, 3, 4, 5], rounds: 3 },
  { reach: 0.32, free: [0, 1, 2, 3, 4, 5], rounds: 3 },
  { reach: 0.5, free: [0, 1, 2, 3, 4, 5, 6, 7], rounds: 3 },
  { reach: 2, free: [0, 1, 2, 3, 4, 5, 6, 7], rounds: 4 },
]

/** The place that looks like the one at x and y, or should. */
export function sourceOf(shift: Shift, x: number, y: number, side: number): [x: number, y: number] {
  const [u, v] = [x / side - 0.5, y / side - 0.5]
  const depth = 1 + shift[6]! * u + shift[7]! * v
  return [
    ((u + shift[0]! + shift[1]! * u + shift[2]! * v) / depth + 0.5) * side,
    ((v + shift[3]! + shift[4]! * u + shift[5]! * v) / depth + 0.5) * side,
  ]
}

/** Nothing that stands behind somebody turns or tilts by more than this between two places, nor are they farther apart. */
const [mostTilt, farthest] = [0.35, 0.8]
export const isPlane = (shift: Shift): boolean =>
  shift.every((value, index) => Math.abs(value) < (index === 0 || index === 3 ? farthest : mostTilt))

/** So that `detail` at `places` meets itself best, beginning where the step was found. */
export function fitted(
  step: Step,
  places: readonly number[],
  detail: Float32Array,
  known: Uint8Array,
  side: number,
): Shift {
  let shift: Shift = [step.right / side, 0, 0, step.below / side, 0, 0, 0, 0]
  for (const { reach, free, rounds } of growth) {
    const near = places.filter((at) => Math.hypot((at % side) - step.x, Math.floor(at / side) - step.y) < reach * side)
    let usual = Infinity
    for (let round = 0; round < rounds; round++) {
      const sums = free.map(() => new Float64Array(free.length + 1))
      let [differences, count] = [0, 0]
      for (const at of near) {
        const [x, y] = [at % side, Math.floor(at / side)]
        const [fromX, fromY] = sourceOf(shift, x, y, side)
        const [column, row] = [Math.floor(fromX), Math.floor(fromY)]
        if (!(column >= 0 && row >= 0 && column < side - 1 && row < side - 1)) continue
        const from = row * side + column
        if (!known[from] || !known[from + 1] || !known[from + side] || !known[from + side + 1]) continue
        const [tx, ty] = [fromX - column, fromY - row]
        const [a, b, c, d] = [detail[from]!, detail[from + 1]!, detail[from + side]!, detail[from + side + 1]!]
        const away = detail[at]! - (a * (1 - tx) + b * tx) * (1 - ty) - (c * (1 - tx) + d * tx) * ty
        const [u, v] = [x / side - 0.5, y / side - 0.5]
        const depth = 1 + shift[6]! * u + shift[7]! * v
        const across = (((b - a) * (1 - ty) + (d - c) * ty) * side) / depth
        const down = (((c - a) * (1 - tx) + (d - b) * tx) * side) / depth
        const inward = -across * (fromX / side - 0.5) - down * (fromY / side - 0.5)
        const slopes = [across, across * u, across * v, down, down * u, down * v, inward * u, inward * v]
        const weight = 1 / (1 + (away / (2 * usual)) ** 2)
        differences += Math.abs(away)
        count++
        for (let index = 0; index < free.length; index++) {
          const slope = weight * slopes[free[index]!]!
          for (let other = index; other < free.length; other++) sums[index]![other]! += slope * slopes[free[other]!]!
          sums[index]![free.length]! += slope * away
        }
      }
      if (count < 40) return shift
      usual = differences / count + 1e-4
      const change = solved(sums)
      shift = shift.map((value, index) => value + (free.includes(index) ? change[free.indexOf(index)]! : 0))
    }
  }
  return shift
}

/** Solves symmetric equations, each a row that ends with its result. Of a row only what follows the diagonal is read. */
function solved(rows: Float64Array[]): number[] {
  const size = rows.length
  for (let at = 0; at < size; at++) {
    for (let column = 0; column < at; column++) rows[at]![column] = rows[column]![at]!
  }
  for (let at = 0; at < size; at++) rows[at]![at]! += 1e-9 + 1e-4 * rows[at]![at]!
  for (let at = 0; at < size; at++)
    for (let below = at + 1; below < size; below++) {
      const share = rows[below]![at]! / rows[at]![at]!
      for (let column = at; column <= size; column++) rows[below]![column]! -= share * rows[at]![column]!
    }
  const result = new Array<number>(size).fill(0)
  for (let at = size - 1; at >= 0; at--) {
    let sum = rows[at]![size]!
    for (let column = at + 1; column < size; column++) sum -= rows[at]![column]! * result[column]!
    result[at] = sum / rows[at]![at]!
  }
  return result
}

/** The same step, taken several times. */
export function repeatedly(shift: Shift, times: number): Shift {
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = shift
  const once = [
    [1 + b, c, a],
    [e, 1 + f, d],
    [g, h, 1],
  ]
  let all = once
  for (let time = 1; time < times; time++)
    all = all.map((row) =>
      [0, 1, 2].map((column) => row.reduce((sum, value, at) => sum + value * once[at]![column]!, 0)),
    )
  const [[xx, xy, x], [yx, yy, y], [zx, zy, z]] = all as [number[], number[], number[]]
  return [x! / z!, xx! / z! - 1, xy! / z!, y! / z!, yx! / z!, yy! / z! - 1, zx! / z!, zy! / z!]
}
