import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { colourWindows, fittedMask, planesOf, stretched } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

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

/** The part of a coarse mask that lies in a box of the picture, `width` × `height` places large. */
export function coarsePart(mask: CoarseMask, picture: Pixels, part: Box, width: number, height: number): Float32Array {
  const scale = mask.width / picture.width
  const values = new Float32Array(width * height)
  for (let y = 0, at = 0; y < height; y++) {
    const v = clamp((part.y + ((y + 0.5) * part.height) / height) * scale - 0.5, 0, mask.height - 1)
    const [upper, down] = [Math.floor(v), v % 1]
    const lower = Math.min(mask.height - 1, upper + 1)
    for (let x = 0; x < width; x++, at++) {
      const u = clamp((part.x + ((x + 0.5) * part.width) / width) * scale - 0.5, 0, mask.width - 1)
      const [left, across] = [Math.floor(u), u % 1]
      const right = Math.min(mask.width - 1, left + 1)
      const row = (start: number) => mask.data[start + left]! * (1 - across) + mask.data[start + right]! * across
      values[at] = row(upper * mask.width) * (1 - down) + row(lower * mask.width) * down
    }
  }
  return values
}
