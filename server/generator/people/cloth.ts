import type { Study, Wearer } from '@server/generator/faces/study'
import { knitAt, type Pattern, patternAt, sequinAt } from '@server/generator/people/patterns'
import { withoutPrint } from '@server/generator/people/print'
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, curveOf, guided, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Fabric = 'cotton' | 'knit' | 'denim' | 'sequins'

export interface Cloth {
  colour: Colour
  fabric?: Fabric
  pattern?: Pattern
  /** Of the pattern; else one that goes with the colour. */
  second?: Colour
}

const toLinear = curveOf((value) => value ** 2.2)
const fromLinear = curveOf((value) => value ** (1 / 2.2))
const linear = (colour: Colour): Colour => colour.map((value) => value ** 2.2) as unknown as Colour
const lightIn = ([red, green, blue]: Colour) => 0.213 * red + 0.715 * green + 0.072 * blue

/** How coarse the threads are that catch the light. */
const grains: Record<Fabric, number> = { cotton: 0.035, knit: 0.05, denim: 0.2, sequins: 0 }

/** Any thing in another colour, with the light and the shadows that lie on it. */
export function repainted(picture: Picture, mask: Values, colour: Colour): Picture {
  const light = luminanceOf(picture)
  const size = Math.sqrt(mask.reduce((sum, value) => sum + value, 0))
  const folds = foldsOf(picture, light, size, mask)
  const [base, bright] = [linear(colour), brightestOn(light)]
  const result = copyOf(picture)
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 0.004) put(result, at, base, folds[at]! * bright, 0, mask[at]!)
  return result
}

function put(picture: Picture, at: number, base: Colour, light: number, gleam: number, share: number): void {
  for (const [index, plane] of planesOf(picture).entries()) {
    const value = base[index]! * light
    // Where the light is strongest, colours run out softly.
    const rolled = value < 0.7 ? value : 0.7 + 0.3 * (1 - Math.exp(-(value - 0.7) / 0.3))
    plane[at]! += (onCurve(fromLinear, clamp(rolled + gleam)) - plane[at]!) * share
  }
}

/** New cloth in the folds, the light and the cut of the old. */
export function clothed(study: Study, face: Wearer, mask: Values, cloth: Cloth): Picture {
  const { picture } = study
  const { width } = picture
  const fabric = cloth.fabric ?? 'cotton'
  // A new colour lets an old print show through, as dye does; new cloth does not.
  const isNew = cloth.fabric || cloth.pattern
  const light = isNew ? withoutPrint(picture, study.light, face.size, mask) : study.light
  const folds = foldsOf(picture, light, face.size, mask)
  const target = linear(fabric === 'denim' ? mixed(cloth.colour, [0.22, 0.27, 0.36], 0.5) : cloth.colour)
  const second = linear(cloth.second ?? partnerOf(cloth.colour))
  const bright = brightestOn(study.light, study.person)
  const surface = surfaceOf(study, face, mask, folds)
  const noise = noiseFrom(7)
  const result = copyOf(picture)
  for (let at = 0; at < mask.length; at++) {
    const share = mask[at]!
    if (share < 0.004) continue
    const [u, v] = [surface.u[at]!, surface.v[at]!]
    const base =
      cloth.pattern && cloth.pattern !== 'plain' ? mixed(target, second, patternAt(cloth.pattern, u, v, noise)) : target
    const [x, y] = [at % width, Math.floor(at / width)]
    let fold = folds[at]! * (1 + (noise(x * 0.9, y * 0.9) - 0.5) * grains[fabric] * 2)
    let gleam = 0
    if (fabric === 'knit') fold *= knitAt(u, v)
    if (fabric === 'denim') fold *= 1 + 0.1 * Math.sin((u + v) * 150)
    if (fabric === 'sequins') {
      const [spark, disc] = sequinAt(u, v, noise)
      fold *= (0.4 + spark * 1.1) * disc
      gleam = smoothStep(spark, 0.68, 0.95) * 0.75 * disc * Math.min(1, fold) * bright
    }
    put(result, at, base, fold * bright, gleam, share)
  }
  return result
}

