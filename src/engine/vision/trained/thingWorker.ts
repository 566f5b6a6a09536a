import { bitmapOf, encodedPixels, maskPixels, pixelsOf } from '@/engine/pixels'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { openVisionModels } from '@/engine/vision/models'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { wholeOf } from '@/engine/vision/trained/colourFit'
import { meantBy, type Studied, study, thingAt } from '@/engine/vision/trained/studied'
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

function shareOf(mask: Uint8ClampedArray): number {
  let sum = 0
  for (const value of mask) sum += value
  return sum / (255 * mask.length)
}

const handlers = {
  async study(image: ImageBitmap): Promise<void> {
    studied = null
    const look = ++looks
    const found = await study(pixelsOf(image), models, browserSessions)
    // Another picture may have been asked for meanwhile.
    if (look === looks) studied = found
    // The first touch would wait until this model is loaded.
    if (look === 1) void models.findBodies(found.picture, wholeOf(found.picture)).catch(() => {})
  },

  async at(place: { x: number; y: number }, partOf?: number): Promise<Moved<FoundThing> | null> {
    const all = needStudied()
    const thing = await thingAt(place, all, browserSessions, partOf)
    return thing && found(thing, all)
  },

  async people(): Promise<Moved<FoundThing> | null> {
    const all = needStudied()
    if (!all.faces.length) return null
    return found(
      all.people.nobody.map((value) => 255 - value),
      all,
    )
  },

  async meant(marks: Blob, loosely: boolean): Promise<MeantThing> {
    const all = needStudied()
    const { picture } = all
    const { data } = await maskPixels(marks, picture)
    const marked = new Uint8ClampedArray(picture.width * picture.height)
    for (let at = 0; at < marked.length; at++) marked[at] = data[at * 4]!
    const { mask, staying } = await meantBy(marked, loosely, all, browserSessions)
    const encoded = (values: Uint8ClampedArray) => encodedPixels(veil(values, picture), 'image/png')
    return { mask: await encoded(mask), staying: staying ? await encoded(staying) : undefined }
  },
} satisfies Record<keyof ThingFinder, unknown>

export type ThingWorker = typeof handlers

serveCalls(handlers)
