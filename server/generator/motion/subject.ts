import { bestAnswer } from '@server/generator/motion/ask'
import { type Colours, coloursOf } from '@server/generator/motion/colours'
import { answerSideOf, glancesAt } from '@server/generator/motion/glances'
import { type Lights, lightsIn } from '@server/generator/motion/lights'
import { type Looks, likenessIn, looksIn } from '@server/generator/motion/memory'
import { meanInside } from '@server/generator/motion/shapes'
import { type Coarse, extentOf, smallSide, squareAround, sureness } from '@server/generator/motion/strip'
import { fromTile, toTile } from '@server/generator/motion/tiles'
import { reduced } from '@/engine/vision/sampling'
import { reducedMask, stretched, wholeOf } from '@/engine/vision/trained/colourFit'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Somebody or something that was marked on one frame, and what that frame teaches about it. */
export interface Subject {
  mask: Coarse
  small: Pixels
  lights: Lights
  looks: Looks[]
  colours: Colours
  /** How much more it resembles itself than its surroundings, as a mean over its places. */
  likeness: number
}

/** The network's own outline of a mark is trusted only if it is worth so much. */
const leastWorth = 0.85

/** Studies a marked frame, whose `mask` has a byte for each pixel. */
export async function subjectOn(full: Pixels, mask: Uint8ClampedArray, sessions: Sessions): Promise<Subject> {
  const small = reduced(full, smallSide)
  const shares = reducedMask(mask, full.width, wholeOf(full), small.width, small.height)
  const marked = shares.map((share) => clamp((share - 0.5) * 20, -sureness, sureness))
  const outlined = await seenFromNear(full, small, marked, sessions)
  return { mask: outlined, small, lights: lightsIn(small), ...(await lessonsOf(full, small, outlined, sessions)) }
}

/** All other frames lean on this mask, so it is worth a look that nothing else shares. */
async function seenFromNear(full: Pixels, small: Pixels, mask: Coarse, sessions: Sessions): Promise<Coarse> {
  const [glance] = await glancesAt([{ picture: full, square: squareAround(mask, small, full, 0) }], 1, sessions)
  const marked = toTile(mask, glance!, small, full)
  let shape = marked
  // The second answer, to the first one shown again, has the finer edge.
  for (let round = 0; round < 2; round++) {
    if (!extentOf(shape, answerSideOf(glance!)).area) return mask
    const { values, worth } = await bestAnswer(glance!, { shape, likely: marked, room: 2 }, sessions)
    if (worth < leastWorth) return mask
    shape = values
  }
  const sure = shape.map((value) => clamp(value, -sureness, sureness))
  return fromTile(sure, glance!, small, full)
}

/** The frame is seen from near, from further away and as a whole: subjects come closer, and the lost are sought everywhere. */
async function lessonsOf(full: Pixels, small: Pixels, mask: Coarse, sessions: Sessions) {
  const near = squareAround(mask, small, full, 2)
  const whole = { x: 0, y: 0, size: Math.max(full.width, full.height) }
  const size = Math.min(whole.size, near.size * 2.2)
  const startOf = (start: number, length: number) =>
    clamp(start + (near.size - size) / 2, 0, Math.max(0, length - size))
  const wider = { x: startOf(near.x, full.width), y: startOf(near.y, full.height), size }
  const views = [
    { square: near, most: 90 },
    { square: wider, most: 50 },
    { square: whole, most: 40 },
  ]
  const glances = await glancesAt(
    views.map(({ square }) => ({ picture: full, square })),
    2,
    sessions,
  )
  const shapes = glances.map((glance) => toTile(mask, glance, small, full))
  const looks = glances.map((glance, at) => looksIn(glance, shapes[at]!, views[at]!.most))
  const side = answerSideOf(glances[0]!)
  // Judged by what the other two have taught: each knows its own places by heart.
  const alike = likenessIn(glances[0]!, looks.slice(1))
  return {
    looks,
    colours: coloursOf(full, wider, shapes[1]!, side),
    likeness: meanInside(stretched(alike.first, alike.side, alike.side, side, side), shapes[0]!),
  }
}
