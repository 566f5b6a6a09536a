import type { Size } from '@server/generator/video/clipFile'

/** Full HD stays full HD; larger clips would take minutes for what no phone shows. */
const longestSide = 1920

/** H.264 takes whole pairs of pixels only. */
export const even = (side: number): number => Math.max(2, Math.round(side / 2) * 2)

/** The size in which a clip is worked on. */
export function sizeWithin({ width, height }: Size, side = longestSide): Size {
  const scale = Math.min(1, side / Math.max(width, height))
  return { width: even(width * scale), height: even(height * scale) }
}
