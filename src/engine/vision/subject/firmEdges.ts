import type { CoarseMask } from '@/engine/vision/refinedMask'
import { softMeans, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { mix, smoothStep } from '@/platform/numbers'

/** Notches in the outline of skin and clothes are up to so deep, in shares of the picture's longer side. */
const notch = 1 / 640
/** So far around hair its outline stays as it is, in places of the coarse mask. */
const besideHair = 5

/** The mask with calm outlines of skin and clothes: leaves behind a cheek are no beard. */
export function withFirmEdges(
  mask: Uint8ClampedArray,
  width: number,
  height: number,
  hair: CoarseMask,
): Uint8ClampedArray {
  const reach = Math.max(1, Math.round(notch * Math.max(width, height)))
  const calm = softMeans(Float32Array.from(mask), width, height, reach)
  const near = windowMeans(hair.data, hair.width, hair.height, besideHair)
  const loose = stretched(near, hair.width, hair.height, width, height)
  return mask.map((value, at) =>
    value === calm[at]
      ? value
      : mix(255 * smoothStep(calm[at]! / 255, 0.28, 0.72), value, smoothStep(loose[at]!, 0.02, 0.15)),
  )
}
