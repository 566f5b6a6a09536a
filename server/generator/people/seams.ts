import type { TappedClothes } from '@server/generator/people/taps'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import { filledHoles, piecesOf } from '@/engine/vision/trained/pieces'
import { evidence, sideOf, strangeness } from '@/engine/vision/trained/sides'
import { clamp, sumOf } from '@/platform/numbers'

/** How far around a place the looks of both are gathered, and over how much of it they are asked together. */
const [around, together] = [0.35, 0.03]
/** What a place was taken for counts as much as this evidence, and no colour for more than the second. */
const [habit, most] = [1.5, 12]
/** Less of a cloth is too far away to tell its colours. */
const known = 0.002
/** A tie parts a shirt into two, of which one is at least so large beside the other. */
const half = 0.4
/** Each round reaches further down the narrow front of a jacket. */
const rounds = 6
/** What is seen between the halves of a shirt is worn below it: it is no larger than this part of a jacket, and lies so near to the middle. */
const undershirt = { most: 0.15, aside: 0.35 }

/** A shirt within a jacket, without the lapels, buttons and linings that the rough shape took along. */
export function upToSeams(shirt: Uint8Array, worn: Uint8Array, tapped: TappedClothes): Uint8Array {
  const { part, box, width, height, unit } = tapped
  const [red, green, blue] = planesOf(part).map((plane) =>
    reducedValues(plane, box.width, box.height, width, height),
  ) as [Values, Values, Values]
  const colours = { width, height, red, green, blue }
  const soft = (values: Values, reach: number) => blurred(values, width, height, Math.max(0.7, unit * reach))
  const reach = (size: number) => Math.max(2, Math.round(unit * size))
  const within = (shape: Uint8Array) => soft(Float32Array.from(shape), 0.02).map((value) => (value > 0.85 ? 1 : 0))
  let inner = shirt
  for (let round = 0; round < rounds; round++) {
    const deep = within(inner)
    // A lining within the rough shape is strange on the shirt as a whole.
    const whole = sideOf(colours, deep, reach(1))
    const own = deep.map((value, at) => (value && strangeness(colours, at, whole) < 7 ? 1 : 0))
    const one = sideOf(colours, own, reach(around))
    const other = sideOf(colours, within(without(worn, inner)), reach(around))
    const rather = Float32Array.from(worn, (value, at) => {
      if (!value) return 0
      if (!inner[at]) return -habit
      if (one.near[at]! < known || other.near[at]! < known) return habit
      return habit + clamp(evidence(colours, at, one, other), -most, most)
    })
    const sum = soft(rather, together)
    const found = inner.map((value, at) => (value && sum[at]! > 0 ? 1 : 0))
    const pieces = piecesOf(found, width, height)
    const largest = Math.max(0, ...pieces.map((piece) => piece.length))
    if (!largest) return shirt
    inner = new Uint8Array(found.length)
    for (const piece of pieces) if (piece.length > largest * half) for (const at of piece) inner[at] = 1
  }
  return filledHoles(inner, width, height, unit ** 2 * 0.05)
}

/** A jacket without the shirt in it, and without what shows below that. */
export function jacketAround(
  shirt: Uint8Array,
  worn: Uint8Array,
  { width, height, chin, unit }: TappedClothes,
): Uint8Array {
  const jacket = without(worn, shirt)
  const size = sumOf(jacket)
  for (const piece of piecesOf(jacket, width, height)) {
    const aside = Math.abs(sumOf(piece.map((at) => (at % width) - chin.x)) / piece.length) / unit
    if (piece.length < size * undershirt.most && aside < undershirt.aside) for (const at of piece) jacket[at] = 0
  }
  return jacket
}

export const without = (shape: Uint8Array, other: Uint8Array): Uint8Array =>
  shape.map((value, at) => value & (1 - other[at]!))
