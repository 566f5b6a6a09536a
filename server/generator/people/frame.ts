import type { Somebody } from '@server/generator/models/people'
import type { Parted } from '@server/generator/people/arranged'
import type { Values } from '@server/generator/pixels/picture'
import { sumOf } from '@/platform/numbers'

/** So much of the photo has to be left, and so little of the filled place in it: hardly more than an arm. */
const [leastLeft, mostFilled] = [0.58, 0.04]
/** Of those who stay hardly anything may be cut off, */
const mostCutOff = 0.1
/** their faces keep so much room to the new edge, in widths of a face, */
const faceRoom = 0.35
/** and the middle of those whom the photo is of lies at least so far from it, in shares of what is left. */
const besideMain = 0.2
/** Those are whose heads are at least so large beside the largest. */
const alsoMain = 0.6
/** What is filled counts so many times, and what is cut off of somebody so many, beside a smaller photo. */
const [worseFilled, worseCut] = [8, 1.5]
const tries = 60

interface Frame {
  x: number
  width: number
}

/** The part of a photo that is a good picture without those who went from one of its sides; null where there is none. */
export function frameWithout({ picture: { width, height }, gone, staying }: Parted): Frame | null {
  const columnsOf = (mask: Values) => {
    const columns = new Float32Array(width)
    for (let at = 0; at < mask.length; at++) if (mask[at]! > 0.5) columns[at % width]!++
    return columns
  }
  const [filled, others] = [columnsOf(gone), staying.map(({ mask }) => columnsOf(mask))]
  if (!staying.length) return null
  const largest = Math.max(...staying.map(({ head }) => head.height))
  const main = staying.filter(({ head }) => head.height > alsoMain * largest)
  const middleOfMain = sumOf(main.map(({ head }) => head.x + head.width / 2)) / main.length
  const costOf = ({ x, width: wide }: Frame) => {
    const inside = (columns: Float32Array) => sumOf(columns.subarray(x, x + wide))
    const room = ({ head }: Somebody, from: number, until: number) =>
      Math.min(head.x - from, until - head.x - head.width) / head.width
    const middle = (middleOfMain - x) / wide
    const left = inside(filled) / (wide * height)
    const cutOff = Math.max(...others.map((columns) => 1 - inside(columns) / (sumOf(columns) + 1e-6)))
    // Who was at the edge before still may be.
    const isFree = staying.every((one) => room(one, x, x + wide) >= Math.min(faceRoom, room(one, 0, width)))
    const isGood = left < mostFilled && cutOff < mostCutOff && isFree && Math.min(middle, 1 - middle) >= besideMain
    return isGood ? worseFilled * left + worseCut * cutOff + (1 - wide / width) : Infinity
  }
  const frames = Array.from({ length: tries }, (_, index) => {
    const wide = Math.round(width * (1 - ((index + 1) / tries) * (1 - leastLeft)))
    return [0, width - wide].map((x) => ({ x, width: wide }))
  })
  const best = frames
    .flat()
    .map((frame) => ({ frame, cost: costOf(frame) }))
    .reduce((best, one) => (one.cost < best.cost ? one : best))
  return best.cost < Infinity ? best.frame : null
}
