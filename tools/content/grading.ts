import { clamp } from '@/platform/numbers'

type Colour = readonly [number, number, number]

/** How a look treats colours. What is absent changes nothing; lightness and colour run as the eye sees them. */
export interface Grading {
  readonly exposure?: number
  readonly contrast?: number
  /** How far black rises, and white sinks. */
  readonly fade?: number
  readonly soft?: number
  /** Much or little colour, from -1. */
  readonly colour?: number
  /** Towards yellow, or below 0 towards blue; towards red, or below 0 towards green. */
  readonly warm?: number
  readonly rose?: number
  /** Tints dark and light parts: a hue in degrees, and how much of it. */
  readonly shadows?: readonly [hue: number, amount: number]
  readonly lights?: readonly [hue: number, amount: number]
  /** Turns a family of colours by degrees, and gives it more or less colour. */
  readonly greens?: readonly [turn: number, colour: number]
  readonly blues?: readonly [turn: number, colour: number]
  /** Black and white: how light each channel becomes, together 1. */
  readonly grey?: Colour
}

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
const signal = (light: number) => (light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055)

/** Lightness, green to red, and blue to yellow, evenly as seen. */
function seen([r, g, b]: Colour): Colour {
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ]
}

function lightOf([lightness, a, b]: Colour): Colour {
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ]
}

const degrees = Math.PI / 180
/** How near a hue is to another one: 1 at it, 0 from `width` degrees away. */
const near = (hue: number, middle: number, width: number) => {
  const away = Math.abs(((hue - middle + 540) % 360) - 180)
  return away >= width ? 0 : (1 + Math.cos((away / width) * Math.PI)) / 2
}

/** What a look makes of a colour; all channels run from 0 to 1. */
export function gradedColour(colour: Colour, grading: Grading): Colour {
  const { exposure = 0, contrast = 0, fade = 0, soft = 0, warm = 0, rose = 0, shadows, lights, grey } = grading
  const light = colour.map(linear) as unknown as Colour
  const mixed = grey ? light.reduce((sum, value, at) => sum + value * grey[at]!, 0) : 0
  let [lightness, a, b] = seen(grey ? [mixed, mixed, mixed] : light)
  const hue = (Math.atan2(b, a) / degrees + 360) % 360
  const chroma = Math.hypot(a, b)
  // Every skin has nearly the same hue: what turns or strengthens colours keeps mostly away from it.
  const skin = near(hue, 55, 40) * clamp(chroma / 0.02)
  const free = 1 - 0.7 * skin

  lightness += exposure * lightness * (1 - lightness) * 2
  lightness += contrast * 4 * lightness * (1 - lightness) * (lightness - 0.55)
  const [green, blue] = [near(hue, 135, 55), near(hue, 250, 60)]
  const { greens = [0, 0], blues = [0, 0] } = grading
  const turn = (green * greens[0] + blue * blues[0]) * free
  const full = (1 + (grading.colour ?? 0) * free) * (1 + green * greens[1] * free) * (1 + blue * blues[1] * free)
  a = Math.cos((hue + turn) * degrees) * chroma * full
  b = Math.sin((hue + turn) * degrees) * chroma * full

  // Pure black and white have no colour. A look that lifts its blacks tints them.
  const room = clamp(4 * lightness * (1 - lightness))
  a += rose * room * (1 - 0.5 * skin)
  b += warm * room * (1 - 0.5 * skin)
  const tint = ([angle, amount]: readonly [number, number], share: number) => {
    a += Math.cos(angle * degrees) * amount * share * (1 - 0.8 * skin)
    b += Math.sin(angle * degrees) * amount * share * (1 - 0.8 * skin)
  }
  if (shadows) tint(shadows, (1 - lightness) ** 1.5 * (fade > 0 ? 1 : room))
  if (lights) tint(lights, lightness ** 2 * room)
  lightness = fade + lightness * (1 - fade - soft)

  // A colour that no screen has keeps its lightness and loses colour.
  let [least, most] = [0, 1]
  const at = (share: number) => lightOf([lightness, a * share, b * share])
  const fits = (share: number) => at(share).every((value) => value > -0.0005 && value < 1.0005)
  if (!fits(1)) {
    for (let step = 0; step < 12; step++) {
      const middle = (least + most) / 2
      if (fits(middle)) least = middle
      else most = middle
    }
  } else least = 1
  return at(least).map((value) => signal(clamp(value))) as unknown as Colour
}
