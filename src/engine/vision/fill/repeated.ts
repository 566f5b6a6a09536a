import { copyOf, fillingsOf } from '@/engine/vision/fill/copies'
import { fitted, isPlane, repeatedly } from '@/engine/vision/fill/fitted'
import { laid } from '@/engine/vision/fill/laid'
import { halved, halvedKnown } from '@/engine/vision/fill/likeness'
import type { Seen } from '@/engine/vision/fill/material'
import { stepsAround } from '@/engine/vision/fill/periods'
import { softMeans, windowMeans } from '@/engine/vision/trained/colourFit'

/** Into smaller holes the network goes on by itself. */
const leastHole = 0.01
/** What changes over longer ways is light, the rest is a pattern, in pixels of half the size. */
const lightReach = 20
/** So many places tell how the surroundings are laid on themselves. */
const mostPlaces = 2000
/** From one window to the next, and on to the sixth. */
const repetitions = [1, 2, 3, 4, 5, 6]

/**
 * Walls of bricks, tiles, fences and rows of windows go on as themselves, one or several steps further, also in perspective:
 * the network can't count. What is found so counts as known. Null where nothing repeats.
 */
export function repeated(seen: Seen, side: number): Seen | null {
  const [half, quarter] = [side / 2, side / 4]
  const known = halvedKnown(seen.known, side)
  const few = halvedKnown(known, half)
  const open = halved(halved(seen.wanted, side), half)
  const hole = placesIn(open, (value) => value > 0)
  if (hole.length < leastHole * few.length) return null

  const near = windowMeans(open, quarter, quarter, Math.round(4 + Math.sqrt(hole.length) / 3))
  const ring = placesIn(near, (value, at) => value > 0 && few[at] === 1)
  if (!ring.length) return null
  const detail = detailOf(seen.colours, known, side)
  const steps = stepsAround(halved(detail, half), few, ring, hole, quarter)
  const every = Math.ceil(ring.length / mostPlaces)
  const places = ring
    .filter((_, index) => index % every === 0)
    .map((at) => Math.floor(at / quarter) * 2 * half + (at % quarter) * 2)
  const shifts = steps.flatMap(({ right, below, x, y, isNext }) => {
    const shift = fitted({ right: right * 2, below: below * 2, x: x * 2, y: y * 2 }, places, detail, known, half)
    return isNext ? repetitions.map((times) => repeatedly(shift, times)) : [shift]
  })
  const copies = shifts.filter(isPlane).map((shift) => copyOf(shift, detail, known, half))
  const fillings = copies.length ? fillingsOf(hole, copies) : []
  return fillings.length ? laid(seen, fillings, side) : null
}

function placesIn(plane: Float32Array, isMeant: (value: number, at: number) => boolean): number[] {
  const places: number[] = []
  for (let at = 0; at < plane.length; at++) if (isMeant(plane[at]!, at)) places.push(at)
  return places
}

/** How much lighter or darker each place is than what is around it, in half the size. */
function detailOf(colours: readonly Float32Array[], known: Uint8Array, side: number): Float32Array {
  const small = colours.map((plane) => halved(plane, side))
  const grey = Float32Array.from(known, (isKnown, at) =>
    isKnown ? small.reduce((sum, plane) => sum + plane[at]! / 3, 0) : 0,
  )
  const usual = softMeans(grey, side / 2, side / 2, lightReach)
  const share = softMeans(Float32Array.from(known), side / 2, side / 2, lightReach)
  return grey.map((value, at) => (known[at] ? value - usual[at]! / share[at]! : 0))
}
