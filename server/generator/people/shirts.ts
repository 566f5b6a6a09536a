import { withoutOthers } from '@server/generator/people/otherThings'
import type { TappedClothes } from '@server/generator/people/taps'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { mix, sumOf } from '@/platform/numbers'

/** How far beside and below the chin a shirt is seen in an open jacket, in sizes of the face. */
const [beside, below] = [0.8, 2.8]
/** So near to the chin it begins. */
const neck = 0.5
/** The middle of it lies so near below the chin: what is bright further aside is sunlight on a shoulder. */
const aside = 0.4
/** What begins further below the chin belongs to no shirt. */
const lowestTop = 1.2
/** So much of a shirt lies within it, not at its edge. */
const mostlySolid = 0.5
/** Close to its edge lies so much of the whole step in light. */
const sharply = 0.4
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
  const meanOn = (values: ArrayLike<number>) =>
    shirt.reduce((sum, value, at) => sum + value * values[at]!, 0) / Math.max(1, sumOf(shirt))
  // Letters on a T-shirt begin further down.
  const isAtNeck = Math.floor(shirt.indexOf(1) / width) - chin.y < unit * neck
  const isBetween = Math.abs(meanOn(shirt.map((_, at) => at % width)) - chin.x) < unit * aside
  const near = blurred(Float32Array.from(shirt), width, height, unit * 0.05)
  // A print has bright spots everywhere.
  const isSolid = meanOn(near.map((value) => (value > 0.5 ? 1 : 0))) > mostlySolid
  const isSeen = isWornOver && isAtNeck && isBetween && isSolid && sumOf(shirt) > unit * unit * leastShirt
  if (!isSeen || !endsSharply(shirt, clothes, light, meanOn(light) - usual, tapped)) return null
  const whole = clothes.map((value, at) => (value && near[at]! > 0.35 ? 1 : 0))
  // The cuff of a jacket shows its pale inside.
  for (const piece of piecesOf(whole, width, height))
    if (Math.floor(Math.min(...piece) / width) - chin.y > unit * lowestTop) for (const at of piece) whole[at] = 0
  return withoutOthers(whole, tapped)
}

/** Sunlight on a part of one cloth fades more slowly than a shirt ends at a jacket, which is darker by so much. */
function endsSharply(
  shirt: Uint8Array,
  clothes: Uint8Array,
  light: Values,
  darker: number,
  { width, unit }: TappedClothes,
): boolean {
  const reach = Math.max(2, Math.round(unit * 0.06))
  const steps = [...shirt.keys()].flatMap((at) =>
    [-1, 1, -width, width]
      .filter((way) => shirt[at] && !shirt[at + way] && clothes[at + way * reach])
      .map((way) => light[at]! - light[at + way * reach]!),
  )
  return !steps.length || sumOf(steps) > steps.length * darker * sharply
}
