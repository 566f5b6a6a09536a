import { distancesTo } from '@server/generator/templates/shot'
import { clamp, mix } from '@/platform/numbers'

/** A nail on the photo: its middle, half its length and width in pixels, and the way to the fingertip. */
export interface Nail {
  x: number
  y: number
  long: number
  wide: number
  /** 0: the tip points up; radians, clockwise. */
  angle: number
  /** Distance of the edge from the middle in `rays` directions, as shares of `long` and `wide`. */
  edge: Float32Array
  /** How surely it is a nail, from 0 to 1. */
  worth: number
  paint?: Paint
}

/** Old polish that is plain to see tells the edge itself, also of nails that are half hidden or seen from the side. */
export interface Paint {
  left: number
  top: number
  width: number
  height: number
  /** Pixels of the photo for each of these. */
  scale: number
  /** 1 on the nail, 0 beside it. */
  places: Float32Array
}

export const rays = 64

/** A place of the photo as seen from a nail: across and along it, 1 at its sides and its tip. */
export function placeOn(nail: Nail, x: number, y: number): [across: number, along: number] {
  const [cos, sin] = [Math.cos(nail.angle), Math.sin(nail.angle)]
  const [right, down] = [x - nail.x, y - nail.y]
  return [(right * cos + down * sin) / nail.wide, (right * sin - down * cos) / nail.long]
}

export const isOn = (nail: Nail, x: number, y: number, reach: number): boolean =>
  Math.hypot(...placeOn(nail, x, y)) < reach

/** How far out a place lies, as a share of the way to the nail's edge. */
export function reachOf(nail: Nail, across: number, along: number): number {
  const at = ((Math.atan2(along, across) / (2 * Math.PI) + 1) % 1) * rays
  const [low, share] = [Math.floor(at), at % 1]
  const edge = nail.edge[low % rays]! * (1 - share) + nail.edge[(low + 1) % rays]! * share
  return Math.hypot(across, along) / edge
}

/** The same nail, seen along another way. */
export function turned(nail: Nail, angle: number): Nail {
  const by = angle - nail.angle
  const [cos, sin] = [Math.cos(by), Math.sin(by)]
  const corners = Array.from(nail.edge, (far, ray) => {
    const turn = (ray / rays) * 2 * Math.PI
    const [across, along] = [Math.cos(turn) * far * nail.wide, Math.sin(turn) * far * nail.long]
    return [across * cos - along * sin, across * sin + along * cos] as const
  })
  const [wide, long] = [0, 1].map((axis) => Math.max(...corners.map((corner) => Math.abs(corner[axis]!))) / 1.03)
  const seen = corners
    .map(([across, along]) => {
      const [u, v] = [across / wide!, along / long!]
      return { at: ((Math.atan2(v, u) / (2 * Math.PI) + 1) % 1) * rays, far: Math.hypot(u, v) }
    })
    .sort((one, other) => one.at - other.at)
  const edge = nail.edge.map((_, ray) => {
    const next = seen.findIndex(({ at }) => at >= ray)
    const [after, before] = [seen.at(next)!, seen.at(next < 1 ? -1 : next - 1)!]
    const gap = (after.at - before.at + rays) % rays || 1
    return mix(before.far, after.far, ((ray - before.at + rays) % rays) / gap)
  })
  return { ...nail, angle, wide: wide!, long: long!, edge }
}

/** A part of the photo. */
export interface Window {
  left: number
  top: number
  width: number
  height: number
}

/** How many pixels inside the nail's edge each pixel of a window lies; less than 0 beside it. */
export function rimsOf(nail: Nail, { left, top, width, height }: Window): Float32Array {
  const far = nail.paint && farIn(nail.paint)
  return Float32Array.from({ length: width * height }, (_, here) => {
    const [x, y] = [left + (here % width) + 0.5, top + Math.floor(here / width) + 0.5]
    if (far) return far(x, y)
    const [u, v] = placeOn(nail, x, y)
    const out = Math.max(0.02, reachOf(nail, u, v))
    return out > 2 ? Number.NEGATIVE_INFINITY : Math.hypot(u * nail.wide, v * nail.long) * (1 / out - 1)
  })
}

function farIn({ left, top, width, height, scale, places }: Paint): (x: number, y: number) => number {
  const [inside, outside] = [places, places.map((place) => 1 - place)].map((side) => distancesTo(side, width, height))
  const far = outside!.map((value, at) => (value - inside![at]!) * scale)
  return (x, y) => {
    const [column, row] = [
      clamp(x / scale - left - 0.5, 0, width - 1.001),
      clamp(y / scale - top - 0.5, 0, height - 1.001),
    ]
    const [across, down] = [Math.floor(column), Math.floor(row)]
    const at = down * width + across
    const above = mix(far[at]!, far[at + 1]!, column - across)
    return mix(above, mix(far[at + width]!, far[at + width + 1]!, column - across), row - down)
  }
}
