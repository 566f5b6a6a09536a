import { resized } from '@/engine/vision/sampling'
import { colourWindows, placesBetween, planesOf, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'

/**
 * Better light as a smooth field of colour matrices over the picture, `side` × `side` of them, top row first. Each has
 * twelve numbers: for red, green and blue the factors of the old red, green and blue, and what is added. Colours count
 * from 0 to 1.
 */
export interface LightField {
  side: number
  matrices: Float32Array
}

/** What suits most photos; at full strength warm light turns yellow. */
export const usualStrength = 0.7

const side = 128
const reach = 8
const smoothness = 4e-4

export async function lightOf(picture: Pixels, sessions: Sessions): Promise<LightField> {
  const model = await sessions('retouching-128')
  const small = planesOf(resized(picture, side, side))
  const before = [small.red, small.green, small.blue]
  const data = new Float32Array(side * side * 3)
  for (let at = 0; at < data.length; at++) data[at] = before[at % 3]![Math.floor(at / 3)]!
  const [answer] = await model({ x: { data, shape: [1, side, side, 3] } })

  const fitted = colourWindows(small, reach, smoothness)
  const matrices = new Float32Array(side * side * 12)
  for (const channel of [0, 1, 2] as const) {
    const better = Float32Array.from(before[channel]!, (_, at) => answer![at * 3 + channel]!)
    // Even surfaces tell nothing about contrast: there the colour is multiplied.
    const means = windowMeans(before[channel]!, side, side, reach)
    const factor = windowMeans(better, side, side, reach).map((value, at) => (value + 0.02) / (means[at]! + 0.02))
    const { factors } = fitted(better, { channel, factor })
    for (const [part, plane] of factors.entries())
      for (let at = 0; at < plane.length; at++) matrices[at * 12 + channel * 4 + part] = plane[at]!
  }
  return { side, matrices }
}

/** `strength` from 0 to 1: how far the colours go towards the better light. */
export function lit(picture: Pixels, { side, matrices }: LightField, strength = usualStrength): Pixels {
  const { width, height, data } = picture
  const result = new Uint8ClampedArray(data)
  const across = placesBetween(width, side)
  const down = placesBetween(height, side)
  const row = new Float32Array(side * 12)
  for (let y = 0, at = 0; y < height; y++) {
    const [upper, lower, ty] = [down.first[y]! * side * 12, down.second[y]! * side * 12, down.share[y]!]
    for (let part = 0; part < row.length; part++)
      row[part] = matrices[upper + part]! * (1 - ty) + matrices[lower + part]! * ty
    for (let x = 0; x < width; x++, at += 4) {
      const [left, right, tx] = [across.first[x]! * 12, across.second[x]! * 12, across.share[x]!]
      const [r, g, b] = [data[at]!, data[at + 1]!, data[at + 2]!]
      for (let channel = 0; channel < 3; channel++) {
        const [one, other] = [left + channel * 4, right + channel * 4]
        const before = row[one]! * r + row[one + 1]! * g + row[one + 2]! * b + row[one + 3]! * 255
        const after = row[other]! * r + row[other + 1]! * g + row[other + 2]! * b + row[other + 3]! * 255
        const old = data[at + channel]!
        result[at + channel] = old + (before + (after - before) * tx - old) * strength
      }
    }
  }
  return { width, height, data: result }
}
