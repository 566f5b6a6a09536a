import { type CoarseMask, coarsePart } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Breathe } from '@/engine/vision/seen'
import { dropLights, openGaps, seenThroughHair } from '@/engine/vision/subject/hairEdges'
import { mixturesIn } from '@/engine/vision/subject/mixtures'
import { boxOf, within } from '@/engine/vision/subject/shape'
import { fittedMask, type Planes, planesOf, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { solvedByColours } from '@/engine/vision/trained/colourSolution'
import { piecesOf, piecesOn } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { smoothStep, sumOf } from '@/platform/numbers'

/** The equations are solved on at most this many pixels; what they say about colours then holds for the full picture. */
const mostSolved = 400_000
const rounds = 30
/** So much around the shape is looked at, in shares of its size. */
const room = 0.06
/** So far around a soft place everything is thought over, in shares of the solved side. */
const reach = 0.003
/** The same before a calm background, and around the hair of people. */
const furReach = 0.008
const hairReach = 0.015
/** Of somebody far away this would be all their hair: there it is a share of how much of it is seen. */
const thinHair = 0.08
/** Known colours are looked for so far away, in shares of the solved side. */
const farthest = 0.12

/** Variance of colours within a few pixels of the background: a wall or blurred trees, and leaves or gravel. */
const calm = 0.002
const bustling = 0.006
/** A half transparent place is an edge up to this width on both sides, in shares of the solved side. */
const mostHazy = 0.012
const even = 0.006

/** What is known of people in the picture: where their hair is, and where close to them nobody is. */
export interface Told {
  hair?: CoarseMask
  nobody?: CoarseMask
  /** What shows somebody's face, and nothing behind them. */
  shown?: CoarseMask
}

/** Fine edges for a coarse shape: strands of hair and fur, the gaps between them, and firm edges where things are firm. */
export async function matteOf(
  picture: Pixels,
  shape: CoarseMask,
  told: Told = {},
  breathe: Breathe = async () => {},
): Promise<Uint8ClampedArray> {
  const result = new Uint8ClampedArray(picture.width * picture.height)
  const box = boxOf(shape, 0.1)
  if (!box) return result
  const around = room * Math.max(box.width, box.height)
  const part = within(picture, box, picture.width / shape.width, around, around)
  const scale = Math.min(1, Math.sqrt(mostSolved / (part.width * part.height)))
  const [width, height] = [part.width, part.height].map((side) => Math.max(1, Math.round(side * scale))) as [
    number,
    number,
  ]
  const guide = planesOf(resized(picture, width, height, part))
  const share = coarsePart(shape, picture, part, width, height)
  const side = Math.sqrt(width * height)
  const peace = calmnessOf(guide, share, side)
  const [locks, nobody, shown] = [told.hair, told.nobody, told.shown].map(
    (mask) => mask && coarsePart(mask, picture, part, width, height),
  )
  if (nobody)
    for (let at = 0; at < share.length; at++)
      if (nobody[at]! > 0.9 && peace[at]! > 0.5) share[at] = Math.min(share[at]!, 0.5)
  if (nobody && locks) dropLights(guide, share, { locks, nobody }, side)
  if (locks) openGaps(guide, share, locks, shown, peace, side)
  const known = knownPlaces(share, peace, locks, width, height)
  if (shown) for (let at = 0; at < known.length; at++) if (shown[at]! > 0.9) known[at] = 1
  const behind = locks && seenThroughHair(guide, share, locks, shown, side)
  if (behind) for (let at = 0; at < known.length; at++) if (behind[at]! > 0) known[at] = 2
  const { wanted, weights } = mixturesIn(guide, known, share, peace, Math.round(farthest * side))
  const { solved, fitted } = await solvedByColours(guide, wanted, weights, rounds, breathe)
  if (behind) for (let at = 0; at < solved.length; at++) solved[at] = Math.min(solved[at]!, 1 - behind[at]!)
  dropLoose(solved, known, width, height)
  settle(solved, width, height, Math.round(mostHazy * side))
  const fine = fittedMask(picture, fitted(solved), 0.1, 0.95, part)
  const border = stretched(
    Float32Array.from(known, (value) => (value === 2 ? 0.5 : value)),
    width,
    height,
    part.width,
    part.height,
  )
  for (let y = 0, from = 0; y < part.height; y++)
    for (let x = 0, at = (part.y + y) * picture.width + part.x; x < part.width; x++, at++, from++) {
      const known = border[from]!
      result[at] = known > 0.99 ? 255 : known < 0.01 ? 0 : fine[from]!
    }
  return result
}

/** Where the subject surely is (1), surely is not (0), and what is thought over (2): its edge and all that is soft. */
function knownPlaces(
  share: Float32Array,
  peace: Float32Array,
  locks: Float32Array | undefined,
  width: number,
  height: number,
): Uint8Array {
  const side = Math.sqrt(width * height)
  const hard = share.map((value) => (value > 0.5 ? 1 : 0))
  const edge = windowMeans(hard, width, height, 1)
  const thin = share.map((value, at) =>
    (value > 0.04 && value < 0.96) || (edge[at]! > 0.01 && edge[at]! < 0.99) ? 1 : 0,
  )
  const open = windowMeans(thin, width, height, Math.max(1, Math.round(reach * side)))
  // Before a calm background colours tell more than the shape, so more of the edge is left to them.
  const widen = (part: Float32Array, far: number) => {
    const wide = windowMeans(part, width, height, Math.round(far * side))
    for (let at = 0; at < open.length; at++) if (wide[at]! > 0.002) open[at] = 1
  }
  const plain = thin.map((value, at) => value * peace[at]!)
  widen(plain, furReach)
  if (locks)
    widen(
      plain.map((value, at) => value * locks[at]!),
      Math.min(hairReach, (thinHair * Math.sqrt(sumOf(locks))) / side),
    )
  return Uint8Array.from(open, (value, at) => (value > 0 ? 2 : hard[at]!))
}

/** Leaves that look like hair hang in the air: what has no way to the subject goes. */
function dropLoose(values: Float32Array, known: Uint8Array, width: number, height: number): void {
  const shown = Uint8Array.from(values, (value) => (value > 0.12 ? 1 : 0))
  const sure = known.map((value) => (value === 1 ? 1 : 0))
  const joined = piecesOn(shown, sure, width, height)
  for (let at = 0; at < values.length; at++) if (shown[at] && !joined[at]) values[at] = 0
}

/** What stays half transparent over a whole place, not only along an edge, is all there or not at all. */
function settle(values: Float32Array, width: number, height: number, reach: number): void {
  const half = values.map((value) => (value > 0.15 && value < 0.85 ? 1 : 0))
  const inside = windowMeans(half, width, height, reach)
  const mean = windowMeans(values, width, height, reach)
  const squares = windowMeans(
    values.map((value) => value * value),
    width,
    height,
    reach,
  )
  // Fur and loose hair are uneven.
  const hazy = Uint8Array.from(inside, (value, at) => (value > 0.95 && squares[at]! - mean[at]! ** 2 < even ? 1 : 0))
  for (const piece of piecesOf(hazy, width, height)) {
    const isThere = piece.reduce((sum, at) => sum + values[at]!, 0) > piece.length / 2
    const around = new Float32Array(values.length)
    for (const at of piece) around[at] = 1
    const near = windowMeans(around, width, height, reach)
    for (let at = 0; at < values.length; at++) if (near[at]! > 0 && half[at]) values[at] = isThere ? 1 : 0
  }
}

/** How calm the background is around every place, from 0 to 1: before leaves each dark spot could be hair. */
function calmnessOf({ width, height, red, green, blue }: Planes, share: Float32Array, side: number): Float32Array {
  const bustle = new Float32Array(share.length)
  for (const plane of [red, green, blue]) {
    const mean = windowMeans(plane, width, height, 3)
    const squares = windowMeans(
      plane.map((value) => value * value),
      width,
      height,
      3,
    )
    for (let at = 0; at < bustle.length; at++) bustle[at]! += squares[at]! - mean[at]! ** 2
  }
  const outside = windowMeans(share, width, height, 4).map((value) => (value < 0.01 ? 1 : 0))
  const around = Math.round(side * 0.05)
  const near = windowMeans(outside, width, height, around)
  const sum = windowMeans(
    bustle.map((value, at) => value * outside[at]!),
    width,
    height,
    around,
  )
  return sum.map((value, at) => (near[at]! > 1e-3 ? smoothStep(value / near[at]!, bustling, calm) : 1))
}
