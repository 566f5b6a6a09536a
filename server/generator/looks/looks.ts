import { brushed } from '@server/generator/looks/brush'
import { blended } from '@server/generator/pixels/blend'
import { graded, greyOf } from '@server/generator/pixels/colour'
import { keptValues } from '@server/generator/pixels/kept'
import {
  type Colour,
  emptyPicture,
  mapPlanes,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import { grain, layered, noiseFrom } from '@server/generator/pixels/random'
import {
  blurred,
  curveOf,
  guided,
  luminanceOf,
  onCurve,
  reducedValues,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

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
    const unit = unitOf(picture)
    const broad = brushed(brushed(picture, Math.max(2, Math.round(9 * unit))), Math.max(1, Math.round(4 * unit)))
    const fine = brushed(picture, Math.max(1, Math.round(2.6 * unit)))
    // Where much happens in little space, as in eyes and lips, a painter takes the small brush.
    const detailed = detailOf(picture)
    return canvasTexture(graded(blended(broad, fine, detailed), { saturation: 1.28, contrast: 1.12 }), seed, unit)
  },
  watercolour: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const soft = mapPlanes(brushed(picture, Math.max(2, Math.round(5 * unit))), (plane) =>
      blurred(plane, width, height, 1.1 * unit),
    )
    const light = luminanceOf(soft)
    const wide = blurred(light, width, height, 5 * unit)
    const fine = blurred(light, width, height, 1.2 * unit)
    const noise = noiseFrom(seed)
    const [washes, covers] = ['wash', 'cover'].map((part) =>
      keptValues(`watercolour ${part} ${seed} ${width} ${height}`, () => {
        const texture = new Float32Array(width * height)
        for (let y = 0; y < height; y++) {
          for (let x = 0; x < width; x++) {
            const wash = layered(noise, (x / width) * 10, (y / width) * 10, 4, 0.55)
            // Around the picture the paper stays white, and its tooth takes less pigment everywhere.
            const border = Math.min(x, width - x, y, height - y) / (width * 0.07) + (wash - 0.5) * 2.2
            const paper =
              noise(x / (2.1 * unit), y / (2.1 * unit)) * 0.6 + noise(x / (5 * unit) + 9, y / (5 * unit)) * 0.4
            texture[y * width + x] =
              part === 'wash'
                ? wash - 0.5
                : smoothStep(border, 0.1, 0.75) *
                  (0.9 + 0.2 * (wash - 0.5)) *
                  (0.93 - 0.13 * smoothStep(paper, 0.62, 0.9))
          }
        }
        return texture
      }),
    ) as [Values, Values]
    const thinned = curveOf((value) => value ** 0.82)
    let index = 0
    return mapPlanes(soft, (plane) => {
      const white = [0.975, 0.96, 0.925][index++]!
      const result = new Float32Array(plane.length)
      for (let at = 0; at < result.length; at++) {
        // Pigment gathers at the edges of each wet area.
        const rim = clamp((wide[at]! - fine[at]!) * 3.2, 0, 0.3)
        const pigment = onCurve(thinned, plane[at]!) * (1 - rim) + washes[at]! * 0.07 + 0.05
        const mean = onCurve(thinned, light[at]!)
        result[at] = clamp(white + (mean + (pigment - mean) * 1.35 - white) * covers[at]!)
      }
      return result
    })
  },
  sketch: (picture, seed) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const light = luminanceOf(picture)
    const around = blurred(light, width, height, 5 * unit)
    const lines = inkLines(light, width, height, unit, 12)
    const noise = noiseFrom(seed)
    // Strokes in two directions, the second only where it is dark.
    const strokes = (name: string, work: (x: number, y: number) => number) =>
      keptValues(`sketch ${name} ${seed} ${width} ${height}`, () => {
        const texture = new Float32Array(width * height)
        for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) texture[y * width + x] = work(x, y)
        return texture
      })
    const paper = strokes('paper', (x, y) => 0.955 + (noise(x / (1.6 * unit), y / (1.6 * unit)) - 0.5) * 0.06)
    const one = strokes(
      'one',
      (x, y) => smoothStep(noise((x + y) / (1.7 * unit), (x - y) / (26 * unit)), 0.62, 0.2) * 0.42,
    )
    const two = strokes(
      'two',
      (x, y) => smoothStep(noise((x - y) / (1.7 * unit) + 40, (x + y) / (26 * unit)), 0.6, 0.25) * 0.4,
    )
    const faint = curveOf((value) => 0.35 + 0.65 * value ** 2.4)
    const result = emptyPicture(width, height)
    const { red, green, blue } = result
    for (let at = 0; at < light.length; at++) {
      const dark = 1 - around[at]!
      const hatch = smoothStep(dark, 0.18, 0.75) * one[at]! + smoothStep(dark, 0.5, 0.95) * two[at]!
      const tone =
        paper[at]! * onCurve(faint, light[at]! / (around[at]! + 0.02)) * (1 - hatch) * (1 - lines[at]! * 0.72)
      red[at] = clamp(tone * 1.005)
      green[at] = clamp(tone * 0.992)
      blue[at] = clamp(tone * 0.965)
    }
    return result
  },
  comic: (picture) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    const flat = flattened(picture, 5, 1.45)
    const light = luminanceOf(picture)
    const lines = inkLines(light, width, height, unit * 1.3, 17)
    const soft = blurred(light, width, height, 3 * unit)
    const printed = emptyPicture(width, height)
    const { red, green, blue } = printed
    const step = 1 / (6.4 * unit * Math.SQRT2)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        // Printed dots fill the half shadows.
        const [u, v] = [(x + y) * step, (x - y) * step]
        const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
        const dots = smoothStep(Math.sqrt(p * p + q * q) - 0.62 * smoothStep(soft[at]!, 0.6, 0.12), 0.08, -0.08) * 0.3
        const ink = lines[at]!
        const free = (1 - dots) * (1 - ink)
        red[at] = clamp(flat.red[at]! * free + ink * 0.04)
        green[at] = clamp(flat.green[at]! * free + ink * 0.04)
        blue[at] = clamp(flat.blue[at]! * free + ink * 0.04)
      }
    }
    return printed
  },
  anime: (picture) => {
    const { width, height } = picture
    const unit = unitOf(picture)
    // Eyes and lips keep their drawing; all else becomes flat areas.
    const flat = blended(flattened(picture, 7, 1.3), picture, detailOf(picture))
    const lines = inkLines(luminanceOf(picture), width, height, unit * 0.95, 10)
    const glow = luminanceOf(flat)
    for (let at = 0; at < glow.length; at++) glow[at] = smoothStep(glow[at]!, 0.62, 1)
    const halo = blurred(glow, width, height, 14 * unit)
    const lifted = curveOf((value) => value ** 0.9)
    let index = 0
    return mapPlanes(flat, (plane) => {
      const tint = [1.02, 1, 1.05][index]!
      const ink = [0.24, 0.14, 0.2][index++]!
      const result = new Float32Array(plane.length)
      for (let at = 0; at < result.length; at++) {
        const bright = onCurve(lifted, 1 - (1 - plane[at]! * tint) * (1 - halo[at]! * 0.22))
        result[at] = bright + (ink - bright) * lines[at]! * 0.85
      }
      return result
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
    const dark = curveOf((value) => value ** 1.5 * 0.42)
    const shine = curveOf((value) => value ** 1.4 * 0.42)
    for (let at = 0; at < glow.length; at++) glow[at] = lines[at]! * 0.9 + glow[at]! * 1.5 + onCurve(shine, light[at]!)
    let index = 0
    return mapPlanes(picture, (plane) => {
      const [from, to] = [hues[0]![index]!, hues[1]![index++]!]
      const result = new Float32Array(plane.length)
      for (let y = 0; y < height; y++) {
        const tilt = (y / height - 0.5) * 0.35
        for (let x = 0; x < width; x++) {
          const at = y * width + x
          const tone = from + (to - from) * smoothStep(x / width + tilt, 0.15, 0.85)
          result[at] = clamp(onCurve(dark, plane[at]!) + tone * glow[at]! + lines[at]! * 0.25)
        }
      }
      return result
    })
  },
  vintage: (picture, seed) => {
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
    return withGrain(faded, seed, 0.035)
  },
  noir: (picture, seed) => {
    const dark = graded(greyOf(picture), { contrast: 1.5, exposure: -0.04, vignette: 0.5 })
    return withGrain(dark, seed, 0.03)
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
    const { red, green, blue } = result
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const column = Math.floor(x / size)
        const [u, v] = [x / size - column - 0.5, y / size + (column & 1) * 0.5]
        const down = v - Math.floor(v) - 0.5
        const dot = 0.5 - Math.sqrt(u * u + down * down)
        const value = light[at]! + (dot - 0.12) * 0.13
        // Between two of the four colours lies only a thin soft edge.
        const level = value < 0.35 ? 0 : value < 0.57 ? 1 : 2
        const edge = 0.24 + level * 0.22
        const share = smoothStep(value, edge - 0.012, edge + 0.012)
        const [from, to] = [colours[level]!, colours[level + 1]!]
        const ink = lines[at]!
        red[at] = (from[0] + (to[0] - from[0]) * share) * (1 - ink) + 0.07 * ink
        green[at] = (from[1] + (to[1] - from[1]) * share) * (1 - ink) + 0.04 * ink
        blue[at] = (from[2] + (to[2] - from[2]) * share) * (1 - ink) + 0.12 * ink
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
        for (let at = 0; at < soft.length; at++) soft[at] = 1 - (1 - plane[at]! * 0.9) * (1 - soft[at]! * 0.42)
        return soft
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
      const tone = [1, 0.68, 0.28][index++]! * 0.5
      const across = Float32Array.from({ length: width }, (_, x) => Math.exp(-((x / width - 0.1) ** 2) * 4.2))
      for (let y = 0; y < height; y++) {
        const flare = tone * Math.exp(-((y / height - 0.06) ** 2) * 4.2)
        for (let x = 0; x < width; x++) {
          const at = y * width + x
          plane[at] = 1 - (1 - plane[at]!) * (1 - flare * across[x]!)
        }
      }
      return plane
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
    return mapPlanes(bright, (plane) => {
      const far = blurred(plane, width, height, Math.max(width, height) / 110)
      for (let y = 0; y < height; y++) {
        const share = smoothStep(Math.abs(y / height - 0.52), 0.14, 0.38)
        for (let at = y * width; at < (y + 1) * width; at++) far[at] = plane[at]! + (far[at]! - plane[at]!) * share
      }
      return far
    })
  },
  vivid: (picture) => graded(picture, { contrast: 1.2, saturation: 1.42, exposure: 0.06 }),
}

/** Where much happens in little space, up to 0.85. */
function detailOf(picture: Picture): Values {
  const { width, height } = picture
  const unit = unitOf(picture)
  const light = luminanceOf(picture)
  const busy = blurred(light, width, height, 2 * unit)
  for (let at = 0; at < busy.length; at++) busy[at] = Math.abs(light[at]! - busy[at]!)
  const detailed = blurred(busy, width, height, 7 * unit)
  for (let at = 0; at < detailed.length; at++) detailed[at] = smoothStep(detailed[at]!, 0.014, 0.04) * 0.85
  return detailed
}

/** Dark strokes where light changes: the difference of two blurs, cut off softly. */
function inkLines(light: Values, width: number, height: number, unit: number, strength: number): Values {
  const even = guided(light, light, width, height, Math.max(2, 3 * unit), 0.05)
  const fine = blurred(even, width, height, Math.max(0.5, 0.9 * unit))
  const wide = blurred(even, width, height, Math.max(0.9, 2.1 * unit))
  for (let at = 0; at < fine.length; at++) {
    const around = wide[at]!
    fine[at] = smoothStep((around - fine[at]!) * strength * (1.35 - around * 0.5), 0.12, 0.75)
  }
  return fine
}

/** Even areas with few steps of light, as on a drawn film. */
function flattened(picture: Picture, steps: number, saturation: number): Picture {
  const { width, height } = picture
  const unit = unitOf(picture)
  // Even areas need no fine pixels; their borders are drawn again by the steps of light and by the ink.
  const [w, h] = [Math.ceil(width / 2), Math.ceil(height / 2)]
  const even = mapPlanes(picture, (plane) => {
    const half = reducedValues(plane, width, height, w, h)
    const once = guided(half, half, w, h, Math.max(2, 3.5 * unit), 0.1)
    return stretchedValues(guided(once, once, w, h, Math.max(1.5, 2 * unit), 0.06), w, h, width, height)
  })
  const light = luminanceOf(even)
  const stepped = new Float32Array(light.length)
  for (let at = 0; at < light.length; at++) {
    const value = light[at]! * steps
    const floor = Math.floor(value)
    stepped[at] = (floor + smoothStep(value - floor, 0.38, 0.62)) / steps
  }
  return mapPlanes(even, (plane) => {
    for (let at = 0; at < plane.length; at++) {
      const tone = (plane[at]! * (stepped[at]! + 0.04)) / (light[at]! + 0.04)
      plane[at] = clamp(stepped[at]! + (tone - stepped[at]!) * saturation)
    }
    return plane
  })
}

function withGrain(picture: Picture, seed: number, strength: number): Picture {
  const { width, height } = picture
  const noise = keptValues(`grain ${seed} ${width} ${height}`, () => grain(width, height, seed))
  return mapPlanes(picture, (plane) => {
    for (let at = 0; at < plane.length; at++) plane[at] = clamp(plane[at]! + noise[at]! * strength)
    return plane
  })
}

function canvasTexture(picture: Picture, seed: number, unit: number): Picture {
  const { width, height } = picture
  const noise = noiseFrom(seed)
  const weave = keptValues(`canvas ${seed} ${width} ${height}`, () => {
    const threads = new Float32Array(width * height)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        threads[y * width + x] =
          Math.sin(x / (0.75 * unit)) * Math.sin(y / (0.75 * unit)) * 0.009 +
          (noise(x / (3 * unit), y / (9 * unit)) - 0.5) * 0.045
      }
    }
    return threads
  })
  const light = luminanceOf(picture)
  return mapPlanes(picture, (plane) => {
    const result = new Float32Array(plane.length)
    for (let at = 0; at < result.length; at++) {
      // Thick paint catches light on one side of each stroke.
      const ridge = (light[at]! - light[at > width ? at - width - 1 : 0]!) * 1.5
      const value = plane[at]!
      result[at] = clamp(value * (1 + clamp(ridge, -0.14, 0.14)) + weave[at]! * (0.4 + value))
    }
    return result
  })
}
