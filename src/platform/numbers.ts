export const clamp = (value: number, low = 0, high = 1): number => Math.min(high, Math.max(low, value))

export const mix = (from: number, to: number, share: number): number => from + (to - from) * share

/** Rises from 0 to 1 between `low` and `high`, without a corner at either end; where `low` is the larger one it falls. */
export function smoothStep(value: number, low = 0, high = 1): number {
  const share = clamp((value - low) / (high - low))
  return share * share * (3 - 2 * share)
}

export function sumOf(values: ArrayLike<number>): number {
  let sum = 0
  for (let at = 0; at < values.length; at++) sum += values[at]!
  return sum
}
