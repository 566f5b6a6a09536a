import { copyOf, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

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

/** Leaves and grass in the colours of autumn; people keep theirs. `null` where nothing green grows. */
export function inAutumn(picture: Picture, person: Values): Picture | null {
  const { red, green, blue } = picture
  const leaves = greeneryIn(picture, person, -0.04)
  let found = 0
  const result = copyOf(picture)
  for (let at = 0; at < leaves.length; at++) {
    const share = leaves[at]!
    if (share < 0.01) continue
    found += share
    const light = 0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!
    result.red[at] = mix(red[at]!, Math.min(1, light * 1.6 + 0.02), share)
    result.green[at] = mix(green[at]!, Math.min(1, light * (0.72 + 0.25 * light)), share)
    result.blue[at] = mix(blue[at]!, Math.min(1, light * 0.22), share)
  }
  return found > leaves.length * leastGreenery ? result : null
}
