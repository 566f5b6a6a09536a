import { brushed } from '@server/generator/looks/brush'
import { blended } from '@server/generator/pixels/blend'
import { graded, greyOf, mixed } from '@server/generator/pixels/colour'
import {
  type Colour,
  emptyPicture,
  mapPlanes,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import { grain, layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, clamp, guided, luminanceOf, mix, smooth } from '@server/generator/pixels/values'

/** Every way to redraw a picture as a whole. */
export type Look =
  | 'oil'
  | 'watercolour'
  | 'sketch'
  | 'comic'
  | 'anime'
  | 'pixel'
  | 'neon'
  | 'vintage'
  | 'noir'
  | 'pop'
  | 'dream'
  | 'cinema'
  | 'golden'
  | 'frost'
  | 'toy'
  | 'vivid'

/** The same picture in another look. `seed` decides grain and paper; in a film it stays the same for every frame. */
export function looked(picture: Picture, look: Look, seed: number): Picture {
  const result = looks[look](picture, seed)
  return picture.alpha ? { ...result, alpha: picture.alpha } : result
}

const unitOf = ({ width, height }: Picture): number => Math.max(width, height) / 1000

const looks: Record<Look, (picture: Picture, seed: number) => Picture> = {
  oil: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const broad = brushed(brushed(picture, Math.max(2, Math.round(6 * unit))), Math.max(1, Math.round(3 * unit)))
    const fine = brushed(picture, Math.max(1, Math.round(1.8 * unit)))
    // Where much happens in little space, as in eyes and lips, a painter takes the small brush.
    const light = luminanceOf(picture)
    const even = blurred(light, width, height, 2 * unit)
    const busy = blurred(
      light.map((value, at) => Math.abs(value - even[at]!)),
      width,
      height,
      7 * unit,
    ).map((value) => smooth(0.014, 0.04, value) * 0.85)
    return canvasTexture(graded(blended(broad, fine, busy), { saturation: 1.28, contrast: 1.12 }), seed, unit)
  },
  watercolour: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const soft = mapPlanes(brushed(picture, Math.max(2, Math.round(5 * unit))), (plane) =>
      blurred(plane, width, height, 1.1 * unit),
    )
    const noise = noiseFrom(seed)
    const light = luminanceOf(soft)
    const wide = blurred(light, width, height, 5 * unit)
    const fine = blurred(light, width, height, 1.2 * unit)
    const result = emptyPicture(width, height)
    const [sources, planes] = [planesOf(soft), planesOf(result)]
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const [u, v] = [x / (width * 0.5), y / (width * 0.5)]
        const wash = layered(noise, u * 5, v * 5, 4, 0.55)
        const paper = noise(x / (2.1 * unit), y / (2.1 * unit)) * 0.6 + noise(x / (5 * unit) + 9, y / (5 * unit)) * 0.4
        // Pigment gathers at the edges of each wet area and leaves the tooth of the paper white.
        const rim = clamp((wide[at]! - fine[at]!) * 3.2, 0, 0.3)
        const border = Math.min(x, width - x, y, height - y) / (width * 0.07) + (wash - 0.5) * 2.2
        const cover = smooth(0.1, 0.75, border) * (0.9 + 0.2 * (wash - 0.5))
        for (let index = 0; index < 3; index++) {
          const tone = sources[index]![at]!
          const pigment = tone ** 0.82 * (1 - rim) + (wash - 0.5) * 0.07 + 0.05
          const mean = light[at]! ** 0.82
          planes[index]![at] = clamp(
            mix(
              [0.975, 0.96, 0.925][index]!,
              mean + (pigment - mean) * 1.35,
              cover * (0.93 - 0.13 * smooth(0.62, 0.9, paper)),
            ),
          )
        }
      }
    }
    return result
  },
  sketch: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const light = luminanceOf(picture)
    const around = blurred(light, width, height, 5 * unit)
    const lines = inkLines(light, width, height, unit, 12)
    const noise = noiseFrom(seed)
    const result = emptyPicture(width, height)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const dodged = clamp(light[at]! / (around[at]! + 0.02))
        const paper = 0.955 + (noise(x / (1.6 * unit), y / (1.6 * unit)) - 0.5) * 0.06
        // Strokes in two directions, the second only where it is dark.
        const one = noise((x + y) / (1.7 * unit), (x - y) / (26 * unit))
        const two = noise((x - y) / (1.7 * unit) + 40, (x + y) / (26 * unit))
        const dark = 1 - around[at]!
        const hatch =
          smooth(0.18, 0.75, dark) * smooth(0.62, 0.2, one) * 0.42 +
          smooth(0.5, 0.95, dark) * smooth(0.6, 0.25, two) * 0.4
        const tone = paper * (0.35 + 0.65 * dodged ** 2.4) * (1 - hatch) * (1 - lines[at]! * 0.72)
        result.red[at] = clamp(tone * 1.005)
        result.green[at] = clamp(tone * 0.992)
        result.blue[at] = clamp(tone * 0.965)
      }
    }
    return result
  },
  comic: (picture) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const flat = flattened(picture, 5, 1.45)
    const light = luminanceOf(picture)
    const lines = inkLines(light, width, height, unit * 1.3, 17)
    const size = 6.4 * unit
    const result = emptyPicture(width, height)
    const [sources, planes] = [planesOf(flat), planesOf(result)]
    const soft = blurred(light, width, height, 3 * unit)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        // Printed dots fill the half shadows.
        const [u, v] = [(x + y) / size / Math.SQRT2, (x - y) / size / Math.SQRT2]
        const away = Math.sqrt((u - Math.floor(u) - 0.5) ** 2 + (v - Math.floor(v) - 0.5) ** 2)
        const dots = smooth(0.08, -0.08, away - 0.62 * smooth(0.6, 0.12, soft[at]!)) * 0.3
        for (let index = 0; index < 3; index++)
          planes[index]![at] = clamp(sources[index]![at]! * (1 - dots) * (1 - lines[at]!) + lines[at]! * 0.04)
      }
    }
    return result
  },
  anime: (picture) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const flat = flattened(picture, 7, 1.3)
    const lines = inkLines(luminanceOf(picture), width, height, unit * 0.95, 10)
    const glow = luminanceOf(flat).map((value) => smooth(0.62, 1, value))
    const halo = blurred(glow, width, height, 14 * unit)
    let index = 0
    return mapPlanes(flat, (plane) => {
      const tint = [1.02, 1, 1.05][index]!
      const ink = [0.24, 0.14, 0.2][index++]!
      return plane.map((value, at) => {
        const bright = 1 - (1 - value * tint) * (1 - halo[at]! * 0.22)
        return clamp(mix(bright ** 0.9, ink, lines[at]! * 0.85))
      })
    })
  },
  pixel: (picture) => {
    const { width, height } = picture
    const size = Math.max(2, Math.round(Math.max(width, height) / 150))
    const bright = graded(picture, { saturation: 1.35, contrast: 1.2 })
    const result = emptyPicture(width, height)
    const matrix = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5]
    const [sources, planes] = [planesOf(bright), planesOf(result)]
    for (let top = 0; top < height; top += size) {
      for (let left = 0; left < width; left += size) {
        const [right, bottom] = [Math.min(width, left + size), Math.min(height, top + size)]
        const shift = matrix[((top / size) % 4) * 4 + ((left / size) % 4)]! / 16 - 0.47
        for (let index = 0; index < 3; index++) {
          let sum = 0
          for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) sum += sources[index]![y * width + x]!
          const value = Math.round((sum / ((right - left) * (bottom - top))) * 7 + shift * 0.75) / 7
          for (let y = top; y < bottom; y++) planes[index]!.fill(clamp(value), y * width + left, y * width + right)
        }
      }
    }
    return result
  },
  neon: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const light = luminanceOf(picture)
    const lines = inkLines(light, width, height, unit * 1.15, 8)
    const glow = blurred(lines, width, height, 5 * unit)
    const hues: Colour[] =
      seed % 2
        ? [
            [1, 0.15, 0.65],
            [0.1, 0.85, 1],
          ]
        : [
            [0.6, 0.25, 1],
            [0.15, 1, 0.8],
          ]
    const result = emptyPicture(width, height)
    const [sources, planes] = [planesOf(picture), planesOf(result)]
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const tone = mixed(hues[0]!, hues[1]!, smooth(0.15, 0.85, x / width + (y / height - 0.5) * 0.35))
        for (let index = 0; index < 3; index++) {
          const base = sources[index]![at]! ** 1.5 * 0.42 + tone[index]! * light[at]! ** 1.4 * 0.42
          planes[index]![at] = clamp(base + tone[index]! * (lines[at]! * 0.9 + glow[at]! * 1.5) + lines[at]! * 0.25)
        }
      }
    }
    return result
  },
  vintage: (picture, seed) => {
    const { width, height } = picture
    const noise = grain(width, height, seed)
    const faded = graded(picture, {
      contrast: 0.94,
      saturation: 0.68,
      fade: 1,
      warmth: 0.24,
      tint: 0.16,
      shadows: [0.42, 0.5, 0.56],
      lights: [0.62, 0.54, 0.4],
      vignette: 0.42,
    })
    return mapPlanes(faded, (plane) => plane.map((value, at) => clamp(value + noise[at]! * 0.035)))
  },
  noir: (picture, seed) => {
    const noise = grain(picture.width, picture.height, seed)
    const dark = graded(greyOf(picture), { contrast: 1.5, exposure: -0.04, vignette: 0.5 })
    return mapPlanes(dark, (plane) => plane.map((value, at) => clamp(value + noise[at]! * 0.03)))
  },
  pop: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const light = blurred(luminanceOf(picture), width, height, 2.2 * unit)
    const sets: Colour[][] = [
      [
        [0.12, 0.06, 0.3],
        [0.93, 0.16, 0.42],
        [1, 0.68, 0.1],
        [1, 0.96, 0.72],
      ],
      [
        [0.05, 0.13, 0.32],
        [0, 0.62, 0.72],
        [0.98, 0.42, 0.5],
        [1, 0.94, 0.62],
      ],
      [
        [0.2, 0.02, 0.26],
        [0.5, 0.2, 0.85],
        [0.98, 0.5, 0.3],
        [0.98, 0.95, 0.55],
      ],
    ]
    const colours = sets[seed % sets.length]!
    const lines = inkLines(luminanceOf(picture), width, height, unit * 1.2, 11)
    const size = 9 * unit
    const result = emptyPicture(width, height)
    const levels = [0.24, 0.46, 0.68]
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const [u, v] = [x / size, y / size + (Math.floor(x / size) % 2) * 0.5]
        const dot = 0.5 - Math.sqrt((u - Math.floor(u) - 0.5) ** 2 + (v - Math.floor(v) - 0.5) ** 2)
        const value = light[at]! + (dot - 0.12) * 0.13
        let tone = colours[0]!
        for (const [index, level] of levels.entries())
          tone = mixed(tone, colours[index + 1]!, smooth(level - 0.012, level + 0.012, value))
        const ink = lines[at]!
        result.red[at] = tone[0] * (1 - ink) + 0.07 * ink
        result.green[at] = tone[1] * (1 - ink) + 0.04 * ink
        result.blue[at] = tone[2] * (1 - ink) + 0.12 * ink
      }
    }
    return result
  },
  dream: (picture) => {
    const { width, height } = picture
    const spread = Math.max(width, height) / 55
    return graded(
      mapPlanes(picture, (plane) => {
        const soft = blurred(plane, width, height, spread)
        return plane.map((value, at) => 1 - (1 - value * 0.9) * (1 - soft[at]! * 0.42))
      }),
      { contrast: 1.08, saturation: 1.12, tint: 0.13, shadows: [0.56, 0.46, 0.64], lights: [0.58, 0.52, 0.5] },
    )
  },
  cinema: (picture) =>
    graded(picture, {
      contrast: 1.26,
      saturation: 1.08,
      tint: 0.2,
      shadows: [0.36, 0.5, 0.6],
      lights: [0.64, 0.53, 0.4],
      vignette: 0.36,
    }),
  golden: (picture) => {
    const { width, height } = picture
    const warm = graded(picture, {
      exposure: 0.06,
      contrast: 1.1,
      saturation: 1.16,
      warmth: 0.42,
      tint: 0.18,
      shadows: [0.52, 0.46, 0.5],
      lights: [0.68, 0.54, 0.34],
    })
    let index = 0
    return mapPlanes(warm, (plane) => {
      const tone = [1, 0.68, 0.28][index++]!
      return plane.map((value, at) => {
        const [u, v] = [(at % width) / width, Math.floor(at / width) / height]
        const flare = Math.exp(-((u - 0.1) ** 2 + (v - 0.06) ** 2) * 4.2) * 0.5
        return clamp(1 - (1 - value) * (1 - tone * flare))
      })
    })
  },
  frost: (picture) =>
    graded(picture, {
      exposure: 0.12,
      contrast: 1.08,
      saturation: 0.72,
      warmth: -0.42,
      tint: 0.14,
      shadows: [0.4, 0.5, 0.66],
      lights: [0.5, 0.55, 0.6],
    }),
  toy: (picture) => {
    const { width, height } = picture
    const bright = graded(picture, { saturation: 1.4, contrast: 1.22, exposure: 0.08 })
    // Sharp in a strip only, as a lens very near to something small draws it.
    const far = mapPlanes(bright, (plane) => blurred(plane, width, height, Math.max(width, height) / 110))
    let index = 0
    const fars = planesOf(far)
    return mapPlanes(bright, (plane) => {
      const other = fars[index++]!
      return plane.map((value, at) =>
        mix(value, other[at]!, smooth(0.14, 0.38, Math.abs(Math.floor(at / width) / height - 0.52))),
      )
    })
  },
  vivid: (picture) => graded(picture, { contrast: 1.2, saturation: 1.42, exposure: 0.06 }),
}

