import { leftBrow, leftEye, lips, mouth, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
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

/** So wide is a face where its light is measured. */
const lightSize = 160

/**
 * A face in the light and on the skin of another one that lies in the same places. How bright it is follows the other
 * broadly, so that cheeks and nose keep their form; its colour follows closely, or a lamp from one room would shine in
 * another. `bare` is where both show skin.
 */
export function inLightOf(picture: Picture, face: FaceStudy, like: Picture, bare: Values, beard?: Values): Picture {
  const { width, height } = picture
  // Light is broad: a small picture tells it.
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const study = faceStudy(face.landmarks.map((value) => value * scale))
  const shown = product(small(bare), skinOf(study, w, h))
  // Not where it meets hair, which would colour it.
  const skin = blurred(shown, w, h, study.size * 0.02).map((value, at) => shown[at]! * smoothStep(value, 0.6, 0.95))
  /** The mean around each place, seen ever closer as far as there is skin. */
  const around = (values: Values, spreads: readonly number[]) => {
    const known = product(values, skin)
    return spreads.reduce<Values>(
      (wider, spread) => {
        const [sum, weight] = [known, skin].map((one) => blurred(one, w, h, spread * study.size)) as [Values, Values]
        return wider.map((value, at) => mix(value, sum[at]! / (weight[at]! + 1e-4), smoothStep(weight[at]!, 0.1, 0.6)))
      },
      new Float32Array(w * h).fill(statisticsOf(values, skin).mean),
    )
  }
  const lightIn = (one: Picture, closely: number): Lit => {
    const [light, closeTints] = [small(luminanceOf(one)), [0.3, 0.1, closely]]
    const near = around(light, closeTints)
    return {
      mean: statisticsOf(light, skin).mean,
      level: large(around(light, closeLight)),
      tints: planesOf(one).map((plane) =>
        large(combine(around(small(plane), closeTints), near, (value, all) => (value + 0.01) / (all + 0.01))),
      ),
    }
  }
  // Each lamp goes with its colour, while the head's red cheeks are not another one's.
  const [here, there] = [lightIn(picture, 0.035), lightIn(like, 0.1)]
  const part = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(face.landmarks, indices), by), face.size * 0.008)
  const eyes = merged(part(leftEye, 1), part(rightEye, 1))
  const teeth = part(mouth, 1)
  const [whiteHere, whiteThere] = [whiteIn(picture, eyes), whiteIn(like, eyes)]
  // Shades are deeper on dark skin and would look like dirt on fair skin; hair is as dark on both.
  const skinDepth = clamp(here.mean / there.mean, 0.4, 1.3) ** 0.75
  const lights = luminanceOf(picture)
  const grows = merged(part(leftBrow, 1.15), part(rightBrow, 1.15), ...(beard ? [beard] : []))
  // With the skin between them.
  const hairs = blurred(grows, width, height, face.size * 0.012).map((value) => smoothStep(value, 0.05, 0.5))
  // Beside bright skin the same hair is darker.
  const hairDepth = clamp(there.mean / here.mean, 1, 2.2) ** 0.4
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < lights.length; at++) {
    const bright = lights[at]!
    if (!bright) continue
    const [from, to] = [here.level[at]! + 0.01, there.level[at]! + 0.01]
    const inside = Math.max(eyes[at]!, teeth[at]!)
    const hair = hairs[at]!
    const shade = bright / from
    const depth = mix(
      mix(1, skinDepth, smoothStep(shade, 0.1, 0.4) * (1 - inside)),
      hairDepth,
      hair * smoothStep(shade, 0.75, 0.45),
    )
    // A gleam is the lamp's, however dark the skin is, and never burns out.
    const above = Math.max(0, shade - 1) * Math.min(from, to)
    const lit = to * Math.min(1, shade) ** depth
    const skinLight = lit + above / (1 + above / Math.max(0.02, 0.98 - lit))
    // The white of an eye is no skin: it becomes no brighter than what was there.
    const most = mix(whiteThere.light / whiteHere.light, 1.15, teeth[at]!)
    const seen = bright * clamp(to / from, 0.4, Math.max(0.7, most))
    // Teeth gleam no more than skin in this light can.
    const white = seen / (1 + (seen / Math.min(0.92, to * 1.5)) ** 6) ** (1 / 6)
    const light = mix(skinLight, white, inside)
    const tinge = mix(0.15, 0.03, teeth[at]!)
    const colour = planes.map((plane, channel) => {
      const own = plane[at]! / bright
      // Few photos tell the colour of dark hair well: it is near that of the skin around it.
      const hue = clamp(own / here.tints[channel]![at]!, 0.4, 1.6) ** mix(0.85, 0.3, hair)
      const onSkin = hue * there.tints[channel]![at]!
      const tint = clamp(whiteThere.tint[channel]! / whiteHere.tint[channel]!, 1 - tinge, 1 + tinge)
      return light * mix(onSkin, own * tint, inside)
    })
    // What is too bright for one colour alone would become another one.
    const share = Math.min(1, 0.97 / Math.max(...colour))
    for (const [channel, plane] of planes.entries()) plane[at] = colour[channel]! * share
  }
  return asFine(result, like, bare)
}

