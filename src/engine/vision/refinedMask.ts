import { resized } from '@/engine/vision/sampling'
import { colourWindows, fittedMask, planesOf, stretched } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** A coarse mask over a whole picture, values from 0 to 1. */
export interface CoarseMask {
  width: number
  height: number
  data: Float32Array
}

/** The edges are fitted at this size, and the fit is then applied to every pixel. */
const guideSide = 640
/** How far a coarse edge may lie from the real one, in pixels of the guide. */
const reach = 8
/** Colours that differ by less than about a hundredth are one surface. */
const smoothness = 1e-4
/** What the fit leaves this close to nothing or all becomes nothing or all. */
const haze = 0.08

/** Fits a coarse mask to the edges of the picture: hair and fingers get their soft outline that way. */
export function refinedMask(picture: Pixels, mask: CoarseMask): Uint8ClampedArray {
  const scale = Math.min(1, guideSide / Math.max(picture.width, picture.height))
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  const fitted = colourWindows(planesOf(resized(picture, width, height)), reach, smoothness)
  return fittedMask(picture, fitted(stretched(mask.data, mask.width, mask.height, width, height)), haze, 1 - haze)
}
