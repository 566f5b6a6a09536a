import type { Params } from '@/engine/compositor/types'

/** How a colour changes: three rows of factors for red, green and blue with what is added, all for values from 0 to 1. */
export type ColorMatrix = readonly [Row, Row, Row]
type Row = readonly [red: number, green: number, blue: number, added: number]

const rec709 = [0.2126, 0.7152, 0.0722] as const
const unchanged: ColorMatrix = [
  [1, 0, 0, 0],
  [0, 1, 0, 0],
  [0, 0, 1, 0],
]

/** First `one`, then `next`. */
function followedBy(one: ColorMatrix, next: ColorMatrix): ColorMatrix {
  const row = (factors: Row) =>
    [0, 1, 2, 3].map((column) =>
      one.reduce((sum, source, at) => sum + factors[at]! * source[column]!, column === 3 ? factors[3] : 0),
    ) as unknown as Row
  return [row(next[0]), row(next[1]), row(next[2])]
}

const each = (factors: readonly number[], added = 0): ColorMatrix =>
  unchanged.map((row, at) => [...row.slice(0, 3).map((value) => value * factors[at]!), added]) as unknown as ColorMatrix

/** Mixes every channel with `grey`, a weight for each source channel: 1 keeps the colour, 0 leaves the grey. */
const towards = (grey: readonly number[], share: number): ColorMatrix =>
  unchanged.map((row) => [
    ...grey.map((weight, at) => row[at]! * share + weight * (1 - share)),
    0,
  ]) as unknown as ColorMatrix

/** Turns colours around the grey axis and keeps how bright they look. */
function turned(degrees: number): ColorMatrix {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  const [r, g, b] = rec709
  return [
    [r + cos * (1 - r) - sin * r, g - cos * g - sin * g, b - cos * b + sin * (1 - b), 0],
    [r - cos * r + sin * 0.143, g + cos * (1 - g) + sin * 0.14, b - cos * b - sin * 0.283, 0],
    [r - cos * r - sin * (1 - r), g - cos * g + sin * g, b + cos * (1 - b) + sin * b, 0],
  ]
}

/** Everything of a tune that looks at one pixel alone. The same formula serves previews, results and the camera. */
export function tuneMatrix(values: Params): ColorMatrix {
  const { brightness = 0, contrast = 0, saturation = 0, hue = 0, warmth = 0 } = values
  const { colorRed = 0, colorGreen = 0, colorBlue = 0 } = values
  const [bright, strong, full] = [brightness, contrast, saturation].map((value) => 1 + value / 50) as [
    number,
    number,
    number,
  ]
  const steps: ColorMatrix[] = [
    each([bright, bright, bright]),
    each([strong, strong, strong], (1 - strong) / 2),
    towards(rec709, full),
    turned(hue * 3.6),
    each([1 + warmth / 250, 1, 1 - warmth / 250]),
    each([1 + colorRed / 100, 1 + colorGreen / 100, 1 + colorBlue / 100]),
  ]
  return steps.reduce(followedBy)
}
