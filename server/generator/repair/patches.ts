import { type Picture, resized, type Values } from '@server/generator/pixels/picture'
import type { Random } from '@server/generator/pixels/random'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'

/** Half the side of the squares that are compared: 3 gives 7 × 7 pixels. */
const half = 3

/** A small copy of a picture with a hole, on which matching squares are searched. */
export interface Canvas {
  width: number
  height: number
  colours: Float32Array // red, green, blue by turns
  hole: Uint8Array
  /** 1 in the middle of each square that may be copied: it lies whole in the picture and outside of any hole. */
  free: Uint8Array
}

export async function canvasOf(
  piece: Picture,
  mask: Values,
  width: number,
  height: number,
  avoid?: Values,
): Promise<Canvas> {
  const small = await resized(piece, width, height)
  const cover = reducedValues(mask, piece.width, piece.height, width, height)
  const colours = new Float32Array(width * height * 3)
  for (let at = 0; at < width * height; at++) {
    colours[at * 3] = small.red[at]!
    colours[at * 3 + 1] = small.green[at]!
    colours[at * 3 + 2] = small.blue[at]!
  }
  const avoided = avoid && reducedValues(avoid, piece.width, piece.height, width, height)
  const closed = cover.map((value, at) => (value > 0.01 || (avoided && avoided[at]! > 0.15) ? 1 : 0))
  return {
    width,
    height,
    colours,
    hole: Uint8Array.from(cover, (value) => (value > 0.01 ? 1 : 0)),
    free: freeSquares(closed, width, height),
  }
}

function freeSquares(closed: Values, width: number, height: number): Uint8Array {
  const free = new Uint8Array(width * height)
  const sums = new Int32Array((width + 1) * (height + 1))
  for (let y = 0; y < height; y++) {
    let line = 0
    for (let x = 0; x < width; x++) {
      line += closed[y * width + x]!
      sums[(y + 1) * (width + 1) + x + 1] = sums[y * (width + 1) + x + 1]! + line
    }
  }
  const side = 2 * half + 1
  for (let y = half; y < height - half; y++) {
    for (let x = half; x < width - half; x++) {
      const a = (y - half) * (width + 1) + x - half
      const b = a + side * (width + 1)
      free[y * width + x] = sums[b + side]! - sums[b]! - sums[a + side]! + sums[a]! === 0 ? 1 : 0
    }
  }
  return free
}

/** A first guess: the colours of the edge flow into the hole. */
export function spreadInwards({ width, height, colours, hole }: Canvas): void {
  const left = new Set<number>()
  for (let at = 0; at < hole.length; at++) if (hole[at]) left.add(at)
  while (left.size) {
    const done: [number, number, number, number][] = []
    for (const at of left) {
      const x = at % width
      let [count, r, g, b] = [0, 0, 0, 0]
      for (const other of [x > 0 ? at - 1 : -1, x < width - 1 ? at + 1 : -1, at - width, at + width]) {
        if (other < 0 || other >= width * height || left.has(other)) continue
        count++
        r += colours[other * 3]!
        g += colours[other * 3 + 1]!
        b += colours[other * 3 + 2]!
      }
      if (count) done.push([at, r / count, g / count, b / count])
    }
    if (!done.length) return
    for (const [at, r, g, b] of done) {
      colours[at * 3] = r
      colours[at * 3 + 1] = g
      colours[at * 3 + 2] = b
      left.delete(at)
    }
  }
}

export function enlarge(from: Canvas, to: Canvas): void {
  for (let channel = 0; channel < 3; channel++) {
    const plane = new Float32Array(from.width * from.height)
    for (let at = 0; at < plane.length; at++) plane[at] = from.colours[at * 3 + channel]!
    const large = stretchedValues(plane, from.width, from.height, to.width, to.height)
    for (let at = 0; at < large.length; at++) if (to.hole[at]) to.colours[at * 3 + channel] = large[at]!
  }
}

/** For every square that touches the hole, the middle of the square it takes after; −1 elsewhere. There is
 * none when nothing is free to be copied.
 */
