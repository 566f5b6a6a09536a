import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import { uploadedMask, uploadedPicture } from '@/engine/looks/lookFiles'
import type { Looks } from '@/engine/looks/looks'
import { maskPixels } from '@/engine/pixels'
import { serveCalls } from '@/platform/browser/workerCalls'

/** Sharp on every phone, and quick to draw anew at each move of a finger. */
const mostPixels = 2_000_000

let passes: Passes
let photo: Layer
let people: Layer | null = null
/** The newest looks, and those whose files are there. */
let wanted: Looks = {}
let shown: Looks = {}
let isDrawing = false

/** Draws with the next frame, once for however many changes came until then. */
function drawSoon(): void {
  if (isDrawing) return
  isDrawing = true
  requestAnimationFrame(() => {
    isDrawing = false
    const { width, height } = photo
    const drawn = drawLooks(passes, photo, shown, { x: 0, y: 0, width, height, people })
    passes.gpu.show(drawn)
    if (drawn !== photo) passes.gpu.release(drawn)
  })
}

const handlers = {
  async start(canvas: OffscreenCanvas, image: ImageBitmap): Promise<void> {
    passes = new Passes(new Gpu(canvas))
    photo = await uploadedPicture(passes, image, mostPixels)
    drawSoon()
  },

  async show(looks: Looks): Promise<void> {
    wanted = looks
    try {
      await loadLooks(passes, looks)
    } finally {
      // What could be read shows all the same, unless a newer record is there already.
      if (wanted === looks) {
        shown = looks
        drawSoon()
      }
    }
  },

  async setPeople(mask: Blob): Promise<void> {
    const layer = await uploadedMask(passes, await maskPixels(mask))
    if (people) passes.gpu.release(people)
    people = layer
    drawSoon()
  },
}

export type LivePhotoWorker = typeof handlers

serveCalls(handlers)
