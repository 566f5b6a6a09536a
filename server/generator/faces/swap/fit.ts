import { featuresOf, mirrorPlaces } from '@server/generator/characters/fitted'
import { centreOf, lips, mouth, oval } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import type { Point } from '@server/generator/pixels/warp'
import { placesOn, poseOf } from '@server/generator/portraits/pose'
import { minus, plus, times, type Vec } from '@server/generator/render/vector'
import { irises } from '@/engine/vision/faceDetails'
import { mix, smoothStep } from '@/platform/numbers'

/**
 * Where each landmark of the one comes to lie on the other's head, as that is turned. With the face go its smile and the
 * form of cheeks and jaw; temples and forehead stay below the hair that grows there.
 */
export function fittedOnto(from: FaceStudy, to: FaceStudy): Point[] {
  const [own, there] = [featuresOf(from.landmarks), featuresOf(to.landmarks)]
  const { axes, scale } = poseOf(to.landmarks)
  const inPhoto = ([x, y, z]: Vec): Point => {
    const [across, up] = plus(plus(times(axes[0], x), times(axes[1], y)), times(axes[2], z))
    return { x: across * scale, y: -up * scale }
  }
  const awayFrom = (outline: readonly number[], { x, y }: Point) =>
    Math.min(...outline.map((index) => Math.hypot(to.at(index).x - x, to.at(index).y - y))) / to.size
  const eyes = to.at(168)
  const places = own.map((feature, index) => {
    const point = to.at(index)
    const below = ((point.x - eyes.x) * to.down.x + (point.y - eyes.y) * to.down.y) / to.size
    const inside = smoothStep(awayFrom(oval, point), 0.02, 0.2)
    const share = mix(jawShare * smoothStep(below, 0, 0.35), ownShare, inside)
    const away = inPhoto(minus(feature, there[index]!))
    return { x: point.x + away.x * share, y: point.y + away.y * share }
  })
  // Features are smooth, but lips are closed or open.
  const around = [...lips, ...mouth]
  const straight = placesOn(poseOf(from.landmarks), from.landmarks)
  const middle = centreOf(around.map((index) => places[index]!))
  const centre = times(around.map((index) => straight[index]!).reduce(plus), 1 / around.length)
  return places.map((place, index) => {
    const share = smoothStep(awayFrom(around, to.at(index)), 0.15, 0.03)
    const away = inPhoto(minus(straight[index]!, centre))
    return { x: mix(place.x, middle.x + away.x, share), y: mix(place.y, middle.y + away.y, share) }
  })
}

/** So much of a face's own proportions is left, and of its outline: ears and neck are the head's. */
const [ownShare, jawShare] = [0.95, 0.75]

/** Corners of each eye, and the middle of its iris with one place on the rim. */
const eyes = [
  { outer: 33, inner: 133, iris: 468, rim: [469, 470, 471, 472] },
  { outer: 263, inner: 362, iris: 473, rim: [474, 475, 476, 477] },
] as const

/** The head goes on looking where it looks: irises lie between the corners as they did there. */
export function gazeOnto(from: FaceStudy, to: FaceStudy, places: Point[]): { from: Point; to: Point }[] {
  const along = (face: FaceStudy, { outer, inner, iris }: (typeof eyes)[number]) => {
    const [start, end, middle] = [face.at(outer), face.at(inner), face.at(iris)]
    const [x, y] = [end.x - start.x, end.y - start.y]
    const squared = x * x + y * y
    return {
      share: ((middle.x - start.x) * x + (middle.y - start.y) * y) / squared,
      below: ((middle.y - start.y) * x - (middle.x - start.x) * y) / squared,
      width: Math.sqrt(squared),
    }
  }
  return eyes.flatMap((eye) => {
    const { outer, inner, iris, rim } = eye
    const [own, there] = [along(from, eye), along(to, eye)]
    const [start, end] = [places[outer]!, places[inner]!]
    const [x, y] = [end.x - start.x, end.y - start.y]
    const middle = { x: start.x + x * there.share - y * own.below, y: start.y + y * there.share + x * own.below }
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
