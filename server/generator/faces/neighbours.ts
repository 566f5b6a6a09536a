import type { Hair } from '@server/generator/faces/dye'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, type Study, turnOf, type Wearer } from '@server/generator/faces/study'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { piecesOf, piecesOn } from '@/engine/vision/trained/pieces'
import { smoothStep, sumOf } from '@/platform/numbers'

/** Neighbours whose faces the frame cuts, so that nobody finds them in it: their hair is still theirs. */
export function headsBeyond(
  others: FaceStudy[],
  { box, picture, profiles = [] }: Pick<Study, 'picture' | 'profiles'> & { box: Box },
  seen: FaceStudy[],
): Box[] {
  const scale = picture.width / box.width
  return others.flatMap(({ centre, size }) => {
    const [x, y, wide] = [(centre.x - box.x) * scale, (centre.y - box.y) * scale, size * scale]
    const isInside = x > 0 && y > 0 && x < picture.width && y < picture.height
    const isSeen =
      seen.some((face) => Math.hypot(face.centre.x - x, face.centre.y - y) < wide * 0.6) ||
      profiles.some((one) => Math.hypot(one.x + one.width / 2 - x, one.y + one.height / 2 - y) < wide * 0.6)
    return isInside && !isSeen ? [{ x: x - wide / 2, y: y - wide * 0.65, width: wide, height: wide * 1.3 }] : []
  })
}

/** The hair on a head without what of it belongs to somebody else. */
export const withoutNeighbours = ({ study, face, parts, onHead }: Hair): Values =>
  ownHair(study, face, onHead.share, parts.facial)

type Head = Pick<Wearer, 'centre' | 'size'>

/** Hair is followed in a picture where a face has this size. */
const faceSize = 60
/**
 * From so much on, in squares of the face's size, hair that no way down leads to is another head's. Of one beyond the picture
 * less is seen.
 */
const [leastOther, leastBeyond] = [0.12, 0.03]
/** On its way down hair goes so many times as far aside. */
const aside = 3
/** What a step through hair costs: along a lock next to nothing, and most from one lock into another one. */
const steps = { down: 0.03, aslant: 0.1, aside: 1, up: 2, change: 12 }
/** Farther than this a head is turned to the side. */
const mostTurned = 0.45
/** Ways that go up again are found from round to round. */
const rounds = 6

interface Grid {
  width: number
  height: number
  hair: Uint8Array
  colours: Values[]
}

/**
 * The hair of one person. Hair falls: it can be reached from the top of the head it grows on along its locks. Where heads
 * touch, each place belongs to the one whose locks lead there. `faces` shows this face and any other.
 */
