import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** The six different places of a symmetric matrix. */
export const pairs = [
  [0, 0],
  [1, 1],
  [2, 2],
  [0, 1],
  [0, 2],
  [1, 2],
] as const

/**
 * A firm mask as soft as the picture is there: in each neighbourhood the mix of red, green and blue that tells inside from
 * outside says how far a pixel belongs to each. `trust` says how far the mask is to be believed. `reach` is in pixels,
 * `tolerance` the difference of colours that counts as none.
 */
export function feathered(picture: Picture, mask: Values, trust: Values, reach: number, tolerance: number): Values {
  const { width, height } = picture
  const step = Math.max(1, Math.floor(reach / 3))
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const near = (plane: Values) => blurred(reducedValues(plane, width, height, w, h), w, h, reach / step)
  const planes = planesOf(picture)
  const weights = near(trust)
  const mean = (plane: Values) => near(product(plane, trust)).map((sum, at) => sum / (weights[at]! + 1e-4))
  const believed = planes.map((plane) => product(plane, trust))
  const over = (sum: Values) => sum.map((value, at) => value / (weights[at]! + 1e-4))
  const [level, ...means] = [mask, ...planes].map(mean) as [Values, Values, Values, Values]
  const squares = pairs.map(([one, other]) => over(near(product(believed[one]!, planes[other]!))))
  const joint = believed.map((plane) => over(near(product(plane, mask))))
  const slopes = [0, 1, 2, 3].map(() => new Float32Array(w * h)) as [Values, Values, Values, Values]
  for (let at = 0; at < level.length; at++) {
    const spread = pairs.map(
      ([one, other], index) =>
        squares[index]![at]! - means[one]![at]! * means[other]![at]! + (one === other ? tolerance ** 2 : 0),
    )
    const slope = solved(
      spread,
      joint.map((plane, index) => plane[at]! - means[index]![at]! * level[at]!),
    )
    for (let index = 0; index < 3; index++) slopes[index]![at] = slope[index]!
    slopes[3][at] = level[at]! - slope.reduce((sum, value, index) => sum + value * means[index]![at]!, 0)
  }
  const [r, g, b, base] = slopes.map((plane) =>
    stretchedValues(blurred(plane, w, h, (0.5 * reach) / step), w, h, width, height),
  ) as [Values, Values, Values, Values]
  return base.map((value, at) =>
    clamp(value + r[at]! * picture.red[at]! + g[at]! * picture.green[at]! + b[at]! * picture.blue[at]!),
  )
}

/** Solves three equations whose matrix is symmetric; `pairs` tells the order of its places. */
export function solved(matrix: number[], [x, y, z]: number[]): [number, number, number] {
  const [a, b, c, d, e, f] = matrix as [number, number, number, number, number, number]
  const [first, second, third] = [b * c - f * f, e * f - d * c, d * f - b * e]
  const whole = a * first + d * second + e * third
  return [
    (first * x! + second * y! + third * z!) / whole,
    (second * x! + (a * c - e * e) * y! + (d * e - a * f) * z!) / whole,
    (third * x! + (d * e - a * f) * y! + (a * b - d * d) * z!) / whole,
  ]
}
