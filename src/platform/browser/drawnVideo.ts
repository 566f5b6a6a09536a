import type { DrawFrame, FrameCorrection } from '@/platform/camera'
import { Notifier } from '@/platform/notifier'

/** So many frames are drawn at once: while one is on its way to the screen, the next is begun. */
const atOnce = 2

/** A canvas with what `draw` makes of the frames that `next` finds. */
export function drawnVideo(draw: DrawFrame, video: HTMLVideoElement, correction: () => FrameCorrection) {
  const element = document.createElement('canvas')
  // Takes pictures over where they lie. A 2D canvas would fetch each from the graphics card and paint it anew.
  const context = element.getContext('bitmaprenderer')!
  /** Called after each new picture. */
  const changes = new Notifier()
  const drawing = new Set<Promise<void>>()
  let [begun, shown] = [0, 0]
  let failed = false

  const drawFrame = async () => {
    const number = ++begun
    const frame = new VideoFrame(video, { timestamp: Math.round(performance.now() * 1000) })
    try {
      await show(await draw(frame, correction()), number)
    } catch (error) {
      // A look that fails must not blind the camera.
      if (!failed) console.error('The camera shows its frames as they come', error)
      failed = true
      await show(await createImageBitmap(video), number)
    } finally {
      frame.close()
    }
    changes.notify()
  }
  const show = async (picture: CanvasImageSource, number: number) => {
    const bitmap = picture instanceof ImageBitmap ? picture : await createImageBitmap(picture)
    // A later one was quicker.
    if (number < shown) return bitmap.close()
    shown = number
    const { width, height } = bitmap
    if (element.width !== width || element.height !== height) Object.assign(element, { width, height })
    context.transferFromImageBitmap(bitmap)
  }
  const begin = (): Promise<void> => {
    const drawn: Promise<void> = drawFrame().finally(() => drawing.delete(drawn))
    drawing.add(drawn)
    return drawn
  }
  return {
    element,
    changes,
    /** Draws the present frame. One that comes while others keep the device busy is left out. */
    next: async (): Promise<void> => (drawing.size < atOnce ? begin() : undefined),
    /** The same, but never leaves it out. */
    async now(): Promise<void> {
      while (drawing.size >= atOnce) await Promise.race(drawing)
      await begin()
    },
  }
}
