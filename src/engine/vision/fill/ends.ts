import type { MarkedPart } from '@/engine/vision/fill/material'
import { reduced } from '@/engine/vision/sampling'
import { planesOf, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** A copy of this size still shows a horn, an antenna or the tip of a tower. */
const side = 600
/** So far from the thing ends are looked for, in shares of its size, and so large they are at most, in shares of its area. */
const [reach, mostArea] = [0.12, 0.03]
/** Ground is even where its colours vary by less than this, from 0 to 1. */
const even = 0.04
/** What stands out from it differs by so much. */
const outstanding = 0.1
/** The legs of a chair begin in its lowest part, reach further, and are as plain to see on boards as this. */
const [lowest, legReach, plain, boards] = [0.25, 0.3, 0.3, 0.12]
/** Thin ones, so much longer than thick, reach further still and may be larger. */
const [slender, longReach, longArea] = [8, 1, 0.08]

/**
 * Thin ends of a thing that its marks miss, as far as they can be told: before even ground, such as a sky, all that stands
 * out close to the thing belongs to it. In the size of the marks.
 */
export function endsOf(picture: Pixels, { width, height, values }: MarkedPart): Float32Array | null {
  const small = planesOf(reduced(picture, side))
  const [across, down] = [small.width, small.height]
  const thing = stretched(values, width, height, across, down).map((value) => (value > 0.3 ? 1 : 0))
  const size = sumOf(thing)
  const far = Math.round(reach * Math.sqrt(size))
  if (far < 3) return null
  const rows = Array.from(thing.keys()).filter((at) => thing[at])
  const [top, bottom] = [rows[0]!, rows.at(-1)!].map((at) => Math.floor(at / across)) as [number, number]
  const legsFrom = bottom - lowest * (bottom - top)

  const means = (plane: Float32Array, window: number) => windowMeans(plane, across, down, window)
  const planes = [small.red, small.green, small.blue]
  // A thing's soft edge is no ground.
  const near = means(thing, 2)
  let ground = near.map((value) => (value > 0 ? 0 : 1))
  let away = new Float32Array(thing.length)
  let varied = away
  for (let round = 0; round < 2; round++) {
    const share = means(ground, far)
    const usual = (plane: Float32Array) =>
      means(
        plane.map((value, at) => value * ground[at]!),
        far,
      ).map((sum, at) => (share[at]! > 0.05 ? sum / share[at]! : -9))
    const usuals = planes.map(usual)
    away = thing.map((_, at) =>
      Math.max(...planes.map((plane, channel) => Math.abs(plane[at]! - usuals[channel]![at]!))),
    )
    varied = usual(away)
    ground = ground.map((value, at) => (value && away[at]! < outstanding ? 1 : 0))
  }
  const [close, within] = [means(thing, Math.max(4, Math.round(far / 6))), means(means(thing, far), far)]
  const stands = Uint8Array.from(away, (value, at) =>
    !near[at] && value > Math.max(outstanding, 3 * varied[at]!) && value < 5 && varied[at]! >= 0 && varied[at]! < even
      ? 1
      : 0,
  )
  const ends = new Float32Array(thing.length)
  for (const piece of piecesOf(stands, across, down, true)) {
    if (piece.length > size * mostArea || !piece.some((at) => close[at]!) || !piece.every((at) => within[at])) continue
    for (const at of piece) ends[at] = 1
  }
  const [under, farUnder] = [legReach, longReach].map((share) => means(thing, Math.round(share * Math.sqrt(size))))
  const isLeg = (at: number) =>
    at > legsFrom * across && !near[at] && away[at]! > plain && away[at]! < 5 && varied[at]! < boards
  const legs = Uint8Array.from(away, (_, at) => (isLeg(at) ? 1 : 0))
  for (const piece of piecesOf(legs, across, down)) {
    const { width: wide, height: high } = boxOf(piece, across)
    const isThin = high * high > slender * piece.length && high > wide
    const [most, room] = isThin ? [longArea, farUnder!] : [mostArea, under!]
    if (piece.length > size * most || !piece.some((at) => close[at]!) || !piece.every((at) => room[at])) continue
    // With their soft edges and what the floor mirrors of them.
    for (const at of piece) for (let x = -2; x <= 2; x++) ends[at + x] = ends[at + x + 2 * across] = 1
  }
  return sumOf(ends) ? stretched(ends, across, down, width, height) : null
}
