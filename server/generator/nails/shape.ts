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
}

export const rays = 64

/** A place of the photo as seen from a nail: across and along it, 1 at its sides and its tip. */
export function placeOn(nail: Nail, x: number, y: number): [across: number, along: number] {
  const [cos, sin] = [Math.cos(nail.angle), Math.sin(nail.angle)]
  const [right, down] = [x - nail.x, y - nail.y]
  return [(right * cos + down * sin) / nail.wide, (right * sin - down * cos) / nail.long]
}

/** How far out a place lies, as a share of the way to the nail's edge. */
export function reachOf(nail: Nail, across: number, along: number): number {
  const at = ((Math.atan2(along, across) / (2 * Math.PI) + 1) % 1) * rays
  const [low, share] = [Math.floor(at), at % 1]
  const edge = nail.edge[low % rays]! * (1 - share) + nail.edge[(low + 1) % rays]! * share
  return Math.hypot(across, along) / edge
}
