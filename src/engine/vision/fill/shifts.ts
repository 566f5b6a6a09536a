import { differenceOf, type Ground } from '@/engine/vision/fill/ground'

/** Numbers from 0 to 1. */
export type Random = () => number

/** Where something that looks alike stands, seen from any place. */
export interface Shift {
  x: number
  y: number
}

const half = 2
const sweeps = 4

/**
 * The ways on which a picture repeats itself: along a wall, from slat to slat, from cloud to cloud. For every place of
 * the picture the most similar other one is searched; the ways that many of them share are the ones worth copying by.
 */
export function commonShifts(ground: Ground, random: Random, count: number): Shift[] {
  const { width, height } = ground
  const nearest = nearestLikes(ground, random)
  const [across, down] = [2 * width + 1, 2 * height + 1]
  const votes = new Float32Array(across * down)
  for (let at = 0; at < nearest.length; at++) {
    if (nearest[at]! < 0) continue
    const x = (nearest[at]! % width) - (at % width)
    const y = Math.floor(nearest[at]! / width) - Math.floor(at / width)
    // What lies one way from here lies the other way from there.
    votes[(y + height) * across + x + width]! += 1
    votes[(height - y) * across + width - x]! += 1
  }
  const summed = new Float32Array(votes.length)
  for (let y = 1; y < down - 1; y++)
    for (let x = 1; x < across - 1; x++) {
      const at = y * across + x
      if (!votes[at]) continue
      let sum = 0
      for (let dy = -1; dy <= 1; dy++) for (let dx = -1; dx <= 1; dx++) sum += votes[at + dy * across + dx]!
      summed[at] = sum + votes[at]! * 0.01
    }
  const peaks: { at: number; votes: number }[] = []
  for (let y = 1; y < down - 1; y++)
    for (let x = 1; x < across - 1; x++) {
      const at = y * across + x
      const own = summed[at]!
      if (own < 3) continue
      let highest = true
      for (let dy = -1; dy <= 1 && highest; dy++)
        for (let dx = -1; dx <= 1; dx++) if (summed[at + dy * across + dx]! > own) highest = false
      if (highest) peaks.push({ at, votes: own })
    }
  return peaks
    .sort((one, other) => other.votes - one.votes || one.at - other.at)
    .slice(0, count)
    .map(({ at }) => ({ x: (at % across) - width, y: Math.floor(at / across) - height }))
}

/** For each place the middle of the most similar square that is not just beside it; −1 where the picture is closed. */
function nearestLikes({ width, height, colours, closed }: Ground, random: Random): Int32Array {
  const free = openSquares(closed, width, height)
  const places = Int32Array.from(free.keys()).filter((at) => free[at])
  const apart = Math.max(4, Math.max(width, height) / 14) ** 2
  const best = new Int32Array(width * height).fill(-1)
  const costs = new Float32Array(width * height).fill(1e9)
  const compare = (at: number, other: number) => {
    if (other < 0 || other >= free.length || !free[other] || other === best[at]) return
    const [dx, dy] = [(at % width) - (other % width), Math.floor(at / width) - Math.floor(other / width)]
    if (dx * dx + dy * dy < apart) return
    const limit = costs[at]!
    let sum = 0
    for (let y = -half; y <= half; y++) {
      const row = y * width
      for (let x = -half; x <= half; x += 2) sum += differenceOf(colours, at + row + x, other + row + x)
      if (sum >= limit) return
    }
    costs[at] = sum
    best[at] = other
  }
  if (!places.length) return best
  for (const at of places) compare(at, places[Math.floor(random() * places.length)]!)
  for (let sweep = 0; sweep < sweeps; sweep++) {
    const step = sweep % 2 ? -1 : 1
    for (let index = 0; index < places.length; index++) {
      const at = places[step > 0 ? index : places.length - 1 - index]!
      const [beside, above] = [best[at - step]!, best[at - step * width]!]
      if (beside >= 0) compare(at, beside + step)
      if (above >= 0) compare(at, above + step * width)
      const around = best[at]! < 0 ? places[Math.floor(random() * places.length)]! : best[at]!
      for (let reach = Math.max(width, height) / 2; reach > 1; reach *= 0.4) {
        const x = Math.round((around % width) + (random() * 2 - 1) * reach)
        const y = Math.round(Math.floor(around / width) + (random() * 2 - 1) * reach)
        if (x >= 0 && y >= 0 && x < width && y < height) compare(at, y * width + x)
      }
    }
  }
  return best
}

/** 1 in the middle of each square that lies whole in the open part of the picture. */
function openSquares(closed: Uint8Array, width: number, height: number): Uint8Array {
  const free = new Uint8Array(closed.length)
  for (let y = half; y < height - half; y++) {
    for (let x = half; x < width - half; x++) {
      let open = 1
      for (let dy = -half; dy <= half && open; dy++)
        for (let dx = -half; dx <= half; dx++) if (closed[(y + dy) * width + x + dx]) open = 0
      free[y * width + x] = open
    }
  }
  return free
}
