import type { Scene } from '@/engine/vision/fill/material'
import { randomIntegers } from '@/engine/vision/randomIntegers'
import { softMeans } from '@/engine/vision/trained/colourFit'

/** Patches reach so far to each side. */
const half = 3
const rounds = 4
/** What lies closer than this, in shares of the longer side, always looks alike. */
const nearby = 1 / 15
/** Two ways that differ by less are the same. */
const apart = 4

/** Only what lies within such a share of the longer side from the hole counts, and plain ground hardly does. */
const [beside, plain] = [1 / 12, 3]

/** The surroundings are looked at in so many parts across and down. */
const across = 6

/** A way from one place to another. */
export type Offset = readonly [right: number, down: number]

/** How a picture repeats itself: the ways that lead most often from around its hole to a place that looks the same. */
export function offsetsIn({ width, height, colours, known, wanted }: Scene, most: number): Offset[] {
  const inside = softMeans(Float32Array.from(known), width, height, half)
  const near = softMeans(Float32Array.from(wanted), width, height, Math.round(beside * Math.max(width, height)))
  const [sources, places]: number[][] = [[], []]
  const isSource = new Uint8Array(known.length)
  for (let y = half; y < height - half; y++)
    for (let x = half, at = y * width + half; x < width - half; x++, at++)
      if (inside[at]! > 0.999) {
        isSource[at] = 1
        sources!.push(at)
        if (near[at]) places!.push(at)
      }
  const least = (nearby * Math.max(width, height)) ** 2
  const away = (one: number, other: number, best: number) => {
    if (((one % width) - (other % width)) ** 2 + (((one / width) | 0) - ((other / width) | 0)) ** 2 < least)
      return Infinity
    let sum = 0
    for (let y = -half; y <= half && sum < best; y++)
      for (let x = -half; x <= half; x++) {
        const [a, b] = [(one + y * width + x) * 3, (other + y * width + x) * 3]
        sum += (colours[a]! - colours[b]!) ** 2
        sum += (colours[a + 1]! - colours[b + 1]!) ** 2
        sum += (colours[a + 2]! - colours[b + 2]!) ** 2
      }
    return sum
  }
  const random = randomIntegers()
  const like = new Int32Array(known.length).fill(-1)
  const costs = new Float32Array(known.length).fill(Infinity)
  const attempt = (at: number, from: number) => {
    if (!isSource[from]) return
    const found = away(at, from, costs[at]!)
    if (found < costs[at]!) [costs[at], like[at]] = [found, from]
  }
  for (const at of places!) attempt(at, sources![random(sources!.length)]!)
  for (let round = 0; round < rounds; round++) {
    const way = round & 1 ? -1 : 1
    for (let index = 0; index < places!.length; index++) {
      const at = places![way > 0 ? index : places!.length - 1 - index]!
      if (like[at - way]! >= 0) attempt(at, like[at - way]! + way)
      if (like[at - way * width]! >= 0) attempt(at, like[at - way * width]! + way * width)
      for (let reach = Math.max(width, height) >> 1; reach > 1; reach >>= 1) {
        const from = like[at]! < 0 ? at : like[at]!
        const x = (from % width) + random(2 * reach + 1) - reach
        const y = ((from / width) | 0) + random(2 * reach + 1) - reach
        if (x >= half && y >= half && x < width - half && y < height - half) attempt(at, y * width + x)
      }
    }
  }
  // What stands out beside the hole has to go on in it; into a sky all ways lead.
  const light = Float32Array.from(known, (_, at) => colours[at * 3 + 1]!)
  const [mean, squares] = [light, light.map((value) => value * value)].map((plane) =>
    softMeans(plane, width, height, half),
  )
  const weightOf = (at: number) => near[at]! * (plain + Math.sqrt(Math.max(0, squares![at]! - mean![at]! ** 2)))
  const [wide, high] = [2 * width + 1, 2 * height + 1]
  const found: Offset[] = []
  const addFrom = (some: readonly number[], count: number) => {
    const votes = new Float32Array(wide * high)
    for (const at of some) {
      if (like[at]! < 0) continue
      const right = (like[at]! % width) - (at % width)
      const down = Math.floor(like[at]! / width) - Math.floor(at / width)
      const weight = weightOf(at)
      votes[(down + height) * wide + right + width]! += weight
      // What leads there leads back as well.
      votes[(height - down) * wide + width - right]! += weight
    }
    const soft = softMeans(votes, wide, high, 1)
    for (let left = count; left > 0; ) {
      let best = 0
      for (let at = 1; at < soft.length; at++) if (soft[at]! > soft[best]!) best = at
      if (!soft[best]) return
      const [x, y] = [best % wide, Math.floor(best / wide)]
      for (let row = Math.max(0, y - apart + 1); row < Math.min(high, y + apart); row++)
        soft.fill(0, row * wide + Math.max(0, x - apart + 1), row * wide + Math.min(wide, x + apart))
      const [right, down] = [x - width, y - height]
      if (found.some(([x, y]) => Math.max(Math.abs(x - right), Math.abs(y - down)) < apart)) continue
      found.push([right, down])
      left--
    }
  }
  addFrom(places!, most / 2)
  // A trunk meets the hole in one place only, where the ways along it are the best.
  const parts = new Map<number, number[]>()
  for (const at of places!) {
    const part = Math.floor(((at % width) * across) / width) * across + Math.floor((at * across) / known.length)
    parts.set(part, [...(parts.get(part) ?? []), at])
  }
  for (const part of parts.values()) addFrom(part, most / 2 / parts.size)
  return found
}
