import { type Colour, emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, type Noise, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { curveOf, onCurve, stretchedValues } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import { paintEarth } from '@server/generator/scenes/earth'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How a scene is looked at; lengths are in pixels, the horizon is a row and may lie outside. */
export interface View {
  width: number
  height: number
  focal: number
  horizon: number
}

/** Paints the whole picture as sky, with clouds that drift by `seconds`. Below the horizon it is the haze. */
export function paintSky(picture: Picture, view: View, daylight: Daylight, seed: number, seconds = 0): void {
  const { width, height } = picture
  // Air has no fine detail: large pictures get it from a copy of half the size.
  const step = width > 600 ? 2 : 1
  const rows = Math.max(2, Math.min(height, Math.ceil(view.horizon) + 2))
  const air = emptyPicture(Math.ceil(width / step), Math.ceil(rows / step))
  const { focal, horizon } = view
  paintAir(
    air,
    { width: air.width, height: air.height, focal: focal / step, horizon: horizon / step },
    daylight,
    seed,
    seconds,
  )
  const planes = planesOf(picture)
  for (const [index, plane] of planesOf(air).entries()) {
    const large = step === 1 ? plane : stretchedValues(plane, air.width, air.height, width, rows)
    planes[index]!.set(large.subarray(0, width * rows))
    const last = large.subarray(width * (rows - 1), width * rows)
    for (let y = rows; y < height; y++) planes[index]!.set(last, y * width)
  }
  if (daylight.stars > 0) scatterStars(picture, horizon, daylight.stars, seed)
  if (daylight.airless) {
    const side = daylight.sunSide < 0 ? 0.68 : 0.3
    paintEarth(picture, side * width - seconds * focal * 0.002, horizon * 0.36, Math.min(width, height) * 0.085, seed)
  }
}

/** Half the sine of the angle that the moon takes up. */
const moonReach = 0.014

/** The dark plains that everybody knows, on a bright disc. */
const moonFace = (noise: Noise, side: number, up: number): number =>
  mix(0.74, 1, smoothStep(layered(noise, side * 70, up * 70, 3), 0.38, 0.58))

function paintAir(picture: Picture, view: View, daylight: Daylight, seed: number, seconds: number): void {
  const noise = noiseFrom(seed)
  const { width, height, focal, horizon } = view
  const sunX = Math.sin(daylight.sunSide)
  const sunY = Math.cos(daylight.sunSide)
  const sunZ = Math.tan(daylight.sunHeight)
  const sunLength = Math.hypot(sunX, sunY, sunZ)
  const night = daylight.time === 'night'
  const { middle, zenith, sun, ambient } = daylight
  // All that depends on the way to the sun only, by the sine of half the angle to it.
  const around = (work: (angle: number) => number) => curveOf((half) => work(Math.asin(half) * 2))
  // The glow lies along the horizon while the sun is low and around the sun itself when it is high.
  const glows = around((angle) => Math.exp(-angle * (night ? 5 : 2.6)) * (night ? 0.35 : 0.75) * 0.5)
  const lights = around(
    (angle) =>
      smoothStep(angle, night ? 0.028 : 0.024, night ? 0.025 : 0.016) *
        (daylight.clouds < 0.6 ? (night ? 0.72 : 1) : 0.15) +
      Math.exp(-angle * 22) * (night ? 0.25 : 0.6),
  )
  const edges = around((angle) => Math.exp(-angle * 2.2))
  for (let y = 0; y < height; y++) {
    const up = (horizon - y) / focal
    for (let x = 0; x < width; x++) {
      const side = (x - width / 2) / focal
      const length = Math.sqrt(1 + side * side + up * up)
      const elevation = up / length
      const near = (side * sunX + sunY + up * sunZ) / (length * sunLength)
      const half = Math.sqrt(Math.max(0, (1 - near) / 2))
      const low = 1 - smoothStep(elevation, 0, 0.24)
      const high = smoothStep(elevation, 0.12, 0.75)
      const glow = onCurve(glows, half)
      const light = onCurve(lights, half) * (night && half < moonReach ? moonFace(noise, side, up) : 1)
      let r = mix(mix(middle[0], daylight.horizon[0], low), zenith[0], high)
      let g = mix(mix(middle[1], daylight.horizon[1], low), zenith[1], high)
      let b = mix(mix(middle[2], daylight.horizon[2], low), zenith[2], high)
      r += (sun[0] - r * 0.4) * glow + sun[0] * light
      g += (sun[1] - g * 0.4) * glow + sun[1] * light
      b += (sun[2] - b * 0.4) * glow + sun[2] * light
      if (elevation > 0.004 && daylight.clouds > 0.02) {
        const cloud = cloudAt(noise, side, up, daylight, seconds, sunX)
        if (cloud.cover > 0.002) {
          const edge = onCurve(edges, half) * (1 - cloud.thick * 0.8)
          const shade = cloud.light
          const cover = cloud.cover * smoothStep(elevation, 0, 0.07)
          r = mix(r, ambient[0] * (0.55 + 0.35 * shade) + sun[0] * (shade * 0.42 + edge * 0.75), cover)
          g = mix(g, ambient[1] * (0.55 + 0.35 * shade) + sun[1] * (shade * 0.42 + edge * 0.75), cover)
          b = mix(b, ambient[2] * (0.55 + 0.35 * shade) + sun[2] * (shade * 0.42 + edge * 0.75), cover)
        }
      }
      if (daylight.aurora && up > 0) {
        // Curtains of light: sharp at their lower edge, fading upwards in fine rays.
        for (let curtain = 0; curtain < 3; curtain++) {
          const wind = side * 1.3 + curtain * 7 + seconds * 0.03
          const foot = 0.13 + curtain * 0.13 + (noise(wind * 1.4, curtain + 40) - 0.5) * 0.3
          const above = up - foot
          if (above < -0.02) continue
          const rays = 0.35 + 0.65 * noise(wind * 26, seconds * 0.4 + curtain * 9)
          const strength =
            smoothStep(above, -0.02, 0.03) *
            Math.exp(-above * 5.5) *
            rays *
            smoothStep(noise(wind * 0.9 + 3, 60), 0.25, 0.6)
          const violet = smoothStep(above, 0.08, 0.4)
          r += strength * (0.12 + violet * 0.5)
          g += strength * (1 - violet * 0.65)
          b += strength * (0.48 + violet * 0.4)
        }
      }
      const at = y * width + x
      picture.red[at] = r
      picture.green[at] = g
      picture.blue[at] = b
    }
  }
}

/**
 * One place of the cloud layer, a plane high above, so that clouds shrink towards the horizon. It bends away there: seen on
 * a flat one, far clouds would be mere stripes.
 */
function cloudAt(noise: Noise, side: number, up: number, daylight: Daylight, seconds: number, sunX: number) {
  const far = 1 / (up + 0.26)
  const u = side * far * 1.2 + seconds * 0.012
  const v = far * 1.25
  const density = layered(noise, u, v, 6, 0.52)
  const limit = mix(0.66, 0.3, daylight.clouds)
  const thick = smoothStep(density, limit, limit + 0.3)
  if (thick <= 0) return { cover: 0, thick: 0, light: 0 }
  const towards = layered(noise, u + sunX * 0.22, v + 0.2, 4, 0.52)
  return { cover: smoothStep(thick, 0, 0.55) * 0.94, thick, light: clamp(0.62 + (density - towards) * 3.4) }
}

function scatterStars(picture: Picture, horizon: number, amount: number, seed: number): void {
  const { width, height } = picture
  const random = randomFrom(seed + 7)
  const count = Math.round(((width * Math.max(0, Math.min(height, horizon))) / 900) * amount)
  const size = Math.max(1, width / 1200)
  for (let star = 0; star < count; star++) {
    const x = random() * width
    const y = random() * Math.min(height, horizon)
    const strength = random() ** 6 * amount * smoothStep(y, horizon, horizon * 0.6) + 0.12 * amount * random()
    // Clouds, the moon and the haze of the horizon are brighter than what is behind them.
    const sky = picture.green[Math.floor(y) * width + Math.floor(x)]!
    const colour: Colour = random() < 0.3 ? [1, 0.86, 0.7] : random() < 0.5 ? [0.75, 0.86, 1] : [1, 1, 1]
    addGlow(picture, x, y, size * (0.7 + strength * 1.5), colour, strength * smoothStep(sky, 0.28, 0.13))
  }
}

const fading = curveOf((away) => Math.exp(-away * 2.6 ** 2 * 1.4))

/** A small soft light, added to what is there. */
export function addGlow(
  picture: Picture,
  x: number,
  y: number,
  radius: number,
  colour: Colour,
  strength: number,
): void {
  const { width, height, red, green, blue } = picture
  const reach = radius * 2.6
  const [left, right] = [Math.max(0, Math.floor(x - reach)), Math.min(width - 1, Math.ceil(x + reach))]
  const last = Math.min(height - 1, Math.ceil(y + reach))
  const share = 1 / (reach * reach)
  for (let row = Math.max(0, Math.floor(y - reach)); row <= last; row++) {
    const down = (row - y) * (row - y) * share
    for (let column = left; column <= right; column++) {
      const away = (column - x) * (column - x) * share + down
      if (away >= 1) continue
      const light = onCurve(fading, away) * strength
      const at = row * width + column
      red[at]! += colour[0] * light
      green[at]! += colour[1] * light
      blue[at]! += colour[2] * light
    }
  }
}
