import type { FaceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/hair/head'
import { hiddenByHair, withCollar } from '@server/generator/hair/hidden'
import { withoutStrange } from '@server/generator/hair/likeness'
import { type Body, bodyBehind, middleOf } from '@server/generator/hair/shoulders'
import { evened, goingOn, seenAround, sketched } from '@server/generator/hair/sketch'
import { connected } from '@server/generator/people/connected'
import { blended } from '@server/generator/pixels/blend'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, statisticsOf } from '@server/generator/pixels/values'
import { bodyFilledIn, filledIn } from '@server/generator/repair/inpaint'
import { smoothStep, sumOf } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** How much of each pixel had to be thought up. */
  hole: Values
  /** The hair with the thin locks that lie apart. */
  hair: Values
}

interface Hidden extends Body {
  /** With a collar and locks that were taken for something else. */
  head: Head
  hole: Values
}

const known = new WeakMap<FaceStudy, Hidden>()

/** What hair hides of the place and of the body. Who asks whether a cut can be carried mostly cuts next. */
function hiddenOn(head: Head, person: Values): Hidden {
  const found = known.get(head.face)
  if (found) return found
  const dressed = withCollar(head, person)
  const whole = dressed
  const hanging = hiddenByHair(whole)
  const { body, outline } = bodyBehind(whole, hanging)
  // Tables and what stands on them end a body: beside hair that falls on them there is nothing to think up.
  const isThing = (at: number) => body[at]! > 0.5 && person[at]! < 0.4 && head.parts.hair[at]! < 0.05
  const hole = hanging.map((value, at) => (value && !isThing(at) ? value : 0))
  const hidden = { head: whole, hole, body: body.map((value, at) => (isThing(at) ? 0 : value)), outline }
  known.set(head.face, hidden)
  return hidden
}

/** Shoulders are looked at down to so far below their line, and beside the neck up to the arms, in shares of the face's size. */
const shoulder = { from: 0.42, to: 1.2, below: 0.3 }
/** So much of both has to be seen. */
const leastSeen = 0.03
/** Where hair hides more than this, in squares of the face's size, and so much around it is bare, nobody can tell where clothes end. */
const [mostHidden, mostBare] = [1, 0.5]
/** Clothes that differ so much in their light around the hair are several. */
const several = 0.3
/** An arm of this size that would be cut off from its shoulder, in squares of the face's size. */
const severed = 0.3

/** So much hair that goes on before a hand or a necklace would hang in the air, in squares of the face's size. */
const mostLeft = 0.01

/** Whether enough is seen of shoulders and clothes to go on behind the hair. */
export function showsClothes(head: Head, person: Values): boolean {
  const { head: whole, hole, body, outline } = hiddenOn(head, person)
  const { picture, light, face, parts, across, down, chin } = whole
  const { width, height } = picture
  const { size } = face
  const middle = middleOf(face)
  const outOf = (at: number) => Math.abs((at % width) - middle) / size
  const isHigh = (at: number) => Math.floor(at / width) < outline[at % width]! + shoulder.below * size
  const isHidden = (at: number) => hole[at]! > 0 && body[at]! > 0.5 && outOf(at) > shoulder.from
  let [all, shown] = [0, 0]
  for (let at = 0; at < body.length; at++) {
    if (body[at]! < 0.5 || !isHigh(at) || outOf(at) < shoulder.from || outOf(at) > shoulder.to) continue
    all++
    if (!hole[at]) shown++
  }
  if (shown < leastSeen * all) return false
  const hidden = hole.map((_, at) => (isHidden(at) ? 1 : 0))
  const near = blurred(hidden, width, height, size * 0.05)
  const around = near.map((value, at) =>
    value > 0.03 && !hole[at] && body[at]! > 0.5 && outOf(at) > shoulder.from && isHigh(at) ? 1 : 0,
  )
  const cloth = product(around, parts.clothes)
  const left = parts.allHair.reduce((sum, value, at) => (!hole[at] && down[at]! > chin + 0.3 ? sum + value : sum), 0)
  if (left > mostLeft * size ** 2) return false
  const [bare, dressed] = [sumOf(product(around, parts.allSkin)), sumOf(cloth)]
  const share = bare / (bare + dressed + 1)
  if (share > mostBare && sumOf(hidden) > mostHidden * size ** 2) return false
  // Collars and patterns that hair hides would be made up.
  const onBody = hole.map((value, at) => (value && body[at]! > 0.5 ? 1 : 0))
  if (!seenAround(whole, { hole, onBody, outline }).isPlain) return false
  if (statisticsOf(blurred(light, width, height, size * 0.02), cloth).spread > several) return false
  const whoever = body.map((value, at) => (value > 0.5 || (!hole[at] && parts.face[at]! > 0.5) ? 1 : 0))
  const neck = { x: middle, y: Math.min(height - 2, face.chin.y + size * 0.35) }
  const joined = connected(whoever, width, height, neck)
  const apart = whoever.reduce((sum, value, at) => {
    const isOwn = down[at]! > chin && Math.abs(across[at]!) < 2
    return value && !hole[at] && isOwn && joined[at]! < 0.5 ? sum + 1 : sum
  }, 0)
  return apart < severed * size ** 2
}

