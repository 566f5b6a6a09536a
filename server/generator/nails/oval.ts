import { clamp, smoothStep } from '@/platform/numbers'

/** Half its length and width in pixels, and the way of its tip. */
export interface Oval {
  x: number
  y: number
  long: number
  wide: number
  angle: number
}

/** How far out a place lies: 1 at the edge, which is as square as that of most nails. */
export function outOf({ x, y, long, wide, angle }: Oval, column: number, row: number): number {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [right, down] = [column - x, row - y]
  const [u, v] = [Math.abs(right * cos + down * sin) / wide, Math.abs(right * sin - down * cos) / long]
  return squareOf(u, v)
}

const squareOf = (u: number, v: number): number => (u ** 2.6 + v ** 2.6) ** (1 / 2.6)

/** The finger tells the way of a nail, but not exactly. */
const mostTurn = 0.25

/**
 * Moves, turns and stretches an oval until it holds as much as it can of what speaks for the nail, and as little as it can of
 * what speaks against it.
 */
export function fitted(start: Oval, signOf: (column: number, row: number) => number): Oval {
  const reach = Math.ceil(Math.max(start.long, start.wide) * 1.9 + 3)
  // Some 40 steps each way tell enough of the largest nail.
  const step = Math.max(1, Math.floor(reach / 20))
  const places: { x: number; y: number; sign: number }[] = []
  for (let row = -reach; row < reach; row += step)
    for (let column = -reach; column < reach; column += step) {
      const [x, y] = [Math.round(start.x) + column, Math.round(start.y) + row]
      const sign = signOf(x, y)
      if (sign) places.push({ x: x + 0.5, y: y + 0.5, sign })
    }
  const widest = start.wide / start.long
  const worthOf = (oval: Oval): number => {
    const slim = oval.wide / oval.long
    if (slim > Math.max(1.25, widest) || slim < Math.min(0.2, widest)) return Number.NEGATIVE_INFINITY
    if (Math.abs(oval.angle - start.angle) > mostTurn || Math.max(oval.long, oval.wide) > reach * 0.9)
      return Number.NEGATIVE_INFINITY
    const soft = (0.6 * step) / Math.min(oval.long, oval.wide)
    const [cos, sin] = [Math.cos(oval.angle), Math.sin(oval.angle)]
    let sum = 0
    for (const { x, y, sign } of places) {
      const [right, down] = [x - oval.x, y - oval.y]
      const [u, v] = [Math.abs(right * cos + down * sin) / oval.wide, Math.abs(right * sin - down * cos) / oval.long]
      if (u > 1 + soft || v > 1 + soft) continue
      sum += u + v < 0.9 ? sign : sign * smoothStep(squareOf(u, v), 1 + soft, 1 - soft)
    }
    return sum
  }
  let best = start
  let most = worthOf(best)
  for (let move = 0.24; move > 0.02; ) {
    const { x, y, long, wide, angle } = best
    const [cos, sin] = [Math.cos(angle) * wide * move, Math.sin(angle) * long * move]
    const [over, along] = [Math.sin(angle) * wide * move, Math.cos(angle) * long * move]
    const tries = [-1, 1].flatMap((way) => [
      { ...best, x: x + way * cos, y: y + way * over },
      { ...best, x: x + way * sin, y: y - way * along },
      { ...best, long: long * (1 + way * move) },
      { ...best, wide: wide * (1 + way * move) },
      // One end or side moves, the other stays.
      { ...best, x: x + way * sin, y: y - way * along, long: long * (1 + move) },
      { ...best, x: x + way * cos, y: y + way * over, wide: wide * (1 + move) },
      { ...best, angle: angle + way * clamp(move * 1.2, 0, 0.25) },
    ])
    let isBetter = false
    for (const one of tries) {
      const worth = worthOf(one)
      if (worth <= most) continue
      ;[best, most, isBetter] = [one, worth, true]
    }
    if (!isBetter) move *= 0.6
  }
  return best
}
