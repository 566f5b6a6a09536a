import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** How red, green and blue follow the light on most skin: shades are warm, and gleams are pale. */
const usualWarmth = [-0.16, 0.05, 0.3] as const
/** A face that is lit evenly says little about its shades. */
const evenness = 0.02
const [coldest, warmest] = [0.3, 2.2]

/**
 * How the colours of `skin` change with the light on it: the power of the light that the share of each colour follows. Without
 * it shades that are laid onto skin look like ash.
 */
export function warmthOf(picture: Picture, skin: Values): number[] {
  const light = luminanceOf(picture).map((value) => Math.log(value + 0.01))
  let [weight, mean, squares] = [1e-6, 0, 0]
  for (let at = 0; at < light.length; at++) {
    weight += skin[at]!
    mean += light[at]! * skin[at]!
    squares += light[at]! ** 2 * skin[at]!
  }
  mean /= weight
  const spread = Math.max(0, squares / weight - mean * mean)
  return planesOf(picture).map((plane, channel) => {
    let sum = 0
    for (let at = 0; at < light.length; at++)
      sum += skin[at]! * (light[at]! - mean) * (Math.log(plane[at]! + 0.01) - light[at]!)
    const usual = usualWarmth[channel]!
    const found = (sum / weight + usual * evenness) / (spread + evenness)
    return usual * clamp(found / usual, coldest, warmest)
  })
}
