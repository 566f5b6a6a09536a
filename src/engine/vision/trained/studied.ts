import { type Meant, peopleMeant, thingMeant, whoStays, withoutOthers } from '@/engine/vision/fill/meant'
import { paintedAround } from '@/engine/vision/fill/painted'
import type { Box, Face, VisionModels } from '@/engine/vision/models'
import { reduced } from '@/engine/vision/sampling'
import { bodiesAt } from '@/engine/vision/trained/bodiesAt'
import { partOf } from '@/engine/vision/trained/colourFit'
import { type PeopleMasks, peopleApart } from '@/engine/vision/trained/people'
import { largestPieces } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { objectAt, type SeenPicture, seen, type TapPoint } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'

/** Among more marks than these the smallest are taken as they were painted. */
const mostThings = 5

/** A picture, and what was found in it before anybody asked. */
export interface Studied {
  picture: Pixels
  seenPicture: SeenPicture
  faces: Face[]
  people: PeopleMasks
  models: VisionModels
}

/** Marks end at the picture's own edges, for which this size is enough. */
const studiedSide = 1200

export async function study(whole: Pixels, models: VisionModels, sessions: Sessions): Promise<Studied> {
  const picture = reduced(whole, studiedSide)
  // Both models load meanwhile: the first touch needs the second one at once.
  const loaded = Promise.all([sessions('sam-encoder'), sessions('sam-decoder')])
  loaded.catch(() => {})
  const faces = await models.findFaces(picture)
  const person = await models.findPerson(picture, faces)
  await loaded
  const seenPicture = await seen(picture, sessions)
  const people = await peopleApart(picture, seenPicture, faces, person, sessions)
  return { picture, seenPicture, faces, people, models }
}

/** The whole people and things that rough marks mean, and who is not meant. */
export async function meantBy(
  marked: Uint8ClampedArray,
  loosely: boolean,
  all: Studied,
  sessions: Sessions,
): Promise<{ mask: Uint8ClampedArray; staying: Uint8ClampedArray | null }> {
  const { picture, seenPicture } = all
  const whole = new Uint8ClampedArray(marked.length)
  let { people } = all.people
  for (const mark of largestPieces(marked, picture.width, picture.height, mostThings)) {
    people = await bodiesAt(mark, people, all, sessions)
    const meant: Meant = peopleMeant(mark, people, picture)
    let { mask } = meant
    if (!meant.people) {
      const { point, box } = middleOf(mark, picture)
      for (const thing of await objectAt(picture, seenPicture, [point], sessions, box))
        if (mask === mark) mask = thingMeant(mark, thing.mask, picture)
    }
    const thingIn = async (part: Uint8ClampedArray) =>
      (await objectAt(picture, seenPicture, [middleOf(part, picture).point], sessions))[0]?.mask
    const painted = loosely || mask === mark ? mark : await paintedAround(picture, mark, mask, thingIn)
    const goes = loosely ? mask : withoutOthers(painted, mask, people)
    for (let at = 0; at < whole.length; at++) if (goes[at]! > whole[at]!) whole[at] = goes[at]!
  }
  return { mask: whole, staying: whoStays(whole, people) }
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

/** What is smaller than so much of a known thing is a part of it. */
const partShare = 0.8

/** What lies at a place, in shares of width and height; `partOf` is the share of a thing of which only a part is meant. */
export async function thingAt(
  place: { x: number; y: number },
  all: Studied,
  sessions: Sessions,
  partOf?: number,
): Promise<Uint8ClampedArray | null> {
  const { picture, seenPicture } = all
  const [x, y] = [place.x * picture.width, place.y * picture.height]
  const at = Math.floor(y) * picture.width + Math.floor(x)
  const objects = () => objectAt(picture, seenPicture, [{ x, y, inside: true }], sessions)
  if (partOf !== undefined) return (await objects()).find(({ share }) => share < partOf * partShare)?.mask ?? null
  const isThere = (mask: Uint8ClampedArray) => mask[at]! > 127
  const { people } = all.people
  const known = people.find(isThere)
  const object = known ? null : (await objects())[0]
  const whole = await bodiesAt((known ?? object?.mask)!, people, all, sessions)
  return whole.find(isThere) ?? object?.mask ?? null
}
