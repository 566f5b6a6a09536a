import { halved, halvedKnown, likeness } from '@/engine/vision/fill/likeness'
import type { View } from '@/engine/vision/fill/views'
import { placesBetween } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Writes what has to be added to a pixel of the view, per colour from 0 to 255. */
export type Detail = (x: number, y: number, added: Float32Array) => void

/** Where nothing in the photo looks like this, its detail would not fit either. */
const mostDifference = 0.15

/**
 * What the network paints is as coarse as what it sees. Detail comes from the photo itself: from the places that look most
 * alike, what they have beyond their own coarse copy.
 */
export function fineDetail(
  { width, data }: Pixels,
  view: View,
  painted: Float32Array[],
  known: Uint8Array,
  side: number,
  /** By how many places further the photo shows what was put here, where that is known. */
  sources?: Int32Array,
): Detail {
  // Half the size finds the same places in a quarter of the time.
  const half = side / 2
  const small = painted.map((plane) => halved(plane, side))
  const { place, difference } = likeness(small, halvedKnown(known, side), half)
  const [columns, rows] = [placesBetween(view.width, side), placesBetween(view.height, side)]
  const [scaleX, scaleY] = [view.width / side, view.height / side]
  return (x, y, added) => {
    added.fill(0)
    let squares = 0
    for (let corner = 0; corner < 4; corner++) {
      const column = corner & 1 ? columns.second[x]! : columns.first[x]!
      const row = corner >> 1 ? rows.second[y]! : rows.first[y]!
      const to = row * side + column
      if (known[to]) continue
      const at = (row >> 1) * half + (column >> 1)
      const like = place[at]!
      const source = sources?.[to] ? to + sources[to]! : -1
      if (like < 0 && source < 0) continue
      const [aside, down] =
        source < 0
          ? [((like % half) - (column >> 1)) * 2, (Math.floor(like / half) - (row >> 1)) * 2]
          : [(source % side) - column, Math.floor(source / side) - row]
      const weight =
        (corner & 1 ? columns.share[x]! : 1 - columns.share[x]!) * (corner >> 1 ? rows.share[y]! : 1 - rows.share[y]!)
      const [fromX, fromY] = [Math.round(x + aside * scaleX), Math.round(y + down * scaleY)]
      if (fromX < 0 || fromY < 0 || fromX >= view.width || fromY >= view.height) continue
      squares += weight * weight
      const strength = source < 0 ? weight / (1 + difference[at]! / mostDifference) : weight
      const from = ((view.y + fromY) * width + view.x + fromX) * 4
      const [left, right, tx] = [columns.first[fromX]!, columns.second[fromX]!, columns.share[fromX]!]
      const [upper, lower, ty] = [rows.first[fromY]! * side, rows.second[fromY]! * side, rows.share[fromY]!]
      for (let channel = 0; channel < 3; channel++) {
        const plane = painted[channel]!
        const above = plane[upper + left]! * (1 - tx) + plane[upper + right]! * tx
        const below = plane[lower + left]! * (1 - tx) + plane[lower + right]! * tx
        added[channel]! += strength * (data[from + channel]! - 255 * (above * (1 - ty) + below * ty))
      }
    }
    // Mixed details would be fainter than each of them.
    if (squares) for (let channel = 0; channel < 3; channel++) added[channel]! /= Math.sqrt(squares)
  }
}
