import { endsOf } from '@/engine/vision/fill/ends'
import type { MarkedPart } from '@/engine/vision/fill/material'
import { reflectionOf } from '@/engine/vision/fill/reflection'
import { shadowOf } from '@/engine/vision/fill/shadow'
import { reducedMask, stretchedRows, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** Soft marks end in values that mean nothing. */
const leastMark = 0.3
/** Marks end short of a thing's soft edge: so much is taken away around them, in shares of the longer side. */
const rim = 0.003
/** And so much more around large things, in shares of their own size: a trace that is left would be continued. */
const widerRim = 0.03
/** So far around whoever stays nothing counts as a shadow, in shares of the longer side. */
const shoes = 0.03
/** Over so much the filled part fades into the photo. */
const fade = 0.0015

export interface Taken {
  /** With the shadow that the thing casts, and its reflection in water. */
  shadow?: boolean
  /** The marks hold all of it already, as those on writing do. */
  exactly?: boolean
  /** What stands beside the marked thing will be seen again: no more of it goes than has to. */
  closely?: boolean
  /** Who stays, above 127: the hole ends there. */
  staying?: Uint8ClampedArray
}

/** How much of each pixel is filled when the marked thing goes as a whole, from 0 to 255. */
export function holeOf(
  picture: Pixels,
  marked: MarkedPart,
  { shadow, exactly, closely, staying }: Taken = {},
): Uint8ClampedArray {
  const { width, height, values } = marked
  const ends = exactly || closely ? null : endsOf(picture, marked)
  const hard = values.map((value, at) => (value > leastMark || (ends && ends[at]! > leastMark) ? 1 : 0))
  const size = sumOf(hard)
  const hole = new Uint8ClampedArray(picture.width * picture.height)
  if (!size) return hole
  const longer = Math.max(width, height)
  const cast = shadow ? [shadowOf(picture, marked), reflectionOf(picture, marked)] : []
  const means = (part: Float32Array, reach: number) => windowMeans(part, width, height, reach)
  const others = staying && reducedMask(staying, picture.width, wholeOf(picture), width, height)
  // Dark shoes of whoever stays are no shadow.
  const besideOthers = others && means(others, Math.round(shoes * longer))
  const isCast = (at: number) =>
    !(besideOthers && besideOthers[at]! > 0) && cast.some((part) => part && part[at]! > 0.3)
  const reach = Math.max(1, Math.round((rim * longer + (closely ? 0 : widerRim * Math.sqrt(size))) / 1.5))
  const grown = exactly ? hard : means(means(hard, reach), reach)
  const united = grown.map((value, at) => (value > 0.08 || isCast(at) ? 1 : 0))
  // Between a thing and its shadow, or between two legs, a trace of it is left.
  const around = exactly ? united : means(united, 2 * reach)
  const whole = united.map((value, at) => (value || around[at]! > 0.5 ? 1 : 0))
  // Folds of a neighbour's clothes are no loose ends of the thing.
  if (others)
    for (let at = 0; at < whole.length; at++) if (!(values[at]! > leastMark) && others[at]! > 0.5) whole[at] = 0
  const soft = means(whole, Math.max(1, Math.round(fade * longer)))
  stretchedRows(soft, width, height, picture.width, picture.height, (row, y) => {
    for (let x = 0, at = y * picture.width; x < picture.width; x++, at++) hole[at] = row[x]! * 382
  })
  return hole
}