/** Dark strokes where light changes: the difference of two blurs, cut off softly. */
function inkLines(light: Values, width: number, height: number, unit: number, strength: number): Values {
  const even = guided(light, light, width, height, Math.max(2, 3 * unit), 0.05)
  const fine = blurred(even, width, height, Math.max(0.5, 0.9 * unit))
  const wide = blurred(even, width, height, Math.max(0.9, 2.1 * unit))
  return fine.map((value, at) => smooth(0.12, 0.75, (wide[at]! - value) * strength * (1.35 - wide[at]! * 0.5)))
}

/** Even areas with few steps of light, as on a drawn film. */
function flattened(picture: Picture, steps: number, saturation: number): Picture {
  const { width, height } = picture
  const unit = unitOf(picture)
  const even = mapPlanes(picture, (plane) => {
    const once = guided(plane, plane, width, height, Math.max(2, 7 * unit), 0.1)
    return guided(once, once, width, height, Math.max(2, 4 * unit), 0.06)
  })
  const light = luminanceOf(even)
  const stepped = light.map((value) => {
    const at = value * steps
    const floor = Math.floor(at)
    return (floor + smooth(0.38, 0.62, at - floor)) / steps
  })
  return mapPlanes(even, (plane) =>
    plane.map((value, at) => {
      const gain = (stepped[at]! + 0.04) / (light[at]! + 0.04)
      const tone = value * gain
      return clamp(stepped[at]! + (tone - stepped[at]!) * saturation)
    }),
  )
}

function canvasTexture(picture: Picture, seed: number, unit: number): Picture {
  const { width } = picture
  const noise = noiseFrom(seed)
  const light = luminanceOf(picture)
  return mapPlanes(picture, (plane) =>
    plane.map((value, at) => {
      const [x, y] = [at % width, Math.floor(at / width)]
      // Thick paint catches light on one side of each stroke.
      const ridge = (light[at]! - light[Math.max(0, at - width - 1)]!) * 1.5
      const weave =
        Math.sin(x / (0.75 * unit)) * Math.sin(y / (0.75 * unit)) * 0.009 +
        (noise(x / (3 * unit), y / (9 * unit)) - 0.5) * 0.045
      return clamp(value * (1 + clamp(ridge, -0.14, 0.14)) + weave * (0.4 + value))
    }),
  )
}
