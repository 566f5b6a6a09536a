import type { VintageCamCropRatio, VintageCamCropRect } from '@/funnel_vintagecam/shots/editRecords'
import { clamp } from '@/platform/numbers'

/** Width over height; none for the picture's own. */
const ratios: Readonly<Record<VintageCamCropRatio, number | null>> = {
  original: null,
  square: 1,
  fourFive: 4 / 5,
  threeFour: 3 / 4,
  twoThree: 2 / 3,
  fourThree: 4 / 3,
  sixteenNine: 16 / 9,
  nineSixteen: 9 / 16,
}

/** A part of a picture is measured in its shares; `shape` is the picture's width over its height. */
export const cropAspect = (ratio: VintageCamCropRatio, shape: number): number => ratios[ratio] ?? shape

/** Width over height of such a part, as one sees it. */
export const aspectOf = ({ left, top, right, bottom }: VintageCamCropRect, shape: number): number =>
  ((right - left) / (bottom - top)) * shape

/** No side may get shorter than this share of the picture's shorter one. */
const least = 0.12

export type VintageCamCropCorner = 'topLeft' | 'topRight' | 'bottomLeft' | 'bottomRight'
export const cropCorners: readonly VintageCamCropCorner[] = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight']

/** The largest part in this ratio, in the middle. */
export function fullCrop(aspect: number, shape: number): VintageCamCropRect {
  const [width, height] = [Math.min(1, aspect / shape), Math.min(1, shape / aspect)]
  return { left: (1 - width) / 2, top: (1 - height) / 2, right: (1 + width) / 2, bottom: (1 + height) / 2 }
}

/** Moved by shares of the picture, and no farther than its edges. */
export function movedCrop({ left, top, right, bottom }: VintageCamCropRect, x: number, y: number): VintageCamCropRect {
  const [dx, dy] = [clamp(x, -left, 1 - right), clamp(y, -top, 1 - bottom)]
  return { left: left + dx, top: top + dy, right: right + dx, bottom: bottom + dy }
}

/** One corner dragged by shares of the picture: the other one stays, and so does the ratio. */
export function resizedCrop(
  crop: VintageCamCropRect,
  corner: VintageCamCropCorner,
  x: number,
  y: number,
  shape: number,
): VintageCamCropRect {
  const aspect = aspectOf(crop, shape)
  const [isRight, isLow] = [corner.endsWith('Right'), corner.startsWith('bottom')]
  /** Its height in shares for a width of 1. */
  const steep = shape / aspect
  const [outX, outY] = [isRight ? x : -x, isLow ? y : -y]
  const room = Math.min(isRight ? 1 - crop.left : crop.right, (isLow ? 1 - crop.top : crop.bottom) / steep)
  const shortest = Math.min(least * Math.max(1, aspect) * Math.min(1, 1 / shape), room)
  // The finger's way along the diagonal.
  const grown = (outX + outY * steep) / (1 + steep * steep)
  const width = clamp(crop.right - crop.left + grown, shortest, room)
  const height = width * steep
  return {
    left: isRight ? crop.left : crop.right - width,
    right: isRight ? crop.left + width : crop.right,
    top: isLow ? crop.top : crop.bottom - height,
    bottom: isLow ? crop.top + height : crop.bottom,
  }
}
