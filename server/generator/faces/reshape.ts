import type { FaceStudy } from '@server/generator/faces/study'
import { type Point, type Warp, warpByPoints } from '@server/generator/pixels/warp'

/** Where a point of the face lies: shares of its size from its middle, along the head's own right and down. */
export interface Spot {
  u: number
  v: number
}

/** Answers how far a point moves, in the same measure. */
export type Rule = (spot: Spot, index: number) => Spot

/** Where a rule takes the landmarks; those of the irises are the last ones. */
export function movesOf(face: FaceStudy, rule: Rule, count = face.landmarks.length / 3): { from: Point; to: Point }[] {
  return Array.from({ length: count }, (_, index) => {
    const from = face.at(index)
    const [dx, dy] = [from.x - face.centre.x, from.y - face.centre.y]
    const spot = {
      u: (dx * face.right.x + dy * face.right.y) / face.size,
      v: (dx * face.down.x + dy * face.down.y) / face.size,
    }
    const move = rule(spot, index)
    return { from, to: face.from(from, move.u, move.v) }
  })
}

/** How many pixels lie between two points of a warp that is fine enough for a face. */
export const stepOf = ({ size }: FaceStudy): number => Math.max(2, Math.round(size * 0.012))

/** Moves every landmark by a rule and lets the rest of the head follow. */
export function reshaped(
  face: FaceStudy,
  width: number,
  height: number,
  rule: Rule,
  reach = 0.075,
  step = stepOf(face),
): Warp {
  return warpByPoints(width, height, movesOf(face, rule, 468), face.size * reach, step)
}

/** A pull on the surroundings of one landmark, fading with the distance. */
export function pull(face: FaceStudy, index: number, reach: number, right: number, down: number): Rule {
  const centre = face.at(index)
  const [dx, dy] = [centre.x - face.centre.x, centre.y - face.centre.y]
  const u = (dx * face.right.x + dy * face.right.y) / face.size
  const v = (dx * face.down.x + dy * face.down.y) / face.size
  return (spot) => {
    const share = Math.exp(-((spot.u - u) ** 2 + (spot.v - v) ** 2) / (reach * reach))
    return { u: right * share, v: down * share }
  }
}

/** Grows or shrinks what lies around a landmark. */
export function swell(face: FaceStudy, index: number, reachU: number, reachV: number, wide: number, tall = wide): Rule {
  const centre = face.at(index)
  const [dx, dy] = [centre.x - face.centre.x, centre.y - face.centre.y]
  const u = (dx * face.right.x + dy * face.right.y) / face.size
  const v = (dx * face.down.x + dy * face.down.y) / face.size
  return (spot) => {
    const [a, b] = [spot.u - u, spot.v - v]
    const share = Math.exp(-((a / reachU) ** 4) - (b / reachV) ** 4)
    return { u: a * (wide - 1) * share, v: b * (tall - 1) * share }
  }
}

export const together =
  (...rules: Rule[]): Rule =>
  (spot, index) => {
    const sum = { u: 0, v: 0 }
    for (const rule of rules) {
      const move = rule(spot, index)
      sum.u += move.u
      sum.v += move.v
    }
    return sum
  }
