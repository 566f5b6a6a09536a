import type { FaceStudy } from '@server/generator/faces/study'
import { fallOf, type Head } from '@server/generator/hair/head'
import { hiddenByHair, withCollar, withLostLocks } from '@server/generator/hair/hidden'
import { strangeOnBody } from '@server/generator/hair/likeness'
import { type Body, bodyBehind, middleOf } from '@server/generator/hair/shoulders'
import { evened, sketched } from '@server/generator/hair/sketch'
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
  /** How much of the body looks like nothing that is seen of it, in squares of the face's size. */
  strange: number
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
  const whole = { ...dressed, parts: { ...dressed.parts, hair: withLostLocks(dressed, person) } }
  const hanging = hiddenByHair(whole)
  const { body, outline } = bodyBehind(whole, hanging)
  // Tables and what stands on them end a body: beside hair that falls on them there is nothing to think up.
  const isThing = (at: number) => body[at]! > 0.5 && person[at]! < 0.1 && head.parts.hair[at]! < 0.05
  const hole = hanging.map((value, at) => (value && !isThing(at) ? value : 0))
  const hidden = { head: whole, hole, body: body.map((value, at) => (isThing(at) ? 0 : value)), outline }
  known.set(head.face, hidden)
  return hidden
}

/** So little of shoulders and chest can be thought up beside any clothes, in squares of the face's size. */
const narrow = 0.35
/** Where hair hides more, skin or several kinds of cloth around it leave open where each of them ends. */
const mixed = { skin: 0.4, cloth: 0.2 }
/** Arms are bare below most sleeves; what counts for shoulders is seen so near to their line, in shares of the face's size. */
const onShoulders = 0.3
/** Arms begin so far beside the neck, and of both shoulders together this share has to be seen. */
const [armsFrom, leastSeen] = [1.2, 0.04]
/** So much of the clothes on them has to be seen. */
const leastDressed = 0.004
/** An arm of this size that would be cut off from its shoulder, in squares of the face's size. */
const severed = 0.3

/** Whether clothes can go on behind the hair: little of them, or all of one kind around it, and no arm apart from them. */
export function isPlainlyDressed(head: Head, person: Values): boolean {
  const { head: whole, hole, body, outline } = hiddenOn(head, person)
  const { picture, light, face, parts, across, down, chin } = whole
  const { width, height } = picture
  const { size } = face
  const middle = middleOf(face)
  const isBeside = (at: number) => Math.abs((at % width) - middle) > 0.42 * size
  const isHigh = (at: number) => Math.floor(at / width) < outline[at % width]! + onShoulders * size
  const isShoulder = (at: number) => isHigh(at) && Math.abs((at % width) - middle) < armsFrom * size
  const hidden = hole.map((value, at) => (value && body[at]! > 0.5 && isBeside(at) ? 1 : 0))
  const shoulders = body.map((value, at) => (value > 0.5 && isBeside(at) && isShoulder(at) ? 1 : 0))
  const [all, covered] = [shoulders, product(shoulders, hidden)].map(sumOf) as [number, number]
  if (all - covered < leastSeen * all) return false
  if (sumOf(hidden) > narrow * size ** 2) {
    const near = blurred(hidden, width, height, size * 0.05)
    const around = near.map((value, at) =>
      value > 0.03 && !hole[at] && body[at]! > 0.5 && isBeside(at) && isHigh(at) ? 1 : 0,
    )
    const [skin, cloth] = [parts.allSkin, parts.clothes].map((stuff) => product(around, stuff)) as [Values, Values]
    const [bare, dressed] = [skin, cloth].map(sumOf) as [number, number]
    // Above a chest that is bare shoulders are, too, but for a strap.
    const chest = fallOf(head).below(chin + 0.5, 0.75)
    const isClear = dressed > leastDressed * size ** 2 && bare < mixed.skin * (bare + dressed)
    if (!isClear && chest.skin < chest.cloth) return false
    if (statisticsOf(blurred(light, width, height, size * 0.02), cloth).spread > mixed.cloth) return false
  }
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
  const place = await placeBehind(head, onPlace, somebody)

  const onBody = wider(part(isBody))
  const sketch = sketched(head, place, { hole, onBody, outline })
  // What is left of the hair would go on below it.
  const bald = combine(parts.hair, hole, (value, open) => (open ? 0 : value))
  const worn = await bodyFilledIn(
    sketch.picture,
    combine(onBody, sketch.drawn, (value, drawn) => (drawn ? 0 : value)),
    bald,
  )
  const even = evened(head, worn, hole, sketch)
  const line = blurred(body, width, height, Math.max(0.7, size * 0.005))
  const thought = blended(
    place,
    even,
    line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0)),
  )
  const shown = body.map((value, at) => (value > 0.5 && !hole[at] ? 1 : 0))
  const guessed = combine(hole, sketch.drawn, (value, drawn) => (drawn ? 0 : value))
  // Around the hair the photo itself goes over into it.
  const inner = soft(hole, 0.015)
  return {
    picture: thought,
    hair: parts.hair,
    hole: hole.map((value, at) => value * smoothStep(inner[at]!, 0.5, 0.9)),
    strange: strangeOnBody({ picture: thought, face, hole: guessed, body, outline, seen: shown }),
  }
}

/** Each side of somebody is like what lies beside it. */
async function placeBehind({ picture, face }: Head, open: Values, somebody: Values): Promise<Picture> {
  const middle = middleOf(face)
  let place = picture
  for (const side of [-1, 1]) {
    const isHere = (at: number) => ((at % picture.width) - middle) * side > 0
    const here = open.map((value, at) => (isHere(at) ? value : 0))
    const avoid = somebody.map((value, at) => (value > 0.1 || !isHere(at) ? 1 : 0))
    place = await filledIn(place, here, { avoid })
  }
  return place
}
