import { isEncircled, type Meant, peopleMeant, whoStays, withoutOthers } from '@/engine/vision/fill/meant'
import { paintedAround } from '@/engine/vision/fill/painted'
import type { Box } from '@/engine/vision/seen'
import { bodiesAt } from '@/engine/vision/trained/bodiesAt'
import { thingsBrushed } from '@/engine/vision/trained/brushedThings'
import { partOf } from '@/engine/vision/trained/colourFit'
import { largestPieces } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'
import { objectAt, type TapPoint } from '@/engine/vision/trained/tapModel'
import { thingAt } from '@/engine/vision/trained/tapped'
import type { Pixels } from '@/platform/codec'

/** Among more marks than these the smallest are taken as they were painted. */
const mostThings = 5
/** Nobody paints over so much of a head for a spot on it. */
const wholeHead = 0.9
/** What is lifted is the thing under a mark when they share so much of what both of them cover. */
const alike = 0.55

/** What goes with rough marks, whole people and things, and who is not meant. */
export async function meantBy(
  marked: Uint8ClampedArray,
  all: Studied,
  sessions: Sessions,
): Promise<{ mask: Uint8ClampedArray; staying: Uint8ClampedArray | null }> {
  const { picture } = all
  const whole = new Uint8ClampedArray(marked.length)
  let { people } = all.people
  for (const painted of largestPieces(marked, picture.width, picture.height, mostThings)) {
    const mark = withWholePeople(painted, all)
    people = await bodiesAt(mark, people, all, sessions)
    const meant: Meant = peopleMeant(mark, people, picture)
    const thing = meant.mask === mark ? await thingUnder(mark, all, sessions) : undefined
    const mask = thing ?? meant.mask
    const thingIn = async (part: Uint8ClampedArray) =>
      (await objectAt(picture, all.seenPicture, [middleOf(part, picture).point], sessions))[0]?.mask
    const around = mask === mark ? mark : await paintedAround(picture, mark, mask, thingIn)
    add(whole, withoutOthers(around, mask, people))
  }
  return { mask: whole, staying: whoStays(whole, people) }
}

/** Whoever's whole head is marked is meant: nobody wants to keep the rest. */
function withWholePeople(mark: Uint8ClampedArray, { heads, people, picture }: Studied): Uint8ClampedArray {
  const whole = mark.slice()
  for (const [index, { box }] of heads.entries()) {
    let [inside, size] = [0, 0]
    for (let y = Math.max(0, Math.floor(box.y)); y < Math.min(picture.height, box.y + box.height); y++)
      for (let x = Math.max(0, Math.floor(box.x)); x < Math.min(picture.width, box.x + box.width); x++, size++)
        if (mark[y * picture.width + x]! > 127) inside++
    if (inside > wholeHead * size) add(whole, people.people[index]!)
  }
  return whole
}

/** What rough marks cover, each thing in its own outline: nothing of what is around it comes along when it is lifted. */
export async function outlined(
  marked: Uint8ClampedArray,
  all: Studied,
  sessions: Sessions,
): Promise<Uint8ClampedArray> {
  const { picture, people } = all
  const whole = new Uint8ClampedArray(marked.length)
  for (const mark of largestPieces(marked, picture.width, picture.height, mostThings)) {
    const { point } = middleOf(mark, picture)
    const tapped = await thingAt({ x: point.x / picture.width, y: point.y / picture.height }, all, sessions)
    const group = new Uint8ClampedArray(mark.length)
    for (const person of people.people)
      if (sumOfBoth(person, mark, Math.min) > sumOfBoth(person, person, Math.min) / 2) add(group, person)
    const things = [...(tapped ? [tapped] : []), ...(await thingsUnder(mark, all, sessions)), group]
    const thing = likest(mark, things)!
    add(whole, likeness(mark, thing) > alike ? thing : mark)
  }
  return whole
}

/** What a mark was drawn around or over. A necklace has nothing of it in the middle, where a tap would see a neck. */
async function thingUnder(mark: Uint8ClampedArray, all: Studied, sessions: Sessions) {
  const { picture, seenPicture, people } = all
  const { point, box } = middleOf(mark, picture)
  const inside = (await objectAt(picture, seenPicture, [], sessions, box))
    .map(({ mask }) => mask)
    .find((thing) => isEncircled(thing, mark, picture))
  const isAround = inside && inside[point.y * picture.width + point.x]! < 128
  const isWorn = isAround && peopleMeant(mark, people.people, picture).people
  return isWorn ? inside : ((await thingsBrushed(mark, all, sessions)) ?? inside)
}

async function thingsUnder(mark: Uint8ClampedArray, { picture, seenPicture }: Studied, sessions: Sessions) {
  const { point, box } = middleOf(mark, picture)
  return (await objectAt(picture, seenPicture, [point], sessions, box)).map(({ mask }) => mask)
}

const likest = (mark: Uint8ClampedArray, things: readonly Uint8ClampedArray[]): Uint8ClampedArray | undefined =>
  things
    .map((thing) => ({ thing, likeness: likeness(mark, thing) }))
    .sort((one, other) => other.likeness - one.likeness)[0]?.thing

/** How much two shapes share of what both of them cover. */
const likeness = (one: Uint8ClampedArray, other: Uint8ClampedArray): number =>
  sumOfBoth(one, other, Math.min) / sumOfBoth(one, other, Math.max)

function sumOfBoth(one: Uint8ClampedArray, other: Uint8ClampedArray, choice: (a: number, b: number) => number): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += choice(one[at]!, other[at]!)
  return sum
}

function add(whole: Uint8ClampedArray, part: Uint8ClampedArray): void {
  for (let at = 0; at < whole.length; at++) if (part[at]! > whole[at]!) whole[at] = part[at]!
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