/** The light on the cloth without its own colour: about 1 where it is lit, less in the folds. */
function foldsOf({ width, height }: Picture, light: Values, size: number, mask: Values): Values {
  const values: number[] = []
  for (let at = 0; at < mask.length; at += 7) if (mask[at]! > 0.9) values.push(onCurve(toLinear, light[at]!))
  values.sort((one, other) => one - other)
  const usual = values[Math.floor(values.length * 0.6)] ?? 0.2
  // Black cloth shows hardly more than shine and noise, which must not become deep folds in white.
  const depth = mix(0.6, 1, smoothStep(usual, 0.01, 0.12))
  const calm = usual < 0.06 ? guided(light, light, width, height, Math.max(2, size * 0.02), 0.03) : light
  const floor = 0.002 + usual * 0.04
  return calm.map((value, at) =>
    mask[at]! < 0.004 ? 1 : clamp(((onCurve(toLinear, value) + floor) / (usual + floor)) ** depth, 0.02, 2.6),
  )
}

/** How bright white cloth would be on this person: eyes, teeth and shine on the skin show it whatever the skin's colour. */
function brightestOn(light: Values, person?: Values): number {
  const counts = new Float64Array(64)
  let total = 0
  for (let at = 0; at < light.length; at += 3) {
    if (person && person[at]! < 0.8) continue
    counts[Math.min(63, Math.floor(light[at]! * 64))]!++
    total++
  }
  let [step, above] = [63, 0]
  while (step > 0 && above < total * 0.02) above += counts[step--]!
  return clamp(((step + 1) / 64 / 0.84) ** 2.2, 0.3, 1.02)
}

/** Where each pixel lies on the cloth, in sizes of the face: round the body, and shifted by the folds. */
function surfaceOf({ picture }: Study, face: Wearer, mask: Values, folds: Values): { u: Values; v: Values } {
  const { width, height } = picture
  const [lefts, rights] = [new Float32Array(height), new Float32Array(height)]
  let last = { left: face.centre.x - face.size, right: face.centre.x + face.size }
  for (let y = 0; y < height; y++) {
    let [left, right] = [-1, -1]
    for (let x = 0; x < width; x++) {
      if (mask[y * width + x]! < 0.5) continue
      if (left < 0) left = x
      right = x
    }
    if (left >= 0 && right - left > face.size * 0.5) last = { left, right }
    lefts[y] = last.left
    rights[y] = last.right
  }
  const calm = (edge: Values) => blurred(edge, 1, height, face.size * 0.4)
  const [from, to] = [calm(lefts), calm(rights)]
  const soft = blurred(
    combine(folds, mask, (value, share) => Math.log(value) * share),
    width,
    height,
    face.size * 0.025,
  )
  const [u, v] = [new Float32Array(mask.length), new Float32Array(mask.length)]
  const chin = face.chin
  const reach = Math.max(1, Math.round(face.size * 0.02))
  for (let y = 0; y < height; y++) {
    const half = Math.max(1, (to[y]! - from[y]!) / 2)
    const middle = (to[y]! + from[y]!) / 2
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (mask[at]! < 0.004) continue
      const side = clamp((x - middle) / half, -1, 1)
      const slope = (step: number) => (soft[at + step] ?? 0) - (soft[at - step] ?? 0)
      u[at] = (Math.asin(side * 0.92) * half * 0.92) / face.size + clamp(slope(reach) * 0.16, -0.07, 0.07)
      v[at] = (y - chin.y) / face.size + side * side * 0.14 + clamp(slope(reach * width) * 0.16, -0.07, 0.07)
    }
  }
  return { u, v }
}

function partnerOf(colour: Colour): Colour {
  return lightIn(colour) > 0.5 ? [0.1, 0.12, 0.2] : [0.94, 0.93, 0.9]
}
