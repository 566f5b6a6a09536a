import type { Values } from '@server/generator/pixels/picture'
import { product, reducedValues, stretchedValues } from '@server/generator/pixels/values'

/** What is spanned has no detail: so many pixels on the longer side tell all of it. */
const mostPixels = 320
const rounds = 24

/**
 * Values between the places that know them, as evenly as a skin over a frame: all that is `known` is met, and nothing
 * rises or falls without need.
 */
export function spanned(planes: Values[], known: Values, width: number, height: number): Values[] {
  const step = Math.max(1, Math.max(width, height) / mostPixels)
  const [across, down] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = (values: Values) => reducedValues(values, width, height, across, down)
  const weights = small(known)
  return planes.map((plane) =>
    stretchedValues(spread(small(product(plane, known)), weights, across, down), across, down, width, height),
  )
}

/** `sums` are values times their weights. The coarser answer comes first, then the rest evens out around it. */
function spread(sums: Values, weights: Values, width: number, height: number): Values {
  const result = new Float32Array(sums.length)
  if (Math.min(width, height) < 4) {
    const total = weights.reduce((sum, value) => sum + value, 1e-9)
    return result.fill(sums.reduce((sum, value) => sum + value, 0) / total)
  }
  const [across, down] = [Math.ceil(width / 2), Math.ceil(height / 2)]
  const half = (values: Values) => reducedValues(values, width, height, across, down)
  const coarse = stretchedValues(spread(half(sums), half(weights), across, down), across, down, width, height)
  for (let at = 0; at < result.length; at++) result[at] = weights[at]! > 0.05 ? sums[at]! / weights[at]! : coarse[at]!
  for (let round = 0; round < rounds; round++) {
    for (let y = 0, at = 0; y < height; y++) {
      const [above, below] = [y ? -width : 0, y < height - 1 ? width : 0]
      for (let x = 0; x < width; x++, at++) {
        if (weights[at]! > 0.05) continue
        const [left, right] = [x ? -1 : 0, x < width - 1 ? 1 : 0]
        result[at] = (result[at + above]! + result[at + below]! + result[at + left]! + result[at + right]!) / 4
      }
    }
  }
  return result
}
