import type { Study, Wearer } from '@server/generator/faces/study'
import { innerLayer } from '@server/generator/people/layers'
import { withOtherHalf, withoutOthers } from '@server/generator/people/otherThings'
import { type Palette, paletteOf, spreadOf, toward } from '@server/generator/people/palette'
import {
  belt,
  gaudy,
  isAlike,
  isBelow,
  isBeside,
  isCutOff,
  isMeant,
  isOther,
  otherCloth,
  type Piece,
} from '@server/generator/people/pieces'
import { jacketAround, upToSeams, without } from '@server/generator/people/seams'
import { shirtIn } from '@server/generator/people/shirts'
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
const mostlyCloth = 0.82
/** A palette no further from the skin's may be skin. */
const likeSkin = 0.09
/** More of what is worn above the waist is one garment. */
const nearlyAll = 0.85
/** What begins so far below the chin, in sizes of the face, are trousers or a skirt. */
const waist = 1.8

/** Puts the meant garment together from what the taps agree on. */
export function shapeOf(tapped: TappedClothes, study: Study, wearer: Wearer, meant: Meant): Uint8Array | null {
  const { unit } = tapped
  const seen = seenClothes(tapped, study, wearer)
  const { colour, layer } = meant
  const any = colour ? null : plainShape(tapped, seen, {})
  const asked = colour || layer ? plainShape(tapped, seen, meant) : any
  // Whoever wears one thing above the waist calls it a shirt or a jacket; a long one goes on below folded arms.
  const isAll = any && coversChest(any, seen.ours, tapped, nearlyAll)
  const isOnly = !layer || (isAll && (layer === 'inner' || sumOf(any) > sumOf(asked ?? [])))
  const plain = any && isOnly ? any : asked
  if (!plain) return null
  // The pale stripes of a motley shirt are no other shirt.
  const isMotley = spreadOf(seen.colours.of(placesOf(plain))) > gaudy
  const bright = colour || isMotley ? null : shirtIn(plain, seen.ours, tapped)
  const isParted = colour || isMotley || (layer === 'inner' && !isOnly)
  const rough = (!isParted && innerLayer(plain, tapped, bright)) || bright
  const shirt = rough && upToSeams(rough, plain, tapped)
  const shape = !shirt ? plain : layer === 'inner' ? shirt : jacketAround(shirt, plain, tapped)
  return sumOf(shape) > unit * unit * leastCloth ? shape : null
}

function plainShape(tapped: TappedClothes, seen: SeenClothes, meant: Meant): Uint8Array | null {
  const { pieces, single, ours, colours, skin } = seen
  const main = mainOf(single, tapped, meant)
  const isAny = !meant.colour && !meant.layer
  const wholeFrom = (one: Piece) => wholeOf(one, single, pieces, ours, tapped, colours, skin)
  const first = main && wholeFrom(main)
  // Between the halves of a jacket hardly more than the buttons of a shirt may be seen: then the jacket is meant.
  const over = main && isAny && !coversChest(first!, ours, tapped) ? jacketOver(main, single, tapped.taps) : undefined
  const jacket = over && wholeFrom(over)
  const whole = jacket && coversChest(jacket, ours, tapped) ? jacket : first
  // Of a collar in the corners of a portrait the tap model makes nothing, and of some clothes only a badge or a stripe.
  const isFound = whole && (!isAny || (coversChest(whole, ours, tapped) && !isGaudy(whole, ours, colours)))
  const isCloth = isSurelyCloth(placesOf(ours), tapped, 0.75) || !skin.isBare(ours)
  return isFound ? withoutOthers(whole, tapped) : isCloth ? withoutOthers(ours, tapped) : null
}

/** The largest other garment beside one. */
const jacketOver = (shirt: Piece, single: readonly Piece[], taps: number): Piece | undefined =>
  single.filter((one) => isOther(one, shirt, taps) && one.low < hip).sort((one, other) => other.size - one.size)[0]

/** Whether a shape and the rest of what is worn are so motley that they can only be one garment. */
function isGaudy(shape: Uint8Array, ours: Uint8Array, colours: Colours): boolean {
  const rest = placesOf(without(ours, shape))
  const isMuch = rest.length > sumOf(ours) * 0.1
  return isMuch && [rest, placesOf(shape)].every((places) => spreadOf(colours.of(places)) > gaudy)
}

