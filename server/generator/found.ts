import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { peopleOf } from '@server/generator/models/people'
import { objectMasks, softened } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import type { Hand } from '@server/generator/nails/hands'
import { handsOf } from '@server/generator/nails/nails'
import {
  type Colour,
  fromMask,
  fromPixels,
  type Picture,
  planesOf,
  toMask,
  toPixels,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import { endsOf } from '@/engine/vision/fill/ends'
import type { Face } from '@/engine/vision/seen'
import { subjectEdge, subjectIn } from '@/engine/vision/subject/subject'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { boxOf, filledHoles, piecesOf } from '@/engine/vision/trained/pieces'
import { smoothStep, sumOf } from '@/platform/numbers'

const known = new WeakMap<Picture, Promise<Values | null>>()
/** What is held lies so far before the tips of fingers, in sizes of the hand. */
const ahead = 0.25

/**
 * What a photo is of, with its loose hair and soft edges: what touches belongs together, such as a sailor and the boat.
 * `null` when nothing stands out.
 */
export function subjectOf(picture: Picture): Promise<Values | null> {
  let subject = known.get(picture)
  if (!subject) {
    subject = foundSubject(picture)
    known.set(picture, subject)
  }
  return subject
}

async function foundSubject(picture: Picture): Promise<Values | null> {
  const [pixels, people] = [toPixels(picture), peopleOf(picture)]
  const held = async (faces: readonly Face[]) => (await handsOf(pixels, faces)).flatMap(beforeFingers)
  const mask = await subjectIn(pixels, people, visionModels, { sessions, size: 'large' }, { held })
  if (!mask) return null
  const subject = withoutSpecks(fromMask(mask), picture)
  return (await people.faces()).length ? subject : withEnds(picture, subject)
}

/** Legs end so softly, in shares of the longer side, and are no smaller than such a share of the thing. */
const [legEdge, leastLeg] = [0.004, 0.003]
/** They are so much higher than wide. */
const slender = 1.5

/** A thing with the thin legs that were missed of it. */
async function withEnds(picture: Picture, thing: Values): Promise<Values> {
  const { width, height } = picture
  const ends = endsOf(toPixels(picture), { width, height, values: thing })
  if (!ends) return thing
  const legs = new Float32Array(ends.length)
  for (const piece of piecesOf(Uint8Array.from(ends), width, height)) {
    const { width: wide, height: high } = boxOf(piece, width)
    if (piece.length > leastLeg * sumOf(thing) && high > slender * wide) for (const at of piece) legs[at] = 1
  }
  const near = blurred(legs, width, height, legEdge * Math.max(width, height))
  const whole = await softened(picture, merged(thing, legs), 2 * legEdge * Math.max(width, height))
  return thing.map((value, at) => Math.max(value, near[at]! > 0.02 ? whole[at]! : 0))
}

/** So small a piece, far from all others, is a dark spot behind the hair and nothing that a photo is of. */
const speck = { share: 0.03, near: 0.02 }

function withoutSpecks(mask: Values, { width, height }: Picture): Values {
  const pieces = piecesOf(
    Uint8Array.from(mask, (value) => (value > 0.3 ? 1 : 0)),
    width,
    height,
  )
  const largest = Math.max(0, ...pieces.map((piece) => piece.length))
  const drawn = (isSmall: boolean, reach: number) => {
    const plane = new Float32Array(mask.length)
    for (const piece of pieces)
      if (piece.length < largest * speck.share === isSmall) for (const at of piece) plane[at] = 1
    return blurred(plane, width, height, Math.max(width, height) * reach)
  }
  const [small, large] = [drawn(true, speck.near / 2), drawn(false, speck.near)]
  return mask.map((value, at) => (small[at]! > 0.001 && large[at]! < 0.01 ? 0 : value))
}

/** Thumb and index finger point at what they hold. */
const beforeFingers = ({ joints, size }: Hand): Point[] =>
  [4, 8].map((tip) => {
    const [end, before] = [joints[tip]!, joints[tip - 1]!]
    const long = Math.hypot(end.x - before.x, end.y - before.y) + 1e-6
    const share = (ahead * size) / long
    return { x: end.x + (end.x - before.x) * share, y: end.y + (end.y - before.y) * share }
  })

/** The same for whoever can do nothing without it. */
export async function needSubject(picture: Picture): Promise<Values> {
  const subject = await subjectOf(picture)
  if (!subject) throw new GenerationError(422, 'nothing_found', 'Nothing in this photo stands out from its background.')
  return subject
}

/** The middle of what a mask shows, in pixels. */
export function middleOf(mask: Values, width: number): Point {
  const total = mask.reduce((sum, value) => sum + value, 1e-6)
  const middle = (place: (at: number) => number) => mask.reduce((sum, value, at) => sum + value * place(at), 0) / total
  return { x: middle((at) => at % width), y: middle((at) => Math.floor(at / width)) }
}

/** What somebody meant who went over it with a brush; the marked place itself when no one thing lies under it. */
export async function markedThing(picture: Picture, mask: Values): Promise<Values> {
  const { width, height } = picture
  const { x, y } = middleOf(mask, width)
  if (mask[Math.floor(y) * width + Math.floor(x)]! < 0.5) return mask
  const things = await objectMasks(picture, [{ x, y, inside: true }])
  const [best] = things
    .map((thing) => ({ thing, like: likeness(thing, mask) }))
    .sort((one, other) => other.like - one.like)
  // Beyond the brush nothing changes, whatever belongs to the thing.
  const near = blurred(mask, width, height, Math.max(width, height) / 120)
  return best && best.like > 0.3 ? best.thing.map((value, at) => value * smoothStep(near[at]!, 0.02, 0.3)) : mask
}

/** A car before a house: both stand out together, but only the car stands on the ground and ends well below the top. */
export async function vehicleIn(picture: Picture, subject: Values): Promise<Values> {
  const { width, height } = picture
  if (isVehicle(shapeOf(subject, width, height))) return subject
  const small = await smallCopy(picture)
  const near = reducedValues(subject, width, height, small.width, small.height)
  const found: Values[] = []
  for (const down of [0.6, 0.75, 0.88])
    for (const across of [0.15, 0.35, 0.5, 0.65, 0.85]) {
      const [x, y] = [Math.floor(small.width * across), Math.floor(small.height * down)]
      if (near[y * small.width + x]! < 0.5) continue
      const things = await objectMasks(small, [{ x, y, inside: true }])
      found.push(...things.filter((thing) => isVehicle(shapeOf(thing, small.width, small.height))))
    }
  // Some answers have holes; what most of them agree on has none.
  const alike = (one: Values) => found.filter((other) => likeness(one, other) > 0.7)
  const [best] = found.map(alike).sort((one, other) => sumOf(other.map(sumOf)) - sumOf(one.map(sumOf)))
  if (!best) return subject
  const whole = best[0]!.map((_, at) =>
    smoothStep(best.reduce((sum, one) => sum + one[at]!, 0) / best.length, 0.1, 0.35),
  )
  fillCorner(whole, small.width, small.height)
  return stretchedValues(whole, small.width, small.height, width, height)
}

/** What runs out of the photo at its side and below goes on in that corner, however bright the light on it is. */
function fillCorner(shape: Values, width: number, height: number): void {
  const middleOf = (row: number) => {
    const inside = [...shape.subarray(row * width, (row + 1) * width).keys()].filter(
      (x) => shape[row * width + x]! > 0.5,
    )
    return inside.length > width * 0.05 ? inside[inside.length >> 1] : undefined
  }
  const lowest = middleOf(height - 2)
  if (lowest === undefined) return
  for (const [side, step] of [
    [0, 1],
    [width - 1, -1],
  ] as const) {
    let [top, y] = [height, height - 1]
    for (; y >= 0; y--) if (shape[y * width + side]! > 0.5) top = y
    for (y = top; y < height; y++)
      for (let x = side; x !== lowest && shape[y * width + x]! < 0.95; x += step) shape[y * width + x] = 1
  }
}

/** How much two shapes share of what both of them cover. */
export function likeness(one: Values, other: Values): number {
  const both = one.reduce((sum, value, at) => sum + Math.min(value, other[at]!), 0)
  return both / (sumOf(one) + sumOf(other) - both + 1e-6)
}

interface Shape {
  /** Of the picture, and of its own box. */
  share: number
  filled: number
  top: number
  bottom: number
  /** Width by height. */
  ratio: number
}

function shapeOf(mask: Values, width: number, height: number): Shape {
  let [left, right, top, bottom, count] = [width, 0, height, 0, 0]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.5) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = y
    count++
  }
  const [wide, tall] = [Math.max(1, right - left + 1), Math.max(1, bottom - top + 1)]
  return {
    share: count / mask.length,
    filled: count / (wide * tall),
    top: top / height,
    bottom: bottom / height,
    ratio: wide / tall,
  }
}

