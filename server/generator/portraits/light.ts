import type { Lamp } from '@server/generator/people/lighting'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, curveOf, luminanceOf, onCurve, statisticsOf } from '@server/generator/pixels/values'
import type { Sitter } from '@server/generator/portraits/sitter'
import { meanInside } from '@server/generator/portraits/strokes'
import type { Daylight } from '@server/generator/scenes/daylight'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface SceneLight {
  /** What fills the shadows. */
  fill: Colour
  lamps: readonly Lamp[]
  /** How much of the lamps' light comes from all around, as under an open sky. */
  soft?: number
}

/** What leaves throw back makes everybody look ill. */
export const withoutLeaves = ([red, green, blue]: Colour): Colour => [red, Math.min(green, (red + blue) / 2), blue]

/** People are lit a little kinder than the land around them: a blue or orange face pleases nobody. */
export function daylightOn({ time, sun, ambient, sunSide }: Daylight, exposure = 1): SceneLight {
  const soften = (seen: Colour, share: number, power: number): Colour => {
    const colour = withoutLeaves(seen)
    const mean = (colour[0] + colour[1] + colour[2]) / 3
    return scaled(mixed([1, 1, 1], scaled(colour, 1 / mean), share), power)
  }
  // By day a place changes how bright somebody is, and hardly their colours.
  const [shade, shine] = time === 'day' ? [0.2, 0.3] : [0.42, 0.55]
  const power = { dawn: 1.16, day: 1.22, sunset: 1.14, dusk: 0.92, night: 0.74 }[time] * exposure
  const height = { dawn: 0.3, day: 0.55, sunset: 0.28, dusk: 0.35, night: 0.4 }[time]
  return {
    // At night there is no sky to soften the shadows.
    soft: time === 'night' ? 0.2 : 0.45,
    fill: soften(ambient, shade, 0.52 * power),
    lamps: [{ from: [sunSide < 0 ? -0.68 : 0.68, height, 0.5], colour: soften(sun, shine, 1), power: 0.78 * power }],
  }
}

/** The daylight of a place as its picture shows it: bright parts are what shines, and most of it on one side. */
export function lightIn(view: Picture, daylight: Daylight): Daylight {
  const { width } = view
  const light = luminanceOf(view)
  const bright = light.toSorted()[Math.floor(light.length * 0.85)]!
  const planes = planesOf(view)
  const mean = (mask: Values) => planes.map((plane) => statisticsOf(plane, mask).mean) as unknown as Colour
  const lamps = light.map((value) => smoothStep(value, bright - 0.04, bright + 0.04))
  const aside = statisticsOf(
    light.map((_, at) => (at % width) / width - 0.5),
    lamps,
  ).mean
  return {
    ...daylight,
    ambient: mean(light.map(() => 1)),
    sun: mean(lamps),
    sunSide: aside,
  }
}

/** Nobody is as bright before an evening sky as at noon. */
export function exposureOf(view: Picture): number {
  const light = luminanceOf(view).sort()
  return mix(1, clamp(light[Math.floor(light.length * 0.85)]! / 0.66, 0.5, 1.08), 0.55)
}

/**
 * The person in the light of the new scene. Light adds up in squares of the colour values, near enough to what eyes and
 * cameras do. The photo's own broad light is evened out half of the way first, or two suns would shine.
 */
