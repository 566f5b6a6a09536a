import type { MarkedPart } from '@/engine/vision/fill/material'
import { reduced } from '@/engine/vision/sampling'
import { planesOf, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'

/** Reflections are seen through waves: a copy of this size shows them. */
const side = 160
const waves = 1
/** The water begins so far above or below the lowest place of a thing, in shares of its height. */
const [above, below] = [0.15, 0.2]
/** A reflection looks so much like the thing and what is beside it, upside down. */
const leastLikeness = 0.65
/** On bright water it looks less so, but still differs from the water beside it by so much, from 0 to 1, in most of its rows. */
const [faintLikeness, outstanding, mostRows] = [0.5, 0.05, 0.7]
/** Of one that runs out of the picture so much has to be seen. */
const leastSeen = 0.12

/** Where things are reflected in what is below them: the same shape, upside down. In the size of the marks. */
export function reflectionOf(picture: Pixels, { width, height, values }: MarkedPart): Float32Array | null {
  const small = planesOf(reduced(picture, side))
  const { width: across, height: down } = small
  const means = (plane: Float32Array, reach: number) => windowMeans(plane, across, down, reach)
  const planes = [small.red, small.green, small.blue].map((plane) => means(plane, waves))
  const thing = Uint8Array.from(stretched(values, width, height, across, down), (value) => (value > 0.3 ? 1 : 0))
  const reflection = new Float32Array(thing.length)
  for (const piece of piecesOf(thing, across, down, true)) {
    if (piece.length < 30) continue
    const water = waterUnder(piece, thing, planes, across, down)
    if (!water) continue
    for (const at of piece) {
      const y = water - Math.floor(at / across)
      if (y >= 0 && y < down) reflection[y * across + (at % across)] = 1
    }
  }
  if (!reflection.includes(1)) return null
  const soft = means(reflection, waves + 1).map((value) => Math.min(1, value * 4))
  return stretched(soft, across, down, width, height)
}

/** Twice the row where the water begins; 0 when nothing is reflected. */
function waterUnder(
  piece: readonly number[],
  thing: Uint8Array,
  planes: readonly Float32Array[],
  across: number,
  down: number,
): number {
  const rows = piece.map((at) => Math.floor(at / across))
  const [top, bottom] = [rows.reduce((a, b) => Math.min(a, b)), rows.reduce((a, b) => Math.max(a, b))]
  const tall = bottom - top + 1
  const part = new Float32Array(thing.length)
  for (const at of piece) part[at] = 1
  // With what is beside it the thing has an outline to compare.
  const room = Math.max(3, Math.round(Math.sqrt(piece.length) / 4))
  const near = windowMeans(part, across, down, room)
  const places: number[] = []
  for (let at = 0; at < near.length; at++) if (near[at]! > 0 && (part[at] || !thing[at])) places.push(at)

  let best = { likeness: faintLikeness, water: 0 }
  for (let water = Math.round(2 * (bottom - above * tall)); water <= 2 * (bottom + below * tall); water++) {
    const pairs: number[] = []
    let seen = 0
    for (const at of places) {
      const y = Math.floor(at / across)
      const mirrored = (water - y) * across + (at % across)
      if (2 * y >= water || water - y >= down || thing[mirrored]) continue
      pairs.push(at, mirrored)
      seen += part[at]!
    }
    if (seen < leastSeen * piece.length) continue
    const likeness = likenessOf(pairs, planes)
    if (likeness > best.likeness) best = { likeness, water }
  }
  const isSeen = best.likeness > leastLikeness || standsOut(piece, best.water, planes, across, down, room)
  return isSeen ? best.water : 0
}

/** Whether a mirrored shape differs from what is left and right of it, as the shape itself does. */
function standsOut(
  piece: readonly number[],
  water: number,
  planes: readonly Float32Array[],
  across: number,
  down: number,
  room: number,
): boolean {
  const rows = new Map<number, number[]>()
  for (const at of piece) rows.set(Math.floor(at / across), [...(rows.get(Math.floor(at / across)) ?? []), at % across])
  const light = (x: number, y: number) => planes.reduce((sum, plane) => sum + plane[y * across + x]!, 0) / planes.length
  const differs = (columns: readonly number[], y: number) => {
    const [left, right] = [Math.min(...columns) - room, Math.max(...columns) + room]
    const beside = [left, right].filter((x) => x >= 0 && x < across).map((x) => light(x, y))
    const own = columns.reduce((sum, x) => sum + light(x, y), 0) / columns.length
    return own - beside.reduce((sum, value) => sum + value, 0) / beside.length
  }
  let [seen, alike] = [0, 0]
  for (const [y, columns] of rows) {
    const mirrored = water - y
    if (mirrored < 0 || mirrored >= down || 2 * y >= water) continue
    seen++
    const [own, theirs] = [differs(columns, y), differs(columns, mirrored)]
    if (own * theirs > 0 && Math.abs(theirs) > outstanding) alike++
  }
  return alike > mostRows * seen
}

/** How much the first and the second place of all pairs vary alike, from -1 to 1. */
function likenessOf(pairs: readonly number[], planes: readonly Float32Array[]): number {
  let [both, one, other] = [0, 0, 0]
  const count = pairs.length / 2
  for (const plane of planes) {
    let [first, second, product, squares, others] = [0, 0, 0, 0, 0]
    for (let index = 0; index < pairs.length; index += 2) {
      const [a, b] = [plane[pairs[index]!]!, plane[pairs[index + 1]!]!]
      first += a
      second += b
      product += a * b
      squares += a * a
      others += b * b
    }
    both += product - (first * second) / count
    one += squares - first ** 2 / count
    other += others - second ** 2 / count
  }
  return both / Math.sqrt(one * other + 1e-9)
}
