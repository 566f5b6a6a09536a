import { mixed } from '@server/generator/pixels/colour'
import {
  type Colour,
  emptyPicture,
  mapPlanes,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import { grain, randomFrom } from '@server/generator/pixels/random'
import { blurred, curveOf, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { drawnOut, type Flow, flowOf, inked, painted } from '@server/generator/portraits/strokes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Soft blacks and whites: 0 leaves the light as it is, 1 is a full S. */
const contrastCurve = (strength: number) => curveOf((value) => mix(value, value * value * (3 - 2 * value), strength))

const coloured = (picture: Picture, strength: number): Picture => {
  const light = luminanceOf(picture)
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(light[at]! + (value - light[at]!) * strength)))
}

function noiseOf(width: number, height: number, seed: number): Values {
  const random = randomFrom(seed)
  return Float32Array.from({ length: width * height }, random)
}

export interface FilmStock {
  /** Multiplies bright parts and is added to dark ones. */
  lights: Colour
  shades: Colour
  contrast: number
  colour: number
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
  const spill = stock.colour ? [0.16, 0.08, 0.045] : [0.1, 0.1, 0.1]
  let index = 0
  return mapPlanes(source, (plane) => {
    const [warm, cool, halo] = [stock.lights[index]!, stock.shades[index]!, spill[index++]!]
    const result = new Float32Array(plane.length)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const away = Math.hypot((x / width - 0.5) * 1.1, (y / height - 0.5) * 1.05)
        const own = light[at]!
        let value = onCurve(bend, plane[at]! * (1 - 0.4 * smoothStep(away, 0.35, 0.95)) + glow[at]! * halo)
        value = value * mix(1, warm, smoothStep(own, 0.2, 0.8)) + cool * (1 - smoothStep(own, 0, 0.55))
        const speck = specks[at]! * 0.009 * (0.4 + 2.4 * own * (1 - own))
        result[at] = clamp(0.018 + value * 0.968 + speck)
      }
    }
    return result
  })
}

/**
 * Oil on canvas: broad strokes, finer ones where `detail` is set, and bristles that catch the light. Faces keep most of
 * their smoothness.
 */
export function oiled(picture: Picture, detail: Values, seed: number): Picture {
  const { width, height } = picture
  const rich = coloured(picture, 1.25)
  const flow = flowOf(rich, width * 0.0055)
  const [broad, fine] = [painted(rich, flow, width * 0.014), painted(rich, flow, width * 0.0085)]
  const both = planesOf(broad).map((plane, index) => {
    const other = planesOf(fine)[index]!
    return plane.map((value, at) => mix(value, other[at]!, detail[at]!))
  }) as [Values, Values, Values]
  const canvas: Picture = { width, height, red: both[0], green: both[1], blue: both[2] }
  const strokes = flowOf(canvas, width * 0.006)
  const paint = blurred(noiseOf(width, height, seed), width, height, width * 0.0022)
  const bristles = drawnOut(paint, strokes, width, height, Math.round(width * 0.03))
  const light = luminanceOf(canvas)
  const heights = bristles.map((value, at) => (value - 0.5) * 8 + light[at]! * 0.5)
  const relief = new Float32Array(light.length)
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x
      const slope = (heights[at + 1]! - heights[at - 1]!) * 0.35 + (heights[at + width]! - heights[at - width]!) * 0.45
      const weave = 0.016 * Math.sin(x * 1.7) * Math.sin(y * 1.7)
      relief[at] = (clamp(slope, -0.5, 0.5) + weave) * (1 - 0.5 * detail[at]!)
    }
  }
  const bend = contrastCurve(0.4)
  return mapPlanes(canvas, (plane) =>
    plane.map((value, at) => clamp(onCurve(bend, value) * (1 + relief[at]! * 0.5) + Math.max(0, relief[at]!) * 0.04)),
  )
}

export interface Inks {
  /** From the darkest to the lightest. */
  person: readonly [Colour, Colour, Colour, Colour]
  ground: Colour
  dots: Colour
}

/**
 * The light that lines are drawn by: on skin only real edges and folds count, or pores and soft shadows would become dirt.
 */
function forLines(light: Values, skin: Values, width: number, height: number): Values {
  const near = blurred(light, width, height, width * 0.006)
  const detail = light.map((value, at) => value - near[at]!)
  const strength = blurred(detail.map(Math.abs), width, height, width * 0.004)
  return light.map((value, at) => {
    const drawn = Math.max(near[at]!, 0.6) + detail[at]! * smoothStep(strength[at]!, 0.025, 0.06)
    // Dark glasses lie on skin as well.
    return mix(value, drawn, skin[at]! * smoothStep(near[at]!, 0.12, 0.25))
  })
}

