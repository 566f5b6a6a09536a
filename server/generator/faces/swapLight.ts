import {
  leftBrow,
  leftEye,
  lips,
  nostrils,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import {
  blurred,
  combine,
  luminanceOf,
  merged,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * A picture in the light of another one that shows a face at the same place. How bright the skin is follows the other
 * broadly, so that nose and cheeks keep their form; its colour follows closely, or a lamp from one room would shine in
 * another. `open` is where both show a face. What lay in deep shadow shows nothing of the person: `seen` is 0 there.
 */
export function inLightOf(
  picture: Picture,
  like: Picture,
  face: FaceStudy,
  eyes: Values,
  open: Values,
): { picture: Picture; seen: Values } {
  const { width, height } = picture
  // Light is broad: a small picture tells it.
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const shown = small(open)
  const skin = skinOf(faceStudy(face.landmarks.map((value) => value * scale)), w, h)
  const [bare, coloured] = [product(skin.bare, shown), product(skin.coloured, shown)]
  const soft = (values: Values, spread: number) => blurred(values, w, h, spread * face.size * scale)
  const [nearby, far] = [soft(bare, 0.13), soft(bare, 0.35)]

  const lightIn = (one: Picture, closely: number) => {
    const planes = planesOf(one).map(small)
    const light = luminanceOf({ width: w, height: h, red: planes[0]!, green: planes[1]!, blue: planes[2]! })
    const known = product(light, bare)
    const [near, broad] = [soft(known, 0.13), soft(known, 0.35)]
    // Far from all bare skin only the wider surroundings are sure.
    const level = near.map((value, at) =>
      mix(broad[at]! / (far[at]! + 1e-4), value / (nearby[at]! + 1e-4), smoothStep(nearby[at]!, 0.02, 0.2)),
    )
    const relief = combine(light, level, (value, mean) => Math.log((value + 0.02) / (mean + 0.02)))
    const around = [0.3, closely].map((spread) => {
      const weight = soft(coloured, spread)
      return { spread, weight, even: soft(product(light, coloured), spread) }
    })
    const mean = statisticsOf(light, coloured).mean
    /** The colour of the skin around each place, as shares of its brightness. */
    const tints = planes.map((plane) => {
      const usual = statisticsOf(plane, coloured).mean / mean
      let known: Values = new Float32Array(plane.length).fill(usual)
      const [broad, close] = around.map(({ spread, weight, even }) => {
        known = soft(product(plane, coloured), spread).map((value, at) =>
          mix(known[at]!, (value + 1e-4) / (even[at]! + 1e-4), smoothStep(weight[at]!, 0.02, 0.2)),
        )
        return large(known)
      }) as [Values, Values]
      // Eyes take on the lamp's colour, but neither the skin's nor that of the make-up around them.
      const wet = broad.map((value) => value / usual ** 0.65)
      return { close, wet, strength: Math.abs(Math.log(usual)) }
    })
    const colourful = tints.reduce((sum, { strength }) => sum + strength, 0.02)
    return { level: large(level), contrast: statisticsOf(relief, shown).spread, tints, colourful }
  }
  const [here, there] = [lightIn(picture, 0.035), lightIn(like, 0.08)]
  // A hazy photo has no black brows, and a smooth face no deep lines.
  const contrast = clamp(there.contrast / here.contrast, 0.6, 1.1)
  const colourful = clamp(there.colourful / here.colourful, 0.5, 1)
  const own = luminanceOf(picture)
  const result = copyOf(picture)
  const planes = planesOf(result)
  const seen = new Float32Array(own.length)
  for (let at = 0; at < own.length; at++) {
    const gain = (there.level[at]! + 0.02) / (here.level[at]! + 0.02)
    seen[at] = smoothStep(gain, 3.2, 2.2)
    if (picture.alpha?.[at] === 0) continue
    const wet = eyes[at]!
    const shade = (own[at]! + 0.02) / (here.level[at]! + 0.02)
    // The white of an eye is no skin, and brows and lashes stay dark on brighter skin.
    const by = clamp(gain, 0.3, 2.6) ** (1 - 0.5 * wet)
    const lit = own[at]! * (by > 1 ? mix(1, by, smoothStep(shade, 0.1, 0.6)) : by)
    const light = lit * shade ** ((contrast - 1) * (1 - 0.5 * wet))
    // Haze is light without a colour.
    const strength = colourful * Math.min(1, lit / (light + 1e-4)) * (1 - 0.4 * wet)
    for (let channel = 0; channel < 3; channel++) {
      const [from, to] = [here.tints[channel]!, there.tints[channel]!]
      const source = mix(from.close[at]!, from.wet[at]!, wet)
      const target = mix(to.close[at]!, to.wet[at]!, wet)
      const plane = planes[channel]!
      const share = clamp((plane[at]! + 0.005) / (own[at]! + 0.005) / source, 0.5, 1.6)
      plane[at] = clamp(light * target * share ** strength)
    }
  }
  return { picture: result, seen }
}

/** So wide is a face where its light is measured. */
const lightSize = 160

/** Skin alone tells the light: red lips or dark brows nearby would colour the chin and the forehead. */
function skinOf({ landmarks, size }: FaceStudy, width: number, height: number): { bare: Values; coloured: Values } {
  const part = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * 0.012)
  const face = part(oval, 0.94)
  const without = (...features: Values[]) =>
    combine(face, merged(...features), (inside, feature) => inside * smoothStep(feature, 0.3, 0))
  return {
    bare: without(
      part(leftEye, 1.5),
      part(rightEye, 1.5),
      part(leftBrow, 1.4),
      part(rightBrow, 1.4),
      part(lips, 1.25),
      part(nostrils, 1.1),
    ),
    coloured: without(part(leftEye, 1.1), part(rightEye, 1.1), part(lips, 1.2)),
  }
}