export function litBy({ picture, face, depth, hair }: Sitter, { fill, lamps, soft = 0 }: SceneLight): Picture {
  const { width, height } = picture
  const alpha = picture.alpha!
  const light = luminanceOf(picture)
  const broad = meanInside(light, alpha, width, height, face.size * 0.3)
  const inside = blurred(alpha, width, height, face.size * 0.03)
  // The edge of the face's mesh would show as a ring on forehead and jaw.
  const heights = blurred(depth, width, height, face.size * 0.075)
  // Slopes over a few pixels: wide blurs are straight between their own coarse steps.
  const step = Math.max(1, Math.round(face.size * 0.03))
  const usual = meanOf(light, alpha)
  // A single lamp shines on black hair and leather, an open sky does not.
  const sheen = 0.015 * (1 - soft) ** 2
  const rays = lamps.map(({ from, colour, power }) => {
    const length = Math.hypot(...from)
    return { x: from[0] / length, y: from[1] / length, z: from[2] / length, colour: scaled(colour, power) }
  })
  const planes = planesOf(picture)
  const result = planes.map(() => new Float32Array(light.length))
  for (let y = 0; y < height; y++) {
    const [above, below] = [Math.max(0, y - step) * width, Math.min(height - 1, y + step) * width]
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (alpha[at]! < 0.003) continue
      const row = at - x
      const across = (heights[row + Math.max(0, x - step)]! - heights[row + Math.min(width - 1, x + step)]!) / step / 2
      const up = (heights[below + x]! - heights[above + x]!) / step / 2
      const length = Math.sqrt(across * across + up * up + 1)
      const level = mix(1, clamp((usual + 0.12) / (broad[at]! + 0.12), 0.85, 1.35), 0.45)
      // Black hair is no shadow.
      const even = mix(level, Math.min(1, level), hair[at]!)
      const edge = smoothStep(inside[at]!, 0.97, 0.6) * 0.5
      let [red, green, blue] = fill
      let [redRim, greenRim, blueRim] = [0, 0, 0]
      for (const { x: lx, y: ly, z: lz, colour } of rays) {
        const shine = mix(clamp(((across * lx + up * ly + lz) / length + 0.35) / 1.35) ** 1.3, 0.66, soft)
        const rim = edge * clamp(across * lx + up * ly * 0.5)
        red += colour[0] * shine
        green += colour[1] * shine
        blue += colour[2] * shine
        redRim += colour[0] * rim
        greenRim += colour[1] * rim
        blueRim += colour[2] * rim
      }
      const seen = (index: number, lamp: number, rim: number) => {
        const own = (planes[index]![at]! * even) ** 2
        result[index]![at] = rolledOff(Math.sqrt(own * lamp + rim * (sheen + own)))
      }
      seen(0, red, redRim)
      seen(1, green, greenRim)
      seen(2, blue, blueRim)
    }
  }
  return { ...picture, red: result[0]!, green: result[1]!, blue: result[2]! }
}

/** White shirts keep their folds in the sun. */
const rolledOff = (value: number): number => (value < 0.8 ? value : 1 - 0.2 * Math.exp((0.8 - value) / 0.2))

function meanOf(values: Float32Array, alpha: Float32Array): number {
  let [sum, count] = [0, 1e-6]
  for (let at = 0; at < values.length; at += 7) {
    if (alpha[at]! < 0.9) continue
    sum += values[at]!
    count++
  }
  return sum / count
}

/** Paint needs light: a face from a dim room comes near to how bright its own colour is by day. */
export function byDay({ picture, skin }: Sitter): Picture {
  const light = luminanceOf(picture)
  const tones = light.filter((_, at) => skin[at]! > 0.9).sort()
  const middle = clamp(tones[tones.length >> 1] ?? 0.6, 0.1, 0.9)
  const wanted = mix(middle, middle < 0.35 ? 0.48 : 0.68, 0.6)
  const power = clamp(Math.log(wanted) / Math.log(middle), 0.5, 1)
  // What shines already stays as it is.
  const bend = curveOf((value) => mix(value ** power, value, smoothStep(value, middle, middle + 0.3)))
  return mapPlanes(picture, (plane) =>
    plane.map((value, at) => {
      const bright = onCurve(bend, light[at]!)
      // Shadows that are lit show less colour than the same numbers made larger.
      return clamp(bright + (value - light[at]!) * Math.sqrt((bright + 0.01) / (light[at]! + 0.01)))
    }),
  )
}

/** Where the middle of the skin lies in prints and drawings: light enough for eyes and mouth to stand out on it. */
const printedSkin = 0.5

/**
 * For prints and drawings: every person gets the same range from dark to light, whatever the photo was like, the broad
 * shadow over half a face goes, and skin of any colour has room for darker lines and lighter paper.
 */
export function evened({ picture, face, skin }: Sitter): Picture {
  const { width, height } = picture
  const alpha = picture.alpha!
  const light = luminanceOf(picture)
  const sorted = light.filter((_, at) => alpha[at]! > 0.9).sort()
  const [low, high] = [0.03, 0.97].map((part) => sorted[Math.floor(part * (sorted.length - 1))] ?? part) as [
    number,
    number,
  ]
  const range = Math.max(0.15, high - low)
  const broad = meanInside(light, alpha, width, height, face.size * 0.3)
  const even = light.map((value, at) =>
    clamp((value - low) / range + (0.42 - (broad[at]! - low) / range) * 0.45, 0.004, 1),
  )
  const tones = even.filter((_, at) => skin[at]! > 0.9).sort()
  const middle = clamp(tones[tones.length >> 1] ?? printedSkin, 0.1, 0.9)
  const bend = curveOf((value) => value ** clamp(Math.log(printedSkin) / Math.log(middle), 0.45, 1.1))
  const gains = even.map((value, at) => onCurve(bend, value) / Math.max(0.02, light[at]!))
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value * gains[at]!)))
}
