import { copyOf, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

export type Season = 'autumn' | 'winter'

/** Leaves and grass in the colours of another season; people keep theirs. `null` where nothing green grows. */
export function inSeason(picture: Picture, person: Values, season: Season): Picture | null {
  const { width, height, red, green, blue } = picture
  const leaves = green.map((value, at) => {
    const most = Math.max(value, red[at]!, blue[at]!, 0.02)
    // From yellow grass to dark needles, but no sea and no evening sky.
    const isGreen = smoothStep((value - red[at]!) / most, season === 'autumn' ? -0.04 : -0.12, 0.04)
    return smoothStep((value - blue[at]!) / most, 0.02, 0.14) * isGreen * smoothStep(most, 0.95, 0.75)
  })
  const soft = blurred(leaves, width, height, Math.max(width, height) / 700)
  let found = 0
  const result = copyOf(picture)
  for (let at = 0; at < soft.length; at++) {
    const share = soft[at]! * (1 - smoothStep(person[at]!, 0.1, 0.5))
    if (share < 0.01) continue
    found += share
    const light = 0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!
    const tone: [number, number, number] =
      season === 'autumn'
        ? [light * 1.6 + 0.02, light * (0.72 + 0.25 * light), light * 0.22]
        : [light * 0.9 + 0.16, light * 0.93 + 0.17, light * 0.96 + 0.2]
    result.red[at] = mix(red[at]!, Math.min(1, tone[0]), share)
    result.green[at] = mix(green[at]!, Math.min(1, tone[1]), share)
    result.blue[at] = mix(blue[at]!, Math.min(1, tone[2]), share)
  }
  return found > soft.length * 0.02 ? result : null
}
