/** A colour as 0xAARRGGBB, the form in which palettes, stored documents and remote layouts hold it. */
export type Argb = number

/**
 * `alpha` runs from 0 to 1 and replaces the old one: 0.1 on 0xff004bb0 gives 26, so 0x1a004bb0.
 * The shift can make the number negative; `>>> 0` makes it positive again.
 */
export const withAlpha = (color: Argb, alpha: number): Argb =>
  ((Math.round(alpha * 255) << 24) | (color & 0xffffff)) >>> 0

/** The colour as CSS reads it. */
export function cssColor(color: Argb): string {
  const rgb = (color & 0xffffff).toString(16).padStart(6, '0')
  // `>>` would give -1 for an opaque colour. CSS wants the alpha last: 0x1a004bb0 becomes
  // #004bb01a.
  const alpha = color >>> 24
  return alpha === 255 ? `#${rgb}` : `#${rgb}${alpha.toString(16).padStart(2, '0')}`
}

/**
 * Alpha is left out, so luminance and contrast treat a translucent colour as opaque.
 */
const channels = (color: Argb) => [(color >> 16) & 255, (color >> 8) & 255, color & 255] as const

/** Relative luminance, 0 for black to 1 for white. */
export function luminance(color: Argb): number {
  const [red, green, blue] = channels(color).map((value) => {
    const share = value / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

const black: Argb = 0xff000000
const white: Argb = 0xffffffff

/** Black or white, whichever reads better on `background`. */
export const contrastingInk = (background: Argb): Argb => ((luminance(background) + 0.05) ** 2 > 0.0525 ? black : white)

function contrast(one: Argb, other: Argb): number {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  // From 1 for equal colours to 21 for black and white, in whichever order they are passed.
  return (light + 0.05) / (dark + 0.05)
}

/** `color`, made lighter or darker in up to 20 steps until it can be read on `background`. */
export function ensureContrast(color: Argb, background: Argb): Argb {
  if (contrast(color, background) >= 4.5) return color
  const [hue, saturation, lightness] = toHsl(color)
  const darker = contrastingInk(background) === black
  let result = color
  // Each step starts from the first lightness again. Step 20 is pure black or white, the better of
  // the two, which reaches 4.5 on any ground. Blue on black: step 7 falls short at 4.3, step 8 has
  // lightness 0.7 and gives 0xff6666ff at 4.9.
  for (let step = 1; step <= 20; step++) {
    const share = step / 20
    result = fromHsl(hue, saturation, darker ? lightness * (1 - share) : lightness + (1 - lightness) * share, color)
    if (contrast(result, background) >= 4.5) break
  }
  return result
}

function toHsl(color: Argb): [number, number, number] {
  const [red, green, blue] = channels(color).map((value) => value / 255) as [number, number, number]
  const high = Math.max(red, green, blue)
  const low = Math.min(red, green, blue)
  const lightness = (high + low) / 2
  const range = high - low
  // A grey has no hue; leaving here also keeps black and white from dividing by zero below.
  if (range === 0) return [0, 0, lightness]
  const saturation = range / (1 - Math.abs(2 * lightness - 1))
  // The hue in sixths of the circle, from 0 to below 6; adding 6 keeps reds with more blue than
  // green from going negative.
  const sixth =
    high === red
      ? ((green - blue) / range + 6) % 6
      : high === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4
  return [sixth, saturation, lightness]
}

function fromHsl(sixth: number, saturation: number, lightness: number, alphaOf: Argb): Argb {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const place = (offset + sixth * 2) % 12
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))))
  }
  return ((alphaOf & 0xff000000) | (channel(0) << 16) | (channel(8) << 8) | channel(4)) >>> 0
}
