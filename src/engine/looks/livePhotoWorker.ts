import { Gpu, type Layer, whenCardIsBack } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'
import { framed } from '@/engine/looks/camera/frames'
import type { Development } from '@/engine/looks/developWorker'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import { uploadedMask, uploadedPicture } from '@/engine/looks/lookFiles'
import type { Looks } from '@/engine/looks/looks'
import { maskPixels } from '@/engine/pixels'
import { serveCalls } from '@/platform/browser/workerCalls'

/** What shows of the photo, and what stands around it. */
export type PhotoPart = Pick<Development, 'crop' | 'frame'>

/** Sharp on every phone, and quick to draw anew at each move of a finger. */
const mostPixels = 2_000_000

let passes: Passes
let photo: Layer
let people: Layer | null = null
/** Of both there is a copy beside the card. */
let image: ImageBitmap
let mask: Blob | null = null
/** The newest looks, and those whose files are there. */
let wanted: Looks = {}
let shown: Looks = {}
let part: PhotoPart = {}
let isDrawing = false

/** Draws with the next frame, once for however many changes came until then. */
function drawSoon(): void {
  if (isDrawing) return
  isDrawing = true
  requestAnimationFrame(() => {
    isDrawing = false
    if (passes.gpu.isLost) return
    const layers = [photo]
    const next = (made: Layer | null) => {
      if (made && made !== layers.at(-1)) layers.push(made)
      return layers.at(-1)!
    }
    const { width, height } = next(part.crop ? cropped(part.crop) : null)
    next(drawLooks(passes, layers.at(-1)!, shown, { x: 0, y: 0, width, height, people }))
    passes.gpu.show(next(part.frame ? framed(passes, layers.at(-1)!, part.frame, 'around') : null))
    for (const layer of layers.slice(1)) passes.gpu.release(layer)
  })
}

function cropped({ left, top, right, bottom }: NonNullable<PhotoPart['crop']>): Layer {
  const start = [Math.round(left * photo.width), Math.round(top * photo.height)]
  const size = {
    width: Math.max(1, Math.round((right - left) * photo.width)),
    height: Math.max(1, Math.round((bottom - top) * photo.height)),
  }
  return passes.turned(photo, { start, across: [1, 0], down: [0, 1] }, size)
}

async function open(canvas: OffscreenCanvas): Promise<void> {
  const opened = new Passes(new Gpu(canvas))
  photo = await uploadedPicture(opened, await createImageBitmap(image), mostPixels)
  passes = opened
}

async function findPeople(): Promise<void> {
  if (!mask) return
  const pixels = await maskPixels(mask)
  const layer = await uploadedMask(passes, pixels)
  if (people) passes.gpu.release(people)
  people = layer
}

const handlers = {
  async start(canvas: OffscreenCanvas, picture: ImageBitmap, looks: Looks, first: PhotoPart): Promise<void> {
    image = picture
    await open(canvas)
    whenCardIsBack(canvas, async () => {
      people = null
      await open(canvas)
      await Promise.allSettled([findPeople(), loadLooks(passes, wanted)])
      drawSoon()
    })
    // Without its looks it shows all the same.
    await handlers.show(looks, first).catch((error) => console.error('The preview lacks a look', error))
    await new Promise(requestAnimationFrame)
  },

  async show(looks: Looks, next: PhotoPart = {}): Promise<void> {
    wanted = looks
    try {
      await loadLooks(passes, looks)
    } finally {
      // What could be read shows all the same, unless a newer record is there already.
      if (wanted === looks) {
        shown = looks
        part = next
        drawSoon()
      }
    }
  },

  async setPeople(found: Blob): Promise<void> {
    mask = found
    await findPeople()
    drawSoon()
  },
}

export type LivePhotoWorker = typeof handlers

serveCalls(handlers)
