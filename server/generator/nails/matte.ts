import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How much of each pixel is old polish, and what the photo shows there without it. */
export interface Matte {
  shares: Float32Array
  /** Three planes of light. */
  bare: Float32Array[]
  /** Pixels that the edge takes from all to nothing: one in focus, more beside it. */
  softness: number
}

/**
 * Old polish ends where its colour does, as sharp as the finger is: along the edge each pixel lies somewhere between the
 * colour inside and the one outside. `rims` tells how many pixels a place lies inside the found edge.
 */
export function matteOf(light: readonly Float32Array[], rims: Float32Array, width: number, wide: number): Matte {
  const height = rims.length / width
  const band = Math.max(1.6, wide * 0.17)
  const around = (isThere: (rim: number) => boolean): Float32Array[] => {
    const weights = rims.map((rim) => (isThere(rim) ? 1 : 0.01))
    const all = blurred(weights, width, height, band)
    return light.map((plane) => {
      const sums = blurred(
        plane.map((value, at) => value * weights[at]!),
        width,
        height,
        band,
      )
      return sums.map((sum, at) => sum / all[at]!)
    })
  }
  const inside = around((rim) => rim > Math.min(band, wide * 0.3))
  const outside = around((rim) => rim < -band)
  const bare = light.map((plane) => plane.slice())
  let [between, edge] = [0, 0]
  const shares = rims.map((rim, at) => {
    if (rim < -2 * band) return 0
    // Shine and shade change the brightness of both, so only their tints are compared.
    const tints = [light, inside, outside].map((planes) => {
      const sum = planes.reduce((all, plane) => all + plane[at]!, 0.03)
      return planes.map((plane) => plane[at]! / sum)
    })
    let [along, far] = [0, 1e-3]
    for (const [channel, value] of tints[0]!.entries()) {
      const way = tints[1]![channel]! - tints[2]![channel]!
      along += (value - tints[2]![channel]!) * way
      far += way * way
    }
    const seen = clamp((along / far - 0.35) / 0.4)
    const share = mix(seen * smoothStep(rim, -1.1 * band, -0.3 * band), 1, smoothStep(rim, -0.6, 0.8))
    if (share > 0.1 && share < 0.9) between++
    if (Math.abs(rim) < 0.5) edge++
    for (const [channel, plane] of bare.entries())
      plane[at] = mix(plane[at]!, outside[channel]![at]!, smoothStep(share, 0, 0.3))
    return share
  })
  return { shares, bare, softness: between / Math.max(1, edge) }
}
