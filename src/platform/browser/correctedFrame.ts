import type { FrameCorrection } from '@/platform/camera'

export interface Size {
  width: number
  height: number
}

/** A part of a frame in its pixels. */
export interface FramePart extends Size {
  x: number
  y: number
}

/** The size of a picture in its own pixels. */
export function sizeOf(picture: CanvasImageSource): Size {
  if (picture instanceof VideoFrame) return { width: picture.displayWidth, height: picture.displayHeight }
  if ('videoWidth' in picture) return { width: picture.videoWidth, height: picture.videoHeight }
  const { width, height } = picture as ImageBitmap
  return { width, height }
}

/** Paints a frame, or a part of it, over a canvas of this size: as it is to be seen. */
export function paintCorrected(
  canvas: OffscreenCanvas,
  frame: CanvasImageSource,
  { mirrored, gain }: FrameCorrection,
  { width, height }: Size = sizeOf(frame),
  part: FramePart = { x: 0, y: 0, ...sizeOf(frame) },
): OffscreenCanvas {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d', { alpha: false })!
  context.globalCompositeOperation = 'copy'
  context.setTransform(mirrored ? -1 : 1, 0, 0, 1, mirrored ? width : 0, 0)
  context.drawImage(frame, part.x, part.y, part.width, part.height, 0, 0, width, height)
  if (gain === 1) return canvas
  // Canvas filters are missing in some browsers; these two blends multiply by any factor.
  const grey = Math.round(255 * (gain < 1 ? gain : 1 - 1 / gain))
  context.globalCompositeOperation = gain < 1 ? 'multiply' : 'color-dodge'
  context.fillStyle = `rgb(${grey} ${grey} ${grey})`
  context.fillRect(0, 0, width, height)
  return canvas
}