export function ownHair(study: Study, face: FaceStudy, share: Values, faces: Values): Values {
  const { picture } = study
  const { size, landmarks } = face
  // Of a head from the side all hair is beside the face.
  if (study.faces.length === 1 && !study.profiles?.length && Math.abs(turnOf(face)) > mostTurned) return share
  const scale = Math.min(1, faceSize / size)
  const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(picture.height * scale)]
  const square = (size * scale) ** 2
  const small = (plane: Values) => reducedValues(plane, picture.width, picture.height, width, height)
  const placeOf = (at: number, head: Head) =>
    [
      ((at % width) / scale - head.centre.x) / head.size,
      (Math.floor(at / width) / scale - head.centre.y) / head.size,
    ] as const
  const stranger = Uint8Array.from(small(faces), (value, at) =>
    value > 0.5 && Math.hypot(...placeOf(at, face)) > 0.9 ? 1 : 0,
  )
  const hair = Uint8Array.from(small(share), (value, at) => (value > 0.35 || stranger[at] ? 1 : 0))
  const head = small(filled(picture.width, picture.height, grown(pointsAt(landmarks, oval), 1.25)))
  const colours = planesOf(picture).map((plane) => blurred(small(plane), width, height, 1))
  const grid = { width, height, hair, colours }
  const isOnTop = (at: number, one: Head) => {
    const [x, y] = placeOf(at, one)
    return y < 0 && Math.hypot(x / 0.6, y / 1.05) < 1
  }
  const heads: Head[] = [
    ...study.faces.filter((other) => other !== face),
    ...(study.profiles ?? []).map((one) => ({
      centre: { x: one.x + one.width / 2, y: one.y + one.height / 2 },
      size: Math.min(one.width, one.height),
    })),
  ]
  const isBesideOther = (at: number) => {
    const away = Math.hypot(...placeOf(at, face))
    return heads.some((one) => Math.hypot(...placeOf(at, one)) < away)
  }
  const roots = hair.map((value, at) => {
    const [x, y] = placeOf(at, face)
    const onTop = isOnTop(at, face) || (y < 0 && y > -1.5 && Math.abs(x * face.right.x + y * face.right.y) < 0.3)
    return value && ((head[at]! > 0.5 && !isBesideOther(at)) || (onTop && !heads.some((one) => isOnTop(at, one))))
      ? 1
      : 0
  })
  const own = wayFrom(roots, grid)
  const fallen = fallenFrom(roots, grid)
  const rest = hair.map((value, at) => (stranger[at] || (value && !fallen[at]) ? 1 : 0))
  const others = new Uint8Array(hair.length)
  for (const piece of piecesOf(rest, width, height)) {
    const isBeyond = piece.some((at) => at % width < 2 || at % width > width - 3)
    // What headphones or a hand part from a head is still its hair.
    const least = isBeyond ? leastBeyond : own[piece[0]!]! < Infinity ? leastOther : Infinity
    if (piece.length > least * square) for (const at of piece) others[at] = 1
  }
  for (let at = 0; at < others.length; at++)
    if (hair[at] && !roots[at] && heads.some((one) => isOnTop(at, one))) others[at] = 1
  const theirs = wayFrom(others, grid)
  // A lock that no way leads to belongs to the nearer head.
  const taken = hair.map((value, at) =>
    value && (theirs[at]! < own[at]! || (own[at] === Infinity && isBesideOther(at))) ? 1 : 0,
  )
  if (sumOf(taken) < leastOther * square) return share
  const soft = (values: Values) => blurred(values, width, height, 0.7)
  // Beyond its outline hair is still whose it is within.
  const [foreign, all] = [soft(Float32Array.from(taken)), soft(Float32Array.from(hair))]
  const shares = combine(foreign, all, (value, whole) => value / (whole + 1e-4))
  const away = stretchedValues(shares, width, height, picture.width, picture.height)
  return share.map((value, at) => value * smoothStep(away[at]!, 0.6, 0.4))
}

/** All hair that hangs below the roots. */
function fallenFrom(roots: Uint8Array, { width, height, hair, colours }: Grid): Uint8Array {
  const fallen = roots.slice()
  // Where the picture cuts off the top of the head, its hair falls from there.
  fallen.set(piecesOn(hair.subarray(0, width), roots.subarray(0, width), width, 1))
  for (let y = 1; y < height; y++)
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!hair[at] || fallen[at]) continue
      for (let from = Math.max(0, x - aside); from <= Math.min(width - 1, x + aside); from++)
        if (fallen[at - width - x + from] && changeIn(colours, at, at - width - x + from) < clear) fallen[at] = 1
    }
  return fallen
}

/** How far it is to each place through the hair, along its locks. */
function wayFrom(start: Uint8Array, { width, height, hair, colours }: Grid): Values {
  const way = Float32Array.from(start, (value) => (value ? 0 : Infinity))
  const change = (one: number, other: number) => changeIn(colours, one, other)
  const pass = (at: number, from: number, price: number, weight = steps.change) => {
    const before = way[from]! + price
    if (before < way[at]!) way[at] = Math.min(way[at]!, before + weight * change(at, from))
  }
  // Along a lock its colour may change.
  const [straight, slanting] = [0.1 * steps.change, 0.4 * steps.change]
  for (let round = 0; round < rounds; round++) {
    for (let y = 0; y < height; y++) {
      const row = y * width
      for (let at = row; y && at < row + width; at++) {
        if (!hair[at]) continue
        pass(at, at - width, steps.down, straight)
        if (at > row) pass(at, at - width - 1, steps.aslant, slanting)
        if (at < row + width - 1) pass(at, at - width + 1, steps.aslant, slanting)
      }
      for (let at = row + 1; at < row + width; at++) if (hair[at]) pass(at, at - 1, steps.aside)
      for (let at = row + width - 2; at >= row; at--) if (hair[at]) pass(at, at + 1, steps.aside)
    }
    for (let at = way.length - width - 1; at >= 0; at--) if (hair[at]) pass(at, at + width, steps.up)
  }
  return way
}

/** A jump in colour of so much is the line between two heads. */
const clear = 0.5

const changeIn = (colours: Values[], one: number, other: number): number =>
  colours.reduce((sum, plane) => sum + Math.abs(plane[one]! - plane[other]!) / (plane[one]! + plane[other]! + 0.1), 0)
