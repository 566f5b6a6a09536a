import { calmWithin } from '@server/generator/people/folds'
import type { TappedClothes } from '@server/generator/people/taps'
import { type Colour, planesOf } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { clamp, sumOf } from '@/platform/numbers'

type Light = readonly [least: number, most: number]
/** The light on most of a cloth, and any on it, against what is usual there. */
const [usualLight, anyLight]: [Light, Light] = [
  [0.65, 1.5],
  [0.45, 1.7],
]
/** How near to its own colour a cloth stays in any light, and how far from it other things lie. */
const [sameColour, foreign] = [0.08, 0.2]
/** Plain cloth shows its main colour on so much of it. */
const mainly = 0.58
/** In squares of the face: spots of a print, and things that are worn with it. */
const [leastSpot, leastThing] = [0.007, 0.025]
/** More of them are a print, unless one is much larger than all others. */
const mostThings = 4
/** Beside a thing the cloth has no more than this of its difference from the main colour; light fades slowly. */
const faded = 0.4
/** A tint of such strength has a hue, and so much alike are those of one. */
const [strongly, sameHue] = [0.35, 0.93]
/** A smaller part of all is left over from a thing that lay on it. */
const smallRest = 0.04
/** Light hardly changes a tint by more than this. */
const tinted = 0.25
/** So near to the chin, in sizes of the face, begins what is worn below a jacket, and so much of all is seen of it. */
const [neck, mostAtNeck] = [0.5, 0.23]

/**
 * Plain cloth without what has another colour there: the shirt in an open jacket, a tie, a scarf, beads. What has no main
 * colour is a print and stays whole.
 */
export function withoutOthers(shape: Uint8Array, tapped: TappedClothes): Uint8Array {
  const { width, height, unit, chin } = tapped
  const colourAt = coloursOn(shape, tapped)
  const main = mainColour([...shape.keys()].filter((at) => shape[at]).map(colourAt))
  if (!main) return shape
  const away = Float32Array.from(shape, (value, at) => {
    const colour = value ? colourAt(at) : main
    return isSunlit(colour, main) ? 0 : beyondLight(colour, main, anyLight)
  })
  const spots = away.map((value) => (value > foreign ? 1 : 0))
  const near = blurred(spots, width, height, unit * 0.05)
  const others = shape.map((value, at) => (value && near[at]! > (spots[at] ? 0.12 : 0.6) ? 1 : 0))
  const pieces = piecesOf(others, width, height).filter((piece) => piece.length > unit * unit * leastSpot)
  const sizes = pieces.map((piece) => piece.length)
  if (sizes.length > mostThings && Math.max(...sizes) < sumOf(sizes) * 0.35) return shape
  const all = sumOf(shape)
  const reach = Math.max(3, Math.round(unit * 0.06))
  const endsSharply = (piece: readonly number[]) => {
    const beside = piece.flatMap((at) =>
      [-1, 1, -width, width]
        .filter((way) => !others[at + way] && shape[at + way * reach])
        .map((way) => at + way * reach),
    )
    return meanOf(beside, (at) => away[at]!) < meanOf(piece, (at) => away[at]!) * faded
  }
  const isTinted = (piece: readonly number[]) => {
    const tint = tintOf([0, 1, 2].map((index) => meanOf(piece, (at) => colourAt(at)[index]!)))
    return Math.hypot(...tintOf(main).map((value, index) => value - tint[index]!)) > tinted
  }
  // What is only brighter is a shirt at the neck, and shine or sunlight elsewhere.
  const isAtNeck = (piece: readonly number[]) => {
    const top = piece.reduce((least, at) => Math.min(least, Math.floor(at / width)), height)
    return Math.abs(meanOf(piece, (at) => at % width) - chin.x) < unit * neck && top - chin.y < unit * neck
  }
  const isThing = (piece: readonly number[]) =>
    (isAtNeck(piece) || piece.length > unit * unit * leastThing) &&
    endsSharply(piece) &&
    (isTinted(piece) || (piece.length < all * mostAtNeck && isAtNeck(piece)))
  const things = pieces.filter(isThing).flat()
  const result = shape.slice()
  for (const at of things) result[at] = 0
  // Beside a thing its shaded parts look like the cloth, or nearly.
  const spotted = new Float32Array(shape.length)
  for (const at of things) spotted[at] = 1
  const around = blurred(spotted, width, height, unit * 0.15)
  const pale = result.map((value, at) => (value && away[at]! > sameColour ? 1 : 0))
  for (const piece of things.length ? [pale, result].flatMap((rest) => piecesOf(rest, width, height)) : [])
    if (piece.length < all * smallRest && meanOf(piece, (at) => around[at]!) > 0.15)
      for (const at of piece) result[at] = 0
  return result
}

