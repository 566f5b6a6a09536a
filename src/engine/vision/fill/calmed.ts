import type { Seen } from '@/engine/vision/fill/material'
import { softMeans } from '@/engine/vision/trained/colourFit'

/** Detail is compared in so many sizes, in pixels of the painted square. */
const sizes = [1, 2, 4, 8, 16]
/** With what the photo shows within so much of the hole. */
const nearby = 24

/**
 * The network paints everything in focus, but behind people much is out of focus. What it painted gets no more detail than
 * the photo has beside it.
 */
export function calmed(
  painted: Float32Array[],
  { known, wanted }: Pick<Seen, 'known' | 'wanted'>,
  side: number,
): Float32Array[] {
  const means = (plane: Float32Array, reach: number) => softMeans(plane, side, side, reach)
  const near = means(Float32Array.from(wanted), nearby)
  const beside = known.map((isKnown, at) => (isKnown && near[at]! > 0 ? 1 : 0))
  if (!beside.includes(1)) return painted

  const result = painted.map((plane) => new Float32Array(plane.length))
  let rest = painted
  for (const size of sizes) {
    const coarse = rest.map((plane) => means(plane, size))
    const detail = rest.map((plane, channel) => plane.map((value, at) => value - coarse[channel]![at]!))
    // Single strong edges count little.
    const strength = (part: Uint8Array) => {
      let [sum, count] = [0, 0]
      for (let at = 0; at < part.length; at += 3) {
        if (!part[at]) continue
        sum += Math.sqrt(detail.reduce((all, plane) => all + Math.abs(plane[at]!), 0))
        count++
      }
      return (sum / Math.max(1, count)) ** 2
    }
    const share = Math.min(1, strength(beside) / (strength(wanted) + 1e-6))
    for (const [channel, plane] of detail.entries())
      for (let at = 0; at < plane.length; at++) result[channel]![at]! += share * plane[at]!
    rest = coarse
  }
  return painted.map((plane, channel) =>
    plane.map((value, at) => (known[at] ? value : result[channel]![at]! + rest[channel]![at]!)),
  )
}
