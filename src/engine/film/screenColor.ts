import type { Pixels } from '@/platform/codec'

/** How much of a picture a screen covers at least, and how much it stands out from greys, in shares of its green. */
const found = { share: 0.15, excess: 0.35 }
/** The same where somebody points at it. */
const shown = { share: 0.3, excess: 0.2 }
/** Lawns and leaves are yellower than any screen. */
const mostRed = 0.55
const steps = 12

/**
 * The green that somebody stands before; null where nobody does. Where a person points at the screen it may be blue, too: by
 * itself that would mostly be the sky.
 */
export function screenColorIn({ data }: Pixels, isPointedAt = false): number | null {
  const least = isPointedAt ? shown : found
  const bins = new Map<number, { count: number; sums: [number, number, number] }>()
  for (let at = 0; at < data.length; at += 4) {
    const [red, green, blue] = [data[at]!, data[at + 1]!, data[at + 2]!]
    const [most, other] = [Math.max(green, blue), Math.min(green, blue)]
    if (most < 40 || most - Math.max(red, other) < least.excess * most) continue
    if (!isPointedAt && (blue > green || red > mostRed * most)) continue
    // By its tint alone: a screen is darker in its corners.
    const tint = Math.round((red / most) * steps) * 100 + Math.round((other / most) * steps)
    const key = green > blue ? tint : -1 - tint
    const bin = bins.get(key) ?? { count: 0, sums: [0, 0, 0] }
    bin.count++
    for (const [channel, value] of [red, green, blue].entries()) bin.sums[channel]! += value
    bins.set(key, bin)
  }
  const [best] = [...bins.values()].sort((one, next) => next.count - one.count)
  if (!best || best.count < (least.share * data.length) / 4) return null
  const [red, green, blue] = best.sums.map((sum) => Math.round(sum / best.count)) as [number, number, number]
  return (red << 16) | (green << 8) | blue
}
