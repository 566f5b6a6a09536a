import { lips, nose, oval } from '@server/generator/faces/landmarks'
import { poresOf } from '@server/generator/faces/pores'
import { areaOf, eyeRegion, fadingUp, widened } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Nose and smile throw shades that are no light of the place. */
const middle = [129, 205, 207, 212, 202, 200, 422, 432, 427, 425, 358, 6]

/**
 * A head without its features, smiles and frowns: plain skin in the light of the place, with its own pores. It tells a new
 * face what light falls on it, and is seen wherever that face's photo shows nothing.
 */
export function calmed({ picture, face, covered, beard }: Head): Picture {
  const { width, height } = picture
  const part = areaOf(face, width, height)
  const eyes = eyeRegion(face, width, height)
  const features = merged(
    eyes,
    widened(merged(part(lips, 1), part(nose, 1), part(middle, 1.12)), face, width, height, 0.02),
  )
  const others = merged(features, widened(merged(covered, beard), face, width, height, 0.01))
  const skin = combine(part(oval, 0.97, 0.012), others, (value, other) => value * (1 - other))
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const fading = fadingUp(face, width)
  const whole = part(oval, 0.93, 0.045).map((value, at) => value && value * fading(at))
  const area = merged(whole, even(eyes, 0.012)).map((value, at) => value * (1 - covered[at]!))
  const pores = poresOf(luminanceOf(picture), skin, face, width, height, 5)
  const rough = area.map((value, at) => (value && 1 + 0.6 * pores(at % width, Math.floor(at / width))) || 1)
  // Moles and pores are no light.
  const near = even(skin, 0.025)
  const known = near.map((value) => smoothStep(value, 0.3, 0.6))
  const smooth = planesOf(picture).map((plane) =>
    combine(even(product(plane, skin), 0.025), near, (sum, weight) => sum / (weight + 1e-4)),
  )
  const [red, green, blue] = spanned(smooth, known, width, height).map((light, channel) =>
    planesOf(picture)[channel]!.map((value, at) => mix(value, clamp(light[at]! * rough[at]!), area[at]!)),
  ) as [Values, Values, Values]
  return { width, height, red, green, blue }
}
