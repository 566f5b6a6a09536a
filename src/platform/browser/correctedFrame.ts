import { rollOff, signalOf } from '@/platform/browser/exposure'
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

/** Small enough to stay for the next frame. */
const keptPixels = 4_000_000
const spare = new OffscreenCanvas(1, 1)

/** Canvas filters are missing in some browsers: these two blends multiply by any factor. */
function multiply(context: OffscreenCanvasRenderingContext2D, factor: number): void {
  const grey = Math.round(255 * (factor < 1 ? factor : 1 - 1 / factor))
  context.globalCompositeOperation = factor < 1 ? 'multiply' : 'color-dodge'
  context.fillStyle = `rgb(${grey} ${grey} ${grey})`
  context.fillRect(0, 0, context.canvas.width, context.canvas.height)
}

/** Does with a canvas what `exposedSignals` tells. */
function expose(context: OffscreenCanvasRenderingContext2D, gain: number): void {
  const { canvas } = context
  const { width, height } = canvas
  context.resetTransform()
  if (gain < 1) {
    multiply(context, signalOf(gain))
    return
  }
  const brighter = width * height > keptPixels ? new OffscreenCanvas(1, 1) : spare
  if (brighter.width !== width || brighter.height !== height) Object.assign(brighter, { width, height })
  const other = brighter.getContext('2d', { alpha: false })!
  other.globalCompositeOperation = 'copy'
  other.drawImage(canvas, 0, 0)
  multiply(other, signalOf(gain))
  const { times, share } = rollOff(gain)
  context.globalCompositeOperation = 'screen'
  context.globalAlpha = share
  for (let time = 0; time < times; time++) context.drawImage(canvas, 0, 0)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'darken'
  context.drawImage(brighter, 0, 0)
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
  if (gain !== 1) expose(context, gain)
  return canvas
}
