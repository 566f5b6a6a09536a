import { calmWithin } from '@server/generator/people/folds'
import type { TappedClothes } from '@server/generator/people/taps'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { clamp, sumOf } from '@/platform/numbers'

/** How a colour looks in any light, and a little of how bright it is. */
type Look = readonly [red: number, blue: number, light: number]
/** Light changes on one cloth by far more than its tint. */
const lightCounts = 0.25
/** Two cloths differ so much in their looks, or so much in their light alone. */
const [otherTint, otherLight] = [0.13, 1.2]
/** From such a strength on a tint has a hue, and so much alike are those of one. */
const [strongly, sameHue] = [0.4, 0.9]
/** On one cloth looks lie no further from each other than this part of the way to the other one. */
const mostSpread = 0.52
/** So much of what is worn is seen of each layer. */
const leastSeen = 0.04
/** The colours of a print come again elsewhere; a shirt has most of its own in one place. */
const inOnePiece = 0.5
/** Checks have long borders everywhere: more of all places lie at one. */
const mostBorder = 0.2
/** So many times as large as its bright part is a shirt. */
const mostInShade = 2
/** Where both pass for one garment, so much of that part lies within it. */
const mostlyWithin = 0.7
/** So far beside its bright part a shirt goes on in the shade, in sizes of the face. */
const shaded = 0.15
/** Beside a tie both halves of a shirt are alike. */
const leastHalf = 0.4
/** The edge of a jacket is told by so much of it, and is no rougher than this, in sizes of the face. */
const edge = { long: 0.6, rough: 0.03 }
/** How near to the foot of the neck a shirt is surely seen, and how far from it a jacket, in sizes of the face. */
const [below, beside] = [0.4, 0.9]
/** A jacket lies on both sides of its shirt in so many rows. */
const mostlyBetween = 0.65

/** The shirt in an open jacket that has another colour, where both pass for one garment; `null` where only one is worn. */
export function innerLayer(shape: Uint8Array, tapped: TappedClothes, bright: Uint8Array | null): Uint8Array | null {
  const { width, height, unit } = tapped
  const foot = footOfNeck(tapped)
  const lookAt = looksOn(shape, tapped)
  const places = [...shape.keys()].filter((at) => shape[at])
  const away = (at: number) => Math.hypot((at % width) - foot.x, Math.floor(at / width) - foot.y) / unit
  const near = places.filter((at) => (bright ? bright[at] : away(at) < below))
  const far = places.filter((at) => (bright ? !bright[at] : away(at) > beside))
  // What the taps parted from the jacket already is known.
  const isApart = bright && near.length < sumOf(bright) * mostlyWithin
  if (!near.length || !far.length || isApart) return null
  let centres = [near, far].map((some) => meanLook(some.map(lookAt))) as [Look, Look]
  const isInner = (at: number) => distance(lookAt(at), centres[0]) < distance(lookAt(at), centres[1])
  for (let round = 0; round < 6; round++) {
    const sides = [places.filter(isInner), places.filter((at) => !isInner(at))]
    if (sides.some((side) => side.length < places.length * leastSeen)) return null
    centres = sides.map((side) => meanLook(side.map(lookAt))) as [Look, Look]
  }
  const [one, other] = centres
  const apart = distance(one, other)
  const isOther =
    (Math.hypot(one[0] - other[0], one[1] - other[1]) > otherTint && !isOneHue(one, other)) ||
    Math.abs(one[2] - other[2]) > otherLight * lightCounts
  const spread = sumOf(places.map((at) => Math.min(...centres.map((centre) => distance(lookAt(at), centre)))))
  if (!isOther || spread > places.length * apart * mostSpread) return null
  const soft = blurred(
    Float32Array.from(shape, (value, at) => (value && isInner(at) ? 1 : 0)),
    width,
    height,
    unit * 0.03,
  )
  const border = places.filter((at) => soft[at]! > 0.2 && soft[at]! < 0.8)
  if (!bright && border.length > places.length * mostBorder) return null
  const all = piecesOf(
    shape.map((value, at) => (value && soft[at]! > 0.5 ? 1 : 0)),
    width,
    height,
  )
  const shirt = all.find((piece) => piece.some((at) => (bright ? bright[at] : away(at) < below)))
  const isSeen = shirt && shirt.length > Math.max(places.length * leastSeen, places.filter(isInner).length * inOnePiece)
  if (!isSeen) return null
  const inner = new Float32Array(shape.length)
  for (const at of shirt) inner[at] = 1
  if (!bright && !isBetween(Uint8Array.from(inner), shape, width)) return null
  // Buttons and their holes reach into it from the jacket's edge, and a pale half of the jacket hangs on it by a few places.
  const core = blurred(inner, width, height, unit * 0.1).map((value) => (value > 0.55 ? 1 : 0))
  const parts = piecesOf(Uint8Array.from(core), width, height)
  const largest = Math.max(...parts.map((part) => part.length))
  for (const part of parts) if (part.length < largest * leastHalf) for (const at of part) core[at] = 0
  const around = blurred(core, width, height, unit * 0.04)
  const found = withEvenSides(
    Uint8Array.from(inner, (value, at) => (value && around[at]! > 0.1 ? 1 : 0)),
    tapped,
  )
  if (!bright) return found
  const own = withoutPaleJacket(found, bright, tapped)
  return sumOf(own) > sumOf(bright) * mostInShade ? null : own
}

