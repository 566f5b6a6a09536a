export type Colour = readonly [number, number, number]

/** A triple out of each channel of another one. */
export const each = (colour: Colour, change: (value: number, channel: 0 | 1 | 2) => number): Colour => [
  change(colour[0], 0),
  change(colour[1], 1),
  change(colour[2], 2),
]

export const linear = (value: number): number => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
export const signal = (light: number): number =>
  light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055

/** A colour as the eye orders it (Oklab): how light, how far towards red from green, and towards yellow from blue. */
export interface Seen {
  readonly light: number
  readonly red: number
  readonly yellow: number
}

export const seen = ([r, g, b]: Colour): Seen => {
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  return {
    light: 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    red: 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    yellow: 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  }
}

export const lightOf = ({ light, red, yellow }: Seen): Colour => {
  const l = (light + 0.3963377774 * red + 0.2158037573 * yellow) ** 3
  const m = (light - 0.1055613458 * red - 0.0638541728 * yellow) ** 3
  const s = (light - 0.0894841775 * red - 1.291485548 * yellow) ** 3
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ]
}

export const strengthOf = ({ red, yellow }: Seen): number => Math.hypot(red, yellow)
/** In degrees. */
export const hueOf = ({ red, yellow }: Seen): number => (Math.atan2(yellow, red) * 180) / Math.PI

/** 1 at a hue, falling to 0 where it is `width` degrees away. */
export function near(hue: number, middle: number, width: number): number {
  const away = Math.abs(((((middle - hue) % 360) + 540) % 360) - 180)
  return away >= width ? 0 : (1 + Math.cos((away / width) * Math.PI)) / 2
}
