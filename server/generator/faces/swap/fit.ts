import { featuresOf, mirrorPlaces } from '@server/generator/characters/fitted'
import { lips, oval } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import type { Point } from '@server/generator/pixels/warp'
import { poseOf } from '@server/generator/portraits/pose'
import { minus, plus, times } from '@server/generator/render/vector'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, smoothStep } from '@/platform/numbers'

/** Teeth and the cheeks around them belong together, and so do pursed lips: only two calm mouths can be exchanged. */
export function keepsLaugh(source: FaceStudy, target: FaceStudy): boolean {
  const [own, there] = [source, target].map((face) => {
    const away = (from: number, to: number) =>
      Math.hypot(face.at(from).x - face.at(to).x, face.at(from).y - face.at(to).y)
    return { open: away(13, 14) / face.size, wide: away(61, 291) / away(33, 263) }
  }) as [{ open: number; wide: number }, { open: number; wide: number }]
  return Math.max(own.open, there.open) > 0.02 || Math.abs(own.wide - there.wide) > 0.11
}

/**
 * Where each landmark of the one comes to lie on the other's head: what makes the one's features differ is added to the
 * other's, as the head is turned. Towards the outline the head keeps its own shape.
 */
export function fittedOnto(from: FaceStudy, to: FaceStudy, share: number, keepsMouth: boolean): Point[] {
  const [own, there] = [featuresOf(from.landmarks), featuresOf(to.landmarks)]
  const { axes, scale } = poseOf(to.landmarks)
  const nearest = (indices: readonly number[], { x, y }: Point) =>
    Math.min(...indices.map((index) => Math.hypot(to.at(index).x - x, to.at(index).y - y))) / to.size
  return own.map((feature, index) => {
    const [x, y, z] = minus(feature, there[index]!)
    const away = plus(plus(times(axes[0], x), times(axes[1], y)), times(axes[2], z))
    const point = to.at(index)
    const inside = smoothStep(nearest(oval, point), 0.02, 0.2)
    // A nose as wide as the one that was there leaves none of its shade beside it.
    const mouth = keepsMouth ? smoothStep(nearest([...lips, 129, 358, 98, 327, 2], point), 0.02, 0.15) : 1
    const by = scale * share * inside * mouth
    return { x: point.x + away[0] * by, y: point.y - away[1] * by }
  })
}

/** Corners of each eye, and the middle of its iris with one place on the rim. */
const eyes = [
  { outer: 33, inner: 133, iris: 468, rim: [469, 470, 471, 472] },
  { outer: 263, inner: 362, iris: 473, rim: [474, 475, 476, 477] },
] as const

/** The head goes on looking where it looks: irises lie between the corners as they did there. */
export function gazeOnto(from: FaceStudy, to: FaceStudy, places: Point[]): { from: Point; to: Point }[] {
  return eyes.flatMap(({ outer, inner, iris, rim }) => {
    const along = (face: FaceStudy) => {
      const [start, end, middle] = [face.at(outer), face.at(inner), face.at(iris)]
      const [x, y] = [end.x - start.x, end.y - start.y]
      const squared = x * x + y * y
      return {
        share: ((middle.x - start.x) * x + (middle.y - start.y) * y) / squared,
        below: ((middle.y - start.y) * x - (middle.x - start.x) * y) / squared,
        width: Math.sqrt(squared),
      }
    }
    const [own, there] = [along(from), along(to)]
    const [start, end] = [places[outer]!, places[inner]!]
    const [x, y] = [end.x - start.x, end.y - start.y]
    const share = own.share + clamp(there.share - own.share, -0.2, 0.2)
    const middle = { x: start.x + x * share - y * own.below, y: start.y + y * share + x * own.below }
    const centre = from.at(iris)
    const radius = Math.max(...rim.map((index) => Math.hypot(from.at(index).x - centre.x, from.at(index).y - centre.y)))
    const scale = Math.hypot(x, y) / own.width
    const ring = [0, 1, 2, 3, 4, 5, 6, 7].map((step) => {
      const [across, down] = [Math.cos((step * Math.PI) / 4) * radius, Math.sin((step * Math.PI) / 4) * radius]
      return {
        from: { x: centre.x + across, y: centre.y + down },
        to: { x: middle.x + across * scale, y: middle.y + down * scale },
      }
    })
    return [{ from: centre, to: middle }, ...ring]
  })
}

/** Seen in a mirror; each landmark changes places with the one across the middle. */
export function mirrored({ landmarks }: FaceStudy, width: number): FaceStudy {
  const result = landmarks.slice()
  for (const [index, other] of [...mirrorPlaces, ...irises.left, ...irises.right].entries()) {
    result[index * 3] = width - 1 - landmarks[other * 3]!
    result[index * 3 + 1] = landmarks[other * 3 + 1]!
    result[index * 3 + 2] = landmarks[other * 3 + 2]!
  }
  return faceStudy(result)
}
