import type { MarkedPart } from '@/engine/vision/fill/material'
import { titleIn } from '@/engine/vision/fill/title'
import { resized } from '@/engine/vision/sampling'
import { softMeans, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Strokes of letters are at most so wide, in shares of the longer side. */
const widestStroke = 0.012
/** How much letters differ from what they stand on, from 0 to 1. */
const leastContrast = 0.09
/** Letters can have an outline in another colour, at most so wide. */
const outline = 0.003

/**
 * Narrows marks to the writing under them: what stands out against its close surroundings, and in thin strokes. Marks
 * without any stay as they are, since the person sees something there.
 */
export function writingIn(picture: Pixels, { width, height, values }: MarkedPart): MarkedPart {
  const small = resized(picture, width, height).data
  const longer = Math.max(width, height)
  const reach = Math.max(2, Math.round(widestStroke * longer))
  const marked = values.map((value) => (value > 0.3 ? 1 : 0))
  const title = titleIn(small, marked, width, height, reach)
  if (title) {
    const rim = windowMeans(title, width, height, Math.max(2, Math.round(longer * outline)))
    return { width, height, values: rim.map((value, at) => (value > 0 && marked[at] ? 1 : 0)) }
  }
  const differences = [0, 1, 2].map((channel) => {
    const plane = Float32Array.from({ length: width * height }, (_, at) => small[at * 4 + channel]! / 255)
    const around = softMeans(plane, width, height, reach)
    return plane.map((value, at) => (value - around[at]!) * marked[at]!)
  })
  // All letters differ alike, mostly brighter or mostly darker; an eye or a nostril between them does not.
  const strength = (at: number) => Math.hypot(differences[0]![at]!, differences[1]![at]!, differences[2]![at]!)
  const ink = differences.map((plane) => plane.reduce((sum, value, at) => sum + value * strength(at), 0))
  const length = Math.hypot(...ink) || 1
  const inked = marked.map((_, at) =>
    differences.reduce((sum, plane, channel) => sum + (plane[at]! * ink[channel]!) / length, 0) > leastContrast ? 1 : 0,
  )
  const near = windowMeans(inked, width, height, Math.max(1, Math.round(longer * outline)))
  const letters = inked.map((value, at) => (value || (near[at]! > 0 && strength(at) > 1.5 * leastContrast) ? 1 : 0))
  // The soft edge and the shadow of letters belong to them.
  const grown = windowMeans(letters, width, height, Math.max(1, Math.round(longer * 0.0015)))
  const result = grown.map((value, at) => (value > 0.05 && marked[at] ? 1 : 0))
  return { width, height, values: result.some((value) => value > 0) ? result : values }
}
