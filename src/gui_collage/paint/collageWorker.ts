import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { type PaintMaterial, paintBackground, paintCell, paintedCells } from '@/gui_collage/paint/painter'
import { serveCalls } from '@/platform/browser/workerCalls'

const handlers = {
  /** Paints a collage as a PNG. Its photos are opened one after the other: all together would take too much memory. */
  async paint(collage: Collage, material: PaintMaterial, photos: (Blob | null)[], scale: number): Promise<Blob> {
    const { width, height } = canvasSizeFor(collage.ratio)
    const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
    // Read back once as a whole: painted on the GPU it would only have a longer way.
    const context = canvas.getContext('2d', { willReadFrequently: true })!
    context.imageSmoothingQuality = 'high'
    context.scale(canvas.width / width, canvas.height / height)
    paintBackground(context, collage, material.background)
    for (const [index, cell] of paintedCells(collage, material.frameStyle).entries()) {
      const photo = collage.photos[index] as FramePhoto
      const file = photos[index]
      const picture = file ? await createImageBitmap(file) : null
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
