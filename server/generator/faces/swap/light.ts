import {
  leftBrow,
  leftEye,
  lips,
  nose,
  nostrils,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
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

/** By which power of its shade skin loses more or less red, green and blue: light that has gone through it is warm. */
const warmth = [-0.2, 0.04, 0.26] as const

/**
 * A face in the light and on the skin of another one at the same place: its features are shade and gleam there. How bright
 * the skin is follows the other broadly, so that noses keep their form; its colour follows closely, or a lamp from one room
 * would shine in another. `open` is where both show skin. What lay in deep shadow shows nothing of the person: `seen` is 0
 * there.
 */
export function inLightOf(
  picture: Picture,
  face: FaceStudy,
  like: Picture,
  likeFace: FaceStudy,
  open: Values,
): { picture: Picture; seen: Values } {
  const { width, height } = picture
  // Light is broad: a small picture tells it.
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const soft = (values: Values, spread: number) => blurred(values, w, h, spread * face.size * scale)
  const shown = small(open)
  const skins = [face, likeFace].map(({ landmarks }) =>
    skinOf(faceStudy(landmarks.map((value) => value * scale)), w, h),
  )
  const bare = skins.reduce(product, shown)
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
    const mean = statisticsOf(light, bare).mean
    const weights = [0.3, closely].map((spread) => ({
      ...{ spread, weight: soft(bare, spread) },
      even: soft(product(light, bare), spread),
    }))
    /** The colour of the skin around each place, as shares of its brightness. */
    const tints = planes.map((plane) => {
      const usual = statisticsOf(plane, bare).mean / mean
      const found = weights.reduce<Values>(
        (known, { spread, weight, even }) =>
          soft(product(plane, bare), spread).map((value, at) =>
            mix(known[at]!, (value + 1e-4) / (even[at]! + 1e-4), smoothStep(weight[at]!, 0.02, 0.2)),
          ),
        new Float32Array(plane.length).fill(usual),
      )
      return large(found)
    })
    const [contrast, lines] = [shown, bare].map((where) => statisticsOf(relief, where).spread) as [number, number]
    return { level: large(level), mean, contrast, lines, tints }
  }
  const [here, there] = [lightIn(picture, 0.035), lightIn(like, 0.08)]
  // A hazy photo has no black brows, and a smooth face no deep lines.
  const contrast = clamp(there.contrast / here.contrast, 0.6, 1.1)
  const lines = clamp(there.lines / here.lines, 0.35, 1)
  // Shades are deeper on dark skin and would look like dirt on fair skin; hair is as dark on both.
  const tone = clamp(here.mean / there.mean, 0.4, 1.5)
  const skinDepth = tone ** (tone < 1 ? 0.75 : 0.4)
  const part = (indices: readonly number[], by: number, feather = 0.01) =>
    filled(width, height, grown(pointsAt(face.landmarks, indices), by), face.size * feather)
  const eyes = merged(part(leftEye, 1.05), part(rightEye, 1.05))
  const hairs = merged(part(leftBrow, 1.25), part(rightBrow, 1.25), part(leftEye, 1.35), part(rightEye, 1.35))
  const mouth = part(lips, 1.05)
  const form = merged(part(nose, 1.15, 0.03), part(leftEye, 1.9, 0.02), part(rightEye, 1.9, 0.02))
  const own = luminanceOf(picture)
  const eyesThere = [leftEye, rightEye].map((eye) => filled(width, height, pointsAt(likeFace.landmarks, eye)))
  const [whiteHere, whiteThere] = [whiteIn(picture, eyes), whiteIn(like, merged(...eyesThere))]
  const result = copyOf(picture)
  const planes = planesOf(result)
  const seen = new Float32Array(own.length)
  const usual = there.mean / here.mean
  for (let at = 0; at < own.length; at++) {
    const [from, to] = [here.level[at]! + 0.02, there.level[at]! + 0.02]
    seen[at] = smoothStep(to / from / usual, 3.2, 2.2)
    if (!own[at]) continue
    const [wet, lip] = [eyes[at]!, mouth[at]!]
    const shade = (own[at]! + 0.02) / from
    const dark = Math.min(1, shade)
    // Skin in shade, but neither the hairs of brows and lashes nor what is painted on it.
    const hair = hairs[at]! * smoothStep(dark, 0.95, 0.7)
    const skin = (1 - wet) * (1 - lip) * (1 - hair)
    const depth = mix(Math.max(0.85, contrast), skinDepth * mix(lines, contrast, form[at]!), skin)
    // A gleam is the lamp's, however dark the skin is, and never burns out.
    const above = Math.max(0, shade - 1)
    const gleam = (above / (1 + 1.5 * above)) * Math.min(from, to)
    const lit = to * dark ** depth
    const onSkin = lit + gleam / (1 + gleam / Math.max(0.02, 0.98 - lit)) - 0.02
    // The white of an eye is no skin: it becomes no brighter than what was there.
    const light = mix(onSkin, onSkin / (1 + (onSkin / whiteThere.light) ** 4) ** 0.25, wet)
    for (let channel = 0; channel < 3; channel++) {
      const source = mix(here.tints[channel]![at]!, whiteHere.tint[channel]!, wet)
      const target = mix(there.tints[channel]![at]!, whiteThere.tint[channel]!, wet)
      const plane = planes[channel]!
      const hue = clamp((plane[at]! + 0.04) / (own[at]! + 0.04) / source, 0.5, 1.6)
      const strength = mix(0.25, 0.8, Math.max(wet, lip)) + 0.25 * hair
      const colour = target * hue ** strength
      // Hair is never bluer than grey, which it seems to be beside burnt-out skin.
      const natural = channel === 2 ? mix(Math.min(colour, Math.max(1, target)), colour, wet) : colour
      plane[at] = clamp(light * natural * Math.max(dark, 0.65) ** (warmth[channel]! * skin))
    }
  }
  return { picture: asFine(result, like, open), seen }
}

