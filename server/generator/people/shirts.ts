import { withoutOthers } from '@server/generator/people/otherThings'
import type { TappedClothes } from '@server/generator/people/taps'
import { planesOf } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { mix, sumOf } from '@/platform/numbers'

/** How far beside and below the chin a shirt is seen in an open jacket, in sizes of the face. */
const [beside, below] = [0.8, 2.8]
/** So near to the chin it begins. */
const neck = 0.5
/** Less of it, in squares of the face, is a button, and a smaller part a badge on the jacket. */
const [leastShirt, leastPart] = [0.03, 0.008]
/** A shirt is so much brighter than the jacket over it, and what is even brighter is surely no jacket. */
const [brighter, surely] = [0.15, 0.25]

/** What of the clothes is a shirt in an open jacket, without its tie; `null` when nothing is worn over it. */
export function shirtIn(jacket: Uint8Array, clothes: Uint8Array, tapped: TappedClothes): Uint8Array | null {
  const { part, box, width, height, unit, chin } = tapped
  const [red, green, blue] = planesOf(part).map((plane) => reducedValues(plane, box.width, box.height, width, height))
  const light = red!.map((value, at) => (value + green![at]! + blue![at]!) / 3)
  const over = blurred(Float32Array.from(jacket), width, height, unit * 0.02)
  const usual = light.reduce((sum, value, at) => sum + value * jacket[at]!, 0) / Math.max(1, sumOf(jacket))
  const seen = clothes.map((value, at) => {
    const [right, down] = [Math.abs((at % width) - chin.x), Math.floor(at / width) - chin.y]
    const isNear = right < unit * beside && down < unit * below
    return value && isNear && light[at]! > usual + (over[at]! < 0.5 ? brighter : surely) ? 1 : 0
  })
  // A tie is darker than its shirt.
  const lights = light.filter((_, at) => seen[at]).sort()
  const least = mix(usual, lights[Math.floor(lights.length * 0.85)] ?? 1, 0.4)
  const bright = seen.map((value, at) => (value && light[at]! > least ? 1 : 0))
  const shirt = new Uint8Array(bright.length)
  for (const piece of piecesOf(bright, width, height))
    if (piece.length > unit * unit * leastPart) for (const at of piece) shirt[at] = 1
  const isWornOver = [-1, 1].every((side) =>
    jacket.some((value, at) => value && ((at % width) - chin.x) * side > unit * beside),
  )
  // Letters on a T-shirt begin further down.
  const isAtNeck = Math.floor(shirt.indexOf(1) / width) - chin.y < unit * neck
  return isWornOver && isAtNeck && sumOf(shirt) > unit * unit * leastShirt ? withoutOthers(shirt, tapped) : null
}
