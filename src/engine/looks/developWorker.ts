import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { longerSide, Passes } from '@/engine/gpu/passes'
import type { FrameStyle } from '@/engine/looks/camera/cameras'
import { framed } from '@/engine/looks/camera/frames'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import { uploadedPicture } from '@/engine/looks/lookFiles'
import type { Looks } from '@/engine/looks/looks'
import { sourceFile } from '@/engine/sourceFile'
import { serveCalls } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'

/** How a photo becomes the picture that people see. */
export interface Development {
  readonly looks: Looks
  /** Shares of the photo from its left and upper edge. */
  readonly crop?: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number }
  /** Stands around the picture. */
  readonly frame?: FrameStyle
}

/** As many as any canvas of a phone holds. */
const mostPixels = 16_000_000
const quality = 0.92

let passes: Passes | null = null

async function openPhoto(path: string, crop: Development['crop']): Promise<ImageBitmap> {
  const whole = await createImageBitmap(await sourceFile(path)).catch((cause) => {
    throw new PlatformError('bad-media', `"${path}" is no picture that can be read`, { cause })
  })
  if (!crop) return whole
  const { width, height } = whole
  const [left, top] = [Math.round(crop.left * width), Math.round(crop.top * height)]
  const part = await createImageBitmap(
    whole,
    left,
    top,
    Math.max(1, Math.round(crop.right * width) - left),
    Math.max(1, Math.round(crop.bottom * height) - top),
  )
  whole.close()
  return part
}

/** One photo after the other: each takes much memory. */
let last: Promise<unknown> = Promise.resolve()

/** Phones take the card away from a page that was hidden. */
function card(): Passes {
  if (passes?.gpu.gl.isContextLost()) passes = null
  passes ??= new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  return passes
}

const handlers = {
  /** Reads the files of looks that may be asked for. */
  async prepare(all: readonly Looks[]): Promise<void> {
    for (const looks of all) await loadLooks(card(), looks)
  },

  develop(path: string, development: Development): Promise<Blob> {
    const done = last.then(() => develop(path, development))
    last = done.catch(() => {})
    return done
  },
}

async function develop(path: string, { looks, crop, frame }: Development): Promise<Blob> {
  const passes = card()
  const { gpu } = passes
  await loadLooks(passes, looks)
  const photo = await openPhoto(path, crop)
  // A frame needs some room of what the card can hold.
  const scale = Math.min(1, (gpu.longestSide * 0.8) / longerSide(photo))
  const source = await uploadedPicture(passes, photo, Math.min(mostPixels, photo.width * photo.height * scale ** 2))
  let layer: Layer = drawLooks(passes, source, looks)
  if (frame) {
    const whole = framed(passes, layer, frame, 'around')
    if (whole && layer !== source) gpu.release(layer)
    layer = whole ?? layer
  }
  gpu.show(layer)
  if (layer !== source) gpu.release(layer)
  gpu.release(source)
  gpu.clear()
  const jpeg = await gpu.canvas.convertToBlob({ type: 'image/jpeg', quality })
  if (gpu.gl.isContextLost()) throw new PlatformError('failed', 'The graphics card was taken away')
  Object.assign(gpu.canvas, { width: 1, height: 1 })
  return jpeg
}

export type DevelopWorker = typeof handlers

serveCalls(handlers)
