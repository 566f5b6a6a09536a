import { type Planes, softMeans } from '@/engine/vision/trained/colourFit'

/** The colours around every place on one side of an edge: their mean, and how they vary together. */
export interface Side {
  /** How much of that side is near enough to tell, from 0 to 1. */
  near: Float32Array
  mean: readonly Float32Array[]
  /** Red with red, green and blue, then green with green and blue, then blue with blue. */
  spread: readonly Float32Array[]
}

/** Colours vary at least this much. */
const grain = 0.0008
/** Shares of a mixture are tried in so many steps. */
const steps = 10

/** `weights` say how much each pixel belongs to the side. */
export function sideOf({ width, height, red, green, blue }: Planes, weights: Float32Array, reach: number): Side {
  const soft = (values: Float32Array) => softMeans(values, width, height, reach)
  const near = soft(weights)
  const meanOf = (value: (at: number) => number) => {
    const sums = soft(weights.map((weight, at) => (weight ? weight * value(at) : 0)))
    for (let at = 0; at < sums.length; at++) sums[at]! /= near[at]! + 1e-6
    return sums
  }
  const planes = [red, green, blue]
  const mean = planes.map((plane) => meanOf((at) => plane[at]!))
  const spread = planes.flatMap((one, first) =>
    planes.slice(first).map((other, step) => {
      const products = meanOf((at) => one[at]! * other[at]!)
      for (let at = 0; at < products.length; at++) products[at]! -= mean[first]![at]! * mean[first + step]![at]!
      return products
    }),
  )
  return { near, mean, spread }
}

/**
 * How far the colour of a place lies from what both sides give when they mix, in deviations squared, and how much such
 * mixtures vary.
 */
function distance({ red, green, blue }: Planes, at: number, one: Side, other: Side, share: number): [number, number] {
  const rest = 1 - share
  const x = red[at]! - one.mean[0]![at]! * share - other.mean[0]![at]! * rest
  const y = green[at]! - one.mean[1]![at]! * share - other.mean[1]![at]! * rest
  const z = blue[at]! - one.mean[2]![at]! * share - other.mean[2]![at]! * rest
  const mixed = (index: number) => one.spread[index]![at]! * share + other.spread[index]![at]! * rest
  const [rr, gg, bb] = [mixed(0) + grain, mixed(3) + grain, mixed(5) + grain]
  const [rg, rb, gb] = [mixed(1), mixed(2), mixed(4)]
  const [first, second, third] = [gg * bb - gb * gb, rb * gb - rg * bb, rg * gb - rb * gg]
  const volume = rr * first + rg * second + rb * third
  const squares = first * x * x + (rr * bb - rb * rb) * y * y + (rr * gg - rg * rg) * z * z
  const products = second * x * y + third * x * z + (rg * rb - rr * gb) * y * z
  return [(squares + 2 * products) / volume, volume]
}

/** How little the colour of a place fits a side: around 3 is usual, above 10 it is strange. */
export const strangeness = (colours: Planes, at: number, side: Side): number => distance(colours, at, side, side, 1)[0]

/** How much more likely the colour of a place is on one side than on the other one, as the double logarithm. */
export function evidence(colours: Planes, at: number, one: Side, other: Side): number {
  const [near, small] = distance(colours, at, one, one, 1)
  const [away, large] = distance(colours, at, other, other, 1)
  return away + Math.log(large) - near - Math.log(small)
}

/** How unlikely it is that so much of one side and else the other one gives the colour of a place, as the double logarithm. */
export function unlikeliness(colours: Planes, at: number, one: Side, other: Side, share: number): number {
  const [away, volume] = distance(colours, at, one, other, share)
  return away + Math.log(volume)
}

/** How much of one side is in the colour of a place, from 0 to 1: the likeliest mixture. */
export function shareOfSide(colours: Planes, at: number, one: Side, other: Side): number {
  let [likeliest, best] = [0, Infinity]
  for (let step = 0; step <= steps; step++) {
    const cost = unlikeliness(colours, at, one, other, step / steps)
    if (cost < best) [likeliest, best] = [step / steps, cost]
  }
  return likeliest
}
