import { withOwnHeads } from '@server/generator/models/ownHeads'
import { objectMasks, seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { bodyModels, visionModels } from '@server/generator/models/visionModels'
import { wholeBodies } from '@server/generator/models/wholeBodies'
import { fromMask, type Picture, toMask, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { followBody } from '@/engine/film/faces/bodyLooks'
import { type People, peopleIn } from '@/engine/vision/people'
import { hairOf } from '@/engine/vision/person'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Box } from '@/engine/vision/seen'
import { bodiesAt, bodiesWithoutFaces } from '@/engine/vision/trained/bodiesAt'
import { bodiesSeen } from '@/engine/vision/trained/bodiesSeen'
import { partOf, wholeOf } from '@/engine/vision/trained/colourFit'
import { likenessAt } from '@/engine/vision/trained/naming'
import { type Head, peopleApart } from '@/engine/vision/trained/people'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import type { Place } from '@/engine/vision/trained/shapes'
import { sideBySide } from '@/engine/vision/trained/sideBySide'
import { answerSizeOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

export interface Somebody {
  mask: Values
  /** Forehead to chin; of somebody who shows no face the hair. */
  head: Box
  faceless: boolean
}

/** Everybody from left to right, each with an own mask, and what belongs to none of them. */
export interface Group {
  people: Somebody[]
  nobody: Values
}

/** Several steps of one job ask about the same picture. */
const known = new WeakMap<Picture, People>()
const groups = new WeakMap<Picture, Promise<Group>>()

export function peopleOf(picture: Picture): People {
  let people = known.get(picture)
  if (!people) {
    people = peopleIn(toPixels(picture), visionModels)
    known.set(picture, people)
  }
  return people
}

export function groupIn(picture: Picture): Promise<Group> {
  let group = groups.get(picture)
  if (!group) {
    group = toldApart(picture)
    groups.set(picture, group)
  }
  return group
}

async function toldApart(picture: Picture): Promise<Group> {
  const people = peopleOf(picture)
  const heads = await people.heads()
  const { people: masks, nobody } = await people.apart(() => seenIn(picture), sessions)
  const told = heads.map(({ box, faceless = false }, index) => ({
    mask: fromMask(masks[index]!),
    head: box,
    faceless,
  }))
  const askAt = (places: Place[]) =>
    objectMasks(
      picture,
      places.map((place) => ({ ...place, inside: true })),
    )
  const whole = await withOwnHeads(told, picture.width, askAt)
  return {
    people: whole.sort((one, other) => middleOf(one) - middleOf(other)),
    nobody: fromMask(nobody),
  }
}

/**
 * Some of the people with all that was missed of them, such as shoes and sleeves: whoever is taken away has to leave
 * nothing behind.
 */
export async function wholePeople(picture: Picture, some: Somebody[], all: Somebody[]): Promise<Somebody[]> {
  const pixels = toPixels(picture)
  const marked = toMask(merged(...some.map(({ mask }) => mask)))
  const masks = all.map(({ mask }) => toMask(mask))
  const studied = { picture: pixels, seenPicture: await seenIn(picture, pixels), models: visionModels }
  const whole = await bodiesAt(marked, masks, studied, sessions)
  return some.map((one) => ({ ...one, mask: fromMask(whole[all.indexOf(one)]!) }))
}

/** Where the hair of some people is: only there may an edge be loose. */
export const hairOn = (picture: Picture, people: Somebody[]): Promise<CoarseMask> =>
  hairOf(
    toPixels(picture),
    people.map(({ head }) => ({ box: head })),
    visionModels,
  )

const middleOf = ({ head }: Somebody): number => head.x + head.width / 2

/** Of somebody all is seen, or only the upper part: how far down the hips are, and how much is looked at, in heights of what is seen. */
const bodyLooks = [
  [0.5, 1.25],
  [0.7, 1.7],
  [1, 2.2],
] as const

/** Whether what has the outline of somebody is built like them: a palm's trunk is not. */
export async function isBody(picture: Pixels, { x, y, width, height }: Box): Promise<boolean> {
  for (const [hips, reach] of bodyLooks) {
    const region = { x: x + width / 2, y: y + height * hips, size: Math.max(width, height) * reach, angle: 0 }
    if (await followBody(picture, region, bodyModels)) return true
  }
  return false
}

/** The person whose face this is. */
export const personWith = (people: Somebody[], { centre }: { centre: Point }): Somebody | undefined =>
  people.find(
    ({ head }) =>
      centre.x > head.x && centre.x < head.x + head.width && centre.y > head.y && centre.y < head.y + head.height,
  )

/** Kinds of the naming network that pass for somebody: animals and seats. */
const [animals, seats] = [Array.from({ length: 398 }, (_, kind) => kind), [423, 559, 703, 765, 831, 857]]
export const nobodies: ReadonlySet<number> = new Set([...animals, ...seats])
/** What is more surely one of them is nobody. */
export const likeNobody = 0.35
/** In shares of somebody's whole height. */
const usualHead = 1 / 7
/** Others are seen so surely, take up so much of the photo, and are so far beside those who are known, in shares of its width. */
const [surelyOther, leastOther, besideThem] = [0.8, 0.004, 0.02]
/** Who shares so much with somebody known is the same. */
const partly = 0.2
/** Hair takes up at least so much of somebody seen from behind. */
const leastHair = 0.02

/** Those who show no face, where nobody does: who looks at the view, or walks away. */
export async function peopleFromBehind(picture: Picture): Promise<Somebody[]> {
  const pixels = toPixels(picture)
  // From afar a hiker before the sea passes for a bird, but no bird has knees where people have them.
  const isSomebody = async (mask: Values) =>
    (await likenessAt(pixels, boxOfMask(mask, picture.width), new Set(seats), sessions)) < likeNobody
  const found: Somebody[] = []
  for (const { mask, head } of await wholeBodies(picture))
    if (await isSomebody(mask)) found.push({ mask, head, faceless: true })
  const all = found.length && !(await showsOthers(pixels, found)) ? found : [...found, ...(await busts(picture, found))]
  return all.sort((one, other) => middleOf(one) - middleOf(other))
}

/** Whether there is anybody beside those who are known. */
async function showsOthers(picture: Pixels, known: readonly Somebody[]): Promise<boolean> {
  const { width, height } = answerSizeOf(picture)
  const share = await bodiesSeen(picture, [wholeOf(picture)], visionModels, width, height)
  const taken = reducedValues(merged(...known.map(({ mask }) => mask)), picture.width, picture.height, width, height)
  const near = blurred(taken, width, height, besideThem * width)
  return sumOf(share.map((value, at) => (value > surelyOther && near[at]! < 0.05 ? 1 : 0))) > leastOther * share.length
}

/** Of whom too little is seen to know them by their joints. */
async function busts(picture: Picture, known: readonly Somebody[]): Promise<Somebody[]> {
  const pixels = toPixels(picture)
  const seenPicture = await seenIn(picture, pixels)
  const found: Somebody[] = []
  for (const mask of await bodiesWithoutFaces({ picture: pixels, seenPicture, models: visionModels }, sessions)) {
    const box = partOf(mask, picture.width, picture.height, 0)
    if (!box || known.some((one) => isWithin(mask, one.mask))) continue
    if ((await likenessAt(pixels, box, nobodies, sessions)) > likeNobody || !(await isBody(pixels, box))) continue
    const heads = await headsFromBehind(pixels, box)
    const { people } =
      heads.length > 1
        ? await peopleApart(pixels, seenPicture, heads, mask, sessions, visionModels)
        : { people: await sideBySide(mask, picture, seenPicture, sessions) }
    for (const [index, one] of people.entries()) {
      const own = partOf(one, picture.width, picture.height, 0) ?? box
      const usual = { ...own, height: own.height * usualHead }
      found.push({ mask: fromMask(one), head: heads[index]?.box ?? usual, faceless: true })
    }
  }
  return joinedPeople(found, picture.width)
}

/** Whether some of a mask is another one's. */
function isWithin(mask: Uint8ClampedArray, other: Values): boolean {
  let [own, both] = [0, 0]
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 127) {
      own++
      if (other[at]! > 0.5) both++
    }
  return both > partly * own
}

/** Two bodies are one, seen in parts, when one is above the other and they have so much of the narrower one's width in common. */
const samePlace = 0.5

/** Arms that are held up and the body below them may have been found apart. */
export function joinedPeople(people: readonly Somebody[], width: number): Somebody[] {
  const all: Somebody[] = []
  for (const one of people) {
    const box = boxOfMask(one.mask, width)
    const other = all.findIndex((known) => {
      const theirs = boxOfMask(known.mask, width)
      const across = Math.min(box.x + box.width, theirs.x + theirs.width) - Math.max(box.x, theirs.x)
      const down = Math.min(box.y + box.height, theirs.y + theirs.height) - Math.max(box.y, theirs.y)
      return down > 0 && across > samePlace * Math.min(box.width, theirs.width)
    })
    if (other < 0) all.push(one)
    else {
      const known = all[other]!
      const head = known.head.y < one.head.y ? known.head : one.head
      all[other] = { ...known, head, mask: merged(known.mask, one.mask) }
    }
  }
  return all
}

function boxOfMask(mask: Values, width: number): Box {
  const places: number[] = []
  for (let at = 0; at < mask.length; at++) if (mask[at]! > 0.5) places.push(at)
  return boxOf(places, width)
}

/** People who stand close together are told apart by their hair. */
async function headsFromBehind(picture: Pixels, box: Box): Promise<Head[]> {
  const { hair, data, width, height } = await visionModels.findBodies(picture, box)
  const locks = Uint8Array.from(hair, (value) => (value > 0.5 ? 1 : 0))
  const least = leastHair * sumOf(data)
  const [across, down] = [box.width / width, box.height / height]
  return piecesOf(locks, width, height)
    .filter(({ length }) => length > least)
    .map((piece) => {
      const { x, y, width: wide, height: high } = boxOf(piece, width)
      const size = Math.min(wide * across, high * down)
      return { box: { x: box.x + x * across, y: box.y + y * down, width: wide * across, height: size }, faceless: true }
    })
}
