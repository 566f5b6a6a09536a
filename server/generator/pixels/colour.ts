import { type Colour, emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { curveOf, luminanceOf, onCurve, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The usual six-digit form. */
export function hex(text: string): Colour {
  const value = Number.parseInt(text.replace('#', ''), 16)
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255]
}

export const css = (colour: Colour): string => `rgb(${colour.map((value) => Math.round(clamp(value) * 255)).join(' ')})`

export const mixed = (from: Colour, to: Colour, share: number): Colour => [
  mix(from[0], to[0], share),
  mix(from[1], to[1], share),
  mix(from[2], to[2], share),
]

export const scaled = (colour: Colour, by: number): Colour => [colour[0] * by, colour[1] * by, colour[2] * by]

/** Hue from 0 to 1, saturation, lightness. */
export function fromHsl(hue: number, saturation: number, lightness: number): Colour {
  const part = (shift: number) => {
    const at = (((hue * 12 + shift) % 12) + 12) % 12
    return lightness - saturation * Math.min(lightness, 1 - lightness) * Math.max(-1, Math.min(at - 3, 9 - at, 1))
  }
  return [part(0), part(8), part(4)]
}

export interface Grade {
  exposure?: number // stops
  contrast?: number // 1 leaves it
  saturation?: number // 1 leaves it
  warmth?: number // −1 to 1
  fade?: number // lifts the blacks, 0 to 1
  shadows?: Colour // tint of the dark parts
  lights?: Colour // tint of the bright parts
  tint?: number // strength of both tints
  vignette?: number // 0 to 1
}

export function graded(picture: Picture, grade: Grade): Picture {
  const { width, height, red, green, blue } = picture
  const result = emptyPicture(width, height)
  const gain = 2 ** (grade.exposure ?? 0)
  const { contrast = 1, saturation = 1, warmth = 0, fade = 0, tint = 0, vignette = 0 } = grade
  const [shadows, lights] = [grade.shadows ?? [0.5, 0.5, 0.5], grade.lights ?? [0.5, 0.5, 0.5]]
  const gains: Colour = [gain * (1 + warmth * 0.18), gain * (1 + warmth * 0.02), gain * (1 - warmth * 0.18)]
  const bending = curveOf((value) => bend(value, contrast))
  for (let y = 0; y < height; y++) {
    const v = (y / height - 0.5) * 2
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      let r = red[at]! * gains[0]
      let g = green[at]! * gains[1]
      let b = blue[at]! * gains[2]
      const light = 0.299 * r + 0.587 * g + 0.114 * b
      // Contrast bends instead of cutting: black and white stay where they are.
      const bent = contrast === 1 || light > 1 ? light : onCurve(bending, light)
      const factor = light > 0.001 ? bent / light : 1
      r = bent + (r * factor - bent) * saturation
      g = bent + (g * factor - bent) * saturation
      b = bent + (b * factor - bent) * saturation
      if (tint) {
        const bright = smoothStep(bent, 0.15, 0.85)
        r += (mix(shadows[0], lights[0], bright) - 0.5) * tint
        g += (mix(shadows[1], lights[1], bright) - 0.5) * tint
        b += (mix(shadows[2], lights[2], bright) - 0.5) * tint
      }
      if (vignette) {
        const u = (x / width - 0.5) * 2
        const dark = 1 - vignette * smoothStep(u * u + v * v, 0.5, 1.9)
        r *= dark
        g *= dark
        b *= dark
      }
      result.red[at] = clamp(fade * 0.12 + r * (1 - fade * 0.12))
      result.green[at] = clamp(fade * 0.12 + g * (1 - fade * 0.12))
      result.blue[at] = clamp(fade * 0.14 + b * (1 - fade * 0.14))
    }
  }
  return picture.alpha ? { ...result, alpha: picture.alpha } : result
}

function bend(light: number, contrast: number): number {
  return light < 0.5 ? 0.5 * (2 * light) ** contrast : 1 - 0.5 * (2 - 2 * light) ** contrast
}

/** Brings the colours of one picture's part near those of another's: mean and spread of light and of both tones. */
export function colourMatched(picture: Picture, mask: Values, like: Picture, likeMask: Values, strength = 1): Picture {
  const [from, to] = [tones(picture), tones(like)]
  const [light, warm, rose] = from.map((plane, index) => {
    const here = statisticsOf(plane, mask)
    const there = statisticsOf(to[index]!, likeMask)
    const stretch = clamp(there.spread / here.spread, 0.6, 1.6)
    return plane.map((value) => mix(value, (value - here.mean) * stretch + there.mean, strength))
  }) as [Values, Values, Values]
  return { ...picture, ...untoned(light, warm, rose) }
}

/** Light, blue against yellow, red against green: these three move nearly on their own in photographs. */
export function tones(picture: Picture): [light: Values, warm: Values, rose: Values] {
  const { red, green, blue } = picture
  const light = luminanceOf(picture)
  const warm = new Float32Array(light.length)
  const rose = new Float32Array(light.length)
  for (let at = 0; at < light.length; at++) {
    warm[at] = (red[at]! + green[at]!) / 2 - blue[at]!
    rose[at] = red[at]! - green[at]!
  }
  return [light, warm, rose]
}

export function untoned(light: Values, warm: Values, rose: Values): Pick<Picture, 'red' | 'green' | 'blue'> {
  const red = new Float32Array(light.length)
  const green = new Float32Array(light.length)
  const blue = new Float32Array(light.length)
  for (let at = 0; at < light.length; at++) {
    // The mean of red and green, solved from the three definitions above.
    const middle = light[at]! + 0.114 * warm[at]! + 0.144 * rose[at]!
    green[at] = middle - rose[at]! / 2
    red[at] = middle + rose[at]! / 2
    blue[at] = middle - warm[at]!
  }
  return { red, green, blue }
}

export const greyOf = (picture: Picture): Picture => {
  const light = luminanceOf(picture)
  return { ...picture, red: light, green: light.slice(), blue: light.slice() }
}

/** Keeps light and texture, takes the hue and strength of another colour. */
export function recoloured(picture: Picture, colour: Colour, mask: Values, strength: number, lift = 0): Picture {
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const base = Math.max(0.02, 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2])
  const light = luminanceOf(picture)
  for (const [index, plane] of planesOf(result).entries()) {
    const value = colour[index]!
    for (let at = 0; at < plane.length; at++) {
      const share = mask[at]! * strength
      if (share < 0.004) continue
      const shade = clamp(light[at]! + lift * (1 - light[at]!) * (0.35 + light[at]!))
      // Dark parts take the colour fully, highlights stay nearly white, as on real hair and cloth.
      const target = shade < base ? (value * shade) / base : value + ((1 - value) * (shade - base)) / (1 - base)
      plane[at]! += (target - plane[at]!) * share
    }
  }
  return result
}

export const brightness = ([red, green, blue]: Colour): number => 0.299 * red + 0.587 * green + 0.114 * blue

/** A colour as shares of its own light. */
export const tintOf = (colour: Colour): Colour =>
  colour.map((value) => value / Math.max(0.02, brightness(colour))) as unknown as Colour