/**
 * What hair hides is partly the place, partly clothes and partly skin. Each is continued from what is seen of itself, up to
 * the line that shoulders have: all at once, a jumper would go up to the ears or a wall through an arm.
 */
export async function behindHair(seen: Head, person: Values): Promise<BehindHair> {
  const { head, hole, body, outline } = hiddenOn(seen, person)
  const { picture, face, parts } = head
  const { width, height } = picture
  const { size } = face
  const isBody = (at: number) => body[at]! > 0.5
  const part = (counts: (at: number) => boolean) => hole.map((value, at) => (value && counts(at) ? 1 : 0))
  // Both holes reach a little over the line between them.
  const wider = (values: Values) =>
    blurred(values, width, height, Math.max(1, size * 0.02)).map((value, at) => (hole[at] && value > 0.02 ? 1 : 0))

  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  // People, and hair above all, would go on in the place.
  const somebody = soft(
    person.map((value, at) => Math.max(value, parts.hair[at]!, body[at]!)),
    0.015,
  )
  const onPlace = wider(part((at) => !isBody(at)))
  const avoid = somebody.map((value) => (value > 0.1 ? 1 : 0))
  const free = combine(avoid, onPlace, (other, open) => (other || open ? 0 : 1))
  const filled = await filledIn(picture, onPlace, { avoid, isBeside: true })
  const usual = goingOn(picture, size, free)
  const place = withoutStrange({ picture: filled, size, hole: onPlace, seen: free, usual })

  const onBody = wider(part(isBody))
  const sketch = sketched(head, place, { hole, onBody, outline })
  // What is left of the hair, and the place beside, would go on in it.
  const others = parts.hair.map((value, at) => (hole[at] ? 0 : isBody(at) || parts.face[at]! > 0.5 ? value : 1))
  const made = await bodyFilledIn(
    sketch.picture,
    combine(onBody, sketch.drawn, (value, drawn) => (drawn ? 0 : value)),
    others,
  )
  const shown = body.map((value, at) => (value > 0.5 && !hole[at] ? 1 : 0))
  const worn = withoutStrange({ picture: made, size, hole: onBody, seen: shown, usual: sketch.worn })
  const line = blurred(body, width, height, Math.max(0.7, size * 0.005))
  const thought = blended(
    place,
    evened(head, worn, hole, sketch),
    line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0)),
  )
  // Around the hair the photo itself goes over into it.
  const inner = soft(hole, 0.015)
  return {
    picture: thought,
    hair: parts.hair,
    hole: hole.map((value, at) => value * smoothStep(inner[at]!, 0.5, 0.9)),
  }
}
