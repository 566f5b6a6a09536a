import { bitmapOf, pixelsOf } from '@/engine/pixels'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { type Face, openVisionModels } from '@/engine/vision/models'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { type PeopleMasks, peopleApart } from '@/engine/vision/trained/people'
import { objectAt, type SeenPicture, seen } from '@/engine/vision/trained/tapModel'
import { type FoundThing, type ThingFinder, veil } from '@/engine/vision/trained/things'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** What is smaller than so much of a known thing is a part of it. */
const partShare = 0.8

interface Studied {
  picture: Pixels
  seenPicture: SeenPicture
  faces: Face[]
  people: PeopleMasks
}

const models = openVisionModels(loadModelFile)
let studied: Studied | null = null

async function look(picture: Pixels): Promise<Studied> {
  const faces = await models.findFaces(picture)
  const person = await models.findPerson(picture, faces)
  const seenPicture = await seen(picture, browserSessions)
  return {
    picture,
    seenPicture,
    faces,
    people: await peopleApart(picture, seenPicture, faces, person, browserSessions),
  }
}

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
    studied = await look(pixelsOf(image))
  },

  async at(place: { x: number; y: number }, partOf?: number): Promise<Moved<FoundThing> | null> {
    const all = needStudied()
    const { picture, seenPicture, people } = all
    const [x, y] = [place.x * picture.width, place.y * picture.height]
    const at = Math.floor(y) * picture.width + Math.floor(x)
    const person = people.people.find((mask) => mask[at]! > 127)
    if (person && partOf === undefined) return found(person, all)
    const objects = await objectAt(picture, seenPicture, [{ x, y, inside: true }], browserSessions)
    const object = objects.find(({ share }) => partOf === undefined || share < partOf * partShare)
    return object ? found(object.mask, all) : null
  },

  async people(): Promise<Moved<FoundThing> | null> {
    const all = needStudied()
    if (!all.faces.length) return null
    return found(
      all.people.nobody.map((value) => 255 - value),
      all,
    )
  },
} satisfies Record<keyof ThingFinder, unknown>

export type ThingWorker = typeof handlers

serveCalls(handlers)
