import { canon } from '@server/generator/characters/face'
import { cross, dot, minus, plus, times, type Vec } from '@server/generator/render/vector'

/** How the drawn heads, in centimetres, lie on a face in a photo: y up, z towards the viewer. */
export interface Pose {
  /** The head's own directions as the photo sees them. */
  axes: readonly [Vec, Vec, Vec]
  scale: number // pixels per centimetre
  middle: Vec // of the landmarks, in the photo
  origin: Vec // of the same places on the drawn head
}

const meanOf = (points: readonly Vec[]): Vec => times(points.reduce(plus), 1 / points.length)

/** The best turn of the plain head onto the landmarks, as the nearest rotation to what both have in common. */
export function poseOf(landmarks: Float32Array): Pose {
  const seen = canon.points.map((_, at): Vec => [landmarks[at * 3]!, -landmarks[at * 3 + 1]!, -landmarks[at * 3 + 2]!])
  const [middle, origin] = [meanOf(seen), meanOf(canon.points)]
  const common: [Vec, Vec, Vec] = [
    [0, 0, 0],
    [0, 0, 0],
    [0, 0, 0],
  ]
  let [large, small] = [0, 0]
  for (const [at, point] of seen.entries()) {
    const [there, here] = [minus(point, middle), minus(canon.points[at]!, origin)]
    for (let axis = 0; axis < 3; axis++) common[axis] = plus(common[axis]!, times(there, here[axis]!))
    large += dot(there, there)
    small += dot(here, here)
  }
  let axes = common
  for (let round = 0; round < 24; round++) {
    const [x, y, z] = axes
    const volume = dot(x, cross(y, z))
    const inverse = [cross(y, z), cross(z, x), cross(x, y)] as const
    axes = axes.map((axis, index) => times(plus(axis, times(inverse[index]!, 1 / volume)), 0.5)) as typeof axes
  }
  return { axes, scale: Math.sqrt(large / small), middle, origin }
}

export const toPhoto = ({ axes, origin }: Pose, place: Vec): Vec => {
  const [x, y, z] = minus(place, origin)
  return plus(plus(times(axes[0], x), times(axes[1], y)), times(axes[2], z))
}

/** A place of the photo in the head's own centimetres, as if it lay in the middle of the head. */
export const toHead = ({ axes, origin, middle, scale }: Pose, x: number, y: number, z = 0): Vec => {
  const away: Vec = [(x - middle[0]) / scale, (-y - middle[1]) / scale, z]
  return plus([dot(axes[0], away), dot(axes[1], away), dot(axes[2], away)], origin)
}

/** The known places of a face in the head's own centimetres. */
export const placesOn = (pose: Pose, landmarks: Float32Array): Vec[] =>
  canon.points.map((_, at) =>
    toHead(pose, landmarks[at * 3]!, landmarks[at * 3 + 1]!, (-landmarks[at * 3 + 2]! - pose.middle[2]) / pose.scale),
  )