/** A gate fills its box wholly, a car has round corners. */
const isVehicle = ({ share, filled, top, bottom, ratio }: Shape): boolean =>
  share > 0.03 && filled > 0.5 && filled < 0.93 && top > 0.08 && bottom > 0.55 && ratio > 0.85 && ratio < 4

/** The subject without its old background, whose colour is taken out of soft edges as well. */
export function cutSubject(picture: Picture, subject: Values): Picture {
  const cut = cutOut(toPixels(picture), toMask(subject), subjectEdge * Math.max(picture.width, picture.height))
  return { ...fromPixels(cut), alpha: subject }
}

const lookedAtSide = 900
const smallCopies = new WeakMap<Picture, Promise<Picture>>()

/** Guesses are compared on a small copy, the same for all who ask; only the best one is worth the full size. */
export function smallCopy(picture: Picture): Promise<Picture> {
  let copy = smallCopies.get(picture)
  if (!copy) {
    copy = within(picture, lookedAtSide)
    smallCopies.set(picture, copy)
  }
  return copy
}

interface Spot {
  x: number
  y: number
  colour: Colour
}

/** Places on the body where clothes may be seen, on the small copy. Below a deep neckline there is skin first. */
function spotsOf(small: Picture, scale: number, face: FaceStudy): Spot[] {
  const places = [0.75, 1, 1.3, 1.6].flatMap((down) => [0, -0.3, 0.3].map((right) => [right, down] as const))
  // Of a portrait that ends below the neck only the shoulders are left.
  const shoulders = [-0.75, -0.55, 0.55, 0.75].map((right) => [right, 0.45] as const)
  const found = (some: (readonly [number, number])[]) =>
    some.flatMap(([right, down]) => {
      const point = face.from(place.chin, right, down)
      const [x, y] = [Math.round(point.x * scale), Math.round(point.y * scale)]
      if (x < 2 || y < 2 || x >= small.width - 2 || y >= small.height - 2) return []
      const around = [0, -2, 2, -2 * small.width, 2 * small.width].map((step) => y * small.width + x + step)
      const mean = (plane: Values) => around.reduce((sum, at) => sum + plane[at]!, 0) / around.length
      return [{ x, y, colour: planesOf(small).map(mean) as unknown as Colour }]
    })
  const spots = found(places)
  return spots.length ? spots : found(shoulders)
}

