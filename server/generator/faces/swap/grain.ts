import { poresOf } from '@server/generator/faces/pores'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Lit } from '@server/generator/faces/swap/light'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, product } from '@server/generator/pixels/values'
import { clamp, sumOf } from '@/platform/numbers'

/** Pores are finer than the first and alike within the second, in shares of the face. */
const [pore, patch] = [0.008, 0.06]
/** Two kinds of pores on one place are rougher than either. */
const most = 0.8

/** A face with the pores and the grain of the skin `there` wherever its own photo shows fewer of them. */
export function withGrainOf(there: Lit, own: Lit, face: FaceStudy): Picture {
  const { width, height } = own.picture
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const [light, seen] = [there, own].map(({ picture }) => luminanceOf(picture)) as [Values, Values]
  const energyOf = (values: Values, skin: Values) => {
    const fine = combine(values, even(values, pore), (value, soft) => value / (soft + 0.01) - 1)
    return product(product(fine, fine), skin)
  }
  const wanted = sumOf(energyOf(light, there.skin)) / (sumOf(there.skin) + 1)
  const [sums, weights] = [energyOf(seen, own.skin), own.skin].map((values) => even(values, patch)) as [Values, Values]
  const pores = poresOf(light, there.skin, face, width, height, 11)
  const rough = own.skin.map((skin, at) => {
    const missing = 1 - sums[at]! / (weights[at]! + 1e-4) / (wanted + 1e-7)
    return skin > 0.01 && missing > 0
      ? 1 + skin * most * Math.sqrt(missing) * pores(at % width, Math.floor(at / width))
      : 1
  })
  return mapPlanes(own.picture, (plane) => combine(plane, rough, (value, by) => clamp(value * by)))
}
