import { outlines } from '@/engine/vision/outlines'
import type { Box, Face, Surface } from '@/engine/vision/seen'
import { clamp } from '@/platform/numbers'

export interface Point {
  readonly x: number
  readonly y: number
}

/** A face whose landmarks are known, and perhaps what lies before it. */
export type MeasuredFace = Face & { readonly landmarks: Float32Array; readonly surface?: Surface }

export const isMeasured = (face: Face): face is MeasuredFace => face.landmarks !== null

export const between = (one: Point, other: Point, share = 0.5): Point => ({
  x: one.x + (other.x - one.x) * share,
  y: one.y + (other.y - one.y) * share,
})

export const distanceOf = (one: Point, other: Point): number => Math.hypot(other.x - one.x, other.y - one.y)

/** The sides of a picture, as a person in it would name them. */
export type Side = 'right' | 'left'
export const sides: readonly Side[] = ['right', 'left']

/** Measures and places of a face, however it leans. */
export class FaceFrame {
  /** Unit vectors: across to the picture's right, and down to the chin. */
  readonly across: Point
  readonly down: Point
  /** From the top of the forehead to the chin, and from ear to ear as it is seen. */
  readonly height: number
  readonly width: number
  /** From the middle of the face to each ear, as a share of the width: a turned head shows more of one side. */
  readonly seen: Readonly<Record<Side, number>>

  constructor(readonly landmarks: Float32Array) {
    const [right, left] = [this.at(33), this.at(263)]
    const angle = Math.atan2(left.y - right.y, left.x - right.x)
    this.across = { x: Math.cos(angle), y: Math.sin(angle) }
    this.down = { x: -this.across.y, y: this.across.x }
    this.height = distanceOf(this.at(10), this.at(152))
    const middle = this.#along(this.at(168))
    const [from, to] = [this.#along(this.at(234)), this.#along(this.at(454))]
    // What a half profile hides is still there.
    this.width = Math.max(to - from, this.height * 0.6)
    this.seen = { right: (middle - from) / this.width, left: (to - middle) / this.width }
  }

  #along = ({ x, y }: Point): number => x * this.across.x + y * this.across.y

  at(landmark: number): Point {
    return { x: this.landmarks[landmark * 3]!, y: this.landmarks[landmark * 3 + 1]! }
  }

  /** A place moved by shares of the face's width and height. */
  moved({ x, y }: Point, across: number, down: number): Point {
    const [u, v] = [across * this.width, down * this.height]
    return { x: x + u * this.across.x + v * this.down.x, y: y + u * this.across.y + v * this.down.y }
  }

  /** Whether enough of a side shows to work on it. */
  shows = (side: Side): boolean => this.seen[side] > 0.16

  /** Whether an eye shows: that of the far side does longer than its cheek. */
  showsEye = (side: Side): boolean => {
    const [right, left] = [distanceOf(this.at(33), this.at(133)), distanceOf(this.at(263), this.at(362))]
    return this.shows(side) || (side === 'right' ? right / left : left / right) > 0.42
  }
}

/** The whole pixels around a box, with room on every side, as far as the picture goes. */
export function roomAround(
  { x, y, width, height }: Box,
  room: { left: number; top: number; right: number; bottom: number },
  picture: { width: number; height: number },
): Box {
  const [left, top] = [Math.max(0, Math.floor(x - room.left)), Math.max(0, Math.floor(y - room.top))]
  return {
    x: left,
    y: top,
    width: Math.max(0, Math.min(picture.width, Math.ceil(x + width + room.right)) - left),
    height: Math.max(0, Math.min(picture.height, Math.ceil(y + height + room.bottom)) - top),
  }
}

export function boundsOf(points: readonly Point[]): Box {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

/** What a square plane of values holds between its places. */
export function valueAt(plane: Float32Array, side: number, column: number, row: number): number {
  const [x, y] = [clamp(column, 0, side - 1.001), clamp(row, 0, side - 1.001)]
  const at = Math.floor(y) * side + Math.floor(x)
  const upper = plane[at]! * (1 - (x % 1)) + plane[at + 1]! * (x % 1)
  const lower = plane[at + side]! * (1 - (x % 1)) + plane[at + side + 1]! * (x % 1)
  return upper * (1 - (y % 1)) + lower * (y % 1)
}

/** A closed line through the points without their corners. */
export function rounded(points: readonly Point[], steps = 5): Point[] {
  const count = points.length
  const at = (index: number) => points[(index + count) % count]!
  return points.flatMap((from, index) => {
    const [before, to, after] = [at(index - 1), at(index + 1), at(index + 2)]
    return Array.from({ length: steps }, (_, step) => {
      const t = step / steps
      const curve = (a: number, b: number, c: number, d: number) =>
        b + 0.5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))
      return { x: curve(before.x, from.x, to.x, after.x), y: curve(before.y, from.y, to.y, after.y) }
    })
  })
}

/** The opening of an eye, from its outer corner along the lower lid. */
export const openingOf = (frame: FaceFrame, side: Side): Point[] =>
  outlines[side === 'right' ? 'rightEye' : 'leftEye'].map((landmark) => frame.at(landmark))
