import type { Params } from '@/engine/compositor/types'

/** How a colour changes: what red, green and blue take of each. */
export type ColorMatrix = readonly [Row, Row, Row]
type Row = readonly [red: number, green: number, blue: number]

const rec709 = [0.2126, 0.7152, 0.0722] as const
const unchanged: ColorMatrix = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]

/** First `one`, then `next`. */
function followedBy(one: ColorMatrix, next: ColorMatrix): ColorMatrix {
  const row = (factors: Row) =>
    [0, 1, 2].map((column) =>
      one.reduce((sum, source, at) => sum + factors[at]! * source[column]!, 0),
    ) as unknown as Row
  return [row(next[0]), row(next[1]), row(next[2])]
}

const each = (factors: readonly number[]): ColorMatrix =>
  unchanged.map((row, at) => row.map((value) => value * factors[at]!)) as unknown as ColorMatrix

/** Mixes every channel with `grey`, a weight for each source channel: 1 keeps the colour, 0 leaves the grey. */
const towards = (grey: readonly number[], share: number): ColorMatrix =>
  unchanged.map((row) => grey.map((weight, at) => row[at]! * share + weight * (1 - share))) as unknown as ColorMatrix

/** Turns colours around the grey axis and keeps how bright they look. */
function turned(degrees: number): ColorMatrix {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  const [r, g, b] = rec709
  return [
    [r + cos * (1 - r) - sin * r, g - cos * g - sin * g, b - cos * b + sin * (1 - b)],
    [r - cos * r + sin * 0.143, g + cos * (1 - g) + sin * 0.14, b - cos * b - sin * 0.283],
    [r - cos * r - sin * (1 - r), g - cos * g + sin * g, b + cos * (1 - b) + sin * b],
  ]
}

/** How a tune changes the colours of a pixel. The same formula serves previews and results. */
export function tuneMatrix(values: Params): ColorMatrix {
  const { saturation = 0, hue = 0, warmth = 0, colorRed = 0, colorGreen = 0, colorBlue = 0 } = values
  const steps: ColorMatrix[] = [
    towards(rec709, 1 + saturation / 50),
    turned(hue * 3.6),
    each([1 + warmth / 250, 1, 1 - warmth / 250]),
    each([1 + colorRed / 100, 1 + colorGreen / 100, 1 + colorBlue / 100]),
  ]
  return steps.reduce(followedBy)
}
