/*
 * Paints a whole collage into an off-screen canvas with the shared painter and hands it over as a
 * bitmap that the caller owns.
 */
import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import { canvasLength, canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { type PaintMaterial, paintCollage } from '@/gui_collage/paint/painter'

const coverLength = 512

/** A small picture of a collage, from photos in whatever size they are at hand. */
export function drawCover(
  collage: Collage,
  material: PaintMaterial,
  pictureOf: (photo: FramePhoto) => ImageBitmap | null,
): ImageBitmap {
  const { width, height } = canvasSizeFor(collage.ratio)
  const scale = coverLength / canvasLength
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  // Each axis has its own factor because the sides were rounded: when 341.3 pixels become 341, the
  // factor shrinks to match and the collage still fills the canvas.
  context.scale(canvas.width / width, canvas.height / height)
  paintCollage(context, collage, material, pictureOf)
  return canvas.transferToImageBitmap()
}
