import { leftBrow, leftEye, lips, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** The inside of some landmarks, grown and softened by shares of the face's size. */
export const areaOf =
  ({ landmarks, size }: FaceStudy, width: number, height: number) =>
  (indices: readonly number[], by: number, soft = 0.008): Values =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * soft)

/** Many a brow goes on towards the temple. */
const wholeBrows = [
  [...leftBrow, 156],
  [...rightBrow, 383],
] as const

/** Brows are thin: hairs of bushy ones stand far above their outline. */
export const browsOf = (face: FaceStudy, width: number, height: number, by = 1.45): Values[] =>
  wholeBrows.map((brow) => areaOf(face, width, height)(brow, by, 0.016))

export const betweenBrows = [107, 9, 336, 285, 8, 55]

/** All skin, also of the nose, but no brows, lips or painted lids, which would colour what lies beside them. */
export function skinOf(face: FaceStudy, width: number, height: number): Values {
  const area = areaOf(face, width, height)
  const part = (indices: readonly number[], by: number) => area(indices, by, 0.012)
  const features = merged(
    ...[part(leftEye, 1.9), part(rightEye, 1.9), ...wholeBrows.map((brow) => part(brow, 1.55)), part(lips, 1.1)],
  )
  const between = part(betweenBrows, 0.75)
  const hides = combine(features, between, (feature, bare) => feature * (1 - bare))
  return combine(part(oval, 0.97), hides, (inside, feature) => inside * (1 - feature))
}

/** How far each place lies below a landmark along the head, in shares of its size. */
export function belowOf({ at, size, down }: FaceStudy, index: number, width: number): (place: number) => number {
  const from = at(index)
  return (place) => (((place % width) - from.x) * down.x + (Math.floor(place / width) - from.y) * down.y) / size
}

/** Foreheads are much alike: from above the brows on, a face fades out towards the hair, so far that nobody sees an end. */
export function fadingUp(face: FaceStudy, width: number, to = 0.34): (place: number) => number {
  const below = belowOf(face, 9, width)
  return (place) => smoothStep(-below(place), to, Math.min(0.13, to * 0.5))
}

/** Around each eye, from above its brow over the temple to the cheekbone. */
const aroundEyes = [
  [156, 70, 63, 105, 66, 107, 55, 193, 245, 128, 121, 120, 119, 118, 117, 111, 143],
  [383, 300, 293, 334, 296, 336, 285, 417, 465, 357, 350, 349, 348, 347, 346, 340, 372],
] as const

/** All that belongs to brows and eyes: lids, lashes, their shades, and the loose hairs beside a brow. */
export function eyeRegion(face: FaceStudy, width: number, height: number): Values {
  const around = aroundEyes.map((outline) => areaOf(face, width, height)(outline, 1))
  return widened(merged(...around, ...browsOf(face, width, height)), face, width, height, 0.045)
}

/** Grown by the same way on all sides, in shares of the face's size, however narrow it is. */
export const widened = (area: Values, { size }: FaceStudy, width: number, height: number, by: number): Values =>
  blurred(area, width, height, size * by).map((value) => smoothStep(value, 0.03, 0.2))
