import { blended } from '@server/generator/pixels/blend'
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { grain, layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, curveOf, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Soft blacks and whites: 0 leaves the light as it is, 1 is a full S. */
const contrastCurve = (strength: number) => curveOf((value) => mix(value, value * value * (3 - 2 * value), strength))

const coloured = (picture: Picture, strength: number): Picture => {
  const light = luminanceOf(picture)
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(light[at]! + (value - light[at]!) * strength)))
}

export interface FilmStock {
  /** Multiplies bright parts and is added to dark ones. */
  lights: Colour
  shades: Colour
  contrast: number
  colour: number
  /** How much corners fall off and lights glow; 1 is that of an old lens. */
  lens?: number
}

/** A photograph on film: lights glow, corners fall off, and the grain is finest on skin. */
export function filmed(picture: Picture, stock: FilmStock, seed: number): Picture {
  const { width, height } = picture
  const source = stock.colour === 1 ? picture : coloured(picture, stock.colour)
  const light = luminanceOf(source)
  const glow = blurred(
    light.map((value) => smoothStep(value, 0.72, 1)),
    width,
    height,
    width * 0.018,
  )
  const specks = grain(width, height, seed)
  const bend = contrastCurve(stock.contrast)
  const { lens = 1 } = stock
  const spill = (stock.colour ? [0.16, 0.08, 0.045] : [0.1, 0.1, 0.1]).map((share) => share * lens)
  let index = 0
  return mapPlanes(source, (plane) => {
    const [warm, cool, halo] = [stock.lights[index]!, stock.shades[index]!, spill[index++]!]
    const result = new Float32Array(plane.length)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const away = Math.hypot((x / width - 0.5) * 1.1, (y / height - 0.5) * 1.05)
        const own = light[at]!
        let value = onCurve(bend, plane[at]! * (1 - 0.4 * lens * smoothStep(away, 0.35, 0.95)) + glow[at]! * halo)
        value = value * mix(1, warm, smoothStep(own, 0.2, 0.8)) + cool * (1 - smoothStep(own, 0, 0.55))
        const speck = specks[at]! * 0.009 * (0.4 + 2.4 * own * (1 - own))
        result[at] = clamp(0.018 + value * 0.968 + speck)
      }
    }
    return result
  })
}

/** Two watercolours that ran into each other behind somebody; around them the paper stays white. */
export function washed(width: number, height: number, colours: readonly [Colour, Colour], seed: number): Picture {
  const noise = noiseFrom(seed)
  const cover = new Float32Array(width * height)
  const shares = new Float32Array(width * height)
  for (let at = 0; at < cover.length; at++) {
    const [u, v] = [(at % width) / width, Math.floor(at / width) / width]
    const away = Math.hypot((u - 0.5) * 1.25, v - 0.5)
    const edge = layered(noise, u * 3.2, v * 3.2, 5, 0.55) * 1.5 - away * 1.15
    // Where water dries last pigment gathers.
    const rim = 0.3 * smoothStep(edge, 0.13, 0.17) * smoothStep(edge, 0.24, 0.18)
    cover[at] = clamp(smoothStep(edge, 0.12, 0.2) * (0.25 + 0.75 * layered(noise, u * 5 + 7, v * 5, 4)) + rim)
    shares[at] = smoothStep(layered(noise, u * 2 + 20, v * 2, 3) + (u - 0.5) * 0.5, 0.35, 0.65)
  }
  const [from, to] = colours.map((colour) => emptyPicture(width, height, colour)) as [Picture, Picture]
  return blended(emptyPicture(width, height, [0.93, 0.915, 0.885]), blended(from, to, shares), cover)
}

/** The ground of an old portrait: one colour over another with a dry brush, and light behind the head. */
export function scumbled(width: number, height: number, colour: Colour, seed: number): Picture {
  const noise = noiseFrom(seed)
  const under = mixed(colour, [0.33, 0.4, 0.36], 0.75)
  const shares = new Float32Array(width * height)
  const light = new Float32Array(width * height)
  for (let at = 0; at < light.length; at++) {
    const [u, v] = [(at % width) / width, Math.floor(at / width) / width]
    // Strokes run down to the right.
    const stroke = layered(noise, (u - v) * 22, (u + v) * 5, 3) - 0.5
    shares[at] = clamp(layered(noise, u * 3 + 9, v * 3, 4) * 1.6 - 0.4 + stroke * 0.4)
    light[at] = 0.5 + 0.85 * Math.exp(-((u - 0.34) ** 2) * 5 - (v - 0.45) ** 2 * 4) + stroke * 0.14
  }
  const ground = blended(emptyPicture(width, height, colour), emptyPicture(width, height, under), shares)
  return mapPlanes(ground, (plane) => plane.map((value, at) => clamp(value * light[at]!)))
}

/** A printed wall: dots that grow towards the floor. */
export function dotted(width: number, height: number, ground: Colour, dots: Colour): Picture {
  const cell = (width / 95) * Math.SQRT2
  return patterned(width, height, ground, dots, (x, y) => {
    const [u, v] = [(x + y) / cell, (x - y) / cell]
    return smoothStep(Math.hypot(u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5) - 0.55 * (y / height), 0.04, -0.04)
  })
}

/** The rays that stand behind heroes. */
export const rayed = (width: number, height: number, ground: Colour, rays: Colour): Picture =>
  patterned(width, height, ground, rays, (x, y) =>
    smoothStep(Math.sin(Math.atan2((y / height - 0.46) * 1.33, x / width - 0.5) * 14), -0.03, 0.03),
  )

function patterned(
  width: number,
  height: number,
  ground: Colour,
  pattern: Colour,
  shareAt: (x: number, y: number) => number,
): Picture {
  const shares = Float32Array.from({ length: width * height }, (_, at) => shareAt(at % width, Math.floor(at / width)))
  return blended(emptyPicture(width, height, ground), emptyPicture(width, height, pattern), shares)
}
