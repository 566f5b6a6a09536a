// Where things rest on a head in a photo: as wide as the hair is there, and no wider.
import type { FaceStudy } from '@server/generator/faces/study'
import type { Picture } from '@server/generator/pixels/picture'
import { type Pose, poseOf, toHead, toPhoto } from '@server/generator/portraits/pose'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { clamp } from '@/platform/numbers'

/** A head with its hair, in the centimetres of the drawn heads: y up from the nose, x to the viewer's right. */
export interface HeadFit {
  pose: Pose
  /** How far head and hair reach to both sides at a height. */
  sides(height: number): readonly [left: number, right: number]
  /** Where the hair ends above the middle of the head, and where the photo does. */
  top: number
  end: number
}

/** The widest part of a head lies behind its face. */
const deep = -4
/** What lies there is seen from farther away, so it is larger than it looks. */
const beyondFace = 1.035
const farthest = 16
const step = 0.15

/** `person` is cut out with every hair. */
export function headFitOf({ width, height, alpha }: Picture, face: FaceStudy): HeadFit {
  const pose = poseOf(face.landmarks)
  const isPerson = (place: Vec) => {
    const [x, y] = toPhoto(pose, place)
    const column = Math.round(pose.middle[0] + x * pose.scale)
    const row = Math.round(-pose.middle[1] - y * pose.scale)
    return row >= 0 && column >= 0 && column < width && row < height && alpha![row * width + column]! > 0.5
  }
  const reach = (from: Vec, way: Vec): number => {
    let away = 0
    while (away < farthest && isPerson(plus(from, times(way, away)))) away += step
    return away * beyondFace
  }
  const above = (right: number) => 9 + reach([right, 9, deep], [0, 1, 0])
  return {
    pose,
    end: toHead(pose, pose.middle[0], 0, deep)[1],
    sides: (high) => [reach([0, high, deep], [-1, 0, 0]), reach([0, high, deep], [1, 0, 0])],
    // A bun stands on the hair, and a ribbon lies before it.
    top: clamp(Math.min(above(0), (above(-4.5) + above(4.5)) / 2 + 1.6), 12.4, 17),
  }
}

/** A ring around the head that rests on its hair. */
export interface Ring {
  /** `out` from the ring, `up` along it, in centimetres; turns count from the forehead. */
  at(turn: number, out: number, up: number): Vec
  /** How high it lies on the forehead. */
  front: number
  /** Half of its width. */
  wide: number
  middle: number
  /** Hair stands out so far beyond it at its sides. */
  beyond: number
}

/** Hair gives way under a ring, up to here. */
const widest = 9.4
/** Hats are made larger for those with much hair. */
export const widestHat = 10.8

/**
 * `front` is its height on the forehead, `sinks` how much lower it lies on the back of the head; below 1 `tight` is tighter
 * than the hair.
 */
export function ringOn({ sides }: HeadFit, front: number, sinks: number, tight = 1, most = widest): Ring {
  const side = front - sinks / 2
  const [left, right] = sides(side)
  const own = (left + right) / 2
  const wide = clamp(own, 6.6, most) * tight
  const middle = clamp((right - left) / 2, -0.8, 0.8)
  // No forehead stands out of it; higher up it falls back.
  const round = Math.max(wide * 1.1, 9.3)
  const ahead = round - clamp(front - 7, 0, 3) * 0.6
  return {
    wide,
    front,
    middle,
    beyond: own - wide,
    at: (turn, out, up) => [
      middle + Math.sin(turn) * (wide + out),
      side + (Math.cos(turn) * sinks) / 2 + up,
      deep + Math.cos(turn) * ((Math.cos(turn) > 0 ? ahead : round) + out),
    ],
  }
}
