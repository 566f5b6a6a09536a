import type { MarkedPart } from '@/engine/vision/fill/erase'
import { resized } from '@/engine/vision/sampling'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Strokes of letters are at most so wide, in shares of the longer side. */
const widestStroke = 0.012
/** How much letters differ from what they stand on, from 0 to 1. */
const leastContrast = 0.09

/**
 * Narrows marks to the writing under them: what stands out against its close surroundings, and in thin strokes. Marks
 * without any stay as they are, since the person sees something there.
 */
export function writingIn(picture: Pixels, { width, height, values }: MarkedPart): MarkedPart {
  const small = resized(picture, width, height).data
  const longer = Math.max(width, height)
  const reach = Math.max(2, Math.round(widestStroke * longer))
  const marked = values.map((value) => (value > 0.3 ? 1 : 0))
  const differs = new Float32Array(width * height)
  for (let channel = 0; channel < 3; channel++) {
    const plane = Float32Array.from({ length: width * height }, (_, at) => small[at * 4 + channel]! / 255)
    const around = windowMeans(windowMeans(plane, width, height, reach), width, height, reach)
    for (let at = 0; at < differs.length; at++)
      differs[at] = Math.max(differs[at]!, Math.abs(plane[at]! - around[at]!) * marked[at]!)
  }
  const letters = differs.map((value) => (value > leastContrast ? 1 : 0))
  // The soft edge and the shadow of letters belong to them.
  const grown = windowMeans(letters, width, height, Math.max(1, Math.round(longer * 0.0015)))
  const result = grown.map((value, at) => (value > 0.05 && marked[at] ? 1 : 0))
  return { width, height, values: result.some((value) => value > 0) ? result : values }
}
