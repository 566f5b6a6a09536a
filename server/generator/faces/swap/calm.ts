import { lips, nostrils, oval } from '@server/generator/faces/landmarks'
import { poresOf } from '@server/generator/faces/pores'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, eyeRegion, newFaceArea, widened } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Looks at the skin around each place, the farthest first, in shares of the face. */
const looks = [0.3, 0.15, 0.07]

/**
 * A head without its features, smiles and frowns: plain skin in the light of the place, with its own pores. It tells a new
 * face what light falls on it, and is seen wherever that face's photo shows nothing.
 */
export function calmed({ picture, face, covered, beard, guessed }: Head): Picture {
  const { width, height } = picture
  const part = areaOf(face, width, height)
  const eyes = eyeRegion(face, width, height)
  const features = merged(eyes, widened(merged(part(lips, 1), part(nostrils, 1)), face, width, height, 0.02))
  const others = merged(features, widened(merged(covered, beard, guessed), face, width, height, 0.01))
  const skin = combine(part(oval, 0.97, 0.012), others, (value, other) => value * (1 - other))
  const area = merged(newFaceArea(face, width, height), aboveBrows(face, width, height), eyes).map(
    (value, at) => value * (1 - covered[at]!),
  )
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const near = looks.map((spread) => even(skin, spread))
  const pores = poresOf(luminanceOf(picture), skin, face, width, height, 5)
  const rough = area.map((value, at) => (value && 1 + pores(at % width, Math.floor(at / width))) || 1)
  return mapPlanes(picture, (plane) => {
    const known = product(plane, skin)
    const light = looks.reduce<Values | null>((far, spread, index) => {
      const around = even(known, spread).map((value, at) => value / (near[index]![at]! + 1e-4))
      return far ? far.map((value, at) => mix(value, around[at]!, smoothStep(near[index]![at]!, 0.05, 0.5))) : around
    }, null)!
    return plane.map((value, at) => mix(value, clamp(light[at]! * rough[at]!), area[at]!))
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
