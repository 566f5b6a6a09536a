import { between, type FaceFrame, type Point, type Side, sides } from '@/engine/vision/face/geometry'
import type { Paint } from '@/engine/vision/face/paint'

/** How light the photo is at a place. */
export type LightAt = (place: Point) => number

export type Look = (frame: FaceFrame, lightAt: LightAt) => Paint[]

export const on = (
  frame: FaceFrame,
  paint: (side: Side, out: number) => Paint | Paint[],
  shows: (side: Side) => boolean = frame.shows,
): Paint[] =>
  sides
    .filter(shows)
    .flatMap((side) => [paint(side, side === 'right' ? -1 : 1)].flat().map((one) => ({ ...one, side })))

/** One landmark of the right side, and its twin on the left. */
export const at = (frame: FaceFrame, side: Side, [right, left]: readonly [number, number]): Point =>
  frame.at(side === 'right' ? right : left)

/** An oval from one place to the other; above 0 it is a drop whose tip lies at the second one. */
export function oval(from: Point, to: Point, breadth: number, tip = 0): Point[] {
  const middle = between(from, to)
  const [u, v] = [(to.x - from.x) / 2, (to.y - from.y) / 2]
  const length = Math.max(1e-3, Math.hypot(u, v))
  return Array.from({ length: 20 }, (_, step) => {
    const angle = (step * Math.PI) / 10
    const along = Math.cos(angle)
    const beside = (Math.sin(angle) * (1 - tip * along) * breadth) / 2 / length
    return { x: middle.x + u * along - v * beside, y: middle.y + v * along + u * beside }
  })
}

/** Hairs differ, but not from one drawing to the next: a number from 0 to 1. */
export const chance = (index: number): number => Math.abs(Math.sin(index * 127.1 + 3.7) * 437.5) % 1
