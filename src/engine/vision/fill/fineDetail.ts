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
      if (known[row * side + column]) continue
      const [cellX, cellY] = [column >> 1, row >> 1]
      const at = cellY * half + cellX
      const like = place[at]!
      if (like < 0) continue
      const weight =
        (corner & 1 ? columns.share[x]! : 1 - columns.share[x]!) * (corner >> 1 ? rows.share[y]! : 1 - rows.share[y]!)
      const fromX = Math.round(x + ((like % half) - cellX) * 2 * scaleX)
      const fromY = Math.round(y + (Math.floor(like / half) - cellY) * 2 * scaleY)
      if (fromX < 0 || fromY < 0 || fromX >= view.width || fromY >= view.height) continue
      squares += weight * weight
      const strength = weight / (1 + difference[at]! / mostDifference)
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
