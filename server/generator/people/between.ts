import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, product } from '@server/generator/pixels/values'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** Colours within a mask, carried on over its edge; where nothing of them reaches, the plane stays as it is. */
export function insideOut(plane: Values, mask: Values, width: number, height: number, spread: number): Values {
  const solid = mask.map((value) => smoothStep(value, 0.85, 0.99))
  const [sum, weight] = [product(plane, solid), solid].map((values) => blurred(values, width, height, spread))
  return plane.map((value, at) => (weight![at]! > reaches ? sum![at]! / weight![at]! : value))
}
const reaches = 0.01

/** How far a garment's colour is carried between strands, in sizes of the face. */
export const betweenSpread = 0.12
/** Hair and cloth of nearly the same tint can't be told apart. */
const leastTint = 0.2

/** What else is seen of the person beside a garment. */
interface Around {
  person: Values
  skin: Values
  hair: Values
}

/**
 * How much of the cloth is seen between strands of hair and in the soft edge beside it, beyond what the mask knows. Each
 * pixel there is a mixture of the cloth's colour and of what lies before it, and its tint tells how much of each.
 */
export function clothBetween(part: Picture, mask: Values, { person, skin, hair }: Around, unit: number): Values {
  const { width, height } = part
  const planes = planesOf(part)
  const tints = tintsOf(planes)
  const spread = unit * betweenSpread
  const near = blurred(
    mask.map((value) => smoothStep(value, 0.85, 0.99)),
    width,
    height,
    spread,
  )
  const colours = planes.map((plane) => insideOut(plane, mask, width, height, spread))
  const cloth = tintsOf(colours)
  const clothTint = tints.map((plane) => meanWithin(plane, mask))
  const shareOf = (at: number, from: readonly number[]) => {
    let [along, whole] = [0, 0]
    for (let index = 0; index < 3; index++) {
      const way = cloth[index]![at]! - from[index]!
      along += (tints[index]![at]! - from[index]!) * way
      whole += way * way
    }
    if (whole < leastTint ** 2) return 0
    // No part of a pixel is brighter than the pixel.
    return clamp(
      along / whole,
      0,
      Math.min(...planes.map((plane, index) => plane[at]! / (colours[index]![at]! + 0.02))),
    )
  }
  // Hair that hangs elsewhere tells whether it has the cloth's own tint.
  const hairTint = tints.map((plane) =>
    meanWithin(
      plane,
      hair.map((value, at) => value * smoothStep(near[at]!, 0.05, reaches)),
    ),
  )
  const isAlike = Math.hypot(...hairTint.map((value, index) => value - clothTint[index]!)) < leastTint
  /** What lies beside or before the cloth, apart on the person and behind them. */
  const besides = [0, 1].map((side) => {
    const weight = mask.map((value, at) =>
      near[at]! > reaches && Math.round(person[at]!) === side
        ? (1 - value) * smoothStep(shareOf(at, grey), 0.45, 0.2)
        : 0,
    )
    const amount = blurred(weight, width, height, spread)
    return { amount, tints: tints.map((plane) => blurred(product(plane, weight), width, height, spread)) }
  })
  return mask.map((value, at) => {
    const beside = besides[Math.round(person[at]!)]!
    const amount = beside.amount[at]!
    if (value > 0.97 || near[at]! <= reaches || amount < 0.05) return 0
    const share = shareOf(
      at,
      beside.tints.map((plane) => plane[at]! / amount),
    )
    // Beyond the person only the garment's own soft edge is cloth; skin can have its tint.
    const reach = Math.max(smoothStep(person[at]!, 0.3, 0.7), smoothStep(near[at]!, 0.15, 0.35))
    const sure =
      smoothStep(share, 0.06, 0.2) * reach * smoothStep(skin[at]!, 0.9, 0.5) * (isAlike ? 1 - person[at]! : 1)
    return Math.max(0, share * sure - value)
  })
}
const grey = [0, 0, 0]

const meanWithin = (values: Values, mask: Values): number =>
  values.reduce((sum, value, at) => sum + value * mask[at]!, 0) / (sumOf(mask) + 1e-3)

/** Colours without their brightness. */
function tintsOf(planes: Values[]): Values[] {
  const [red, green, blue] = planes as [Values, Values, Values]
  const mean = red.map((value, at) => (value + green[at]! + blue[at]!) / 3)
  return planes.map((plane) => plane.map((value, at) => value - mean[at]!))
}
