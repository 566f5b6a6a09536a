import type { Somebody } from '@server/generator/models/people'
import type { Values } from '@server/generator/pixels/picture'
import { merged } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import type { Place } from '@/engine/vision/trained/shapes'

/** So much of a face lies on its own person. */
const leastFace = 0.3
/** Taps so many of its heights below it, from the face to the knees, tell the whole. */
const below = [0, 1.2, 2.6, 4]
/** No body is wider than so many heads. */
const widest = 4.5
/** What was taken from somebody has so much of its outline in common with them. */
const mostlyTheirs = 0.5

/**
 * Who is far out of focus may be told apart by a piece of somebody nearer: a mask without its own face. The piece goes back, and
 * what lies under the face is asked for. Faces in rocks and leaves are nobody.
 */
export async function withOwnHeads(
  people: readonly Somebody[],
  width: number,
  askAt: (places: Place[]) => Promise<Values[]>,
): Promise<Somebody[]> {
  const known = people.filter(({ mask, head, faceless }) => faceless || shareIn(mask, head, width) >= leastFace)
  for (const one of people) {
    if (known.includes(one)) continue
    const owner = known.findIndex(({ mask }) => sharedOutline(one.mask, mask, width) > mostlyTheirs)
    if (owner >= 0) known[owner] = { ...known[owner]!, mask: merged(known[owner]!.mask, one.mask) }
    const others = merged(new Float32Array(one.mask.length), ...known.map(({ mask }) => mask))
    const { x, y, width: wide, height: high } = one.head
    const places = below
      .map((heads) => ({ x: x + wide / 2, y: y + (0.5 + heads) * high }))
      .filter((place) => others[Math.floor(place.y) * width + Math.floor(place.x)]! < 0.5)
    const own = (await askAt(places))
      .map((reading) => reading.map((value, at) => Math.min(value, 1 - others[at]!)))
      .find((reading) => shareIn(reading, one.head, width) >= leastFace && widthOf(reading, width) < widest * wide)
    if (own) known.push({ ...one, mask: own })
  }
  return known
}

function widthOf(mask: Values, width: number): number {
  let [first, last] = [width, -1]
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 0.5) [first, last] = [Math.min(first, at % width), Math.max(last, at % width)]
  return last - first + 1
}

function shareIn(mask: Values, { x, y, width: wide, height: high }: Box, width: number): number {
  let [sum, count] = [0, 1e-6]
  for (let row = Math.max(0, Math.floor(y)); row < Math.min(mask.length / width, y + high); row++)
    for (let column = Math.max(0, Math.floor(x)); column < Math.min(width, x + wide); column++, count++)
      sum += mask[row * width + column]!
  return sum / count
}

/** How much of the outline of one mask lies on another one. */
function sharedOutline(mask: Values, other: Values, width: number): number {
  let [shared, all] = [0, 1e-6]
  for (let at = width; at < mask.length - width; at++) {
    if (mask[at]! <= 0.5) continue
    const outside = [at - 1, at + 1, at - width, at + width].filter((next) => mask[next]! <= 0.5)
    if (outside.length) all++
    if (outside.some((next) => other[next]! > 0.3)) shared++
  }
  return shared / all
}
