import { partOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** Whoever is marked by so much goes as a whole: nobody paints exactly up to every hair. */
const wholePerson = 0.4
/** Beside somebody who is marked better a neighbour was only brushed, if the mark has less than this share of theirs. */
const brushed = 0.75
/** A mark that lies on a person by so much is about them: a scar, a bag. Their skin and clothes then go on under it. */
const onPerson = 0.2
/** What was drawn around lies inside the mark by so much, and is so much as wide and high. */
const [encircled, leastAcross] = [0.85, 0.5]
/** A thing is meant when so much of it was brushed over; of what goes on around the mark on all sides more. */
const [brushedThing, brushedInside] = [0.4, 0.55]
/** So much of its width or height a thing reaches out of a mark before anybody calls it that. */
const reachingOut = 0.08

/** Around what is meant so much of a mark counts, in shares of the longer side: hair, a strap. The rest was painted over. */
const margin = 0.02

export interface Meant {
  /** From 0 to 255, like all masks here. */
  mask: Uint8ClampedArray
  /** Whether the mark is about people. */
  people: boolean
}

interface Size {
  width: number
  height: number
}

/** Which people one rough mark means. */
export function peopleMeant(marked: Uint8ClampedArray, people: readonly Uint8ClampedArray[], size: Size): Meant {
  const area = sumOf(marked)
  const going = whoGoes(marked, people)
  const onSomebody = people.some((person) => shared(marked, person) > onPerson * area)
  return { mask: going.length ? closelyMarked(marked, going, size) : marked, people: going.length > 0 || onSomebody }
}

function whoGoes(marked: Uint8ClampedArray, people: readonly Uint8ClampedArray[]): Uint8ClampedArray[] {
  const shares = people.map((person) => shared(marked, person) / Math.max(1, sumOf(person)))
  const least = Math.max(wholePerson, brushed * Math.max(0, ...shares))
  return people.filter((_, index) => shares[index]! > least)
}

/** Whether a mark means a thing, all of it: nobody paints up to every end, and many paint over the middle alone. */
export function isBrushedOver(thing: Uint8ClampedArray, marked: Uint8ClampedArray, { width, height }: Size): boolean {
  const covered = shared(marked, thing) / Math.max(1, sumOf(thing))
  if (covered < brushedThing) return false
  const [own, mark] = [partOf(thing, width, height, 0)!, partOf(marked, width, height, 0)!]
  const [wide, high] = [reachingOut * own.width, reachingOut * own.height]
  const isInside =
    own.x < mark.x - wide &&
    own.x + own.width > mark.x + mark.width + wide &&
    own.y < mark.y - high &&
    own.y + own.height > mark.y + mark.height + high
  return covered > (isInside ? brushedInside : brushedThing)
}

/** Whether a mark was drawn around a thing, or over it and a little of what is beside it. */
export function isEncircled(thing: Uint8ClampedArray, marked: Uint8ClampedArray, { width, height }: Size): boolean {
  if (shared(marked, thing) < encircled * sumOf(thing)) return false
  const [inside, around] = [partOf(thing, width, height, 0), partOf(marked, width, height, 0)]
  if (!inside || !around) return false
  return inside.width > leastAcross * around.width && inside.height > leastAcross * around.height
}

/** All that was painted goes, with what it means, but nothing of those who only stand beside a marked person. */
export function withoutOthers(
  marked: Uint8ClampedArray,
  meant: Uint8ClampedArray,
  people: readonly Uint8ClampedArray[],
): Uint8ClampedArray {
  const all = marked.map((value, at) => Math.max(value, meant[at]!))
  const going = whoGoes(marked, people)
  if (!going.length) return all
  for (const person of people)
    if (!going.includes(person)) for (let at = 0; at < all.length; at++) all[at] = Math.min(all[at]!, 255 - person[at]!)
  return all
}

/** Everybody whom no mark is about; null when there is nobody. */
export function whoStays(marked: Uint8ClampedArray, people: readonly Uint8ClampedArray[]): Uint8ClampedArray | null {
  const area = sumOf(marked)
  const staying = people.filter((person) => {
    const both = shared(marked, person)
    return both < wholePerson * sumOf(person) && both < onPerson * area
  })
  return staying.length ? together(staying) : null
}

/** What is meant, and of the mark what lies close to it. */
function closelyMarked(
  marked: Uint8ClampedArray,
  meant: readonly Uint8ClampedArray[],
  { width, height }: Size,
): Uint8ClampedArray {
  const mask = together(meant)
  const reach = Math.max(1, Math.round(margin * Math.max(width, height)))
  const near = windowMeans(
    Float32Array.from(mask, (value) => (value > 127 ? 1 : 0)),
    width,
    height,
    reach,
  )
  for (let at = 0; at < mask.length; at++) if (near[at]! > 0 && marked[at]! > mask[at]!) mask[at] = marked[at]!
  return mask
}

function together(masks: readonly Uint8ClampedArray[]): Uint8ClampedArray {
  const all = new Uint8ClampedArray(masks[0]!.length)
  for (const mask of masks) for (let at = 0; at < all.length; at++) if (mask[at]! > all[at]!) all[at] = mask[at]!
  return all
}

function shared(one: ArrayLike<number>, other: ArrayLike<number>): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += Math.min(one[at]!, other[at]!)
  return sum
}
