import { type Colour, emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, type Noise, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { clamp, mix, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import { paintEarth } from '@server/generator/scenes/earth'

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

function paintAir(picture: Picture, view: View, daylight: Daylight, seed: number, seconds: number): void {
  const noise = noiseFrom(seed)
  const { width, height, focal, horizon } = view
  const sunX = Math.sin(daylight.sunSide)
  const sunY = Math.cos(daylight.sunSide)
  const sunZ = Math.tan(daylight.sunHeight)
  const sunLength = Math.hypot(sunX, sunY, sunZ)
  const night = daylight.time === 'night'
  for (let y = 0; y < height; y++) {
    const up = (horizon - y) / focal
    for (let x = 0; x < width; x++) {
      const side = (x - width / 2) / focal
      const length = Math.sqrt(1 + side * side + up * up)
      const elevation = up / length
      const near = (side * sunX + sunY + up * sunZ) / (length * sunLength)
      const angle = Math.acos(clamp(near, -1, 1))
      const low = 1 - smooth(0, 0.24, elevation)
      const high = smooth(0.12, 0.75, elevation)
      // The glow lies along the horizon while the sun is low and around the sun itself when it is high.
      const glow = Math.exp(-angle * (night ? 5 : 2.6)) * (night ? 0.35 : 0.75)
      const disc = smooth(night ? 0.028 : 0.024, night ? 0.025 : 0.016, angle)
      const halo = Math.exp(-angle * 22) * 0.6
      let r = mix(mix(daylight.middle[0], daylight.horizon[0], low), daylight.zenith[0], high)
      let g = mix(mix(daylight.middle[1], daylight.horizon[1], low), daylight.zenith[1], high)
      let b = mix(mix(daylight.middle[2], daylight.horizon[2], low), daylight.zenith[2], high)
      r += (daylight.sun[0] - r * 0.4) * glow * 0.5
      g += (daylight.sun[1] - g * 0.4) * glow * 0.5
      b += (daylight.sun[2] - b * 0.4) * glow * 0.5
      const light = disc * (daylight.clouds < 0.6 ? 1 : 0.15) + halo
      r += daylight.sun[0] * light
      g += daylight.sun[1] * light
      b += daylight.sun[2] * light
      if (elevation > 0.004 && daylight.clouds > 0.02) {
        const cloud = cloudAt(noise, side, up, daylight, seconds, sunX)
        if (cloud.cover > 0.002) {
          const edge = Math.exp(-angle * 2.2) * (1 - cloud.thick * 0.8)
          const shade = cloud.light
          const base = daylight.ambient
          const cover = cloud.cover * smooth(0, 0.07, elevation)
          r = mix(r, base[0] * (0.55 + 0.35 * shade) + daylight.sun[0] * (shade * 0.42 + edge * 0.75), cover)
          g = mix(g, base[1] * (0.55 + 0.35 * shade) + daylight.sun[1] * (shade * 0.42 + edge * 0.75), cover)
          b = mix(b, base[2] * (0.55 + 0.35 * shade) + daylight.sun[2] * (shade * 0.42 + edge * 0.75), cover)
        }
      }
      const at = y * width + x
      picture.red[at] = r
      picture.green[at] = g
      picture.blue[at] = b
    }
  }
}

/** One place of the cloud layer, a plane high above, so that clouds shrink towards the horizon. */
function cloudAt(noise: Noise, side: number, up: number, daylight: Daylight, seconds: number, sunX: number) {
  const far = 1 / (up + 0.09)
  const u = side * far * 0.85 + seconds * 0.012
  const v = far * 1.5
  const density = layered(noise, u, v, 6, 0.52)
  const limit = mix(0.66, 0.3, daylight.clouds)
  const thick = smooth(limit, limit + 0.3, density)
  if (thick <= 0) return { cover: 0, thick: 0, light: 0 }
  const towards = layered(noise, u + sunX * 0.22, v + 0.2, 4, 0.52)
  return { cover: smooth(0, 0.55, thick) * 0.94, thick, light: clamp(0.62 + (density - towards) * 3.4) }
}

function scatterStars(picture: Picture, horizon: number, amount: number, seed: number): void {
  const { width, height } = picture
  const random = randomFrom(seed + 7)
  const count = Math.round(((width * Math.max(0, Math.min(height, horizon))) / 900) * amount)
  const size = Math.max(1, width / 1200)
  for (let star = 0; star < count; star++) {
    const x = random() * width
    const y = random() * Math.min(height, horizon)
    const strength = random() ** 6 * amount * smooth(horizon, horizon * 0.6, y) + 0.12 * amount * random()
    const colour: Colour = random() < 0.3 ? [1, 0.86, 0.7] : random() < 0.5 ? [0.75, 0.86, 1] : [1, 1, 1]
    addGlow(picture, x, y, size * (0.7 + strength * 1.5), colour, strength)
  }
}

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
  for (let row = Math.max(0, Math.floor(y - reach)); row <= Math.min(height - 1, Math.ceil(y + reach)); row++) {
    for (
      let column = Math.max(0, Math.floor(x - reach));
      column <= Math.min(width - 1, Math.ceil(x + reach));
      column++
    ) {
      const distance = ((column - x) ** 2 + (row - y) ** 2) / (radius * radius)
      const light = Math.exp(-distance * 1.4) * strength
      const at = row * width + column
      red[at]! += colour[0] * light
      green[at]! += colour[1] * light
      blue[at]! += colour[2] * light
    }
  }
}
