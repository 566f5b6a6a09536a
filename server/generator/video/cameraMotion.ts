import { type Flow, flowBetween } from '@server/generator/motion/flow'
import type { Lights } from '@server/generator/motion/lights'
import type { Values } from '@server/generator/pixels/picture'

/** Where a place of one frame lies in another: x' = a·x + b·y + c, y' = d·x + e·y + f, in shares of the frame's width. */
export type Way = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

export const stay: Way = [1, 0, 0, 0, 1, 0]

/** What lies further off the way of all others, in pixels of a small frame, moves by itself: ever closer in each round. */
const reaches = [1000, 8, 4, 2, 1, 0.7]

/** A camera's way is that of at least so much of the picture; waves and crowds go many ways. */
const leastShare = 0.35

/** How the camera has moved between two frames, told by all that is `free` and keeps to one movement. */
export function cameraBetween(from: Lights, to: Lights, free: Values): Way {
  const flow = flowBetween(from, to, 1)
  let [way, all] = [stay, 0]
  for (const [round, reach] of reaches.entries()) {
    const next = fitted(flow, free, way, reach)
    if (!round) all = next?.count ?? 0
    if (!next || next.count < all * leastShare) return stay
    way = next.way
  }
  return way
}

function fitted(
  { width, height, x, y }: Flow,
  free: Values,
  last: Way,
  reach: number,
): { way: Way; count: number } | null {
  // Sums of the normal equations, the same for both axes.
  let [n, sx, sy, xx, xy, yy] = [0, 0, 0, 0, 0, 0]
  const [sums, rows] = [
    [0, 0, 0],
    [0, 0, 0],
  ]
  for (let row = 2; row < height - 2; row += 3)
    for (let column = 2; column < width - 2; column += 3) {
      const at = row * width + column
      if (free[at]! < 0.5) continue
      const [u, v] = [column / width, row / width]
      const [p, q] = [u + x[at]! / width, v + y[at]! / width]
      const off = Math.hypot(p - last[0] * u - last[1] * v - last[2], q - last[3] * u - last[4] * v - last[5]) * width
      if (off > reach) continue
      n++
      sx += u
      sy += v
      xx += u * u
      xy += u * v
      yy += v * v
      for (const [to, value] of [
        [sums!, p],
        [rows!, q],
      ] as const) {
        to[0]! += u * value
        to[1]! += v * value
        to[2]! += value
      }
    }
  if (n < 40) return null
  const determinant = xx * (yy * n - sy * sy) - xy * (xy * n - sy * sx) + sx * (xy * sy - yy * sx)
  if (Math.abs(determinant) < 1e-9) return null
  const solved = ([a, b, c]: readonly number[]) => [
    (a! * (yy * n - sy * sy) - xy * (b! * n - sy * c!) + sx * (b! * sy - yy * c!)) / determinant,
    (xx * (b! * n - sy * c!) - a! * (xy * n - sy * sx) + sx * (xy * c! - b! * sx)) / determinant,
    (xx * (yy * c! - sy * b!) - xy * (xy * c! - b! * sx) + a! * (xy * sy - yy * sx)) / determinant,
  ]
  return { way: [...solved(sums!), ...solved(rows!)] as unknown as Way, count: n }
}
