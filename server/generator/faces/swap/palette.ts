/*
 * Learns from the skin of a picture how each colour plane relates to brightness, and returns one
 * curve per plane. Pixels are gathered in 64 logarithmic steps, each step borrows from its
 * neighbours, and a curve reads between two steps.
 */
import type { Values } from '@server/generator/pixels/picture'
import { curveOf, statisticsOf } from '@server/generator/pixels/values'

/** The shares of red, green and blue in skin of each brightness: gleams are pale, and shades warm or grey. */
export type Palette = readonly Values[]

const steps = 64
const darkest = Math.log(0.02)
/**
 * Light of 0.02 or less falls on step 0, about 0.141 on 31.5 and 1 on 63; brighter light goes
 * beyond, so callers cap it.
 */
const stepAt = (light: number) => Math.max(0, (1 - Math.log(Math.max(light, 0.02)) / darkest) * (steps - 1))

/** What little skin shows is taken from brightnesses beside it. */
export function paletteOf(planes: readonly Values[], light: Values, skin: Values): Palette {
  const weights = new Float64Array(steps)
  const sums = planes.map(() => new Float64Array(steps))
  let all = 1e-6
  for (let at = 0; at < light.length; at++) {
    if (skin[at]! < 0.02) continue
    const step = Math.min(steps - 1, Math.round(stepAt(light[at]!)))
    all += skin[at]!
    weights[step]! += skin[at]!
    for (const [channel, plane] of planes.entries())
      sums[channel]![step]! += (skin[at]! * (plane[at]! + 0.005)) / (light[at]! + 0.005)
  }
  return planes.map((plane, channel) => {
    const mean = statisticsOf(
      light.map((value, at) => (plane[at]! + 0.005) / (value + 0.005)),
      skin,
    ).mean
    let shares = Array.from({ length: steps }, () => mean)
    for (const spread of [8, 3])
      shares = shares.map((share, step) => {
        // The share found so far counts as much as 2 percent of all skin: steps far from any
        // sample keep it, and the weight is never zero. So the wide round fills gaps, and the
        // narrow one refines them.
        let [weight, sum] = [all * 0.02, all * 0.02 * share]
        for (let other = 0; other < steps; other++) {
          const near = Math.exp(-(((other - step) / spread) ** 2))
          weight += near * weights[other]!
          sum += near * sums[channel]![other]!
        }
        return sum / weight
      })
    return curveOf((value) => {
      // Staying just below 63 keeps from at 62 or less, so that there is a step above it to read.
      const step = Math.min(steps - 1.001, stepAt(value))
      const from = Math.floor(step)
      return shares[from]! + (shares[from + 1]! - shares[from]!) * (step - from)
    })
  })
}
