import { extentOf } from '@server/generator/motion/strip'
import type { Values } from '@server/generator/pixels/picture'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles, mainPieces, piecesOf } from '@/engine/vision/trained/pieces'

// Shapes are values over a square, `side` along each edge: above 0 is inside. A piece is a list of its places.

/** Somebody else resembles the subject by less than this share of its own likeness. */
const mostStrange = 0.7
/** A stranger covers at least so many places: less is the subject's own edge. */
const leastStranger = 4
/** A twin is told by its size: it adds this share of the usual area, and makes the whole so much larger than usual. */
const twinShare = 0.2
const twinGrowth = 1.4

/** A shape as things have it: without crumbs and pinholes. */
export function cleaned(values: Values, side: number): Uint8Array {
  const inside = Uint8Array.from(windowMeans(values, side, side, 1), (value) => (value > 0 ? 1 : 0))
  return filledHoles(mainPieces(inside, side, side), side, side, inside.length / 1000)
}

/** The one piece that has the most to say for itself. */
export function likeliestPiece(shape: Uint8Array, likely: Values, side: number): Uint8Array {
  const worthOf = (piece: readonly number[]) => piece.reduce((sum, at) => sum + likely[at]!, 0)
  const [best = []] = piecesOf(shape, side, side).sort((one, other) => worthOf(other) - worthOf(one))
  const kept = new Uint8Array(shape.length)
  for (const at of best) kept[at] = 1
  return kept
}

/** The largest piece with all that resemble the subject as it does: behind a post somebody is in two. */
export function withoutStrangers(shape: Uint8Array, resembles: Values, side: number): Uint8Array {
  const [largest, ...others] = largestFirst(piecesOf(shape, side, side))
  const kept = shape.slice()
  for (const piece of others)
    if (meanAt(piece, resembles) < mostStrange * meanAt(largest!, resembles)) for (const at of piece) kept[at] = 0
  return kept
}

export function largestPiece(shape: Uint8Array, side: number): Uint8Array {
  const kept = new Uint8Array(shape.length)
  for (const at of largestFirst(piecesOf(shape, side, side))[0] ?? []) kept[at] = 1
  return kept
}

/**
 * What a shape has beyond the expected one although it doesn't resemble the subject: somebody next to it, or the ground
 * that it lies on. The largest comes first.
 */
export function strangersIn(
  values: Values,
  expected: Values,
  resembles: Values,
  side: number,
  usualArea: number,
): number[][] {
  const added = values.map((value, at) => (value > 0 && expected[at]! <= 0 ? 1 : 0))
  const own = meanInside(
    resembles,
    values.map((value, at) => (expected[at]! > 0 ? value : 0)),
  )
  let { area } = extentOf(values, side)
  // Around the subject runs a thin line of what is only its movement: that has no core.
  const cores = Uint8Array.from(windowMeans(added, side, side, 1), (share) => (share > 0.99 ? 1 : 0))
  const strange = piecesOf(cores, side, side).filter((piece) => {
    if (piece.length < leastStranger) return false
    const isTwin = piece.length > twinShare * usualArea && area > twinGrowth * usualArea
    if (isTwin) area -= piece.length
    return isTwin || meanAt(piece, resembles) < mostStrange * own
  })
  return largestFirst(strange).map((core) => grownWithin(added, core, side))
}

/** A core with all that was added around it. */
function grownWithin(added: Values, core: readonly number[], side: number): number[] {
  const steps = [-2, -1, 0, 1, 2]
  const around = steps.flatMap((down) => steps.map((across) => down * side + across))
  return [...new Set(core.flatMap((at) => around.map((step) => at + step).filter((place) => added[place])))]
}

/** The place of a piece that is nearest to its middle, which may lie outside of it. */
export function middleOf(piece: readonly number[], side: number): number {
  const columnOf = (at: number) => at % side
  const rowOf = (at: number) => Math.floor(at / side)
  const mean = (of: (at: number) => number) => piece.reduce((sum, at) => sum + of(at), 0) / piece.length
  const [x, y] = [mean(columnOf), mean(rowOf)]
  const away = (at: number) => Math.hypot(columnOf(at) - x, rowOf(at) - y)
  return piece.reduce((nearest, at) => (away(at) < away(nearest) ? at : nearest))
}

/** The place with the most of a shape around it: a tap there cannot miss. */
export function deepestOf(values: Values, side: number, area: number): number {
  const inside = values.map((value) => (value > 0 ? 1 : 0))
  const depths = windowMeans(inside, side, side, Math.max(1, Math.round(Math.sqrt(area) / 5)))
  let [deepest, most] = [0, 0]
  for (const [at, depth] of depths.entries()) if (inside[at] && depth > most) [deepest, most] = [at, depth]
  return deepest
}

/** Places that lie well away from a shape. */
export function farFrom(values: Values, side: number): Uint8Array {
  const { left, top, right, bottom } = extentOf(values, side)
  const reach = Math.round(2 + 0.05 * Math.max(right - left, bottom - top))
  const widened = (shape: Values) => windowMeans(shape, side, side, reach)
  const near = widened(widened(values.map((value) => (value > 0 ? 1 : 0))))
  return Uint8Array.from(near, (share) => (share < 0.01 ? 1 : 0))
}

/** How well a shape keeps to what is likely, from 0 to 1. The surer a place, the more it counts. */
export function agreement(values: Values, likely: Values): number {
  let [kept, missed, wrong] = [0, 0, 0]
  for (const [at, worth] of likely.entries()) {
    const isInside = values[at]! > 0
    if (worth > 0 && isInside) kept += worth
    else if (worth > 0) missed += worth
    else if (isInside) wrong -= worth
  }
  return kept / (kept + missed + wrong || 1)
}

export function meanInside(values: Values, shape: Values): number {
  let [sum, count] = [0, 0]
  for (const [at, value] of values.entries())
    if (shape[at]! > 0) {
      sum += value
      count++
    }
  return count ? sum / count : 0
}

const meanAt = (piece: readonly number[], values: Values): number =>
  piece.reduce((sum, at) => sum + values[at]!, 0) / piece.length

const largestFirst = (pieces: readonly number[][]): number[][] =>
  [...pieces].sort((one, other) => other.length - one.length)
