import { canon } from '@server/generator/characters/face'
import { featuresOf, mirrorPlaces } from '@server/generator/characters/fitted'
import { centreOf, lips, mouth, oval } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { mouthOf } from '@server/generator/faces/swap/smile'
import { apply, fitted, type Point } from '@server/generator/pixels/warp'
import { placesOn, poseOf } from '@server/generator/portraits/pose'
import { minus, plus, times, type Vec } from '@server/generator/render/vector'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Where each landmark of the one comes to lie on the other's head, as that is turned. The head keeps its outline.
 */
export function fittedOnto(from: FaceStudy, to: FaceStudy): Point[] {
  const inPhoto = projectionOf(to)
  const wished = shapedAs(from, to)
  const awayFrom = (outline: readonly number[], { x, y }: Point) =>
    Math.min(...outline.map((index) => Math.hypot(to.at(index).x - x, to.at(index).y - y))) / to.size
  const straight = evened(placesOn(poseOf(from.landmarks), from.landmarks))
  const larger = clamp(broaderBy(to, from) ** 0.85, 0.9, mostEnlarged)
  const nose = to.at(195)
  const level = levelled(to)
  const features = wished.map((wish, index) => {
    const own = { x: wish.x + level[index]!.x, y: wish.y + level[index]!.y }
    const point = to.at(index)
    const inside = smoothStep(awayFrom(oval, point), 0.02, 0.2)
    const share = ownShare * inside
    const place = { x: mix(point.x, own.x, share), y: mix(point.y, own.y, share) }
    const scale = mix(1, larger, inside)
    return { x: nose.x + (place.x - nose.x) * scale, y: nose.y + (place.y - nose.y) * scale }
  })
  const places = withUsualEyes(from, to, features)
  // Features are smooth, but lips are closed or open.
  const around = [...lips, ...mouth]
  const middle = centreOf(around.map((index) => places[index]!))
  const centre = times(around.map((index) => straight[index]!).reduce(plus), 1 / around.length)
  const wider = clamp(leastMouth / mouthOf(from).wide, 1, 1.15)
  return places.map((place, index) => {
    const share = smoothStep(awayFrom(around, to.at(index)), 0.15, 0.03)
    const [x, y, z] = times(minus(straight[index]!, centre), larger)
    const away = inPhoto([x * wider, y, z])
    return { x: mix(place.x, middle.x + away.x, share), y: mix(place.y, middle.y + away.y, share) }
  })
}

/** Enlarged by more, features are those of a giant. */
const mostEnlarged = 1.04

/** How broad a head is for its height beside another one. */
export function broaderBy(one: FaceStudy, other: FaceStudy): number {
  const [wide, narrow] = [one, other].map(({ landmarks }) => {
    const places = placesOn(poseOf(landmarks), landmarks)
    return places[454]![0] - places[234]![0] + places[397]![0] - places[172]![0]
  }) as [number, number]
  return wide / narrow
}

/** A camera that was close from above makes a mouth narrow: hardly any is narrower, in distances of the eyes' outer corners. */
const leastMouth = 0.55

/** An iris is as large on everybody: where a camera was so close that the eyes grew, they get the size that fits this head. */
function withUsualEyes(from: FaceStudy, to: FaceStudy, places: Point[]): Point[] {
  if (from.landmarks.length < 478 * 3 || to.landmarks.length < 478 * 3) return places
  const away = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y)
  const scale = eyes.map(({ outer, inner, iris: [one, other] }) => {
    const grown = away(places[outer]!, places[inner]!) / away(from.at(outer), from.at(inner))
    return away(to.at(one), to.at(other)) / (away(from.at(one), from.at(other)) * grown)
  })
  // Between narrow lids nobody sees how large an iris is: the one that needs less tells.
  const by = clamp(
    scale.reduce((one, other) => (Math.abs(other - 1) < Math.abs(one - 1) ? other : one)),
    0.85,
    1.05,
  )
  const centres = eyes.map(({ outer, inner }) => ({
    middle: centreOf([places[outer]!, places[inner]!]),
    wide: away(places[outer]!, places[inner]!),
  }))
  return places.map((place) => {
    let { x, y } = place
    for (const { middle, wide } of centres) {
      const share = (by - 1) * smoothStep(away(place, middle) / wide, 1.1, 0.5)
      x += (place.x - middle.x) * share
      y += (place.y - middle.y) * share
    }
    return { x, y }
  })
}

/** The way of each place to where it would lie if the head raised no single brow: that is a look of its old face. */
function levelled(face: FaceStudy): Point[] {
  const [straight, inPhoto] = [placesOn(poseOf(face.landmarks), face.landmarks), projectionOf(face)]
  const [cheeks, eyes] = [canon.points[118]![1], canon.points[159]![1]]
  return straight.map(([, y], index) => {
    const away = (straight[mirrorPlaces[index]!]![1] - y) / 2
    return inPhoto([0, away * smoothStep(canon.points[index]![1], cheeks, eyes), 0])
  })
}

/** What a turned head bends to one side comes back; little is left of a crooked mouth. */
const evened = (places: readonly Vec[]): Vec[] =>
  places.map((place, index) => {
    const [x, y, z] = places[mirrorPlaces[index]!]!
    return plus(times(place, 0.5 + crooked / 2), times([-x, y, z], 0.5 - crooked / 2))
  })
const crooked = 0.3

/** Turns a way on the head into one in its photo. */
function projectionOf({ landmarks }: FaceStudy): (way: Vec) => Point {
  const { axes, scale } = poseOf(landmarks)
  return ([x, y, z]) => {
    const [across, up] = plus(plus(times(axes[0], x), times(axes[1], y)), times(axes[2], z))
    return { x: across * scale, y: -up * scale }
  }
}

/** Where the landmarks of the one would lie if their whole head were there, turned as the other's is. */
export function shapedAs(from: FaceStudy, to: FaceStudy): Point[] {
  const [own, there] = [featuresOf(from.landmarks), featuresOf(to.landmarks)]
  const inPhoto = projectionOf(to)
  return own.map((feature, index) => {
    const [point, away] = [to.at(index), inPhoto(minus(feature, there[index]!))]
    return { x: point.x + away.x, y: point.y + away.y }
  })
}

/** Glasses don't bend: around the eyes a face that brings some keeps its proportions. */
export function stiffAroundEyes(from: FaceStudy, places: readonly Point[]): Point[] {
  const around = eyes.flatMap(({ outer, inner, lids }) => [outer, inner, ...lids])
  const map = fitted(
    around.map(from.at),
    around.map((index) => places[index]!),
  )
  const middle = centreOf(around.map(from.at))
  return places.map((place, index) => {
    const point = from.at(index)
    const below = ((point.x - middle.x) * from.down.x + (point.y - middle.y) * from.down.y) / from.size
    const [share, stiff] = [smoothStep(Math.abs(below), 0.38, 0.2), apply(map, point)]
    return { x: mix(place.x, stiff.x, share), y: mix(place.y, stiff.y, share) }
  })
}

/** So much of a face's own proportions is left; its outline is the head's. */
const ownShare = 0.95

/** Corners, lids and the sides of the iris of each eye. */
const eyes = [
  { outer: 33, inner: 133, lids: [159, 145], iris: [469, 471] },
  { outer: 263, inner: 362, lids: [386, 374], iris: [474, 476] },
] as const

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
