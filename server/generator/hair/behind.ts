import type { FaceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/hair/head'
import { hiddenByHair, withCollar } from '@server/generator/hair/hidden'
import { withinSeen, withoutStrange } from '@server/generator/hair/likeness'
import { type Body, bodyBehind, middleOf } from '@server/generator/hair/shoulders'
import { goingOn, isPlain, wornBehind } from '@server/generator/hair/worn'
import { connected } from '@server/generator/people/connected'
import { blended } from '@server/generator/pixels/blend'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { smoothStep, sumOf } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** How much of each pixel had to be thought up, and how much of that is the body. */
  hole: Values
  onBody: Values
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
  const whole = withCollar(head, person)
  const hanging = hiddenByHair(whole)
  const { body, outline } = bodyBehind(whole, hanging)
  // Tables and what stands on them end a body: beside hair that falls on them there is nothing to think up.
  const isThing = (at: number) => body[at]! > 0.5 && person[at]! < 0.4 && head.parts.hair[at]! < 0.05
  const hole = hanging.map((value, at) => (value && !isThing(at) ? value : 0))
  const hidden = { head: whole, hole, body: body.map((value, at) => (isThing(at) ? 0 : value)), outline }
  known.set(head.face, hidden)
  return hidden
}

/** Where hair hides more of a body than this, in squares of the face's size, the rest tells too little of it. */
const mostHidden = 2.2
/** Bare shoulders of this size tell their light to nobody, where so little is worn below them, in squares of the face's size. */
const [mostBare, leastWorn] = [0.8, 0.3]
/** An arm of this size that would be cut off from its shoulder, in squares of the face's size. */
const severed = 0.3
/** So much hair that goes on before a hand or a necklace would hang in the air, in squares of the face's size. */
const mostLeft = 0.01

/** Whether enough is seen of shoulders and clothes to go on behind the hair. */
export function showsClothes(head: Head, person: Values): boolean {
  const { head: whole, hole, body, outline } = hiddenOn(head, person)
  const { picture, face, parts, across, down, chin } = whole
  const { width, height } = picture
  const { size } = face
  const onBody = hole.map((value, at) => (value && body[at]! > 0.5 ? 1 : 0))
  const left = parts.allHair.reduce((sum, value, at) => (!hole[at] && down[at]! > chin + 0.3 ? sum + value : sum), 0)
  if (sumOf(onBody) > mostHidden * size ** 2 || left > mostLeft * size ** 2) return false
  const worn = parts.clothes.reduce((sum, value, at) => (hole[at] ? sum : sum + value), 0)
  if (sumOf(onBody) > mostBare * size ** 2 && worn < leastWorn * size ** 2) return false
  if (!isPlain(whole, { hole, onBody, outline })) return false
  const whoever = body.map((value, at) => (value > 0.5 || (!hole[at] && parts.face[at]! > 0.5) ? 1 : 0))
  const neck = { x: middleOf(face), y: Math.min(height - 2, face.chin.y + size * 0.35) }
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
  const likely = withoutStrange({ picture: filled, size, hole: onPlace, seen: free, usual })
  const place = withinSeen(likely, size, onPlace, free)

  const onBody = wider(part(isBody))
  const worn = wornBehind(head, { hole, onBody, outline })
  const line = blurred(body, width, height, Math.max(0.7, size * 0.005))
  const dressed = line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0))
  // Around the hair the photo itself goes over into it.
  const inner = soft(hole, 0.015)
  return {
    picture: blended(place, worn, dressed),
    onBody: dressed,
    hair: parts.hair,
    hole: hole.map((value, at) => value * smoothStep(inner[at]!, 0.5, 0.9)),
  }
}
