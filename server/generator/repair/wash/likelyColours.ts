import { seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { product, reducedValues } from '@server/generator/pixels/values'
import colours from '@server/generator/repair/wash/likelyColours.json'
import { sumOf } from '@/platform/numbers'

/** How far red and blue stand off the light, for each colour that the network knows. */
const palette = colours as [red: number, blue: number][]
/** The tap model sees a picture in so many cells along its longer side, each with so many features. */
const [cells, features] = [64, 256]

/** For each cell how likely each colour is; the values are logarithms. */
export interface Likely {
  width: number
  height: number
  colours: Values[]
}

/** What a thing looks like says much about its colour, also in grey. */
export async function likelyColoursOf(grey: Picture): Promise<Likely> {
  const seen = await seenIn(grey)
  const scale = cells / Math.max(grey.width, grey.height)
  const [width, height] = [grey.width, grey.height].map((side) => Math.ceil(side * scale - 1e-6)) as [number, number]
  const size = width * height
  const inCells = (values: Values) => reducedValues(values, grey.width, grey.height, width, height)
  const [light, squares] = [inCells(grey.red), inCells(product(grey.red, grey.red))]
  const mean = sumOf(light) / size
  const looks = new Float32Array(size * 4)
  for (let at = 0; at < size; at++) {
    const uneven = Math.sqrt(Math.max(0, squares[at]! - light[at]! ** 2)) * 4
    for (const [part, value] of [light[at]!, uneven, Math.floor(at / width) / (height - 1), mean].entries())
      looks[part * size + at] = value
  }
  const things = new Float32Array(size * features)
  for (let feature = 0; feature < features; feature++)
    for (let y = 0; y < height; y++) {
      const from = (feature * cells + y) * cells
      things.set(seen.features.subarray(from, from + width), feature * size + y * width)
    }
  const network = await sessions('likely-colours')
  const [answer] = await network({
    features: { data: things, shape: [1, features, height, width] },
    light: { data: looks, shape: [1, 4, height, width] },
  })
  return { width, height, colours: palette.map((_, index) => answer!.slice(index * size, (index + 1) * size)) }
}

/**
 * The colour that a place or a whole thing most likely has. The likeliest ones give the tint, all of them together its
 * strength: what may be anything stays pale.
 */
export function likeliest(logs: ArrayLike<number>): [red: number, blue: number] {
  const [sure, all] = [meanColour(logs, 0.5), meanColour(logs, 1)]
  const strength = Math.min(1, (1.45 * Math.hypot(...all)) / (Math.hypot(...sure) + 1e-4))
  return [sure[0] * strength, sure[1] * strength]
}

function meanColour(logs: ArrayLike<number>, heat: number): [red: number, blue: number] {
  const shares = sharesOf(logs, heat)
  const mean = (part: 0 | 1) => shares.reduce((sum, share, index) => sum + share * palette[index]![part], 0)
  return [mean(0), mean(1)]
}

const isSkin = palette.map(([r, b]) => r > 0.07 && b < -0.05 && b > -1.5 * r && b < -0.45 * r)

/** How likely it is that a place shows skin. */
export const shareOfSkin = (logs: ArrayLike<number>): number =>
  sharesOf(logs, 1).reduce((sum, share, index) => (isSkin[index] ? sum + share : sum), 0)

function sharesOf(logs: ArrayLike<number>, heat: number): number[] {
  let most = -Infinity
  for (let at = 0; at < logs.length; at++) most = Math.max(most, logs[at]!)
  const shares = Array.from(logs, (value) => Math.exp((value - most) / heat))
  const all = sumOf(shares)
  return shares.map((share) => share / all)
}
