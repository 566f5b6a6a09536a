import type { Box } from '@/engine/vision/seen'
import { boxOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { answersTo, pieceUnder, type SeenPicture, worthOf } from '@/engine/vision/trained/tapModel'
import { sumOf } from '@/platform/numbers'

/** So many taps lie along the longer side of the picture. */
const taps = 13
/** The tap model believes at least so much in what it answers. */
export const leastWorth = 0.6
/** In shares of the picture. */
const [smallest, largest] = [0.0006, 0.75]
/** Two shapes are the same thing when they share so much of what both cover. */
const same = 0.8

/** A part of a picture, in the size of the tap model's answers. */
export interface Shape {
  inside: Uint8Array
  area: number
  worth: number
}

export interface Place {
  x: number
  y: number
}
export const middles = (from: number, size: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => from + (size * (index + 0.5)) / count)

export function everywhere({ width, height }: SeenPicture): Place[] {
  const step = Math.max(width, height) / taps
  const columns = middles(0, width, Math.round(width / step))
  return middles(0, height, Math.round(height / step)).flatMap((y) => columns.map((x) => ({ x, y })))
}

/** What each of many taps takes for one thing, from its parts to all of it. */
export async function shapesIn(
  seenPicture: SeenPicture,
  sessions: Sessions,
  places: readonly Place[],
): Promise<Shape[]> {
  const found: Shape[] = []
  for (const place of places) {
    const point = [{ ...place, inside: true }]
    // The first answer is for questions of several points.
    const [, ...readings] = await answersTo(seenPicture, point, sessions)
    for (const reading of readings) {
      const worth = worthOf(reading)
      if (worth < leastWorth) continue
      const inside = pieceUnder(reading, seenPicture, point)
      const area = sumOf(inside)
      if (!isMeasured(area, inside.length)) continue
      const shape = { inside, area, worth }
      const known = found.findIndex((other) => isSame(shape, other))
      if (known < 0) found.push(shape)
      else if (found[known]!.worth < worth) found[known] = shape
    }
  }
  return found
}

export const isMeasured = (area: number, all: number): boolean => area > smallest * all && area < largest * all

export function common(one: Shape, other: Shape): number {
  let both = 0
  for (let at = 0; at < one.inside.length; at++) both += one.inside[at]! & other.inside[at]!
  return both
}
/** How much of the smaller one lies in the other. */
export const shared = (one: Shape, other: Shape): number => common(one, other) / Math.min(one.area, other.area)
export function likeness(one: Shape, other: Shape): number {
  const both = common(one, other)
  return both / (one.area + other.area - both)
}
export const isSame = (one: Shape, other: Shape): boolean =>
  Math.min(one.area, other.area) > same * Math.max(one.area, other.area) && likeness(one, other) > same

export function joined<One extends Shape>(one: One, other: Shape): One {
  const inside = one.inside.map((value, at) => value | other.inside[at]!)
  return { ...one, inside, area: sumOf(inside) }
}

export function boxAround(inside: Uint8Array, width: number): Box {
  const places: number[] = []
  for (let at = 0; at < inside.length; at++) if (inside[at]) places.push(at)
  return boxOf(places, width)
}
