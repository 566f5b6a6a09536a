import type { Study, Wearer } from '@server/generator/faces/study'
import { type Palette, paletteOf, spreadOf, toward } from '@server/generator/people/palette'
import { common, hip, type Reading, type TappedClothes } from '@server/generator/people/taps'
import { type Colour, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { smoothStep, sumOf } from '@/platform/numbers'

/** Which of several clothes is meant: the one most like a colour, what is worn on top, or what is seen below that. */
export interface Meant {
  colour?: Colour
  layer?: 'outer' | 'inner'
}

/** Less cloth than this, in squares of the face, is hardly any. */
const leastCloth = 0.08
/** Of a reading of clothes at least this share shows clothes. */
const mostlyCloth = 0.88
/** A palette no further from the skin's may be skin. */
const likeSkin = 0.09
/** Palettes further apart than this belong to two clothes. */
const otherCloth = 0.075
/** A print whose own colours lie so far from each other. */
const motley = 0.08
/** Colours that lie so far from their mean are those of a print: light and shade on one cloth stay nearer. */
const manyColours = 0.35
/** What begins so far below the chin, in sizes of the face, are trousers or a skirt. */
const waist = 1.8

interface Piece extends Reading {
  palette: Palette
  /** How far its colours lie from each other: a print differs even from itself. */
  variety: number
  low: number
}

/** Puts the meant garment together from what the taps agree on. */
export function shapeOf(tapped: TappedClothes, study: Study, wearer: Wearer, meant: Meant): Uint8Array | null {
  const { unit } = tapped
  const { pieces, single, ours, colours, skin } = seenClothes(tapped, study, wearer)
  const main = mainOf(single, tapped, meant)
  // Of a collar in the corners of a portrait the tap model makes nothing.
  const shape = main ? wholeOf(main, single, pieces, ours, tapped, colours, skin) : skin.isBare(ours) ? null : ours
  return shape && sumOf(shape) > unit * unit * leastCloth ? shape : null
}

/** The one thing that covers the chest, where clothes of several people can't be told apart. */
export function chestIn(tapped: TappedClothes, study: Study, wearer: Wearer): Uint8Array | null {
  const { width, unit, chin } = tapped
  const main = mainOf(seenClothes(tapped, study, wearer).single, tapped, {})
  if (!main) return null
  const chest = [...main.inside.keys()].filter((at) => {
    const [right, down] = [(at % width) - chin.x, Math.floor(at / width) - chin.y]
    return Math.abs(right) < unit * 0.5 && down > unit && down < unit * 2
  })
  return sumOf(chest.map((at) => main.inside[at]!)) > chest.length * 0.4 ? main.inside : null
}

/** What the taps found, without bare skin, and what of it is a single garment. */
function seenClothes(tapped: TappedClothes, study: Study, wearer: Wearer) {
  const { box, scale, width, taps } = tapped
  const middle = Math.round((wearer.centre.y - box.y) * scale) * width + Math.round((wearer.centre.x - box.x) * scale)
  const readings = tapped.readings.filter((one) => !one.inside[middle])
  const colours = coloursIn(tapped)
  const skin = skinIn(tapped, readings, colours)
  const ours = ownClothes(tapped, study, wearer)
  const clothes = readings.filter(
    (one) =>
      one.cloth > mostlyCloth && one.votes >= Math.max(2, taps * 0.04) && common(one.inside, ours) > one.size * 0.8,
  )
  const bare = clothes.filter((one) => skin.isBare(one.inside))
  for (const { inside } of bare) for (let at = 0; at < ours.length; at++) if (inside[at]) ours[at] = 0
  const pieces = clothes
    .filter((one) => !bare.includes(one))
    .map((one): Piece => {
      const places = placesOf(one.inside)
      const palette = colours.of(places)
      return { ...one, palette, variety: toward(palette, palette), low: lowness(places, tapped) }
    })
  const single = pieces.filter((one) => !isOutfit(one, pieces, colours, taps))
  return { pieces, single, ours, colours, skin }
}

const placesOf = (inside: Uint8Array): number[] => {
  const places: number[] = []
  for (let at = 0; at < inside.length; at++) if (inside[at]) places.push(at)
  return places
}

/** How far places lie below the chin on average, in sizes of the face. */
const lowness = (places: readonly number[], { width, chin, unit }: TappedClothes): number =>
  places.reduce((sum, at) => sum + Math.floor(at / width) - chin.y, 0) / Math.max(1, places.length) / unit

interface Colours {
  of(places: readonly number[]): Palette
}

function coloursIn({ part, box, width, height }: TappedClothes): Colours {
  const planes = planesOf(part).map((plane) => reducedValues(plane, box.width, box.height, width, height))
  return { of: (places) => paletteOf(places, (at) => planes.map((plane) => plane[at]!) as unknown as Colour) }
}

interface Skin {
  palette: Palette
  /** Whether a cloth may be skin, by its colours. */
  isLike(palette: Palette): boolean
  isBare(inside: Uint8Array): boolean
}

function skinIn(tapped: TappedClothes, readings: Reading[], colours: Colours): Skin {
  const palette = colours.of([...tapped.skin.keys()].filter((at) => tapped.skin[at]! > 0.85))
  // Without colours skin is like any cloth.
  const isGrey = palette.every(([tint, warmth]) => Math.abs(tint) + Math.abs(warmth) < 0.06)
  const isLike = (other: Palette) => !isGrey && toward(other, palette) < likeSkin
  const votesOf = (some: Reading[]) => sumOf(some.map(({ votes }) => votes))
  return {
    palette,
    isLike,
    // A bare chest passes for a shirt. But it has the colours of skin, and most taps take more of the body along.
    isBare(inside) {
      if (!isLike(colours.of(placesOf(inside)))) return false
      const size = sumOf(inside)
      const holding = readings.filter((one) => common(one.inside, inside) > size * 0.8)
      const cloth = holding.filter((one) => one.cloth > mostlyCloth)
      return holding.length > 0 && votesOf(cloth) < votesOf(holding) * 0.42
    },
  }
}

const isBeside = (one: Piece, other: Piece): boolean =>
  common(one.inside, other.inside) < Math.min(one.size, other.size) * 0.1

/** A shirt and trousers, whatever colours they have. */
const isBelow = (one: Piece, other: Piece, taps: number): boolean =>
  isBeside(one, other) &&
  Math.min(one.votes, other.votes) > taps * 0.12 &&
  Math.min(one.low, other.low) < hip - 0.6 &&
  Math.max(one.low, other.low) > hip

const isOther = (one: Piece, other: Piece, taps: number): boolean =>
  isBelow(one, other, taps) || (isBeside(one, other) && !isAlike(one, other))

/** A sleeve or a half that an arm or a neckline cuts off lies in a light of its own. */
const ownLight = 0.035

const isCutOff = (one: Piece, main: Piece): boolean =>
  one.size < main.size * 0.3 && one.low < hip && main.low < hip && isAlike(one, main, ownLight)

function isAlike(one: Piece, other: Piece, more = 0): boolean {
  const [plain, print] = one.variety < other.variety ? [one, other] : [other, one]
  const ways = [toward(plain.palette, print.palette), toward(print.palette, plain.palette)] as const
  // No part of a motley print shows all of its colours.
  const areMotley = Math.min(spreadOf(one.palette), spreadOf(other.palette)) > manyColours
  const away = areMotley ? Math.min(...ways) : print.variety > motley ? ways[0] : Math.max(...ways)
  return away < otherCloth + print.variety + more
}

/** Whether a piece holds two others that are garments of their own. */
function isOutfit(whole: Piece, pieces: Piece[], colours: Colours, taps: number): boolean {
  const parts = pieces.filter(
    (part) =>
      part.size < whole.size * 0.85 &&
      part.size > whole.size * 0.12 &&
      common(part.inside, whole.inside) > part.size * 0.9,
  )
  if (parts.some((one) => parts.some((other) => isBelow(one, other, taps)))) return true
  // A garment wins most of the taps on it, a stripe does not; and a stripe's colour comes again elsewhere.
  const strong = parts.filter((part) => part.worth > 0.6 && part.votes > ((0.5 * part.size) / whole.size) * taps)
  const isForeign = (part: Piece) => {
    const rest = whole.inside.map((value, at) => value & (1 - part.inside[at]!))
    return toward(part.palette, colours.of(placesOf(rest))) > otherCloth
  }
  return strong.some((one) => strong.some((other) => isOther(one, other, taps)) && isForeign(one))
}

/** The main piece of a garment with all that belongs to it: sleeves, the ends of a bow, what an arm cuts off. */
function wholeOf(
  main: Piece,
  single: Piece[],
  pieces: Piece[],
  ours: Uint8Array,
  tapped: TappedClothes,
  colours: Colours,
  skin: Skin,
): Uint8Array {
  const { width, height, unit, taps } = tapped
  const inside = main.inside.map((value, at) => value & ours[at]!)
  const own = colours.of(placesOf(inside))
  // Where only the tap model sees clothes it may be a bare chest: it must have the garment's colours.
  const unsure = main.inside.map((value, at) => value & (1 - ours[at]!))
  for (const piece of piecesOf(unsure, width, height))
    if (toward(colours.of(piece), own) < 0.09) for (const at of piece) inside[at] = 1

  const others = pieces.filter((one) => isOther(one, main, taps))
  const cutOff = others.filter((one) => single.includes(one) && isCutOff(one, main))
  for (const one of cutOff) for (let at = 0; at < inside.length; at++) inside[at]! |= one.inside[at]! & ours[at]!
  for (const one of single) {
    const isFree = !others.some((other) => common(one.inside, other.inside) > one.size * 0.1)
    const isLower = one.low > hip && main.low < hip
    if (isFree && !isLower && isAlike(one, main))
      for (let at = 0; at < inside.length; at++) inside[at]! |= one.inside[at]! & ours[at]!
  }

  const foreign = ours.map((_, at) => (others.some((one) => one.inside[at] && !cutOff.includes(one)) ? 1 : 0))
  const near = (shape: Uint8Array) => blurred(Float32Array.from(shape), width, height, unit * 0.12)
  const [soft, softForeign] = [near(inside), near(foreign)]
  const rest = ours.map((value, at) => (value && !inside[at] && !foreign[at] ? 1 : 0))
  const top = lowness([inside.indexOf(1)], tapped)
  for (const piece of piecesOf(rest, width, height)) {
    if (top > waist && lowness(piece, tapped) < top) continue
    const palette = colours.of(piece)
    const away = toward(palette, own)
    // Hands pass for cloth, too. But a shoulder in the very colours of the other one is none.
    const awayFromSkin = toward(palette, skin.palette)
    const isBare = () => away > awayFromSkin * 0.7 && skin.isBare(shapeWith(piece, ours.length))
    // A pink sleeve behind an arm is no skin where the model is sure of clothes.
    const isSure = piece.reduce((sum, at) => sum + tapped.clothes[at]! * (1 - tapped.skin[at]!), 0) > piece.length * 0.9
    if (skin.isLike(palette) && !(isSure && away < likeSkin) && (awayFromSkin < away || isBare())) continue
    const beside = (values: Values) => piece.reduce((sum, at) => sum + values[at]!, 0) / piece.length
    const [touch, touchOther] = [beside(soft), beside(softForeign)]
    const rival = Math.min(1, ...others.map((one) => toward(palette, one.palette)))
    // What lies mostly between parts of the garment is one of them, whatever is printed on it.
    const isSmall = piece.length < unit * unit * (touch > touchOther * 1.5 ? 0.25 : 0.02)
    const isTucked = touch > 0.2 && away < rival * 0.5 && others.length > 0
    const isLower = lowness(piece, tapped) > hip && main.low < hip && !isTucked
    if (
      (isSmall && touch > 0.3) ||
      (!isLower && away < (touch > 0.005 ? 0.25 : isSure && !others.length ? 0.1 : 0.05) && away < rival + 0.04)
    )
      for (const at of piece) inside[at] = 1
  }
  return inside
}

function shapeWith(places: readonly number[], size: number): Uint8Array {
  const shape = new Uint8Array(size)
  for (const at of places) shape[at] = 1
  return shape
}

/** The person's clothes without what only looks like some. */
function ownClothes(tapped: TappedClothes, { faces }: Study, wearer: Wearer): Uint8Array {
  const { box, width, height, scale, unit, chin, clothes } = tapped
  const isFace = (at: number) =>
    [wearer, ...faces].some(({ centre, size }) => {
      const [x, y] = [(at % width) / scale + box.x, Math.floor(at / width) / scale + box.y]
      return Math.hypot(x - centre.x, y - centre.y) < size * 0.5
    })
  const ours = Uint8Array.from(clothes, (value, at) => (value > 0.5 && !isFace(at) ? 1 : 0))
  // The slanted edge of a photo that was turned is taken for clothes beside the face.
  for (const piece of piecesOf(ours, width, height))
    if (piece.reduce((sum, at) => sum + Math.floor(at / width), 0) / piece.length < chin.y - unit * 0.1)
      for (const at of piece) ours[at] = 0
  return ours
}

function mainOf(pieces: Piece[], { width, unit, chin }: TappedClothes, { colour, layer }: Meant): Piece | undefined {
  const total = (one: Piece, value: (at: number) => number) =>
    one.inside.reduce((sum, is, at) => (is ? sum + value(at) : sum), 0)
  const onChest = (at: number) =>
    smoothStep(Math.hypot((at % width) - chin.x, Math.floor(at / width) - chin.y - unit * 0.9) / unit, 2.6, 0.8)
  const worth = (one: Piece) => total(one, onChest) * one.worth * Math.sqrt(one.votes)
  const ranked = pieces.map((piece) => ({ piece, worth: worth(piece) })).sort((one, other) => other.worth - one.worth)
  const best = ranked[0]
  if (!best || (!colour && !layer)) return best?.piece
  const large = ranked.filter((one) => one.worth > best.worth * 0.08).map(({ piece }) => piece)
  const asked = colour && paletteOf([0], () => colour)
  const away = (one: Piece) =>
    asked
      ? toward(one.palette, asked)
      : (total(one, (at) => Math.abs((at % width) - chin.x)) / one.size) * (layer === 'outer' ? -1 : 1)
  // One half of a red dress may be a little redder than all of it.
  const least = Math.min(...large.map(away))
  return asked ? large.find((one) => away(one) < least + otherCloth) : large.find((one) => away(one) === least)
}
