import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { type PaintMaterial, paintBackground, paintCell, paintedCells } from '@/gui_collage/paint/painter'
import { serveCalls } from '@/platform/browser/workerCalls'

/** How many photos are opened side by side: all together would take too much memory. */
const openAtOnce = 3

const handlers = {
  /** Paints a collage as a PNG. */
  async paint(collage: Collage, material: PaintMaterial, photos: (Blob | null)[], scale: number): Promise<Blob> {
    const { width, height } = canvasSizeFor(collage.ratio)
    const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
    // Read back once as a whole: painted on the GPU it would only have a longer way.
    const context = canvas.getContext('2d', { willReadFrequently: true })!
    context.imageSmoothingQuality = 'high'
    context.scale(canvas.width / width, canvas.height / height)
    paintBackground(context, collage, material.background)
    const opening: Promise<ImageBitmap | null>[] = []
    const openNext = () => {
      const file = photos[opening.length]
      const picture = file ? createImageBitmap(file) : Promise.resolve(null)
      // It is told when its turn comes.
      picture.catch(() => {})
      opening.push(picture)
    }
    for (const [index, cell] of paintedCells(collage, material.frameStyle).entries()) {
      const photo = collage.photos[index] as FramePhoto
      while (opening.length < Math.min(index + openAtOnce, photos.length)) openNext()
      const picture = await opening[index]!
      paintCell(context, collage, cell, photo, picture, material)
      picture?.close()
    }
    material.background?.close()
    material.texture?.close()
    const blob = await canvas.convertToBlob({ type: 'image/png' })
    // Gives the memory back at once.
    canvas.width = canvas.height = 0
    return blob
  },
}

export type CollageWorker = typeof handlers

serveCalls(handlers)