export function startMap(
  canvas: Canvas,
  known: { canvas: Canvas; map: Int32Array } | null,
  random: Random,
): Int32Array | null {
  const { width, height, hole, free } = canvas
  const usable = Int32Array.from(free.keys()).filter((at) => free[at])
  if (!usable.length) return null
  const map = new Int32Array(width * height).fill(-1)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      let touches = false
      for (let dy = -half; dy <= half && !touches; dy++) {
        for (let dx = -half; dx <= half; dx++) {
          const [column, row] = [x + dx, y + dy]
          if (column >= 0 && row >= 0 && column < width && row < height && hole[row * width + column]) {
            touches = true
            break
          }
        }
      }
      if (!touches) continue
      let place = -1
      if (known) {
        const [scaleX, scaleY] = [width / known.canvas.width, height / known.canvas.height]
        const [oldX, oldY] = [
          Math.min(known.canvas.width - 1, Math.floor(x / scaleX)),
          Math.min(known.canvas.height - 1, Math.floor(y / scaleY)),
        ]
        const old = known.map[oldY * known.canvas.width + oldX]!
        if (old >= 0) {
          const column = Math.round(x + ((old % known.canvas.width) - oldX) * scaleX)
          const row = Math.round(y + (Math.floor(old / known.canvas.width) - oldY) * scaleY)
          if (column >= 0 && row >= 0 && column < width && row < height && free[row * width + column])
            place = row * width + column
        }
      }
      map[y * width + x] = place >= 0 ? place : usable[Math.floor(random() * usable.length)]!
    }
  }
  return map
}

function difference({ width, height, colours }: Canvas, x: number, y: number, place: number, limit: number): number {
  const [fromX, fromY] = [place % width, Math.floor(place / width)]
  let sum = 0
  for (let dy = -half; dy <= half; dy++) {
    const row = y + dy
    if (row < 0 || row >= height) continue
    for (let dx = -half; dx <= half; dx++) {
      const column = x + dx
      if (column < 0 || column >= width) continue
      const a = (row * width + column) * 3
      const b = ((fromY + dy) * width + fromX + dx) * 3
      const [r, g, l] = [
        colours[a]! - colours[b]!,
        colours[a + 1]! - colours[b + 1]!,
        colours[a + 2]! - colours[b + 2]!,
      ]
      sum += r * r + g * g + l * l
    }
    if (sum > limit) return sum
  }
  return sum
}

/** Good neighbours are mostly good for oneself too; now and then something farther away is better. */
export function search(canvas: Canvas, map: Int32Array, random: Random, sweeps: number): Float32Array {
  const { width, height, free } = canvas
  const costs = new Float32Array(map.length)
  for (let at = 0; at < map.length; at++) {
    if (map[at]! >= 0) costs[at] = difference(canvas, at % width, Math.floor(at / width), map[at]!, 1e9)
  }
  const attempt = (at: number, x: number, y: number, column: number, row: number) => {
    if (column < half || row < half || column >= width - half || row >= height - half) return
    const place = row * width + column
    if (!free[place] || place === map[at]) return
    const cost = difference(canvas, x, y, place, costs[at]!)
    if (cost >= costs[at]!) return
    costs[at] = cost
    map[at] = place
  }
  for (let sweep = 0; sweep < sweeps; sweep++) {
    const back = sweep % 2 === 1
    const step = back ? -1 : 1
    for (let index = 0; index < map.length; index++) {
      const at = back ? map.length - 1 - index : index
      if (map[at]! < 0) continue
      const x = at % width
      const y = Math.floor(at / width)
      const beside = x - step >= 0 && x - step < width ? map[at - step]! : -1
      if (beside >= 0) attempt(at, x, y, (beside % width) + step, Math.floor(beside / width))
      const above = y - step >= 0 && y - step < height ? map[at - step * width]! : -1
      if (above >= 0) attempt(at, x, y, above % width, Math.floor(above / width) + step)
      for (let reach = Math.max(width, height); reach > 1; reach *= 0.45) {
        const best = map[at]!
        const column = Math.round((best % width) + (random() * 2 - 1) * reach)
        attempt(at, x, y, column, Math.round(Math.floor(best / width) + (random() * 2 - 1) * reach))
      }
    }
  }
  return costs
}

/** Every pixel of the hole becomes the mean of what the squares over it propose; those that fit well count most. */
export function vote({ width, height, colours, hole }: Canvas, map: Int32Array, costs: Float32Array): void {
  const weights = costs.map((cost) => Math.exp(-cost * 2.2) + 1e-4)
  const next = new Float32Array(colours)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!hole[at]) continue
      let total = 0
      let r = 0
      let g = 0
      let b = 0
      for (let row = Math.max(0, y - half); row <= Math.min(height - 1, y + half); row++) {
        for (let column = Math.max(0, x - half); column <= Math.min(width - 1, x + half); column++) {
          const square = row * width + column
          const place = map[square]!
          if (place < 0) continue
          const from = (place + (y - row) * width + x - column) * 3
          const weight = weights[square]!
          total += weight
          r += colours[from]! * weight
          g += colours[from + 1]! * weight
          b += colours[from + 2]! * weight
        }
      }
      if (total > 0) {
        next[at * 3] = r / total
        next[at * 3 + 1] = g / total
        next[at * 3 + 2] = b / total
      }
    }
  }
  colours.set(next)
}