/** Whether a shape is much of what is worn above the waist. */
function coversChest(
  inside: Uint8Array,
  ours: Uint8Array,
  { width, chin, unit }: TappedClothes,
  least = 0.35,
): boolean {
  const upper = ours.subarray(0, Math.round(chin.y + unit * waist) * width)
  return common(upper, inside) > sumOf(upper) * least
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

type SeenClothes = ReturnType<typeof seenClothes>

/** What the taps found, without bare skin, and what of it is a single garment. */
function seenClothes(tapped: TappedClothes, study: Study, wearer: Wearer) {
  const { box, scale, width, taps } = tapped
  const middle = Math.round((wearer.centre.y - box.y) * scale) * width + Math.round((wearer.centre.x - box.x) * scale)
  const readings = tapped.readings.filter((one) => !one.inside[middle])
  const colours = coloursIn(tapped)
  const skin = skinIn(tapped, readings, colours)
  const ours = ownClothes(tapped, study, wearer)
  const body = Uint8Array.from(tapped.body, (value) => (value > 0.4 ? 1 : 0))
  const clothes = readings.filter(
    (one) =>
      one.cloth > mostlyCloth && one.votes >= Math.max(2, taps * 0.04) && common(one.inside, body) > one.size * 0.8,
  )
  const bare = clothes.filter((one) => skin.isBare(one.inside))
  for (const { inside } of bare) for (let at = 0; at < ours.length; at++) if (inside[at]) ours[at] = 0
  const pieces = clothes
    .filter((one) => !bare.includes(one))
    .map((one): Piece => {
      const places = placesOf(one.inside)
      const palette = colours.of(places)
      return {
        ...one,
        palette,
        variety: toward(palette, palette),
        low: lowness(places, tapped),
        top: topOf(places, tapped),
      }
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

/** How far below the chin places begin, but for a few. */
const topOf = (places: readonly number[], tapped: TappedClothes): number =>
  lowness([...places].sort((one, other) => one - other).slice(0, Math.ceil(places.length * 0.06)), tapped)

interface Colours {
  of(places: readonly number[]): Palette
}

function coloursIn({ part, box, width, height }: TappedClothes): Colours {
  const planes = planesOf(part).map((plane) => reducedValues(plane, box.width, box.height, width, height))
  return { of: (places) => paletteOf(places, (at) => planes.map((plane) => plane[at]!) as unknown as Colour) }
}

const isSurelyCloth = (places: readonly number[], { clothes, skin }: TappedClothes, least = 0.9): boolean =>
  places.reduce((sum, at) => sum + clothes[at]! * (1 - skin[at]!), 0) > places.length * least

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
      const places = placesOf(inside)
      if (isSurelyCloth(places, tapped) || !isLike(colours.of(places))) return false
      const size = sumOf(inside)
      const holding = readings.filter((one) => common(one.inside, inside) > size * 0.8)
      const cloth = holding.filter((one) => one.cloth > mostlyCloth)
      return holding.length > 0 && votesOf(cloth) < votesOf(holding) * 0.42
    },
  }
}

/** Whether a piece holds two others that are garments of their own. */
function isOutfit(whole: Piece, pieces: Piece[], colours: Colours, taps: number): boolean {
  // Only sure parts speak against what was meant.
  const leastWorth = isMeant(whole, taps) ? 0.85 : 0
  const parts = pieces.filter(
    (part) =>
      part.worth > leastWorth &&
      part.size < whole.size * 0.85 &&
      part.size > whole.size * 0.12 &&
      common(part.inside, whole.inside) > part.size * 0.9,
  )
  if (parts.some((one) => parts.some((other) => isBelow(one, other, taps)))) return true
  // A garment wins most of the taps on it, a stripe does not; and a stripe's colour comes again elsewhere.
  const strong = parts.filter((part) => part.worth > 0.6 && part.votes > ((0.5 * part.size) / whole.size) * taps)
  const isForeign = (part: Piece) => {
    return toward(part.palette, colours.of(placesOf(without(whole.inside, part.inside)))) > otherCloth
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
  const own = colours.of(placesOf(main.inside.map((value, at) => value & ours[at]!)))
  const others = pieces.filter((one) => isOther(one, main, taps))
  const isHalf = (one: Piece) =>
    main.worth + one.worth > 1.8 &&
    one.votes > taps * 0.12 &&
    Math.abs(one.low - main.low) < 0.35 &&
    one.size > main.size * 0.15 &&
    sideOf(one, tapped) * sideOf(main, tapped) < 0 &&
    isAlike(one, main, 0.1)
  const cutOff = others.filter((one) => single.includes(one) && (isCutOff(one, main) || isHalf(one)))
  const near = (shape: ArrayLike<number>) => blurred(Float32Array.from(shape), width, height, unit * 0.12)
  const nearHair = near(tapped.hair.map((value) => (value > 0.5 ? 1 : 0)))
  /** Long hair parts a garment, and both shoulders beside it belong to it. */
  const isParted = (places: readonly number[]) =>
    lowness(places, tapped) < hip && places.reduce((sum, at) => sum + nearHair[at]!, 0) > places.length * 0.03
  const isPart = (one: Piece) => {
    const isFree = !others.some((other) => common(one.inside, other.inside) > one.size * 0.1)
    const isLower = one.low > hip && main.low < hip && one.top > belt
    // What is as large as the garment and lies beside it is a cushion, or somebody else's.
    return (
      isFree &&
      !isLower &&
      isAlike(one, main) &&
      (one.size < main.size * 0.6 || !isBeside(one, main) || isParted(placesOf(one.inside)))
    )
  }
  const parts = [main, ...cutOff, ...single.filter(isPart)]
  const seen = ours.map((_, at) => (parts.some((one) => one.inside[at]) ? 1 : 0))
  const inside = seen.map((value, at) => value & ours[at]!)
  // Where only the tap model sees clothes it may be a bare chest, and what nobody knows may be a cup: it must have the
  // garment's colours.
  const { body, clothes, skin: bare, hair } = tapped
  const isUnknown = (at: number) => at > tapped.chin.y * width && body[at]! > 0.4 && clothes[at]! < 0.6
  const unsure = ours.map((value, at) => (!value && bare[at]! + hair[at]! < 0.5 && (seen[at] || isUnknown(at)) ? 1 : 0))
  const wall = colours.of([...body.keys()].filter((at) => body[at]! < 0.05))
  for (const piece of piecesOf(unsure, width, height)) {
    const isSure = piece.filter((at) => seen[at]).length > piece.length * 0.5
    // Scraps have no colours to go by.
    if (piece.length < unit * unit * 0.01) {
      if (isSure) for (const at of piece) inside[at] = 1
      continue
    }
    const palette = colours.of(piece)
    // Nothing is held before the shoulders; and what lies above them is seen between locks of hair.
    const low = lowness(piece, tapped)
    // Between an arm and the hair the wall is easily taken for somebody.
    if (!isSure && toward(palette, wall) < toward(palette, own)) continue
    const likeness = skin.isLike(palette) ? 0.09 : isSure || (low > 0.5 && low < 1) ? 0.16 : 0.05
    if (toward(palette, own) < likeness) for (const at of piece) inside[at] = 1
  }

  const foreign = ours.map((_, at) => (others.some((one) => one.inside[at] && !cutOff.includes(one)) ? 1 : 0))
  const [soft, softForeign] = [near(inside), near(foreign)]
  const rest = ours.map((value, at) => (value && !inside[at] && !foreign[at] ? 1 : 0))
  const [top, bottom] = [lowness([inside.indexOf(1)], tapped), lowness([inside.lastIndexOf(1)], tapped)]
  for (const piece of piecesOf(rest, width, height)) {
    // What many taps agree on is nearly all of it.
    const most = main.size * (isMeant(main, taps) ? 0.08 : 0.25)
    if (main.worth > 0.9 && main.votes > taps * 0.35 && piece.length > most && !isParted(piece)) continue
    if (top > waist && lowness(piece, tapped) < top) continue
    // The ends of a headscarf.
    if (isMeant(main, taps) && lowness(piece, tapped) < 0.1) continue
    const palette = colours.of(piece)
    const away = toward(palette, own)
    // Hands pass for cloth, too. But a shoulder in the very colours of the other one is none.
    const awayFromSkin = toward(palette, skin.palette)
    const isBare = () => away > awayFromSkin * 0.7 && skin.isBare(shapeWith(piece, ours.length))
    // A pink sleeve behind an arm is no skin where the model is sure of clothes.
    const isSure = isSurelyCloth(piece, tapped)
    if (skin.isLike(palette) && !(isSure && away < likeSkin) && (awayFromSkin < away || isBare())) continue
    const beside = (values: Values) => piece.reduce((sum, at) => sum + values[at]!, 0) / piece.length
    const [touch, touchOther] = [beside(soft), beside(softForeign)]
    // A sofa goes on below a jumper, and a garment hangs together there.
    if (touch < 0.005 && lowness(piece, tapped) > bottom) continue
    const rival = Math.min(1, ...others.map((one) => toward(palette, one.palette)))
    // What lies mostly between parts of the garment is one of them, whatever is printed on it; but not a tie that nearly
    // every tap left out.
    const isBetween = touch > touchOther * 1.5 && !isMeant(main, taps)
    const isSmall = piece.length < unit * unit * (isBetween ? 0.25 : 0.02)
    const isTucked = touch > 0.2 && away < rival * 0.5 && others.length > 0
    const isLower = lowness(piece, tapped) > hip && topOf(piece, tapped) > belt && main.low < hip && !isTucked
    if (
      (isSmall && touch > 0.3) ||
      (!isLower && away < (touch > 0.005 ? 0.16 : isSure && !others.length ? 0.1 : 0.05) && away < rival + 0.04)
    )
      for (const at of piece) inside[at] = 1
  }
  return withOtherHalf(inside, tapped)
}

/** Whether a piece lies left or right of the chin on average, in sizes of the face. */
const sideOf = ({ inside, size }: Piece, { width, chin, unit }: TappedClothes): number =>
  placesOf(inside).reduce((sum, at) => sum + (at % width) - chin.x, 0) / size / unit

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