/** Who wears something of this colour. */
export async function wearerOf({ picture, faces }: Study, colour: Colour): Promise<FaceStudy | undefined> {
  const small = await smallCopy(picture)
  const away = (face: FaceStudy) =>
    Math.min(...spotsOf(small, small.width / picture.width, face).map((spot) => hueDistance(spot.colour, colour)))
  return faces.map((face) => ({ face, away: away(face) })).sort((one, other) => one.away - other.away)[0]?.face
}

export function meanColour(picture: Picture, mask: Values): Colour {
  const total = mask.reduce((sum, value) => sum + value, 1e-6)
  return planesOf(picture).map(
    (plane) => plane.reduce((sum, value, at) => sum + value * mask[at]!, 0) / total,
  ) as unknown as Colour
}

/** By hue more than by brightness: a red dress in the shade is dark, but red. */
export function hueDistance(one: Colour, other: Colour): number {
  const pure = (colour: Colour) => {
    const mean = (colour[0] + colour[1] + colour[2]) / 3
    return [...colour.map((value) => (value - mean) / (mean + 0.15)), mean * 0.5]
  }
  const [a, b] = [pure(one), pure(other)]
  return Math.hypot(...a.map((value, index) => value - b[index]!))
}

/** What is smaller than this share of the largest piece is a crumb; a hand or a shoe apart from the rest is larger. */
const crumb = 0.004
/** A gap under an arm of so small a share shows hardly more than the edge around it. */
const gap = 0.02

