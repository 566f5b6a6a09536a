import type { FaceStudy } from '@server/generator/faces/study'
import { browsOf, newFaceArea, skinOf } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * A head without its features, smiles and frowns: its own skin in its own light, with pores. It tells a new face what light
 * falls on it, and is seen wherever that face's photo shows nothing.
 */
export function calmed({ picture, face, covered, beard }: Head): Picture {
  const { width, height } = picture
  const skin = combine(skinOf(face, width, height), merged(covered, beard), (value, other) => value * (1 - other))
  const area = merged(
    newFaceArea(face, width, height),
    aboveBrows(face, width, height),
    ...browsOf(face, width, height),
  ).map((value, at) => value * (1 - covered[at]!))
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const [near, wide] = [even(skin, 0.07), even(skin, 0.2)]
  // Right beside a dark brow all skin stands out.
  const plain = even(skin, 0.012).map((value) => smoothStep(value, 0.9, 0.99))
  return mapPlanes(picture, (plane) => {
    const known = product(plane, skin)
    const [close, broad, soft] = [even(known, 0.07), even(known, 0.2), even(plane, 0.012)]
    return plane.map((value, at) => {
      const closely = smoothStep(near[at]!, 0.1, 0.5)
      const light = mix(broad[at]! / (wide[at]! + 1e-4), close[at]! / (near[at]! + 1e-4), closely)
      const pores = clamp(value - soft[at]!, -0.03, 0.03) * plain[at]!
      return mix(value, clamp(light + pores), area[at]!)
    })
  })
}

/** Raised brows and frowns fade out towards the hair. */
function aboveBrows({ from, size }: FaceStudy, width: number, height: number): Values {
  const brows = [127, 70, 105, 107, 336, 334, 300, 356]
  const outline = [
    ...brows.map((index) => from(index, 0, 0.03)),
    ...brows.toReversed().map((index) => from(index, 0, -0.14)),
  ]
  return filled(width, height, outline, size * 0.06)
}
