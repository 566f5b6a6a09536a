import { type Copy, type Filling, leastBetween, leastLikeness } from '@/engine/vision/fill/copies'
import { sourceOf } from '@/engine/vision/fill/fitted'
import { halved } from '@/engine/vision/fill/likeness'
import type { Seen } from '@/engine/vision/fill/material'
import { softMeans, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { clamp } from '@/platform/numbers'

/** Light changes over longer ways than this, in pixels of a quarter of the size. */
const lightReach = 16
/** What differs by more at the edge of the hole is no other light or shade, but something else. */
const mostAway = 0.15
/** From inside the hole its edge is seen so far, in pixels of half the size, each time by so much less. */
const [edgeReaches, fainter] = [[1, 3, 9, 27], 20]

/** The picture with the copies in the hole, in the light that falls there. What they fill counts as known. */
export function laid({ colours, known, wanted }: Seen, fillings: readonly Filling[], side: number): Seen {
  const quarter = side / 4
  const sums = colours.map((plane) => new Float32Array(plane.length))
  const weights = new Float32Array(known.length)
  const found = new Float32Array(3)
  for (const { copy, places } of fillings) {
    const part = new Float32Array(quarter * quarter)
    for (const at of places) part[at] = 1
    // It reaches a little out of its part: into others that don't reach its edge, and out of the hole to be compared there.
    const soft = windowMeans(part, quarter, quarter, 2).map((value, at) =>
      Math.max(value, copy.fits[at]! > leastBetween ? 0.001 : 0),
    )
    const share = stretched(soft, quarter, quarter, side, side)
    const lighter = lightBetween(copy, colours, known, side)
    for (let at = 0; at < known.length; at++) {
      const weight = share[at]! ** 2
      if (
        !weight ||
        !coloursAt(sourceOf(copy.shift, at % side, Math.floor(at / side), side), colours, known, side, found)
      )
        continue
      weights[at]! += weight
      for (let channel = 0; channel < 3; channel++)
        sums[channel]![at]! += weight * found[channel]! * lighter[channel]![at]!
    }
  }
  const isFound = Uint8Array.from(weights, (weight, at) => (weight && !known[at] ? 1 : 0))
  const isLikeCopy = (at: number) =>
    colours.every((plane, channel) => Math.abs(plane[at]! - sums[channel]![at]! / weights[at]!) < mostAway)
  const edge = Uint8Array.from(weights, (weight, at) => (weight > 0.01 && known[at] && isLikeCopy(at) ? 1 : 0))
  return {
    colours: colours.map((plane, channel) => {
      const copied = sums[channel]!.map((sum, at) => (weights[at] ? sum / weights[at]! : 0))
      const away = plane.map((value, at) => (edge[at] ? value - copied[at]! : 0))
      const more = continued(away, edge, side)
      return plane.map((value, at) => (isFound[at] ? clamp(copied[at]! + more[at]!) : value))
    }),
    known: known.map((isKnown, at) => isKnown | isFound[at]!),
    wanted: wanted.map((isWanted, at) => isWanted & (1 - isFound[at]!)),
  }
}

/** Differences at the edge of the hole go on into it and fade: else bricks are cut in two along it. */
function continued(values: Float32Array, known: Uint8Array, side: number): Float32Array {
  const half = side / 2
  const [small, shares] = [halved(values, side), halved(known, side)]
  const [sum, weight] = [new Float32Array(small.length), new Float32Array(small.length).fill(1e-9)]
  for (const [index, reach] of edgeReaches.entries()) {
    const [near, share] = [softMeans(small, half, half, reach), softMeans(shares, half, half, reach)]
    for (let at = 0; at < sum.length; at++) {
      sum[at]! += near[at]! / fainter ** index
      weight[at]! += share[at]! / fainter ** index
    }
  }
  const means = sum.map((value, at) => value / weight[at]!)
  return stretched(means, half, half, side, side)
}

/** Writes the colours between four places to `found`, if all four are known. */
function coloursAt(
  [x, y]: readonly [number, number],
  colours: readonly Float32Array[],
  known: Uint8Array,
  side: number,
  found: Float32Array,
): boolean {
  const [column, row] = [Math.floor(x), Math.floor(y)]
  if (!(column >= 0 && row >= 0 && column < side - 1 && row < side - 1)) return false
  const at = row * side + column
  if (!known[at] || !known[at + 1] || !known[at + side] || !known[at + side + 1]) return false
  const [tx, ty] = [x - column, y - row]
  for (let channel = 0; channel < 3; channel++) {
    const plane = colours[channel]!
    const above = plane[at]! * (1 - tx) + plane[at + 1]! * tx
    const below = plane[at + side]! * (1 - tx) + plane[at + side + 1]! * tx
    found[channel] = above * (1 - ty) + below * ty
  }
  return true
}

/** How much lighter each place is than the one it is copied from, told by the nearest places around the hole. */
function lightBetween({ shift, fits }: Copy, colours: readonly Float32Array[], known: Uint8Array, side: number) {
  const quarter = side / 4
  const found = new Float32Array(3)
  const empty = () => colours.map(() => new Float32Array(fits.length))
  const [here, there] = [empty(), empty()]
  for (let at = 0; at < fits.length; at++) {
    const [x, y] = [(at % quarter) * 4, Math.floor(at / quarter) * 4]
    if (fits[at]! < leastLikeness || !known[y * side + x]) continue
    if (!coloursAt(sourceOf(shift, x, y, side), colours, known, side, found)) continue
    for (let channel = 0; channel < 3; channel++) {
      here[channel]![at] = colours[channel]![y * side + x]!
      there[channel]![at] = found[channel]!
    }
  }
  const means = (plane: Float32Array) => softMeans(plane, quarter, quarter, lightReach)
  return here.map((plane, channel) => {
    const [lit, from] = [means(plane), means(there[channel]!)]
    const lighter = lit.map((sum, at) => clamp((sum + 1e-6) / (from[at]! + 1e-6), 0.5, 2))
    return stretched(lighter, quarter, quarter, side, side)
  })
}
