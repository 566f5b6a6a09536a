import { withLargeEyes } from '@server/generator/looks/largeEyes'
import { type Flat, flatOf, linesOf, shapesOf } from '@server/generator/looks/shapes'
import { type Subject, withFaces } from '@server/generator/looks/subject'
import { hex } from '@server/generator/pixels/colour'
import {
  type Colour,
  emptyPicture,
  mapPlanes,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import { blurred, curveOf, guided, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Light in steps that each are as much brighter as the one before: dark skin gets as many shades as fair skin. The last
 * one is white.
 */
function shades(factor: number, count: number, softness: number): Values {
  const [darkest, size] = [factor ** -count, Math.log(factor)]
  return curveOf((value) => {
    const steps = Math.log(Math.max(value, darkest) / darkest) / size
    const whole = Math.floor(steps)
    const share = smoothStep(steps - whole, 0.5 - softness, 0.5 + softness)
    return Math.min(1, darkest * Math.exp((whole + share) * size))
  })
}
const comicShades = shades(1.6, 6, 0.12)
const animeShades = shades(1.6, 6, 0.1)

/** A face has a shadow, its own colour and a little light; the rest of the modelling is only hinted at. */
const onSkin = (light: number): number =>
  mix(0.66 + 0.34 * smoothStep(light, 0.68, 0.76) + 0.14 * smoothStep(light, 1.24, 1.36), light, 0.3) + 0.02

/** The colours of a picture in few shades; eyes and lips keep all of theirs. */
function inShades({ picture, marks }: Subject, { coarse, colours }: Flat, curve: Values, saturation: number): Picture {
  const { width, height } = coarse.picture
  const light = luminanceOf(colours)
  // What is woven or rough is one area.
  const gains = guided(light, light, width, height, 6 * coarse.unit, 0.06)
  const skin = marks && coarse.reduced(marks.skin)
  const middle = skin ? skinLight(light, skin) : 1
  for (let at = 0; at < gains.length; at++) {
    const even = gains[at]!
    const gain = mix((onCurve(curve, even) + 0.02) / (even + 0.02), 1, 0.2)
    gains[at] = skin ? mix(gain, onSkin(even / middle) / (even / middle + 0.02), skin[at]!) : gain
  }
  const own = planesOf(picture)
  let index = 0
  return mapPlanes({ ...colours, width: picture.width, height: picture.height }, (plane) => {
    const real = own[index++]!
    for (let at = 0; at < plane.length; at++) {
      // Strong colours are for clothes: a face would turn orange.
      const strength = skin ? mix(saturation, 1.15, skin[at]!) : saturation
      plane[at] = clamp((light[at]! + (plane[at]! - light[at]!) * strength) * gains[at]!)
    }
    const result = coarse.whole(plane)
    if (marks)
      for (let at = 0; at < result.length; at++)
        result[at] = mix(result[at]!, clamp(real[at]! * 1.08), Math.max(marks.features[at]! * 0.75, marks.teeth[at]!))
    return result
  })
}

/** A page of a comic: strong colours in few shades, and black ink. */
export const comic = (whole: Subject): Picture =>
  withFaces(whole, (subject) => {
    const flat = flatOf(subject, 6)
    const lines = linesOf(subject, flat, { size: 1.5, from: 0.035, full: 0.08 })
    return mapPlanes(inShades(subject, flat, comicShades, 1.5), (plane) => {
      for (let at = 0; at < plane.length; at++) plane[at]! += (0.04 - plane[at]!) * lines[at]!
      return plane
    })
  })

/** A drawn film: thin brown lines, soft shades, and light that glows. */
export const anime = (whole: Subject): Picture =>
  withFaces(withLargeEyes(whole), (subject) => {
    const { picture, unit } = subject
    const flat = flatOf(subject, 9)
    const lines = linesOf(subject, flat, { size: 1, from: 0.03, full: 0.1 })
    const colours = inShades(subject, flat, animeShades, 1.3)
    const glow = luminanceOf(colours)
    for (let at = 0; at < glow.length; at++) glow[at] = smoothStep(glow[at]!, 0.62, 1)
    const halo = blurred(glow, picture.width, picture.height, 14 * unit)
    let index = 0
    return mapPlanes(colours, (plane) => {
      const tint = [1.02, 1, 1.05][index]!
      const ink = [0.24, 0.14, 0.2][index++]!
      for (let at = 0; at < plane.length; at++) {
        const bright = onCurve(lifted, 1 - (1 - plane[at]! * tint) * (1 - halo[at]! * 0.22))
        plane[at] = bright + (ink - bright) * lines[at]! * 0.85
      }
      return plane
    })
  })
const lifted = curveOf((value) => value ** 0.88)

export interface Inks {
  /** From the darkest to the lightest. */
  person: readonly [Colour, Colour, Colour, Colour]
  ground: Colour
  dots: Colour
}

const ink = (dark: string, middle: string, light: string, paper: string, ground: string, dots: string): Inks => ({
  person: [hex(dark), hex(middle), hex(light), hex(paper)],
  ground: hex(ground),
  dots: hex(dots),
})

export const inkSets: readonly Inks[] = [
  ink('#1b1430', '#d8325a', '#ff9a5c', '#ffe9c7', '#2ec4b6', '#159a92'),
  ink('#14213d', '#1f7a8c', '#f28482', '#fff1d6', '#ffd23f', '#ffb01f'),
  ink('#221136', '#7b2cbf', '#ff7aa2', '#ffeccc', '#3ddad7', '#22aeb4'),
  ink('#10243e', '#e4572e', '#ffb35c', '#fff4dd', '#ffc6d9', '#ff8fb5'),
]

/** A screen print: four flat inks by lightness, dots between the middle ones, and a drawn key line. */
export function printed(whole: Subject, inks: Inks['person']): Picture {
  const { width, height, red: light, green: lines, blue: dotted } = withFaces(whole, plates)
  const result = emptyPicture(width, height)
  const planes = planesOf(result)
  const cell = 8.5 * whole.unit * Math.SQRT2
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const value = light[at]!
      // Between two of the four inks lies only a thin soft edge.
      const level = value < 0.26 ? 0 : value < 0.51 ? 1 : 2
      const edge = edges[level]!
      const share = smoothStep(value, edge - 0.012, edge + 0.012)
      let dot = 0
      if (value > edges[1] && value < dotsUntil) {
        // Dots stand on a grid that is turned by 45 degrees, as printers do it.
        const [u, v] = [(x + y) / cell, (x - y) / cell]
        const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
        dot = smoothStep(Math.sqrt(p * p + q * q) - onCurve(dotSize, value), 0.04, -0.04) * dotted[at]!
      }
      const [from, to, key] = [inks[level]!, inks[level + 1]!, lines[at]!]
      for (let part = 0; part < 3; part++) {
        const tone = mix(mix(from[part]!, to[part]!, share), inks[1][part]!, dot)
        planes[part]![at] = mix(tone, inks[0][part]!, key)
      }
    }
  }
  return result
}
const edges = [0.16, 0.36, 0.66] as const
const dotsUntil = 0.58
const dotSize = curveOf((value) => 0.62 * Math.sqrt(smoothStep(value, dotsUntil, edges[1])))

