import { type ColourFit, colourWindows, type Planes } from '@/engine/vision/trained/colourFit'

/**
 * The values that agree best with the `wanted` ones, each as much as its weight says, while everywhere they are linear
 * functions of the colours nearby. `fitted` writes such values as functions of the full picture's colours.
 */
export async function solvedByColours(
  guide: Planes,
  wanted: Float32Array,
  weights: Float32Array,
  rounds: number,
  breathe: () => Promise<void>,
): Promise<{ solved: Float32Array; fitted(values: Float32Array): ColourFit }> {
  const fitted = colourWindows(guide, 2, 1e-5)
  const restOf = (values: Float32Array) => {
    const [red, green, blue, base] = fitted(values).factors
    for (let at = 0; at < values.length; at++)
      base[at] =
        values[at]! -
        red[at]! * guide.red[at]! -
        green[at]! * guide.green[at]! -
        blue[at]! * guide.blue[at]! -
        base[at]!
    return base
  }
  return { solved: await solve(weights, wanted, restOf, rounds, breathe), fitted }
}

/** Conjugate gradients: finds the values that agree with what is known and leave the least rest everywhere else. */
async function solve(
  weights: Float32Array,
  wanted: Float32Array,
  restOf: (values: Float32Array) => Float32Array,
  rounds: number,
  breathe: () => Promise<void>,
): Promise<Float32Array> {
  const applied = (values: Float32Array) => {
    const rest = restOf(values)
    for (let at = 0; at < rest.length; at++) rest[at]! += weights[at]! * values[at]!
    return rest
  }
  const eased = (values: Float32Array) => {
    const result = new Float32Array(values.length)
    for (let at = 0; at < result.length; at++) result[at] = values[at]! / (1 + weights[at]!)
    return result
  }

  const result = wanted.slice()
  const missing = applied(result).map((value, at) => weights[at]! * wanted[at]! - value)
  let step = eased(missing)
  let left = dot(missing, step)
  const enough = left * 1e-5
  for (let round = 0; round < rounds && left > enough; round++) {
    await breathe()
    const change = applied(step)
    const length = left / dot(step, change)
    for (let at = 0; at < result.length; at++) {
      result[at]! += length * step[at]!
      missing[at]! -= length * change[at]!
    }
    const next = eased(missing)
    const before = left
    left = dot(missing, next)
    for (let at = 0; at < next.length; at++) next[at]! += (left / before) * step[at]!
    step = next
  }
  return result
}

function dot(one: Float32Array, other: Float32Array): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += one[at]! * other[at]!
  return sum
}
