import { probeOf } from '@server/generator/models/photos'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { boxOf, pieceAt, piecesOf } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** They are looked for from so far down on, and below by so much, in shares of the thing's height; none is a larger share of it. */
const kinds = {
  legs: { from: 0.4, below: 0.2, largest: 0.16 },
  pole: { from: 0.4, below: 8, largest: 4 },
}
/** Feet have a colour that nothing further away than this has, in shares of the thing's size: of so many places hardly any. */
const [apart, samples, hardly, alike] = [0.15, 3000, 0.002, 0.13]
const leastFoot = 0.003
export type Feet = keyof typeof kinds | 'feet'
/** They differ from the ground around them by so much, from 0 to 1; that is what lies within such a share of the thing's size. */
const [outstanding, around] = [0.13, 0.1]
/** So many of them are looked at. */
const most = 10
/** Legs and poles are so much higher than wide. */
const slender = 2
/** Colours are compared in a copy of this size. */
const looked = 320
/** They begin so near to the thing, in shares of its size. */
const reach = 0.06

/** Legs of furniture, the feet of an animal, or the pole of a lamp, that were missed below what was found of it. */
export async function feetOf(picture: Picture, found: Values, kind: Feet): Promise<Values | null> {
  if (kind === 'feet') return strangeFeet(picture, found)
  const { from, below, largest } = kinds[kind]
  const { width, height, ask } = await probeOf(picture)
  const scale = picture.width / width
  const small = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const thing = small(found).map((value) => (value > 0.5 ? 1 : 0))
  const places = Array.from(thing.keys()).filter((at) => thing[at])
  if (!places.length) return null
  const box = boxOf(places, width)
  const size = Math.sqrt(places.length)
  const open = thing.map((value) => 1 - value)
  const share = blurred(open, width, height, around * size)
  const away = new Float32Array(thing.length)
  for (const plane of planesOf(picture).map(small)) {
    const ground = blurred(
      plane.map((value, at) => value * open[at]!),
      width,
      height,
      around * size,
    )
    for (let at = 0; at < away.length; at++)
      if (share[at]! > 0.1) away[at] = Math.max(away[at]!, Math.abs(plane[at]! - ground[at]! / share[at]!))
  }
  const isUnder = (at: number) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const isBeside = x >= box.x - reach * size && x < box.x + box.width + reach * size
    return isBeside && y > box.y + from * box.height && y < box.y + (1 + below) * box.height
  }
  const spots = Uint8Array.from(away, (value, at) => (open[at] && value > outstanding && isUnder(at) ? 1 : 0))
  const near = blurred(thing, width, height, reach * size)
  const feet = new Float32Array(thing.length)
  const pieces = piecesOf(spots, width, height).sort((one, other) => other.length - one.length)
  for (const piece of pieces.slice(0, most)) {
    const [x, y] = [(at: number) => at % width, (at: number) => Math.floor(at / width)].map(
      (along) => sumOf(piece.map(along)) / piece.length,
    ) as [number, number]
    const far = (at: number) => Math.hypot((at % width) - x, Math.floor(at / width) - y)
    const middle = piece.reduce((one, other) => (far(other) < far(one) ? other : one))
    if (feet[middle]) continue
    let isFound = false
    const place = { x: (middle % width) + 0.5, y: Math.floor(middle / width) + 0.5 }
    for (const values of await ask([{ x: place.x * scale, y: place.y * scale, inside: true }])) {
      const inside = Uint8Array.from(values, (value) => (value > 0 ? 1 : 0))
      const reading = pieceAt(inside, width, height, [place])
      const own = Array.from(reading.keys()).filter((at) => reading[at])
      if (!own.length || !own.some((at) => near[at]! > 0.05)) continue
      const { width: wide, height: high } = boxOf(own, width)
      if (own.length > largest * places.length || high < slender * wide) continue
      for (const at of own) feet[at] = 1
      isFound = true
      break
    }
    // What is left of a leg behind another one is too little for a tap.
    const { width: wide, height: high } = boxOf(piece, width)
    const isSlender = high > slender * wide && piece.length > leastFoot * places.length
    if (!isFound && isSlender && piece.some((at) => near[at]! > 0.05)) for (const at of piece) feet[at] = 1
  }
  return sumOf(feet) ? stretchedValues(feet, width, height, picture.width, picture.height) : null
}

/** What lies below an animal and has colours that the ground has nowhere, such as the orange feet of a bird. */
function strangeFeet(picture: Picture, found: Values): Values | null {
  const scale = looked / Math.max(picture.width, picture.height)
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  const small = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const thing = small(found)
  const places = Array.from(thing.keys()).filter((at) => thing[at]! > 0.5)
  if (!places.length) return null
  const box = boxOf(places, width)
  const size = Math.sqrt(places.length)
  const planes = planesOf(picture).map(small)
  const near = blurred(thing, width, height, 2 * reach * size)
  const open = Array.from(thing.keys()).filter((at) => near[at]! < 0.02)
  const some = open.filter((_, index) => index % Math.max(1, Math.floor(open.length / samples)) === 0)
  const isStrange = (at: number) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    let like = 0
    for (const other of some) {
      if (Math.hypot((other % width) - x, Math.floor(other / width) - y) < apart * size) continue
      if (planes.every((plane) => Math.abs(plane[at]! - plane[other]!) < alike / 2)) like++
    }
    return like < hardly * some.length
  }
  const lowest = box.y + 0.6 * box.height
  const feet = thing.map((value, at) =>
    value < 0.5 && near[at]! > 0.02 && Math.floor(at / width) > lowest && isStrange(at) ? 1 : 0,
  )
  const kept = new Float32Array(feet.length)
  for (const piece of piecesOf(Uint8Array.from(feet), width, height))
    if (piece.length > leastFoot * places.length) for (const at of piece) kept[at] = 1
  if (!sumOf(kept)) return null
  const whole = blurred(kept, width, height, 1).map((value) => (value > 0.2 ? 1 : 0))
  return stretchedValues(whole, width, height, picture.width, picture.height)
}
