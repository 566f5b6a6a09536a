import { bestAnswer } from '@server/generator/motion/ask'
import { colourEvidence, coloursOf } from '@server/generator/motion/colours'
import { answerSideOf, type Glance } from '@server/generator/motion/glances'
import { type Looks, likenessIn, looksIn } from '@server/generator/motion/memory'
import {
  cleaned,
  farFrom,
  largestPiece,
  likeliestPiece,
  meanInside,
  middleOf,
  strangersIn,
  withoutStrangers,
} from '@server/generator/motion/shapes'
import { type Coarse, extentOf, type StripFrame, sureness } from '@server/generator/motion/strip'
import type { Subject } from '@server/generator/motion/subject'
import { fromTile, toTile } from '@server/generator/motion/tiles'
import type { Values } from '@server/generator/pixels/picture'
import { stretched } from '@/engine/vision/trained/colourFit'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** What has been seen of a subject since its mark. */
export interface Recent {
  looks: Looks[]
  /** How large it usually is, in pixels of a small frame. */
  area: number
}

/** Fewer places than this are nothing that could be asked about. */
const leastArea = 12
/** Where the subject is hardly more like itself than like its surroundings, its look says little. */
const leastLikeness = 0.08
/** So many looks are remembered of the last time it was seen. */
const mostLooks = 50

/** Finds a subject in one glance; `expected` is where movement has carried it. A mask without any place means it is gone. */
export async function recognised(
  glance: Glance,
  { full, small }: StripFrame,
  expected: Coarse,
  subject: Subject,
  recent: Recent,
  sessions: Sessions,
): Promise<Coarse> {
  const picture = full!
  const { square } = glance
  const side = answerSideOf(glance)
  /** A value of an answer covers so many pixels of a small frame. */
  const covers = ((square.size / side) * (small.width / picture.width)) ** 2
  const clues = cluesIn(glance, picture, toTile(expected, glance, small, picture), subject, recent)
  const answer = await answered(glance, clues, recent.area / covers, sessions)
  const found = answer && outlined(answer, clues, glance, picture)
  if (!found || !isSubject(found, clues, subject)) return new Float32Array(expected.length).fill(-sureness)
  recent.looks = [looksIn(glance, certainOf(found, clues), mostLooks)]
  recent.area += 0.1 * (extentOf(found, side).area * covers - recent.area)
  return fromTile(found, glance, small, picture)
}

/** What speaks for the subject at each place of a glance, before the network is asked. */
interface Clues {
  /** Where movement has carried it. */
  moved: Values
  /** Nothing is left of it there: it may be anywhere. */
  isLost: boolean
  /** How much each place looks like it, by all that was ever seen of it, */
  likeness: Values
  /** by its mark alone, */
  first: Values
  /** by colour, */
  colours: Values
  /** and by look and colour together. */
  resembles: Values
  /** How alike it usually is. */
  usual: number
  /** All of this in one. */
  likely: Values
}

function cluesIn(glance: Glance, picture: Pixels, moved: Values, subject: Subject, recent: Recent): Clues {
  const side = answerSideOf(glance)
  const alike = likenessIn(glance, subject.looks, recent.looks)
  const [likeness, first] = [alike.all, alike.first].map((values) =>
    stretched(values, alike.side, alike.side, side, side),
  ) as [Values, Values]
  const colours = colourEvidence(subject.colours, picture, glance.square, side)
  const usual = Math.max(leastLikeness, subject.likeness)
  const resembles = likeness.map((value, at) => 1.6 * clamp(value / usual, -1.5, 1.5) + 0.6 * colours[at]!)
  const isLost = extentOf(moved, side).area < leastArea
  const likely = isLost ? resembles.map((value) => value - 1.2) : nearby(moved, resembles, side)
  return { moved, isLost, likeness, first, colours, resembles, usual, likely }
}

/** What is alike counts only where the subject can have got to: further away it is somebody else. */
function nearby(moved: Values, resembles: Values, side: number): Values {
  const isFar = farFrom(moved, side)
  return moved.map((value, at) => {
    // Nor does it become a part of the subject for its look alone.
    const like = value > 0 ? resembles[at]! : Math.min(1.2, resembles[at]!)
    return 0.45 * clamp(value, -4, 4) - (isFar[at] ? 4 : 0) + like
  })
}

/** Asks twice, the second time with the first answer and with the largest stranger in it. */
async function answered(glance: Glance, clues: Clues, usualArea: number, sessions: Sessions): Promise<Values | null> {
  const { likely, isLost, moved, resembles } = clues
  const side = answerSideOf(glance)
  const whole = cleaned(likely, side)
  const start = isLost ? likeliestPiece(whole, likely, side) : whole
  let shape: Values = likely.map((value, at) => (start[at] ? Math.max(0.1, value) : Math.min(-0.1, value)))
  let answer: Values | null = null
  let stranger: number | undefined
  for (let round = 0; round < 2; round++) {
    const { left, top, right, bottom, area } = extentOf(shape, side)
    if (area < leastArea) break
    const room = 0.03 * Math.max(right - left, bottom - top) + 0.5
    const { values } = await bestAnswer(glance, { shape, likely, room, weight: 2, stranger }, sessions)
    shape = values.map((value, at) => clamp(value, -5, 5) + objection(likely[at]!))
    const strangers = isLost ? [] : strangersIn(shape, moved, resembles, side, usualArea)
    stranger = strangers[0] && middleOf(strangers[0], side)
    for (const at of strangers.flat()) shape[at] = Math.min(-3, shape[at]!)
    answer = shape
  }
  return answer
}

/** The clues are coarser than an answer, so they change it only where they are very sure. */
const objection = (likely: number): number => (likely < -1.5 ? 2 * (likely + 1.5) : likely > 2 ? 2 * (likely - 2) : 0)

/** The final outline. Gaps such as the one under an arm are finer than any answer: there the frame's own colours decide. */
function outlined(answer: Values, { resembles, isLost }: Clues, glance: Glance, picture: Pixels): Values {
  const { square } = glance
  const side = answerSideOf(glance)
  const colours = colourEvidence(coloursOf(picture, square, answer, side), picture, square, side, 1)
  const values = answer.map((value, at) => value + 1.3 * colours[at]!)
  const shape = cleaned(values, side)
  const kept = isLost ? largestPiece(shape, side) : withoutStrangers(shape, resembles, side)
  return values.map((value, at) => clamp(kept[at] ? Math.max(0.5, value) : Math.min(-0.5, value), -sureness, sureness))
}

/** Whoever comes back has to look more like the subject than one who was never gone. */
function isSubject(found: Values, { likeness, colours, usual, isLost }: Clues, subject: Subject): boolean {
  const [alike, tint] = [meanInside(likeness, found) / usual, meanInside(colours, found)]
  if (isLost) return alike >= 0.4 && tint >= 0.2
  // Colours can speak for it alone, more clearly if its look could have done so too.
  return alike >= 0.1 || tint >= (subject.likeness < leastLikeness / 2 ? 0.2 : 0.5)
}

/** Only what the mark speaks for too is worth remembering, or one mistake would teach the next. Doubtful places are 0. */
const certainOf = (found: Values, { first, likely, usual }: Clues): Values =>
  found.map((value, at) => {
    const isCertain = value > 0 ? first[at]! > 0.3 * usual && likely[at]! > 0 : likely[at]! < 0
    return isCertain ? value : 0
  })