/** How closely light is measured, in shares of the face. */
const closeLight = [0.4, 0.2, 0.085]

interface Lit {
  mean: number
  level: Values
  /** The colour of the skin around each place, as shares of its brightness. */
  tints: Values[]
}

/** As sharp and as grainy as the photo that it comes into. */
function asFine(picture: Picture, like: Picture, mask: Values): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture, spread: number) => {
    const light = luminanceOf(one)
    const fine = combine(light, blurred(light, width, height, spread), (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine.filter((_, at) => mask[at]! > 0.9 && at % 3 === 0).map(Math.abs)
    return { fine, amount: some.sort()[some.length >> 1] ?? 0 }
  }
  // A small head that was enlarged has no detail of several sizes.
  for (const spread of [2.5, 1]) {
    const [here, there] = [detailOf(picture, spread), detailOf(like, spread)]
    if (here.amount <= there.amount * 1.25) continue
    const share = clamp(1 - there.amount / here.amount, 0, 0.75)
    picture = mapPlanes(picture, (plane) => combine(plane, here.fine, (value, fine) => clamp(value - fine * share)))
  }
  const [here, there] = [detailOf(picture, 1), detailOf(like, 1)]
  if (there.amount < 0.004 || there.amount < here.amount * 1.25) return picture
  const missing = Math.sqrt(there.amount ** 2 - here.amount ** 2) * 1.5
  const random = randomFrom(7)
  const noise = Float32Array.from(here.fine, () => (random() + random() + random() - 1.5) * 2 * missing)
  const grain = blurred(noise, width, height, 0.5)
  return mapPlanes(picture, (plane) => combine(plane, grain, (value, more) => clamp(value + more)))
}

/** The white of the eyes: how bright it may be, and its colour in this light. */
function whiteIn(picture: Picture, eyes: Values): { light: number; tint: readonly number[] } {
  const light = luminanceOf(picture)
  const found = light.filter((_, at) => eyes[at]! > 0.8).sort()
  const [some, most] = [0.7, 0.95].map((share) => found[Math.floor(found.length * share)] ?? 0.7) as [number, number]
  const bright = combine(eyes, light, (eye, value) => (eye > 0.8 && value >= some ? 1 : 0))
  const mean = statisticsOf(light, bright).mean + 0.01
  // Between narrow lids there is more skin than white.
  const tint = planesOf(picture).map((plane) => clamp((statisticsOf(plane, bright).mean + 0.01) / mean, 0.85, 1.12))
  return { light: most + 0.05, tint }
}

/** All skin, also of the nose, but no brows, lips or painted lids, which would colour what lies beside them. */
function skinOf({ landmarks, size }: FaceStudy, width: number, height: number): Values {
  const part = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * 0.012)
  const features = merged(
    ...[part(leftEye, 1.9), part(rightEye, 1.9), part(leftBrow, 1.4), part(rightBrow, 1.4), part(lips, 1.1)],
  )
  return combine(part(oval, 0.97), features, (inside, feature) => inside * (1 - feature))
}
