import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/**
 * What an open lens makes of things out of focus: each point becomes a disc, and small lights become bright ones. Where nothing
 * is `seen`, such as behind somebody, the colours around go on.
 */
export function outOfFocus(picture: Picture, radius: number, seen?: Values): Picture {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const around = blurred(light, width, height, radius * 2)
  // By day nothing but the sun outshines the rest so much.
  const dark = smoothStep(light.reduce((sum, value) => sum + value, 0) / light.length, 0.38, 0.2)
  const power = light.map(
    (value, at) => 1 + 8 * dark * smoothStep(value - around[at]!, 0.16, 0.6) * smoothStep(value, 0.5, 0.9),
  )
  const share = seen && spreadOnDiscs(seen, width, height, radius)
  return mapPlanes(picture, (plane) => {
    const lights = plane.map((value, at) => value * value * power[at]! * (seen?.[at] ?? 1))
    return spreadOnDiscs(lights, width, height, radius).map((value, at) =>
      Math.min(1, Math.sqrt(share ? Math.max(0, value) / Math.max(0.01, share[at]!) : value)),
    )
  })
}

/** The mean over a disc around each pixel, summed row by row. */
function spreadOnDiscs(values: Values, width: number, height: number, radius: number): Values {
  const reach = Math.floor(radius)
  const halves = Array.from({ length: 2 * reach + 1 }, (_, row) => Math.sqrt(radius ** 2 - (row - reach) ** 2))
  const area = halves.reduce((sum, half) => sum + 2 * half + 1, 0)
  const result = new Float32Array(values.length)
  const sums = new Float64Array(width + 1)
  /** The sum of the row up to a place between two pixels; beyond its ends the last pixel goes on. */
  const upTo = (x: number, first: number, last: number) => {
    if (x <= 0) return x * first
    if (x >= width) return sums[width]! + (x - width) * last
    const whole = Math.floor(x)
    return sums[whole]! + (sums[whole + 1]! - sums[whole]!) * (x - whole)
  }
  for (let from = -reach; from < height + reach; from++) {
    const row = clamp(from, 0, height - 1) * width
    for (let x = 0; x < width; x++) sums[x + 1] = sums[x]! + values[row + x]!
    const [first, last] = [values[row]!, values[row + width - 1]!]
    for (let step = 0; step < halves.length; step++) {
      const to = from + step - reach
      if (to < 0 || to >= height) continue
      const half = halves[step]!
      for (let x = 0; x < width; x++)
        result[to * width + x]! += (upTo(x + 1 + half, first, last) - upTo(x - half, first, last)) / area
    }
  }
  return result
}
