import { partOf } from '@/engine/vision/trained/colourFit'
import type { Sessions } from '@/engine/vision/trained/session'
import {
  type Answer,
  answerSizeOf,
  answersTo,
  edgesOf,
  pieceUnder,
  type SeenPicture,
  shareOf,
  steadinessOf,
  type TapPoint,
} from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** A shape that a tap can mean, in the size of the model's answers. */
export interface Reading {
  answer: Answer
  inside: Uint8Array
  share: number // of the picture, from 0 to 1
  steady: number // how sure its edge is, from 0 to 1
  isGround: boolean // what things stand on, not one of them
}

/** An edge as sure as this is a real one: of things that have it the largest is meant, the car and not its door. */
const sureEdge = 0.92
/** What ends at so many sides of the picture is the ground that things stand on. */
const groundSides = 3

/** A reading with the picture's own edges. */
export const drawnIn = (picture: Pixels, { answer, inside }: Reading): Uint8ClampedArray =>
  edgesOf(picture)(shareOf(answer.values, inside), answer.width, answer.height)

/**
 * What a tap can mean, the likeliest first. The model's first answers only say how much could be meant: asked again for
 * the part of the picture that each of them takes up, it draws the thing exactly.
 */
export async function readingsOf(seenPicture: SeenPicture, tap: TapPoint, sessions: Sessions): Promise<Reading[]> {
  const readings: (Reading & { worth: number })[] = []
  const [, ...guesses] = await answersTo(seenPicture, [tap], sessions)
  for (const [size, guess] of guesses.entries()) {
    const reading = await readingOf(seenPicture, tap, pieceUnder(guess, seenPicture, [tap]), sessions)
    if (!reading) continue
    const worth = (Math.min(sureEdge, reading.steady) + size / 100) * (reading.isGround ? 0.5 : 1)
    readings.push({ ...reading, worth })
  }
  return readings.sort((one, other) => other.worth - one.worth)
}

/** The thing under a tap that takes up the place of a rough shape; null when there is none. */
export async function readingOf(
  seenPicture: SeenPicture,
  tap: TapPoint,
  rough: Uint8Array,
  sessions: Sessions,
): Promise<Reading | null> {
  const { width, height } = answerSizeOf(seenPicture)
  const box = partOf(
    Uint8ClampedArray.from(rough, (value) => value * 255),
    width,
    height,
    0,
  )
  if (!box) return null
  const scale = seenPicture.width / width
  const [exact, , , widest] = await answersTo(seenPicture, [tap], sessions, {
    x: box.x * scale,
    y: box.y * scale,
    width: box.width * scale,
    height: box.height * scale,
  })
  const [own, wide] = [steadinessOf(exact!), steadinessOf(widest!)]
  // The widest answer also holds what stands on a thing, such as the berries on a plate.
  const answer = wide > own ? widest! : exact!
  const inside = pieceUnder(answer, seenPicture, [tap])
  const share = sumOf(inside) / inside.length
  if (!share) return null
  const sides = [box.x < 2, box.y < 2, box.x + box.width > width - 2, box.y + box.height > height - 2]
  return { answer, inside, share, steady: (own + wide) / 2, isGround: sides.filter(Boolean).length >= groundSides }
}
