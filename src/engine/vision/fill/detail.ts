import { inSize, type Scene, type Seen, seenSide } from '@/engine/vision/fill/material'
import { randomIntegers } from '@/engine/vision/randomIntegers'

/** Patches reach so far to each side in what the network sees, and lie so far apart. */
const [half, step] = [2, 2]
const rounds = 5
/** So many values around a place are compared. */
const steps = Array.from(
  { length: (2 * half + 1) ** 2 },
  (_, index) => (Math.floor(index / (2 * half + 1)) - half) * seenSide + (index % (2 * half + 1)) - half,
)

/**
 * What the network thinks of a hole, at the photo's own sharpness: its finer detail and its grain come from places of the photo
 * that look alike in the network's size.
 */
export function detailed(
  { width, height, colours, wanted }: Scene,
  { known, wanted: hole }: Seen,
  thought: Float32Array[],
): Float32Array {
  const soft = inSize(thought, width, height)
  const like = likePlaces(thought, known, hole)
  if (!like) return soft
  const result = soft.slice()
  const [across, down] = [width / seenSide, height / seenSide]
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor(y / down / step) * step
    for (let x = 0; x < width; x++, at++) {
      if (!wanted[at]) continue
      const place = row * seenSide + Math.floor(x / across / step) * step
      const from = like[place]!
      if (from < 0) continue
      const column = x + Math.round(((from % seenSide) - (place % seenSide)) * across)
      const line = y + Math.round((Math.floor(from / seenSide) - Math.floor(place / seenSide)) * down)
      if (column < 0 || line < 0 || column >= width || line >= height) continue
      const source = (line * width + column) * 3
      for (let c = 0; c < 3; c++) result[at * 3 + c]! += colours[source + c]! - soft[source + c]!
    }
  }
  return result
}

/** For every second place of a hole the one in the photo that looks most like it; null where the photo shows nothing. */
function likePlaces(thought: Float32Array[], known: Uint8Array, hole: Uint8Array): Int32Array | null {
  const [red, green, blue] = thought as [Float32Array, Float32Array, Float32Array]
  const isSource = new Uint8Array(known.length)
  const [sources, places]: number[][] = [[], []]
  for (let y = half; y < seenSide - half; y++)
    for (let x = half, at = y * seenSide + x; x < seenSide - half; x++, at++) {
      if (steps.every((one) => known[at + one])) {
        isSource[at] = 1
        sources!.push(at)
      }
      const isNear = hole[at] || hole[at + 1] || hole[at + seenSide] || hole[at + seenSide + 1]
      if (x % step === 0 && y % step === 0 && isNear) places!.push(at)
    }
  if (!sources!.length) return null
  const away = (at: number, from: number, most: number) => {
    let sum = 0
    for (let index = 0; index < steps.length && sum < most; index++) {
      const one = at + steps[index]!
      const other = from + steps[index]!
      sum += (red[one]! - red[other]!) ** 2 + (green[one]! - green[other]!) ** 2 + (blue[one]! - blue[other]!) ** 2
    }
    return sum
  }
  const random = randomIntegers()
  const like = new Int32Array(known.length).fill(-1)
  const costs = new Float32Array(known.length)
  for (const at of places!) {
    like[at] = sources![random(sources!.length)]!
    costs[at] = away(at, like[at]!, Infinity)
  }
  const attempt = (at: number, from: number) => {
    if (from < 0 || !isSource[from]) return
    const found = away(at, from, costs[at]!)
    if (found < costs[at]!) [costs[at], like[at]] = [found, from]
  }
  for (let round = 0; round < rounds; round++) {
    const way = round % 2 ? -step : step
    for (let index = 0; index < places!.length; index++) {
      const at = places![way > 0 ? index : places!.length - 1 - index]!
      for (const next of [way, way * seenSide]) if (like[at - next]! >= 0) attempt(at, like[at - next]! + next)
      for (let reach = seenSide >> 1; reach > 1; reach >>= 1) {
        const x = (like[at]! % seenSide) + random(2 * reach + 1) - reach
        const y = Math.floor(like[at]! / seenSide) + random(2 * reach + 1) - reach
        if (x >= half && y >= half && x < seenSide - half && y < seenSide - half) attempt(at, y * seenSide + x)
      }
    }
  }
  return like
}