/** So far aside, in sizes of the face, lies half a jacket, and so large is one in squares of it. */
const [halfAside, leastHalf] = [0.25, 0.08]
/** So much of a shirt is seen between the halves. */
const leastShirt = 0.3
/** How far a jacket reaches on each side. */
const mostAside = 1.5

/**
 * With the other half of an open jacket, which a shirt parts from the first: it has the same plain colour. With an arm round
 * a neighbour it passes for theirs.
 */
export function withOtherHalf(shape: Uint8Array, tapped: TappedClothes): Uint8Array {
  const { width, height, unit, chin, worn } = tapped
  const asideOf = (places: readonly number[]) => meanOf(places, (at) => ((at % width) - chin.x) / unit)
  const places = [...shape.keys()].filter((at) => shape[at])
  const side = asideOf(places)
  // Without a shirt between them, the other half is a neighbour's.
  const shirt = tapped.clothes.reduce((sum, value, at) => sum + (value > 0.6 && !shape[at] ? 1 : 0), 0)
  if (Math.abs(side) < halfAside || shirt < unit * unit * leastShirt) return shape
  const clothes = Uint8Array.from(worn, (value, at) => {
    const [right, down] = [Math.abs((at % width) - chin.x), Math.floor(at / width) - chin.y]
    return value > 0.6 && right < unit * mostAside && down > -unit * 0.5 ? 1 : 0
  })
  const colourAt = coloursOn(clothes, tapped)
  const main = mainColour(places.map(colourAt))
  if (!main) return shape
  const alike = Float32Array.from(clothes, (value, at) =>
    value && !shape[at] && beyondLight(colourAt(at), main, anyLight) < sameColour ? 1 : 0,
  )
  const near = blurred(alike, width, height, unit * 0.03)
  const halves = piecesOf(
    clothes.map((value, at) => (value && !shape[at] && near[at]! > 0.5 ? 1 : 0)),
    width,
    height,
  ).filter((piece) => piece.length > unit * unit * leastHalf && asideOf(piece) * Math.sign(side) < -halfAside)
  const result = shape.slice()
  for (const at of halves.flat()) result[at] = 1
  return result
}

/** The colours on a shape, without those beside it. */
function coloursOn(shape: Uint8Array, { part, box, width, height, unit }: TappedClothes): (at: number) => Colour {
  const solid = Float32Array.from(shape)
  const planes = planesOf(part).map((plane) =>
    calmWithin(reducedValues(plane, box.width, box.height, width, height), solid, width, height, unit * 0.02),
  )
  return (at) => planes.map((plane) => plane[at]!) as unknown as Colour
}

/** The colour that most of a cloth has in some light; a print has none. */
function mainColour(colours: readonly Colour[]): Colour | null {
  const step = Math.ceil(colours.length / 400)
  const some = colours.filter((_, index) => index % step === 0)
  const like = some.map((own) => some.filter((colour) => beyondLight(colour, own, usualLight) < sameColour).length)
  const most = Math.max(0, ...like)
  return most < some.length * mainly ? null : (some[like.indexOf(most)] ?? null)
}

/** How far a colour lies from all that a cloth's own one becomes in such light. */
function beyondLight(colour: Colour, own: Colour, [least, most]: Light): number {
  const dot = (one: Colour, other: Colour) => one.reduce((sum, value, index) => sum + value * other[index]!, 0)
  const light = clamp(dot(colour, own) / (dot(own, own) + 1e-4), least, most)
  return Math.hypot(...colour.map((value, index) => value - own[index]! * light))
}

/** The sun makes a strong colour paler, though it stays the same one. */
function isSunlit(colour: Colour, own: Colour): boolean {
  const [tint, usual] = [tintOf(colour), tintOf(own)]
  const [strength, whole] = [Math.hypot(...tint), Math.hypot(...tint) * Math.hypot(...usual)]
  const alike = sumOf(tint.map((value, index) => value * usual[index]!))
  return sumOf(colour) > sumOf(own) && strength > strongly && alike > sameHue * whole
}

const meanOf = (places: readonly number[], value: (at: number) => number): number =>
  places.reduce((sum, at) => sum + value(at), 0) / Math.max(1, places.length)

const tintOf = (colour: readonly number[]): number[] => {
  const mean = sumOf(colour) / 3
  return colour.map((value) => (value - mean) / (mean + 0.15))
}
