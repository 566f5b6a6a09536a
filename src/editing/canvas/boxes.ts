import type { Placement } from '@/engine/vision/visionEngine'
import type { Point } from '@/gui_widgets/images/panZoom'
import { clamp } from '@/platform/numbers'

/** A line over the whole picture where a box has snapped to. */
export interface Guide {
  readonly axis: 'x' | 'y'
  /** In shares of the picture's width or height. */
  readonly at: number
}

/** Turns this close to a right angle snap to it. */
const straight = (5 * Math.PI) / 180
const quarter = Math.PI / 2

/**
 * Moves a box that nearly stands in the middle of the picture or at its edge there, and straightens it. `reach` is how near
 * that is, in shares of the longer side; `shape` is the picture's width over its height. Where it has snapped already it
 * holds on longer, or it would flicker.
 */
export function snapped(
  box: Placement,
  shape: number,
  reach: number,
  held: readonly Guide[] = [],
): { box: Placement; guides: Guide[] } {
  const nearest = Math.round(box.angle / quarter) * quarter
  const angle = Math.abs(box.angle - nearest) < straight ? nearest : box.angle
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const guides: Guide[] = []
  const along = (axis: 'x' | 'y', middle: number, half: number, side: number) => {
    const marks = [
      { at: 0.5, middle: 0.5 },
      { at: 0, middle: half / side },
      { at: 1, middle: 1 - half / side },
    ]
    const found = marks.find(({ at, middle: wanted }) => {
      const holds = held.some((guide) => guide.axis === axis && guide.at === at)
      return Math.abs(middle - wanted) * side < reach * (holds ? 2 : 1)
    })
    if (found) guides.push({ axis, at: found.at })
    return found ? found.middle : middle
  }
  const [across, down] = shape > 1 ? [1, 1 / shape] : [shape, 1]
  const x = along('x', box.x, (box.width * cos + box.height * sin) / 2, across)
  const y = along('y', box.y, (box.width * sin + box.height * cos) / 2, down)
  return { box: { ...box, x, y, angle }, guides }
}

export const scaledBox = (box: Placement, by: number, least: number, most: number): Placement => {
  const longer = Math.max(box.width, box.height)
  const scale = clamp(longer * by, least, most) / longer
  return { ...box, width: box.width * scale, height: box.height * scale }
}

/** By how much two fingers, or a finger and a fixed point, have spread and turned since they began. */
export function twist(from: readonly [Point, Point], to: readonly [Point, Point]): { scale: number; angle: number } {
  const [before, after] = [from, to].map(([one, other]) => ({
    length: Math.hypot(other.x - one.x, other.y - one.y),
    angle: Math.atan2(other.y - one.y, other.x - one.x),
  })) as [{ length: number; angle: number }, { length: number; angle: number }]
  const angle = after.angle - before.angle
  // The shorter way round.
  return { scale: after.length / Math.max(before.length, 1e-6), angle: Math.atan2(Math.sin(angle), Math.cos(angle)) }
}
