import { bitmapOf, encodedPixels, maskPixels, pixelsOf } from '@/engine/pixels'
import { peopleMeant, thingMeant, whoStays } from '@/engine/vision/fill/meant'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { type Box, type Face, openVisionModels } from '@/engine/vision/models'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { partOf } from '@/engine/vision/trained/colourFit'
import { type PeopleMasks, peopleApart } from '@/engine/vision/trained/people'
import { largestPieces } from '@/engine/vision/trained/pieces'
import { objectAt, type SeenPicture, seen, type TapPoint } from '@/engine/vision/trained/tapModel'
import { type FoundThing, type MeantThing, type ThingFinder, veil } from '@/engine/vision/trained/things'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** What is smaller than so much of a known thing is a part of it. */
const partShare = 0.8
/** Among more marks than these the smallest are taken as they were painted. */
const mostThings = 5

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

/** The marked place nearest to the middle of a mark, and the part of the picture that it takes up. */
function middleOf(mark: Uint8ClampedArray, { width, height }: Pixels): { point: TapPoint; box: Box } {
  const box = partOf(mark, width, height, 0)!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  let [nearest, away] = [0, Infinity]
  for (let at = 0; at < mark.length; at++) {
    if (!mark[at]) continue
    const distance = ((at % width) - x) ** 2 + (Math.floor(at / width) - y) ** 2
    if (distance < away) [nearest, away] = [at, distance]
  }
  return { point: { x: nearest % width, y: Math.floor(nearest / width), inside: true }, box }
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

  async meant(marks: Blob, loosely: boolean): Promise<MeantThing> {
    const { picture, seenPicture, people } = needStudied()
    const { data } = await maskPixels(marks, picture)
    const marked = new Uint8ClampedArray(picture.width * picture.height)
    for (let at = 0; at < marked.length; at++) marked[at] = data[at * 4]!
    const whole = loosely ? new Uint8ClampedArray(marked.length) : marked.slice()
    for (const mark of largestPieces(marked, picture.width, picture.height, mostThings)) {
      let { mask, people: isPerson } = peopleMeant(mark, people.people, picture)
      if (!isPerson) {
        const { point, box } = middleOf(mark, picture)
        for (const thing of await objectAt(picture, seenPicture, [point], browserSessions, box))
          if (mask === mark) mask = thingMeant(mark, thing.mask, picture)
      }
      for (let at = 0; at < whole.length; at++) if (mask[at]! > whole[at]!) whole[at] = mask[at]!
    }
    const staying = whoStays(whole, people.people)
    const encoded = (mask: Uint8ClampedArray) => encodedPixels(veil(mask, picture), 'image/png')
    return { mask: await encoded(whole), staying: staying ? await encoded(staying) : undefined }
  },
} satisfies Record<keyof ThingFinder, unknown>

export type ThingWorker = typeof handlers

serveCalls(handlers)
