import { type Shown, seenSide } from '@/engine/vision/fill/material'
import type { Idea } from '@/engine/vision/fill/patchwork'
import { stretched, stretchedRows, windowMeans } from '@/engine/vision/trained/colourFit'
import { smoothStep } from '@/platform/numbers'

const count = seenSide * seenSide

type Ask = (seen: Shown) => Promise<Float32Array[]>

/** Thoughts that lie so far apart, from 0 to 1, begin to be guesses, and from there on are nothing else. */
const [leastApart, mostApart] = [0.12, 0.3]
/** Thoughts are compared over such places, and a calm one is softened so much, in values of the network. */
const [compared, softened] = [8, 5]

/**
 * What the network thinks that the hole shows, the calmest thought first. Into large holes it paints things that never were
 * there, so there it sees the photo smaller as well, and in a mirror. In a small one its first thought is right.
 */
export async function ideasOf(seen: Shown, ask: Ask, isSmall: boolean, isBuilt: boolean): Promise<Idea[]> {
  if (isSmall) return [shownAs(await ask(seen))]
  const [calm, ...thoughts] = [
    await fromAfar(seen, ask, 4),
    await fromAfar(seen, ask, 2),
    await ask(seen),
    await inMirror(seen, ask),
  ]
  return isBuilt ? [shownAs(agreed(seen, calm!, thoughts))] : [calm!, ...thoughts].map(shownAs)
}

/** What most of three thoughts agree on is straight, and nothing odd. Where no two do, what is around goes on calmly. */
function agreed({ known }: Shown, calm: Float32Array[], thoughts: Float32Array[][]): Float32Array[] {
  const means = (plane: Float32Array, reach: number) => windowMeans(plane, seenSide, seenSide, reach)
  const apart = new Float32Array(count)
  const middle = calm.map((_, channel) => {
    const all = thoughts.map((thought) => thought[channel]!)
    // Stalks and stones are never alike, but their mean is.
    const soft = all.map((plane) => means(plane, compared))
    for (let at = 0; at < count; at++) apart[at] = Math.max(apart[at]!, spreadOf(soft, at))
    return all[0]!.map((_, at) => middleOf(all, at))
  })
  const doubt = means(apart, compared).map((value) => smoothStep(value, leastApart, mostApart))
  return middle.map((plane, channel) => {
    const soft = means(calm[channel]!, softened)
    return plane.map((value, at) => (known[at] ? value : value + (soft[at]! - value) * doubt[at]!))
  })
}

const spreadOf = ([one, two, three]: Float32Array[], at: number) =>
  Math.max(one![at]!, two![at]!, three![at]!) - Math.min(one![at]!, two![at]!, three![at]!)

function middleOf([one, two, three]: Float32Array[], at: number): number {
  const [low, high] = [Math.min(one![at]!, two![at]!), Math.max(one![at]!, two![at]!)]
  return Math.max(low, Math.min(high, three![at]!))
}

const shownAs =
  (planes: Float32Array[]): Idea =>
  (width, height) => {
    const colours = new Float32Array(width * height * 3)
    for (const [channel, plane] of planes.entries())
      stretchedRows(plane, seenSide, seenSide, width, height, (row, y) => {
        for (let x = 0, to = y * width * 3 + channel; x < width; x++, to += 3) colours[to] = row[x]! * 255
      })
    return colours
  }

async function inMirror({ colours, known }: Shown, ask: Ask) {
  return (await ask({ colours: colours.map(mirrored), known: mirrored(known) })).map(mirrored)
}

function mirrored<Plane extends Float32Array | Uint8Array>(plane: Plane): Plane {
  const result = plane.slice() as Plane
  for (let at = 0; at < result.length; at += seenSide) result.subarray(at, at + seenSide).reverse()
  return result
}

/**
 * Seen several times smaller, among its own mirror images, the photo shows no hole that is too large to go on into. Each
 * image gets an answer, and their mean is calm.
 */
async function fromAfar({ colours, known }: Shown, ask: Ask, times: number) {
  const side = seenSide / times
  const fold = (place: number) => (Math.floor(place / side) % 2 ? side - 1 - (place % side) : place % side)
  const places = Int32Array.from(
    { length: count },
    (_, at) => fold(Math.floor(at / seenSide)) * side + fold(at % seenSide),
  )
  const few = smaller(known, times)
  const answer = await ask({
    colours: colours.map((plane) => {
      const small = smaller(plane, times)
      return Float32Array.from(places, (place) => small[place]!)
    }),
    known: Uint8Array.from(places, (place) => (few[place]! > 0.999 ? 1 : 0)),
  })
  return answer.map((plane, channel) => {
    const small = new Float32Array(side * side)
    for (let at = 0; at < plane.length; at++) small[places[at]!]! += plane[at]! / times ** 2
    const large = windowMeans(stretched(small, side, side, seenSide, seenSide), seenSide, seenSide, 2)
    return large.map((value, at) => (known[at] ? colours[channel]![at]! : value))
  })
}

function smaller(values: Float32Array | Uint8Array, times: number): Float32Array {
  const side = seenSide / times
  const result = new Float32Array(side * side)
  for (let at = 0; at < values.length; at++)
    result[Math.floor(at / seenSide / times) * side + Math.floor((at % seenSide) / times)]! += values[at]! / times ** 2
  return result
}
