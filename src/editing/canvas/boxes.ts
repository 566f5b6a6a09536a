import type { Placement } from '@/engine/vision/visionEngine'
import type { Point } from '@/gui_widgets/images/panZoom'
import { clamp } from '@/platform/numbers'

/** A line over the whole picture where a box has snapped to. */
export interface Guide {
  readonly axis: 'x' | 'y'
  /** In shares of the picture's width or height. */
  readonly at: number
}

/** The picture, and how boxes snap on it. */
export interface Ground {
  /** Its width over its height. */
  readonly shape: number
  /** How near a box snaps, in shares of the longer side. */
  readonly reach: number
  /** What lies beside the box: it snaps to their edges and middles, too. */
  readonly others?: readonly Placement[]
  /** Where it has snapped already it holds on longer, or it would flicker. */
  readonly held?: readonly Guide[]
  /** How the box was turned until now. */
  readonly angle?: number
}

const degree = Math.PI / 180
/** Turns this close to a right angle, or to half of one, snap to it. */
const straight = 5 * degree
/** What is straight stays so longer: two fingers that scale it never keep quite level. */
const staysStraight = 12 * degree
const halfRight = Math.PI / 4
/** Angles that are nearer are one. */
export const sameAngle = 0.001
/** Others catch less than the picture itself: there can be many. */
const reachOfOthers = 0.5
/** Lines that are nearer are one. */
const sameLine = 1e-6

const axes = ['x', 'y'] as const
type Axis = (typeof axes)[number]

/** The picture's side in shares of the longer one. */
const sideOf = (axis: Axis, shape: number): number => Math.min(1, axis === 'x' ? shape : 1 / shape)

/** How far a turned box reaches from its middle, in shares of the picture's side. */
function halfOf({ width, height, angle }: Placement, axis: Axis, shape: number): number {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  return (axis === 'x' ? width * cos + height * sin : width * sin + height * cos) / 2 / sideOf(axis, shape)
}

interface Line {
  readonly at: number
  /** How near it catches, in shares of the picture's side. */
  readonly reach: number
}

function linesAlong(axis: Axis, { shape, reach, others = [], held = [] }: Ground): Line[] {
  const line = (at: number, share: number): Line => {
    const holds = held.some((guide) => guide.axis === axis && Math.abs(guide.at - at) < sameLine)
    return { at, reach: (reach * share * (holds ? 2 : 1)) / sideOf(axis, shape) }
  }
  const beside = others.flatMap((other) => {
    const half = halfOf(other, axis, shape)
    return [other[axis] - half, other[axis], other[axis] + half]
  })
  return [...[0.5, 0, 1].map((at) => line(at, 1)), ...beside.map((at) => line(at, reachOfOthers))]
}

function straightened({ angle }: Placement, { angle: before = Number.NaN }: Ground): number {
  const nearest = Math.round(angle / halfRight) * halfRight
  const reach = Math.abs(before - nearest) < sameAngle ? staysStraight : straight
  return Math.abs(angle - nearest) < reach ? nearest : angle
}

/** A box that nearly meets a line of the picture or of its neighbours is moved there, and straightened. */
export function snapped(box: Placement, ground: Ground): { box: Placement; guides: Guide[] } {
  let next = { ...box, angle: straightened(box, ground) }
  const guides: Guide[] = []
  for (const axis of axes) {
    const half = halfOf(next, axis, ground.shape)
    let best: { at: number; by: number } | undefined
    for (const { at, reach } of linesAlong(axis, ground))
      for (const own of [0, -half, half]) {
        const by = at - (box[axis] + own)
        if (Math.abs(by) < Math.min(reach, Math.abs(best?.by ?? 1) - sameLine)) best = { at, by }
      }
    if (!best) continue
    guides.push({ axis, at: best.at })
    next = { ...next, [axis]: box[axis] + best.by }
  }
  return { box: next, guides }
}

/** The same for a box that grows or shrinks about its middle, which stays. */
export function snappedSize(box: Placement, ground: Ground): { box: Placement; guides: Guide[] } {
  const turned = { ...box, angle: straightened(box, ground) }
  let best: { guide: Guide; away: number; scale: number } | undefined
  for (const axis of axes) {
    const half = halfOf(turned, axis, ground.shape)
    for (const { at, reach } of linesAlong(axis, ground)) {
      const wanted = Math.abs(at - box[axis])
      const away = Math.abs(wanted - half)
      // A line through the middle would leave nothing of the box.
      if (wanted > 2 * reach && away < reach && away < (best?.away ?? 1))
        best = { guide: { axis, at }, away, scale: wanted / half }
    }
  }
  if (!best) return { box: turned, guides: [] }
  const { scale, guide } = best
  return { box: { ...turned, width: box.width * scale, height: box.height * scale }, guides: [guide] }
}

/** So much of a box stays on the picture at least, in shares of its side: nobody could get hold of it again. */
const leastSeen = 0.06

export function withinReach(box: Placement, shape: number): Placement {
  const along = (axis: Axis) => {
    const half = halfOf(box, axis, shape)
    const room = half - Math.min(half, leastSeen)
    return clamp(box[axis], -room, 1 + room)
  }
  return { ...box, x: along('x'), y: along('y') }
}

export const scaledBox = (box: Placement, by: number, least: number, most: number): Placement => {
  const longer = Math.max(box.width, box.height)
  const scale = clamp(longer * by, least, most) / longer
  return { ...box, width: box.width * scale, height: box.height * scale }
}

/** Whether a place on the picture lies in a box. */
export function isIn({ x, y, width, height, angle }: Placement, at: Point, shape: number): boolean {
  const [dx, dy] = [(at.x - x) * sideOf('x', shape), (at.y - y) * sideOf('y', shape)]
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return Math.abs(dx * cos + dy * sin) <= width / 2 && Math.abs(dy * cos - dx * sin) <= height / 2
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
