export interface TextStyle {
  /** In pixels, for people who keep the usual text size. */
  size: number
  weight: number
  /** Drawn at 80 % of the surrounding text colour. */
  muted: boolean
}

const style = (size: number, weight: number, muted = false): TextStyle => ({ size, weight, muted })

/** The fifteen text styles; each is also the CSS class of its name. Their colour is that of the surface they stand on. */
export const textStyles = {
  textStyle01: style(32, 700),
  textStyle02: style(28, 700),
  textStyle03: style(24, 700), // page titles
  textStyle04: style(22, 600),
  textStyle05: style(20, 600),
  textStyle06: style(18, 600),
  textStyle07: style(22, 600), // header titles
  textStyle08: style(16, 500),
  textStyle09: style(14, 500, true),
  textStyle10: style(15, 400),
  textStyle11: style(14, 400), // body
  textStyle12: style(11, 400, true), // captions
  textStyle13: style(14, 500),
  textStyle14: style(11, 500),
  textStyle15: style(11, 500, true), // small labels
} as const satisfies Record<string, TextStyle>

/** A text size in pixels as one that follows the text size of the browser. */
export const rem = (pixels: number): string => `${pixels / 16}rem`

export type TextStyleName = keyof typeof textStyles
export const fontFamily = 'Lexend'
