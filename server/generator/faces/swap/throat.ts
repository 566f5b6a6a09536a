import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { belowOf } from '@server/generator/faces/swap/areas'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A beard makes a chin larger than the next one: below that nothing may be left of it but the jaw's shade. */
export function withSoftThroat(picture: Picture, face: FaceStudy, skin: Values, hairs: Values): Picture {
  const { width, height } = picture
  const { landmarks, size } = face
  const below = belowOf(face, 1, width)
  const chin = filled(width, height, pointsAt(landmarks, oval), size * 0.02)
  const flesh = blurred(merged(skin, hairs), width, height, size * 0.01).map((value) => smoothStep(value, 0.6, 1))
  const throat = blurred(hairs, width, height, size * 0.04).map(
    (value, at) => smoothStep(value, 0.02, 0.15) * (1 - chin[at]!) * flesh[at]! * smoothStep(below(at), 0.05, 0.2),
  )
  const weight = blurred(flesh, width, height, size * 0.045)
  // The beard was the jaw's outline: without a shade below it, chin and neck would be one.
  const shade = blurred(chin, width, height, size * 0.1).map(
    (value, at) => 0.35 * smoothStep(value, 0, 0.5) * (1 - chin[at]!) * flesh[at]! * smoothStep(below(at), 0.05, 0.25),
  )
  return mapPlanes(picture, (plane) => {
    const even = blurred(product(plane, flesh), width, height, size * 0.045)
    const near = blurred(plane, width, height, size * 0.012)
    return plane.map((value, at) => {
      const pores = clamp(value - near[at]!, -0.04, 0.04)
      const bare = mix(value, clamp(even[at]! / (weight[at]! + 1e-3) + pores), throat[at]!)
      return bare * (1 - shade[at]!)
    })
  })
}
