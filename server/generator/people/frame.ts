import type { Somebody } from '@server/generator/models/people'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { reducedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { sumOf } from '@/platform/numbers'

/** Frames are compared on a grid with so many cells along the longer side. */
const cells = 60
/** So little of a frame may be the place that somebody left: hardly more than an arm. */
const mostFilled = 0.1
/** Of those who stay hardly anything may be cut off at the sides, */
const mostCutOff = 0.2
/** their heads keep so much room to the sides, above and below, in sizes of a head, or as much as they had, */
const [faceRoom, above, below] = [0.25, 0.3, 1]
/** and the middle of those whom the photo is of lies at least so far from a side, in shares of what is left. */
const besideMain = 0.2
/** Those are whose heads are at least so large beside the largest. */
const alsoMain = 0.6
/** What is filled counts so many times, and what is cut off of somebody so many, beside a smaller photo. */
const [worseFilled, worseCut] = [8, 1.5]
/** So much of the photo's sides has to be left. What is narrower than the photo is high ends lower down as well. */
const [leastWide, leastHigh, slimmest, widest] = [0.35, 0.45, 0.62, 1.9]

/** The part of a photo that is a good picture without those who went; null where there is none. */
export function frameWithout(
  { width, height }: Pick<Picture, 'width' | 'height'>,
  gone: Values,
  staying: readonly Somebody[],
): Box | null {
  if (!staying.length) return null
  const size = Math.max(width, height) / cells
  const [across, down] = [Math.round(width / size), Math.round(height / size)]
  const sumsOf = (mask: Values) => sumsIn(reducedValues(mask, width, height, across, down), across)
  const [filled, others] = [sumsOf(gone), staying.map(({ mask }) => sumsOf(mask))]
  const heads = staying.map(({ head }) => ({
    left: head.x / size,
    right: (head.x + head.width) / size,
    top: head.y / size,
    bottom: (head.y + head.height) / size,
  }))
  const largest = Math.max(...staying.map(({ head }) => head.height))
  const isMain = staying.map(({ head }) => head.height > alsoMain * largest)
  const main = heads.filter((_, index) => isMain[index])
  const middleOfMain = sumOf(main.map(({ left, right }) => (left + right) / 2)) / main.length

  const costOf = (left: number, top: number, wide: number, high: number): number => {
    const [right, bottom] = [left + wide, top + high]
    const isFree = heads.every((head, index) => {
      const [tall, broad] = [head.bottom - head.top, head.right - head.left]
      const isOutside = head.right < left || head.left > right || head.bottom < top || head.top > bottom
      if (isOutside) return !isMain[index]
      return (
        head.left - left >= Math.min(faceRoom * broad, head.left) - 0.5 &&
        right - head.right >= Math.min(faceRoom * broad, across - head.right) - 0.5 &&
        head.top - top >= Math.min(above * tall, head.top) - 0.5 &&
        bottom - head.bottom >= Math.min(below * tall, down - head.bottom) - 0.5
      )
    })
    const middle = (middleOfMain - left) / wide
    const share = filled(left, top, right, bottom) / (wide * high)
    if (!isFree || share >= mostFilled || Math.min(middle, 1 - middle) < besideMain) return Infinity
    const cutOff = Math.max(
      ...others.map((sums, index) =>
        isMain[index] ? 1 - sums(left, top, right, bottom) / (sums(0, top, across, bottom) + 1e-6) : 0,
      ),
    )
    return cutOff < mostCutOff
      ? worseFilled * share + worseCut * cutOff + 1 - (wide * high) / (across * down)
      : Infinity
  }

  let [best, least]: [Box | null, number] = [null, Infinity]
  for (let high = Math.ceil(leastHigh * down); high <= down; high++)
    for (let wide = Math.ceil(leastWide * across); wide <= across; wide++) {
      const ratio = wide / high
      if (ratio < Math.min(slimmest, across / down) || (high < down && ratio > widest)) continue
      for (let top = 0; top <= down - high; top++)
        for (let left = 0; left <= across - wide; left++) {
          // A frame that ends at no side of the photo would only be smaller.
          if (left && left + wide < across && top && top + high < down) continue
          const cost = costOf(left, top, wide, high)
          if (cost < least) [best, least] = [{ x: left, y: top, width: wide, height: high }, cost]
        }
    }
  if (!best) return null
  const [right, bottom] = [best.x + best.width, best.y + best.height]
  const [x, y] = [Math.round((best.x * width) / across), Math.round((best.y * height) / down)]
  return { x, y, width: Math.round((right * width) / across) - x, height: Math.round((bottom * height) / down) - y }
}

/** Tells the sum of any box of cells. */
function sumsIn(values: Values, across: number) {
  const sums = new Float64Array((across + 1) * (values.length / across + 1))
  for (let at = 0; at < values.length; at++) {
    const to = (Math.floor(at / across) + 1) * (across + 1) + (at % across) + 1
    sums[to] = values[at]! + sums[to - 1]! + sums[to - across - 1]! - sums[to - across - 2]!
  }
  const sumTo = (x: number, y: number) => sums[y * (across + 1) + x]!
  return (left: number, top: number, right: number, bottom: number): number =>
    sumTo(right, bottom) - sumTo(left, bottom) - sumTo(right, top) + sumTo(left, top)
}
