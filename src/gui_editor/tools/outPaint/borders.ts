import { type Shape, shapes } from '@/editing/panels/shapes'
import type { Borders } from '@/engine/vision/visionEngine'
import { clamp } from '@/platform/numbers'

export interface Frame {
  readonly shape: Shape
  /** How much smaller the photo gets in its own shape: at 100 it is half as wide. */
  readonly zoom: number
  /** Where the photo stands in the frame: 0 is at its start, 1 at its end. */
  readonly place: number
  /** What was dragged out in `free`. */
  readonly free: Required<Borders>
}

export const noBorders: Required<Borders> = { top: 0, right: 0, bottom: 0, left: 0 }

/** What has to be painted around a photo of this width over height, in shares of the photo. */
export function bordersOf({ shape, zoom, place, free }: Frame, photo: number): Required<Borders> {
  if (shape === 'free') return free
  if (shape === 'ratio') {
    const room = 1 / (1 - zoom / 200) - 1
    return { top: room * place, right: room / 2, bottom: room * (1 - place), left: room / 2 }
  }
  const ratio = shapes[shape]
  const across = Math.max(0, ratio / photo - 1)
  const down = Math.max(0, photo / ratio - 1)
  return { top: down * place, right: across * (1 - place), bottom: down * (1 - place), left: across * place }
}

/** What people take of a side beyond what they take of the opposite one; less is a sleeve, or a mistake. */
const leastCut = 0.15

/**
 * The photo stands in the middle of its frame, unless one of two opposite sides cuts people more than the other: that side
 * stays at the edge, since nobody can know how they go on. `cuts` tells how much of each side they take.
 */
export function usualPlace(shape: Shape, photo: number, cuts = noBorders): number {
  const { top, right, bottom, left } = cuts
  const more = (shapes[shape] ?? 0) > photo ? right - left : bottom - top
  return Math.abs(more) < leastCut ? 0.5 : more > 0 ? 1 : 0
}

/**
 * The sides that can be dragged out. People go on moving in a clip, and nothing that is painted moves with them: there, no
 * side that cuts them can.
 */
export const freeSides = (isClip: boolean, cuts = noBorders): (keyof Borders)[] =>
  (['top', 'right', 'bottom', 'left'] as const).filter((side) => !isClip || cuts[side] < leastCut)

/** Where the photo stands in its frame: where it was moved to, unless that would go on below people who move. */
export function placeIn(shape: Shape, photo: number, moved: number | undefined, isClip: boolean, cuts = noBorders) {
  const usual = usualPlace(shape, photo, cuts)
  return isClip && usual !== 0.5 ? usual : (moved ?? usual)
}

/** The most that a side can be dragged out: more would leave nothing of the photo to go on from. */
const mostBorder = 0.4

export const dragged = (borders: Required<Borders>, side: keyof Borders, by: number): Required<Borders> => ({
  ...borders,
  [side]: clamp(borders[side] + by, 0, mostBorder),
})

/** Borders this thin cannot be seen. */
export const isEmpty = (borders: Required<Borders>): boolean => Object.values(borders).every((one) => one < 0.005)