/** The lowest bare skin that hangs together with the chin. */
function footOfNeck({ width, unit, chin, skin }: TappedClothes): { x: number; y: number } {
  let foot = chin
  for (let y = Math.round(chin.y); y < chin.y + unit * 1.2; y++) {
    const row: number[] = []
    for (let x = Math.round(foot.x - unit * 0.4); x < foot.x + unit * 0.4; x++)
      if (skin[y * width + clamp(x, 0, width - 1)]! > 0.6) row.push(x)
    if (!row.length) break
    foot = { x: sumOf(row) / row.length, y }
  }
  return foot
}

function looksOn(shape: Uint8Array, { part, box, width, height, unit }: TappedClothes): (at: number) => Look {
  const solid = Float32Array.from(shape)
  const [red, green, blue] = planesOf(part).map((plane) =>
    calmWithin(reducedValues(plane, box.width, box.height, width, height), solid, width, height, unit * 0.03),
  ) as [Values, Values, Values]
  const looks = Array.from(shape, (value, at): Look | null => {
    if (!value) return null
    const [r, g, b] = [red, green, blue].map((plane) => Math.log(plane[at]! + 0.05)) as [number, number, number]
    return [r - g, b - g, ((r + g + b) / 3) * lightCounts]
  })
  return (at) => looks[at]!
}

const distance = (one: Look, other: Look): number => Math.hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2])

/** In the sun a strong colour gets paler, and stays the same one. */
function isOneHue([red, blue]: Look, [otherRed, otherBlue]: Look): boolean {
  const [one, other] = [Math.hypot(red, blue), Math.hypot(otherRed, otherBlue)]
  return Math.min(one, other) > strongly && red * otherRed + blue * otherBlue > sameHue * one * other
}

const meanLook = (looks: readonly Look[]): Look =>
  [0, 1, 2].map((index) => sumOf(looks.map((look) => look[index]!)) / looks.length) as unknown as Look

type Row = readonly [from: number, to: number]

/** From where to where a shape reaches in each row. */
function rowsOf(shape: Uint8Array, width: number): Map<number, Row> {
  const rows = new Map<number, Row>()
  for (let at = 0; at < shape.length; at += width) {
    const row = shape.subarray(at, at + width)
    if (row.includes(1)) rows.set(at / width, [row.indexOf(1), row.lastIndexOf(1)])
  }
  return rows
}

function isBetween(shirt: Uint8Array, shape: Uint8Array, width: number): boolean {
  const rows = rowsOf(shirt, width)
  const between = [...rows].filter(([y, [from, to]]) => {
    const row = shape.subarray(y * width, (y + 1) * width)
    return row.subarray(0, from).includes(1) && row.subarray(to + 1).includes(1)
  })
  return between.length > rows.size * mostlyBetween
}

/** The edge of a jacket runs down without steps: a flap or a buttonhole that reaches beyond it is none of the shirt. */
function withEvenSides(shirt: Uint8Array, { width, unit }: TappedClothes): Uint8Array {
  const rows = rowsOf(shirt, width)
  const near = Math.round(unit * edge.long)
  const usual = ([...rows] as [number, Row][]).map(([y]) => {
    const around = Array.from({ length: 2 * near + 1 }, (_, index) => rows.get(y - near + index)).filter((row) => !!row)
    const middleOf = (side: 0 | 1) =>
      around.map((row) => row[side]).sort((one, other) => one - other)[around.length >> 1]!
    return [y, [middleOf(0), middleOf(1)]] as const
  })
  const result = shirt.slice()
  const room = unit * edge.rough
  for (const [y, [from, to]] of usual) {
    result.fill(0, y * width, Math.max(y * width, Math.ceil(y * width + from - room)))
    result.fill(0, Math.min((y + 1) * width, Math.floor(y * width + to + room + 1)), (y + 1) * width)
  }
  return result
}

/** In the light a jacket's pale half looks like the shirt: that reaches no further than a little beyond its bright part. */
function withoutPaleJacket(shirt: Uint8Array, bright: Uint8Array, { width, unit }: TappedClothes): Uint8Array {
  const result = shirt.slice()
  const room = Math.round(unit * shaded)
  for (const [y, [from, to]] of rowsOf(bright, width)) {
    result.fill(0, y * width, y * width + Math.max(0, from - room))
    result.fill(0, y * width + Math.min(width, to + room + 1), (y + 1) * width)
  }
  return result
}
