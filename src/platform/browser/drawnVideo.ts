import type { DrawFrame, FrameCorrection } from '@/platform/camera'
import { Notifier } from '@/platform/notifier'

/** A canvas with what `draw` makes of the frames that `next` finds. */
export function drawnVideo(draw: DrawFrame, video: HTMLVideoElement, correction: () => FrameCorrection) {
  const element = document.createElement('canvas')
  // Takes pictures over where they lie. A 2D canvas would fetch each from the graphics card and paint it anew.
  const context = element.getContext('bitmaprenderer')!
  /** Called after each new picture. */
  const changes = new Notifier()
  let drawing: Promise<void> | null = null
  let failed = false

  const drawNext = async () => {
    const frame = new VideoFrame(video, { timestamp: Math.round(performance.now() * 1000) })
    try {
      await show(await draw(frame, correction()))
    } catch (error) {
      // A look that fails must not blind the camera.
      if (!failed) console.error('The camera shows its frames as they come', error)
      failed = true
      await show(frame)
    } finally {
      frame.close()
    }
    changes.notify()
  }
  const show = async (picture: CanvasImageSource) => {
    const bitmap = picture instanceof ImageBitmap ? picture : await createImageBitmap(picture)
    const { width, height } = bitmap
    if (element.width !== width || element.height !== height) Object.assign(element, { width, height })
    context.transferFromImageBitmap(bitmap)
  }
  const next = (): Promise<void> => {
    drawing ??= drawNext().finally(() => {
      drawing = null
    })
    return drawing
  }
  return {
    element,
    changes,
    /** Draws the present frame. One that comes while another is drawn is left out. */
    next,
    /** The same, but never answers with a frame from before. */
    async now(): Promise<void> {
      await drawing
      await next()
    },
  }
}
