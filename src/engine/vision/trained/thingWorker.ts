/*
 * Answers calls about one picture at a time. `study` prepares that picture and keeps the result in
 * `studied`; the other handlers read it and fail with 'not-found' while it is empty. Rough marks
 * come in as image blobs, are turned into one value per pixel and compared with what is known of
 * the picture, and the resulting mask goes back as the alpha of a white picture. A touched thing
 * travels as a moved bitmap, the other masks as PNG blobs.
 */
import { bitmapOf, encodedPixels, maskPixels, pixelsOf } from '@/engine/pixels'
import { whoStays } from '@/engine/vision/fill/meant'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { openVisionModels } from '@/engine/vision/models'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { meantBy, outlined } from '@/engine/vision/trained/roughMarks'
import { type Studied, study } from '@/engine/vision/trained/studied'
import { thingAt } from '@/engine/vision/trained/tapped'
import { type FoundThing, type MeantThing, type ThingFinder, veil } from '@/engine/vision/trained/things'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'

const models = openVisionModels(loadModelFile)
let studied: Studied | null = null
let looks = 0

function needStudied(): Studied {
  if (!studied) throw new PlatformError('not-found', 'No picture was looked at')
  return studied
}

async function found(mask: Uint8ClampedArray, { picture }: Studied): Promise<Moved<FoundThing>> {
  const image = await bitmapOf(veil(mask, picture))
  return new Moved({ mask: image, share: shareOf(mask) }, [image])
}

async function valuesOf(marks: Blob, { picture }: Studied): Promise<Uint8ClampedArray> {
  const { data } = await maskPixels(marks, picture)
  const marked = new Uint8ClampedArray(picture.width * picture.height)
  // Marks are white on black, so the first of the four channels tells enough.
  for (let at = 0; at < marked.length; at++) marked[at] = data[at * 4]!
  return marked
}

const encoded = (mask: Uint8ClampedArray, { picture }: Studied): Promise<Blob> =>
  encodedPixels(veil(mask, picture), 'image/png')

/**
 * Soft pixels count by their value: 255, 51, 0 and 0 give 306 / 1020 = 0.3.
 */
function shareOf(mask: Uint8ClampedArray): number {
  let sum = 0
  for (const value of mask) sum += value
  return sum / (255 * mask.length)
}

const handlers = {
  async study(image: ImageBitmap): Promise<void> {
    // Emptied before the work starts, so that calls during it, or after it has failed, are refused
    // instead of being answered from the previous picture.
    studied = null
    const look = ++looks
    const found = await study(pixelsOf(image), models, browserSessions)
    // Another picture may have been asked for meanwhile.
    if (look === looks) studied = found
  },

  async at(place: { x: number; y: number }, partOf?: number): Promise<Moved<FoundThing> | null> {
    // Taken once, before any waiting: if `study` swaps the picture meanwhile, the mask is still
    // encoded and measured against the one it was found in.
    const all = needStudied()
    const thing = await thingAt(place, all, browserSessions, partOf)
    return thing && found(thing, all)
  },

  async meant(marks: Blob): Promise<MeantThing> {
    const all = needStudied()
    const { mask, staying } = await meantBy(await valuesOf(marks, all), all, browserSessions)
    return { mask: await encoded(mask, all), staying: staying ? await encoded(staying, all) : undefined }
  },

  async outlined(marks: Blob): Promise<Blob> {
    const all = needStudied()
    return encoded(await outlined(await valuesOf(marks, all), all, browserSessions), all)
  },

  async staying(marks: Blob): Promise<Blob | undefined> {
    const all = needStudied()
    const staying = whoStays(await valuesOf(marks, all), all.people.people)
    return staying ? encoded(staying, all) : undefined
  },
} satisfies Record<keyof ThingFinder, unknown>

export type ThingWorker = typeof handlers

serveCalls(handlers)
