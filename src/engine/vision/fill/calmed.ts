import type { Seen } from '@/engine/vision/fill/material'
import { softMeans } from '@/engine/vision/trained/colourFit'

/** Detail is compared in so many sizes, in pixels of the painted square. */
const sizes = [1, 2, 4, 8, 16]
/** A place may have so much more detail than the photo has around it: things may stand there, too. */
const allowed = 1.3
/** The photo is looked at within so much of each place, and in the middle of large holes within more. */
const [nearby, farther] = [20, 80]

/**
 * The network paints everything in focus, but behind people much is out of focus. What it painted gets hardly more detail
 * than the photo has on that side of it.
 */
export function calmed(
  painted: Float32Array[],
  { known, wanted }: Pick<Seen, 'known' | 'wanted'>,
  side: number,
): Float32Array[] {
  const means = (plane: Float32Array, reach: number) => softMeans(plane, side, side, reach)
  const within = (part: Uint8Array) => {
    const seen = Float32Array.from(part)
    const [near, far] = [means(seen, nearby), means(seen, farther)]
    return (plane: Float32Array) => {
      const inside = plane.map((value, at) => value * part[at]!)
      const [close, wide] = [means(inside, nearby), means(inside, farther)]
      return close.map((sum, at) => (sum + wide[at]! / 100) / (near[at]! + far[at]! / 100 + 1e-6))
    }
  }
  const [photo, hole] = [within(known), within(wanted)]

  const result = painted.map((plane) => new Float32Array(plane.length))
  let rest = painted
  for (const size of sizes) {
    const coarse = rest.map((plane) => means(plane, size))
    const detail = rest.map((plane, channel) => plane.map((value, at) => value - coarse[channel]![at]!))
    // Single strong edges count little.
    const strength = detail[0]!.map((_, at) => Math.sqrt(detail.reduce((all, plane) => all + Math.abs(plane[at]!), 0)))
    const [usual, own] = [photo(strength), hole(strength)]
    for (const [channel, plane] of detail.entries())
      for (let at = 0; at < plane.length; at++)
        if (!known[at])
          result[channel]![at]! += Math.min(1, (allowed * usual[at]!) / (own[at]! + 1e-6)) ** 2 * plane[at]!
    rest = coarse
  }
  return painted.map((plane, channel) =>
    plane.map((value, at) => (known[at] ? value : result[channel]![at]! + rest[channel]![at]!)),
  )
}
