import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { blurred, product } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** Tones that a printed cloth is told apart by; more would take folds for a print. */
const tones = 5

/** The light as if all the cloth had the same colour: each colour of a print is brought to the same mean. */
export function withoutPrint(picture: Picture, light: Values, size: number, mask: Values): Values {
  const { width, height, red, green, blue } = picture
  const tintOf = (at: number): Colour => {
    const sum = red[at]! + green[at]! + blue[at]! + 0.25
    return [(red[at]! / sum) * 3, (blue[at]! / sum) * 3, Math.log(light[at]! + 0.06) * 0.3]
  }
  const samples: Colour[] = []
  const step = Math.max(1, Math.floor(mask.length / 60000))
  for (let at = 0; at < mask.length; at += step) if (mask[at]! > 0.9) samples.push(tintOf(at))
  if (samples.length < 100) return light
  const away = (one: Colour, other: Colour) =>
    (one[0] - other[0]) ** 2 + (one[1] - other[1]) ** 2 + (one[2] - other[2]) ** 2
  const sorted = [...samples].sort((one, other) => one[2] - other[2])
  let centres = Array.from(
    { length: tones },
    (_, index) => sorted[Math.floor(((index + 0.5) / tones) * sorted.length)]!,
  )
  const nearest = (tint: Colour) => {
    let best = 0
    for (let index = 1; index < tones; index++)
      if (away(tint, centres[index]!) < away(tint, centres[best]!)) best = index
    return best
  }
  for (let round = 0; round < 8; round++) {
    const sums = centres.map(() => [0, 0, 0, 0])
    for (const tint of samples) {
      const sum = sums[nearest(tint)]!
      for (let index = 0; index < 3; index++) sum[index]! += tint[index]!
      sum[3]!++
    }
    centres = sums.map(([a, b, c, count], index) => (count ? [a! / count, b! / count, c! / count] : centres[index]!))
  }
  // Colours that differ only in brightness are one cloth in light and shade.
  const middle = centres.reduce((sum, centre) => [sum[0] + centre[0] / tones, sum[1] + centre[1] / tones, 0], [0, 0, 0])
  const vivid = samples.reduce((sum, tint) => sum + Math.hypot(tint[0] - middle[0]!, tint[1] - middle[1]!), 0)
  const strength = smoothStep(vivid / samples.length, 0.06, 0.14)
  if (!strength) return light
  const usual = centres.reduce((sum, centre) => sum + centre[2], 0) / tones
  const offsets = new Float32Array(mask.length)
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 0.004) offsets[at] = (usual - centres[nearest(tintOf(at))]![2]) / 0.3
  const soft = blurred(offsets, width, height, Math.max(0.8, size * 0.004))
  const even = light.map((value, at) => (value + 0.06) * Math.exp(soft[at]! * strength) - 0.06)
  // What is left of the print are thin outlines: only the broad folds stay.
  const spread = size * 0.025
  const [sum, weight] = [product(even, mask), mask].map((values) => blurred(values, width, height, spread))
  return even.map((value, at) => {
    const calm = weight![at]! > 0.05 ? sum![at]! / weight![at]! : value
    return clamp(value + (calm - value) * strength * 0.9)
  })
}
