import { isBrushedOver } from '@/engine/vision/fill/meant'
import type { Box } from '@/engine/vision/seen'
import { partOf, reducedMask, wholeOf } from '@/engine/vision/trained/colourFit'
import { boxOf } from '@/engine/vision/trained/pieces'
import { drawnIn, type Reading, readingOf } from '@/engine/vision/trained/readings'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'
import { answerSizeOf, answersTo, overlap, pieceUnder, type TapPoint } from '@/engine/vision/trained/tapModel'
import { sumOf } from '@/platform/numbers'

/** Places in a mark where things are looked for, in shares of its width and height. */
const looks = [
  [0.5, 0.5],
  [0.3, 0.3],
  [0.7, 0.3],
  [0.3, 0.7],
  [0.7, 0.7],
] as const
/** Two shapes are the same when they have so much in common. */
const same = 0.85
/** So many of them are drawn exactly, and are things if their edge is so sure. */
const [mostDrawn, sure] = [6, 0.4]
/** A further thing has no more than this in common with those that were found, */
const mostShared = 0.3
/** unless it is one of them with its legs: nearly all of it, and so much more, with so sure an edge. */
const [nearlyAll, withLegs, surely] = [0.95, 1.25, 0.8]
/** All things together take up so much of the mark's width and height, or it was about something else. */
const leastAcross = 0.5
/** Whoever is part of a thing by so much was not meant, or would go already. */
const mostOfSomebody = 0.5

/** All things that somebody brushed over, each to its ends; undefined when the mark is about no thing. */
export async function thingsBrushed(
  mark: Uint8ClampedArray,
  { picture, seenPicture, people }: Studied,
  sessions: Sessions,
): Promise<Uint8ClampedArray | undefined> {
  const { width, height } = answerSizeOf(seenPicture)
  const small = (mask: Uint8ClampedArray) =>
    Uint8ClampedArray.from(reducedMask(mask, picture.width, wholeOf(picture), width, height), (value) => value * 255)
  const [marked, others] = [small(mark), people.people.map(small)]
  const isMeant = (inside: Uint8Array) => {
    const thing = Uint8ClampedArray.from(inside, (value) => value * 255)
    const holds = (person: Uint8ClampedArray) =>
      sumOf(person.map((value, at) => (inside[at] ? value : 0))) > mostOfSomebody * sumOf(person)
    return isBrushedOver(thing, marked, { width, height }) && !others.some(holds)
  }

  const shape = Uint8Array.from(marked, (value) => (value > 127 ? 1 : 0))
  const guesses: { tap: TapPoint; inside: Uint8Array; like: number }[] = []
  const box = partOf(mark, picture.width, picture.height, 0)!
  for (const [across, down] of looks) {
    const [x, y] = [Math.floor(box.x + box.width * across), Math.floor(box.y + box.height * down)]
    if (!mark[y * picture.width + x]) continue
    const tap = { x, y, inside: true }
    const [, ...answers] = await answersTo(seenPicture, [tap], sessions)
    for (const answer of answers) {
      const inside = pieceUnder(answer, seenPicture, [tap])
      if (guesses.some((other) => overlap(inside, other.inside) > same) || !isMeant(inside)) continue
      guesses.push({ tap, inside, like: overlap(inside, shape) })
    }
  }

  const readings: { reading: Reading; worth: number }[] = []
  for (const { tap, inside } of guesses.sort((one, other) => other.like - one.like).slice(0, mostDrawn)) {
    const reading = await readingOf(seenPicture, tap, inside, sessions)
    if (reading && reading.steady > sure && !reading.isGround && isMeant(reading.inside))
      readings.push({ reading, worth: overlap(reading.inside, shape) ** 1.4 * reading.steady })
  }
  const things: Reading[] = []
  const found = new Uint8Array(marked.length)
  // What fits the mark best and has a sure edge is the thing; others lie beside it.
  for (const { reading } of readings.sort((one, other) => other.worth - one.worth)) {
    const { inside } = reading
    const both = sumOf(inside.map((value, at) => value & found[at]!))
    const [own, all] = [sumOf(inside), sumOf(found)]
    const isWhole = both > nearlyAll * all && own < withLegs * all && reading.steady > surely
    if (both > mostShared * Math.min(own, all) && !isWhole) continue
    things.push(reading)
    for (let at = 0; at < found.length; at++) if (inside[at]) found[at] = 1
  }
  if (!things.length || !spans(found, shape, width)) return undefined
  const whole = new Uint8ClampedArray(mark.length)
  for (const thing of things)
    for (const [at, value] of drawnIn(picture, thing).entries()) whole[at] = Math.max(whole[at]!, value)
  return whole
}

function spans(found: Uint8Array, marked: Uint8Array, width: number): boolean {
  const boxAround = (mask: ArrayLike<number>): Box =>
    boxOf(
      Array.from({ length: mask.length }, (_, at) => at).filter((at) => mask[at]),
      width,
    )
  const [things, mark] = [boxAround(found), boxAround(marked)]
  return things.width > leastAcross * mark.width && things.height > leastAcross * mark.height
}
