/** A place or a direction: x to the right, y up, z towards the viewer; lengths in centimetres. */
export type Vec = readonly [x: number, y: number, z: number]

export const plus = (a: Vec, b: Vec): Vec => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
export const minus = (a: Vec, b: Vec): Vec => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const times = (a: Vec, by: number): Vec => [a[0] * by, a[1] * by, a[2] * by]
export const dot = (a: Vec, b: Vec) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const cross = (a: Vec, b: Vec): Vec => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
const lengthOf = (a: Vec) => Math.hypot(a[0], a[1], a[2])
export const unit = (a: Vec): Vec => times(a, 1 / (lengthOf(a) || 1))
export const between = (a: Vec, b: Vec, share: number): Vec => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
]

/** Turns by degrees: to the viewer's right, up, and towards the right shoulder. */
export interface Turn {
  yaw: number
  pitch: number
  roll: number
}

/** A rigid movement and its way back. */
interface Pose {
  to(place: Vec): Vec
  back(place: Vec): Vec
}

/** Turns around a pivot, then shifts. */
export function posed({ yaw, pitch, roll }: Turn, pivot: Vec, shift: Vec = [0, 0, 0]): Pose {
  const rad = Math.PI / 180
  const [cy, sy] = [Math.cos(yaw * rad), Math.sin(yaw * rad)]
  const [cp, sp] = [Math.cos(pitch * rad), Math.sin(pitch * rad)]
  const [cr, sr] = [Math.cos(roll * rad), -Math.sin(roll * rad)]
  const rows: [Vec, Vec, Vec] = [
    [cy * cr - sy * sp * sr, -cy * sr - sy * sp * cr, sy * cp],
    [cp * sr, cp * cr, sp],
    [-sy * cr - cy * sp * sr, sy * sr - cy * sp * cr, cy * cp],
  ]
  const end = plus(pivot, shift)
  return {
    to: (place) => {
      const from = minus(place, pivot)
      return [dot(rows[0], from) + end[0], dot(rows[1], from) + end[1], dot(rows[2], from) + end[2]]
    },
    back: (place) => {
      const [x, y, z] = minus(place, end)
      return plus(pivot, plus(plus(times(rows[0], x), times(rows[1], y)), times(rows[2], z)))
    },
  }
}
