import { answerSideOf, answersIn, type Glance } from '@server/generator/motion/glances'
import { agreement, deepestOf } from '@server/generator/motion/shapes'
import { extentOf } from '@server/generator/motion/strip'
import type { Values } from '@server/generator/pixels/picture'
import type { Sessions } from '@/engine/vision/trained/session'

interface Guess {
  /** Where the subject seems to be, above 0 inside. */
  shape: Values
  /** What the answers are judged by, and how sure that is at each place. */
  likely: Values
  /** So much is left free around the shape, in values of an answer. */
  room: number
  /** The network gives more weight to what is told more surely. */
  weight?: number
  /** A place that shows somebody else. */
  stranger?: number
}

/** Shows the network a guess, and takes the answer that is best by itself and fits best to what is likely. */
export async function bestAnswer(
  glance: Glance,
  { shape, likely, room, weight = 1, stranger }: Guess,
  sessions: Sessions,
): Promise<{ values: Values; worth: number }> {
  const { square } = glance
  const side = answerSideOf(glance)
  const unit = square.size / side
  const placeOf = (at: number) => ({
    x: square.x + ((at % side) + 0.5) * unit,
    y: square.y + (Math.floor(at / side) + 0.5) * unit,
  })
  const { left, top, right, bottom, area } = extentOf(shape, side)
  const points = [{ ...placeOf(deepestOf(shape, side, area)), inside: true }]
  if (stranger !== undefined) points.push({ ...placeOf(stranger), inside: false })
  const box = {
    x: square.x + (left - room) * unit,
    y: square.y + (top - room) * unit,
    width: (right - left + 2 * room) * unit,
    height: (bottom - top + 2 * room) * unit,
  }
  const answers = await answersIn(glance, { points, box, before: shape.map((value) => value * weight) }, sessions)
  return answers
    .map(({ values, quality }) => ({ values, worth: quality * agreement(values, likely) }))
    .reduce((best, one) => (one.worth > best.worth ? one : best))
}