/**
 * Skin around the features as light and as coloured as it was there, where both faces lie in the same places. Only what is
 * finer comes along: another face's broad shades would be stains.
 */
export function inToneOf(picture: Picture, like: Picture, face: FaceStudy, open: Values): Picture {
  const { width, height } = picture
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const study = faceStudy(face.landmarks.map((value) => value * scale))
  /** The mean around each place, seen ever closer as far as there is skin. */
  const around = (values: Values, skin: Values, spreads: readonly number[]) => {
    const known = product(values, skin)
    return spreads.reduce<Values>(
      (wider, spread) => {
        const [sum, weight] = [known, skin].map((one) => blurred(one, w, h, spread * study.size)) as [Values, Values]
        return wider.map((value, at) => mix(value, sum[at]! / (weight[at]! + 1e-4), smoothStep(weight[at]!, 0.2, 0.7)))
      },
      new Float32Array(w * h).fill(statisticsOf(values, skin).mean),
    )
  }
  const [light, lightThere] = [picture, like].map((one) => small(luminanceOf(one))) as [Values, Values]
  const shown = small(open)
  const skin = product(shown, aroundFeatures(study, w, h))
  const close = [0.3, 0.1, 0.045]
  const [near, nearThere] = [around(light, skin, close), around(lightThere, skin, close)]
  // An eyeball is no skin: shade beside it must not make it glow, nor make-up colour it.
  const eyes = merged(
    ...[leftEye, rightEye].map((eye) => filled(w, h, grown(pointsAt(study.landmarks, eye), 1.1), study.size * 0.01)),
  )
  const factor = eyes.map((eye, at) => {
    const brighter = (nearThere[at]! + 0.01) / (near[at]! + 0.01)
    return mix(clamp(brighter, 0.5, 2), clamp(brighter, 0.75, 1.08), eye)
  })
  const bare = product(shown, skinOf(study, w, h))
  const broad = [0.3, 0.12]
  const [far, farThere] = [around(light, bare, broad), around(lightThere, bare, broad)]
  const planes = planesOf(picture).map((plane, channel) => {
    const [own, there] = [small(plane), small(planesOf(like)[channel]!)]
    const [nearOwn, nearLike] = [around(own, skin, close), around(there, skin, close)]
    const [farOwn, farLike] = [around(own, bare, broad), around(there, bare, broad)]
    const by = factor.map((value, at) => {
      const onSkin = shareOf(nearLike[at]!, nearThere[at]!) / shareOf(nearOwn[at]!, near[at]!)
      const inEye = shareOf(farLike[at]!, farThere[at]!) / shareOf(farOwn[at]!, far[at]!)
      return value * clamp(mix(onSkin, inEye, eyes[at]!), 0.7, 1.4)
    })
    return combine(plane, large(by), (value, more) => clamp(value * more))
  }) as [Values, Values, Values]
  const toned = { ...picture, red: planes[0], green: planes[1], blue: planes[2] }
  // Skin beside dark hair or glass was made far brighter: it gleams little more than the skin around it.
  const [most, wet] = [large(around(lightThere, skin, [0.3, 0.1])), large(eyes)]
  const lower = luminanceOf(toned).map((value, at) => {
    const over = value / (most[at]! * 1.04 + 0.01)
    return over > 1 ? mix((1 + (over - 1) * 0.25) / over, 1, wet[at]!) : 1
  })
  return mapPlanes(toned, (plane) => product(plane, lower))
}

/** How much of the light has one colour; in the dark nobody can tell. */
const shareOf = (colour: number, light: number) => (colour + 0.02) / (light + 0.02)

/** As sharp and as grainy as the photo that it comes into. */
function asFine(picture: Picture, like: Picture, mask: Values): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture) => {
    const light = luminanceOf(one)
    const fine = combine(light, blurred(light, width, height, 1), (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine.filter((_, at) => mask[at]! > 0.9 && at % 3 === 0).map(Math.abs)
    return { fine, amount: some.sort()[some.length >> 1] ?? 0 }
  }
  const [here, there] = [detailOf(picture), detailOf(like)]
  if (here.amount > there.amount * 1.25) {
    const share = clamp(1 - there.amount / here.amount, 0, 0.6)
    return mapPlanes(picture, (plane) => combine(plane, here.fine, (value, fine) => value - fine * share))
  }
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

/** Skin alone tells the light: red lips or dark brows nearby would colour the chin and the forehead. */
function skinOf({ landmarks, size }: FaceStudy, width: number, height: number): Values {
  const part = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * 0.012)
  const features = merged(
    ...[part(leftEye, 1.5), part(rightEye, 1.5), part(leftBrow, 1.4), part(rightBrow, 1.4)],
    ...[part(lips, 1.25), part(nostrils, 1.1)],
  )
  return combine(part(oval, 0.94), features, (inside, feature) => inside * smoothStep(feature, 0.3, 0))
}

/** All skin, also of the nose and around the eyes, but no lashes, brows or lips. */
function aroundFeatures({ landmarks, size }: FaceStudy, width: number, height: number): Values {
  const part = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * 0.012)
  const features = merged(
    ...[part(leftEye, 1.25), part(rightEye, 1.25), part(leftBrow, 1.25), part(rightBrow, 1.25), part(lips, 1.1)],
  )
  return combine(part(oval, 0.97), features, (inside, feature) => inside * (1 - feature))
}