/** A mask that surely holds all of what it shows, without crumbs and small gaps. */
export function wholly(mask: Values, width: number, height: number): Values {
  const inside = Uint8Array.from(mask, (value) => (value > 0.35 ? 1 : 0))
  const pieces = piecesOf(inside, width, height)
  const largest = Math.max(0, ...pieces.map((piece) => piece.length))
  const whole = new Float32Array(mask.length)
  for (const piece of pieces) if (piece.length > largest * crumb) for (const at of piece) whole[at] = 1
  const closed = Float32Array.from(filledHoles(Uint8Array.from(whole), width, height, largest * gap))
  return blurred(closed, width, height, Math.max(2, Math.max(width, height) / 220)).map((value) =>
    value > 0.06 ? 1 : 0,
  )
}

/** Hidden parts of people are told at this size. */
const hiddenSide = 400
/** A gap of more than this share of somebody's height is the room beside them. */
const mostHidden = 0.4
/** The line where somebody ends is calm over such a share of their height. */
const calmLine = 0.03

/**
 * What a hole shows of somebody who stays: where they go on above and below it, their waist was hidden there. `chin` is the
 * row where their head ends: between a pony-tail and a shoulder there is nothing of them.
 */
export function hiddenIn(hole: Values, person: Values, width: number, height: number, chin = 0): Values | null {
  const scale = Math.min(1, hiddenSide / Math.max(width, height))
  const [across, down] = [Math.round(width * scale), Math.round(height * scale)]
  const open = reducedValues(hole, width, height, across, down)
  const body = reducedValues(person, width, height, across, down)
  const rows = Array.from(body.keys()).filter((at) => body[at]! > 0.5)
  if (!rows.length) return null
  const tall = (rows.at(-1)! - rows[0]!) / across
  const closed = body.map((value) => (value > 0.5 ? 1 : 0))
  for (let x = 0; x < across; x++) {
    let last = -1
    for (let y = 0; y < down; y++) {
      if (body[y * across + x]! <= 0.5) continue
      const gap = Array.from({ length: y - last - 1 }, (_, index) => (last + 1 + index) * across + x)
      const isHidden = last >= chin * scale && gap.length < mostHidden * tall
      if (isHidden && gap.filter((at) => open[at]! > 0.5).length > gap.length * 0.8)
        for (const at of gap) closed[at] = 1
      last = y
    }
  }
  const calm = blurred(closed, across, down, Math.max(1, tall * calmLine))
  const fine = stretchedValues(calm, across, down, width, height)
  const hidden = hole.map((value, at) => (value > 0.5 && person[at]! < 0.5 && fine[at]! > 0.5 ? 1 : 0))
  return sumOf(hidden) > sumOf(person) * calmLine ? hidden : null
}