/** How light a face is in its middle tone. */
function skinLight(light: Values, skin: Values): number {
  const tones = light.filter((_, at) => skin[at]! > 0.9).sort()
  return clamp(tones[tones.length >> 1] ?? 0.5, 0.1, 0.9)
}

/** What a print is made from: red holds the lightness, green the key line, blue where dots may stand. */
function plates(subject: Subject): Picture {
  const { picture, marks } = subject
  const shapes = shapesOf(subject, 6)
  const lines = linesOf(subject, shapes, { size: 1.4, from: 0.035, full: 0.08 })
  const { light } = shapes
  const dotted = new Float32Array(light.length).fill(0.9)
  if (marks) {
    // Very fair skin is paper and any other an ink, with no shine that would be a blot.
    const middle = skinLight(light, marks.skin)
    const printedSkin = middle > 0.68 ? 0.78 : 0.5
    const strength = clamp(Math.log(printedSkin) / Math.log(middle), 0.4, 1.3)
    const bend = curveOf((value) => {
      const bent = value ** strength
      return bent > printedSkin ? printedSkin + (bent - printedSkin) * 0.3 : bent
    })
    for (let at = 0; at < light.length; at++) {
      const share = marks.face[at]! * (1 - Math.max(marks.features[at]!, marks.teeth[at]!))
      light[at] = mix(light[at]!, onCurve(bend, light[at]!), share)
      light[at] = mix(light[at]!, Math.max(light[at]!, smoothStep(light[at]!, 0.2, 0.4)), marks.teeth[at]!)
      dotted[at]! *= 1 - marks.face[at]!
    }
  }
  return { width: picture.width, height: picture.height, red: light, green: lines, blue: dotted }
}