/** A screen print: four flat inks by lightness, dots between the middle ones, and a drawn key line. */
export function printed(people: Picture, skin: Values, { person, ground, dots }: Inks): Picture {
  const { width, height } = people
  const alpha = people.alpha!
  const flow = flowOf(people, width * 0.004)
  const flat = blurred(luminanceOf(painted(people, flow, width * 0.006)), width, height, width * 0.0013)
  const drawn = forLines(luminanceOf(people), skin, width, height)
  const against = drawn.map((value, at) => mix(0.8, value, alpha[at]!))
  const line = inked(against, flow, width, height, {
    size: width * 0.0015,
    force: 16,
    from: 0.42,
    hardness: 12,
    length: 6,
  })
  const result = emptyPicture(width, height)
  const cell = width / 95
  const edge = 0.012
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      // Dots stand on a grid that is turned by 45 degrees, as printers do it.
      const [u, v] = [(x + y) / cell / Math.SQRT2, (x - y) / cell / Math.SQRT2]
      const away = Math.hypot(u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5)
      const behind = mixed(ground, dots, smoothStep(away - 0.55 * (y / height), 0.04, -0.04))
      const cover = smoothStep(alpha[at]!, 0.35, 0.65)
      let colour = behind
      if (cover > 0) {
        const light = flat[at]!
        const [second, third, fourth] = [0.2, 0.42, 0.7].map((from) => smoothStep(light, from - edge, from + edge)) as [
          number,
          number,
          number,
        ]
        let ink = mixed(mixed(mixed(person[0], person[1], second), person[2], third), person[3], fourth)
        const dot = smoothStep(away - 0.62 * Math.sqrt(smoothStep(light, 0.62, 0.42)), 0.04, -0.04)
        ink = mixed(ink, person[1], dot * third * (1 - fourth) * 0.9)
        colour = mixed(behind, mixed(person[0], ink, line[at]!), cover)
      }
      result.red[at] = colour[0]
      result.green[at] = colour[1]
      result.blue[at] = colour[2]
    }
  }
  return result
}

/** A page of a comic: own colours in three flat tones, black lines, and rays or dots behind. */
export function inkedFlat(people: Picture, skin: Values, ground: Colour, rays: Colour): Picture {
  const { width, height } = people
  const alpha = people.alpha!
  const flow = flowOf(people, width * 0.004)
  const flat = painted(coloured(people, 1.5), flow, width * 0.009)
  const light = blurred(luminanceOf(flat), width, height, width * 0.0013)
  const drawn = forLines(luminanceOf(people), skin, width, height)
  const against = drawn.map((value, at) => mix(0.85, value, alpha[at]!))
  const line = inked(against, flow, width, height, {
    size: width * 0.0017,
    force: 17,
    from: 0.46,
    hardness: 14,
    length: 7,
  })
  const tones = light.map((value) => {
    const steps =
      0.1 +
      0.26 * smoothStep(value, 0.14, 0.17) +
      0.3 * smoothStep(value, 0.36, 0.39) +
      0.26 * smoothStep(value, 0.64, 0.67)
    return (steps * 0.75 + value * 0.25) / Math.max(0.05, value)
  })
  let index = 0
  return mapPlanes({ width, height, red: flat.red, green: flat.green, blue: flat.blue }, (plane) => {
    const [near, far] = [ground[index]!, rays[index++]!]
    return plane.map((value, at) => {
      const [x, y] = [(at % width) / width - 0.5, Math.floor(at / width) / height - 0.46]
      const ray = Math.sin(Math.atan2(y * 1.33, x) * 14)
      const behind = mix(near, far, smoothStep(ray, -0.03, 0.03))
      return mix(behind, clamp(value * tones[at]!) * line[at]!, smoothStep(alpha[at]!, 0.35, 0.65))
    })
  })
}

const paper: Colour = [0.965, 0.95, 0.915]
const lead: Colour = [0.2, 0.16, 0.17]

/** Coloured pencil: strokes of one hand over thin colour, a drawn line, and bare paper where the hand stopped. */
export function pencilled(people: Picture, seed: number, colour = 1.3): Picture {
  const { width, height } = people
  const alpha = people.alpha!
  const flow = flowOf(people, width * 0.004)
  const smoothed = painted(people, flow, width * 0.005)
  const light = luminanceOf(smoothed)
  const noise = (part: number) => noiseOf(width, height, seed + part)
  const unit = width / 900
  const steep = drawnOut(noise(0), oneWay(-0.9, light.length), width, height, Math.round(26 * unit))
  const flatter = drawnOut(noise(1), oneWay(-0.35, light.length), width, height, Math.round(20 * unit))
  const along = drawnOut(noise(2), flow, width, height, Math.round(12 * unit))
  const tooth = blurred(noise(3), width, height, 0.7)
  const against = luminanceOf(people).map((value, at) => mix(1, value, alpha[at]!))
  const line = inked(against, flow, width, height, {
    size: width * 0.0011,
    force: 20,
    from: 0.62,
    hardness: 5,
    length: 7,
  })
  const drawn = new Float32Array(light.length)
  const cover = new Float32Array(light.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const stroke = steep[at]! - 0.5
      const [u, v] = [x / width, y / height]
      drawn[at] =
        alpha[at]! *
        smoothStep(v + stroke * 1.5, 1, 0.8) *
        smoothStep(u + stroke, 0, 0.1) *
        smoothStep(u + stroke, 1, 0.9)
      const dark = 1 - light[at]!
      const strokes = stroke * 2.6 + (flatter[at]! - 0.5) * 2.2 * smoothStep(dark, 0.35, 0.7) + (along[at]! - 0.5) * 1.4
      cover[at] = clamp(0.5 + dark * 0.62 + strokes * 0.75 - (tooth[at]! - 0.5) * 0.5) * drawn[at]!
    }
  }
  let index = 0
  return mapPlanes({ width, height, red: smoothed.red, green: smoothed.green, blue: smoothed.blue }, (plane) => {
    const [white, grey] = [paper[index]!, lead[index++]!]
    return plane.map((value, at) => {
      const sheet = white - (tooth[at]! - 0.5) * 0.06
      const pigment = clamp(light[at]! + (value - light[at]!) * colour) * 0.94 + 0.03
      return clamp(
        mix(sheet, sheet * mix(pigment, 1, 0.06), cover[at]!) * mix(1, mix(grey, 1, line[at]!), drawn[at]! * 0.9),
      )
    })
  })
}

const oneWay = (angle: number, length: number): Flow => ({
  across: new Float32Array(length).fill(Math.cos(angle)),
  down: new Float32Array(length).fill(Math.sin(angle)),
  sure: new Float32Array(length),
})
