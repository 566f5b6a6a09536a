import { seenSide } from '@/engine/vision/fill/material'
import { windowMeans } from '@/engine/vision/trained/colourFit'

/** Patches are compared in a copy so many times smaller, and reach so far to each side there. */
const [smaller, half] = [4, 2]
export const strangeSide = seenSide / smaller
const across = 2 * half + 1
const full = across ** 2 * 3
/** Coming from the other end of the picture counts as so much of a difference in colour, from 0 to 1. */
const heightCost = 0.08

/** How far the parts of a fill lie from anything that the picture shows, from 0 to 1. */
interface Strangeness {
  /** In a copy of `strangeSide`; 0 outside of the hole. */
  places: Float32Array
  mean: number
}

/** Finds what a fill shows and the picture does not: an animal in an office, a sign on a wall. */
export function strangenessIn(known: Uint8Array, wanted: Uint8Array) {
  const [shown, hole] = [small(known).map((value) => (value > 0.999 ? 1 : 0)), small(wanted)]
  const isShown = windowMeans(shown, strangeSide, strangeSide, half).map((value) => (value > 0.999 ? 1 : 0))
  const isSource = new Uint8Array(shown.length)
  const [sources, places]: number[][] = [[], []]
  for (let y = half; y < strangeSide - half; y++)
    for (let x = half, at = y * strangeSide + x; x < strangeSide - half; x++, at++)
      if (isShown[at]) {
        isSource[at] = 1
        // Those between are found as neighbours.
        if ((x + y) % 2) sources!.push(at)
      } else if (hole[at] && y % 2 === 0 && x % 2 === 0) places!.push(at)
  const steps = Array.from(
    { length: across ** 2 },
    (_, index) => ((Math.floor(index / across) - half) * strangeSide + (index % across) - half) * 3,
  )

  return (colours: Float32Array[]): Strangeness => {
    const seen = together(colours.map(small))
    const [sums, counts] = [new Float32Array(hole.length), new Float32Array(hole.length)]
    let total = 0
    let last = 0
    const away = (at: number, from: number, most: number) => {
      const down = (((at / strangeSide) | 0) - ((from / strangeSide) | 0)) / strangeSide
      let sum = full * (heightCost * down) ** 2
      for (let index = 0; index < steps.length && sum < most; index++) {
        const one = at * 3 + steps[index]!
        const other = from * 3 + steps[index]!
        const red = seen[one]! - seen[other]!
        const green = seen[one + 1]! - seen[other + 1]!
        const blue = seen[one + 2]! - seen[other + 2]!
        sum += red * red + green * green + blue * blue
      }
      return sum
    }
    for (const at of places!) {
      // What fits the place beside it mostly fits here, too, which makes the others short work.
      let least = Infinity
      if (isSource[last + 2]) {
        last += 2
        least = away(at, last, least)
      }
      for (const from of sources!) {
        const found = away(at, from, least)
        if (found < least) [least, last] = [found, from]
      }
      const strange = sources!.length ? Math.sqrt(least / full) : 1
      total += strange
      for (const step of steps) {
        sums[at + step / 3]! += strange
        counts[at + step / 3]!++
      }
    }
    return {
      places: sums.map((sum, at) => (hole[at] ? sum / Math.max(1, counts[at]!) : 0)),
      mean: places!.length ? total / places!.length : 0,
    }
  }
}

export function small(values: Float32Array | Uint8Array): Float32Array {
  const result = new Float32Array(strangeSide ** 2)
  for (let at = 0; at < values.length; at++)
    result[Math.floor(at / seenSide / smaller) * strangeSide + Math.floor((at % seenSide) / smaller)]! +=
      values[at]! / smaller ** 2
  return result
}

function together(planes: Float32Array[]): Float32Array {
  const result = new Float32Array(planes[0]!.length * 3)
  for (const [channel, plane] of planes.entries())
    for (let at = 0; at < plane.length; at++) result[at * 3 + channel] = plane[at]!
  return result
}
