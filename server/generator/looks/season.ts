import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** Leaves and grass, from yellow grass to dark needles, but no sea and no evening sky. `yellowest` is the least share of green. */
export function greeneryIn({ width, height, red, green, blue }: Picture, person: Values, yellowest: number): Values {
  const leaves = green.map((value, at) => {
    const most = Math.max(value, red[at]!, blue[at]!, 0.02)
    const isGreen = smoothStep((value - red[at]!) / most, yellowest, 0.04)
    return smoothStep((value - blue[at]!) / most, 0.02, 0.14) * isGreen * smoothStep(most, 0.95, 0.75)
  })
  return blurred(leaves, width, height, Math.max(width, height) / 700).map(
    (value, at) => value * (1 - smoothStep(person[at]!, 0.1, 0.5)),
  )
}

/** Less than this share of a photo is no season. */
export const leastGreenery = 0.02
