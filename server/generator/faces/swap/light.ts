import { leftEye, lips, mouth, nostrils, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, browsOf, skinOf } from '@server/generator/faces/swap/areas'
import { belowNose } from '@server/generator/faces/swap/calm'
import { eyeLight, toothLight, whiteAmong } from '@server/generator/faces/swap/eyeLight'
import { warmthOf } from '@server/generator/faces/swap/shades'
import { brightness } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import {
  blurred,
  combine,
  guided,
  luminanceOf,
  merged,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Where two faces lie on each other. */
interface Meeting {
  /** The old head, and what it is like without its features. */
  old: Picture
  calm: Picture
  /** The new face shows skin. */
  shown: Values
  /** The old one does. */
  there: Values
  /** The new one brings a beard or glasses. */
  brought: Values
  /** The old eyes, where they are open. */
  eyes: readonly Values[]
  /** The colour of the new irises in white light. */
  irises: Colour
}

/** So wide is a face where its light is measured: light is broad, and a small picture tells it. */
const lightSize = 160

/** Looks at the skin around each place, the farthest first, in shares of the face; how much each counts within it. */
const looks = [
  [0.4, 1],
  [0.2, 1],
  [0.12, 0.6],
  [0.06, 0],
  [0.03, 0],
] as const

/** How much the forms of a face stand out in soft light. */
const usualForms = 0.09
/** No fold and no hollow is darker, as a logarithm. */
const deepest = 0.4

/** In the sun eyes lie in black wells, and a nose throws a shadow like a moustache: both are lifted towards this. */
const leastInHollows = 0.75

/**
 * A whole face in the light of the head that it lies on; `mask` is where it will be seen. It keeps its own forms and lines and
 * takes on how bright the skin there is around each place. What a bare lamp made of its forms gets softer, and the colours of
 * skin and hairs follow that skin; eyes, lips and teeth have their own.
 */
export function inLightOf(
  picture: Picture,
  face: FaceStudy,
  { old, calm, shown, there, brought, eyes: oldEyes, irises }: Meeting,
  mask: Values,
): Picture {
  const { width, height } = picture
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const even = (values: Values, spread: number) => blurred(values, w, h, spread * face.size * scale)
  const area = areaOf(face, width, height)

  const plain = combine(skinOf(face, width, height), area(lips, 1.3, 0.02), (skin, lip) => skin * (1 - lip))
  const skin = small(product(product(plain, shown), there))
  const near = looks.map(([spread]) => even(skin, spread))
  // At its edge one skin goes over into the other.
  const closed = even(small(mask), 0.03).map((value) => smoothStep(value, 0.05, 0.3))
  const edge = even(closed, 0.06).map((value) => smoothStep(value, 0.99, 0.8))
  const around = (plane: Values) => {
    const known = product(plane, skin)
    const result = new Float32Array(w * h).fill(statisticsOf(plane, skin).mean)
    for (const [index, [spread, inner]] of looks.entries()) {
      const [weight, sum] = [near[index]!, even(known, spread)]
      for (let at = 0; at < result.length; at++) {
        const trust = smoothStep(weight[at]!, 0.03, 0.4) * mix(inner, 1, edge[at]!)
        result[at] = mix(result[at]!, sum[at]! / (weight[at]! + 1e-4), trust)
      }
    }
    return result
  }
  const [light, lightThere] = [luminanceOf(picture), luminanceOf(calm)]
  const [level, levelThere] = [around(small(light)), around(small(lightThere))]
  const hues = (one: Picture, level: Values) =>
    planesOf(one).map((plane) =>
      large(combine(around(small(plane)), level, (value, all) => (value + 0.004) / (all + 0.004))),
    )
  const [hue, hueThere] = [hues(picture, level), hues(calm, levelThere)]
  const [from, to] = [large(level), large(levelThere)]
  const brows = browsOf(face, width, height)
  const features = merged(
    ...[area(leftEye, 1.15), area(rightEye, 1.15), area(lips, 1.1), area(nostrils, 1.2)],
    ...brows,
  )
  const softer = softerForms(
    light,
    from,
    combine(shown, features, (skin, feature) => skin * (1 - feature)),
    face,
    width,
    height,
  )

  const bothEyes = openEyes(face, width, height)
  const eyes = merged(new Float32Array(mask.length), ...bothEyes)
  const [lip, teeth] = [area(lips, 1.05, 0.012), area(mouth, 1)]
  // A photo tells its own white where it shows some.
  const white = whiteIn(picture, light, eyes)
  const ivory = whiteIn(picture, light, teeth)
  const isGrey = isColourless(picture, product(plain, shown))
  const lightOfOld = luminanceOf(old)
  const gleam = brightest(lightOfOld, product(there, skinOf(face, width, height)), 0.98) * 1.04
  const whitest = clamp(gleam * 1.1, 0.7, 0.92)
  const brightTeeth = brightest(light, teeth, 0.95)
  const [inEyes, onTeeth] = [
    eyeLight(light, bothEyes, whiteAmong(gleam, lightOfOld, oldEyes)),
    toothLight(light, teeth, brightTeeth),
  ]
  const lashes = merged(area(leftEye, 1.12), area(rightEye, 1.12))
  const ownWhite = brightest(light, eyes, 0.82)
  // Dark eyes mirror the sky, and many a photo has blue shades.
  const isBrown = irises[0] > irises[2]
  // Stubble is a shade of the skin, no hair.
  const thick = blurred(brought, width, height, face.size * 0.02).map((value) => smoothStep(value, 0.4, 0.8))
  const hairs = merged(lashes, thick, ...brows)
  const hollows = combine(
    merged(area(leftEye, 1.9, 0.02), area(rightEye, 1.9, 0.02), area(belowNose, 1.05, 0.015)),
    merged(thick, lashes, ...brows),
    (value, other) => value * (1 - other),
  )
  const darker = browDepth(light, from, brows)
  const soft = planesOf(picture).map((plane) => blurred(plane, width, height, face.size * 0.005))
  const warmth = warmthOf(
    { ...mapPlanes(old, small), width: w, height: h },
    small(product(there, skinOf(face, width, height))),
  )
  const planes = planesOf(picture)
  const result = planes.map((plane) => plane.slice()) as [Values, Values, Values]
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    const gain = (to[at]! + 0.004) / (from[at]! + 0.004)
    const seen = ((light[at]! + 0.002) / (from[at]! + 0.002)) * softer[at]!
    // Bright skin between sharp hairs would glitter.
    const form = mix(seen, Math.min(seen, 1) ** darker, hairs[at]!)
    const shade = form + Math.max(0, leastInHollows - form) * 0.55 * hollows[at]!
    const inside = Math.max(eyes[at]!, teeth[at]!)
    // Shades are weaker in brighter light and on fairer skin, but dark hairs stay as dark as they are.
    const ink = hairs[at]! * smoothStep(shade, 0.75, 0.35)
    const lit = gain > 1 ? to[at]! * shade ** mix(gain ** -0.35, 1, hairs[at]!) * gain ** (-0.4 * ink) : to[at]! * shade
    // No skin gleams more than the head's own.
    const dull = lit / (1 + (lit / gleam) ** 8) ** (1 / 8)
    const isTooth = teeth[at]! > eyes[at]!
    const within = isTooth ? onTeeth(at) * Math.min(gain ** 0.6, whitest / brightTeeth) : inEyes[at]!
    const value = mix(dull, within, inside)

    // Dark hairs have hardly any colour.
    const [red, , blue] = soft.map((plane) => plane[at]! + 0.01)
    const usual = Math.log((hue[0]![at]! + 0.02) / (hue[2]![at]! + 0.02))
    const full = mix(1, usual > 0.08 ? clamp(Math.log(red! / blue!) / usual, 0.25, 1) : 1, ink)
    const shaded = clamp((value + 0.01) / (to[at]! + 0.01), 0.3, 1.6)
    const eyeHue = planes.map((plane, channel) =>
      clamp((plane[at]! + 0.004) / (light[at]! + 0.004) / white[channel]!, ...irisTints[channel]!),
    )
    // Whatever lamp shone on it, a white is white.
    const pale = smoothStep(light[at]! / ownWhite, 0.7, 0.95) * 0.75
    for (const [channel, tint] of eyeHue.entries()) eyeHue[channel] = mix(tint, eyeWhite[channel]!, pale)
    if (isBrown)
      for (const [channel, tint] of eyeHue.entries())
        eyeHue[channel] = mix(tint, (irises[channel]! / brightness(irises)) ** 0.6, 0.7 * (1 - pale))
    // Nobody has violet eyes: blue ones are no redder than green.
    eyeHue[0] = mix(eyeHue[0]!, Math.min(eyeHue[0]!, eyeHue[1]!), smoothStep(eyeHue[2]! / eyeHue[1]!, 0.74, 0.92))
    for (const [channel, plane] of result.entries()) {
      const there = hueThere[channel]![at]!
      const seen = (planes[channel]![at]! + 0.004) / (light[at]! + 0.004)
      const onSkin = there ** mix(1, full, 0.7) * shaded ** (warmth[channel]! * (1 - ink))
      const redder = isGrey ? lipTint[channel]! : clamp(seen / hue[channel]![at]!, ...lipHues[channel]!)
      const tint = isTooth ? clamp(seen / ivory[channel]!, 0.92, 1.08) * toothTint[channel]! : eyeHue[channel]!
      plane[at] = value * mix(mix(onSkin, there * redder, lip[at]!), tint * there ** 0.15, inside)
    }
    // Nothing burns out.
    const top = Math.max(result[0][at]!, result[1][at]!, result[2][at]!)
    if (top > 0.85) for (const plane of result) plane[at]! *= (0.85 + 0.15 * Math.tanh((top - 0.85) / 0.15)) / top
  }
  const [red, green, blue] = result.map((plane) => plane.map((value) => clamp(value))) as [Values, Values, Values]
  const lit = { width, height, red, green, blue }
  if (!isColourless(old, there)) return lit
  const grey = luminanceOf(lit)
  return { ...lit, red: grey, green: grey, blue: grey }
}

/** So dark are most brows, in shares of the skin around them, and fair ones hardly show. */
const [usualBrow, fairBrow] = [0.45, 0.85]

/** Brows are half of a likeness, and a bright or a small photo makes them pale: the power that gives them their darkness. */
function browDepth(light: Values, level: Values, brows: readonly Values[]): number {
  const inside = merged(...brows)
  const shades = combine(light, level, (value, all) => (value + 0.002) / (all + 0.002)).filter(
    (_, at) => inside[at]! > 0.8,
  )
  const dark = shades.sort()[Math.floor(shades.length * 0.15)] ?? 1
  return dark > fairBrow ? 1 : clamp(Math.log(usualBrow) / Math.log(dark), 1, 1.6)
}

/** What shows between the lids of each eye. */
export const openEyes = (face: FaceStudy, width: number, height: number): Values[] =>
  [leftEye, rightEye].flatMap((eye) => {
    const open = opennessOf(face, eye)
    return open ? [areaOf(face, width, height)(eye, 0.95).map((value) => value * open)] : []
  })

/** Between lids that nearly touch there is more skin than eye. */
function opennessOf({ at }: FaceStudy, eye: readonly number[]): number {
  const away = (one: number, other: number) =>
    Math.hypot(at(eye[one]!).x - at(eye[other]!).x, at(eye[one]!).y - at(eye[other]!).y)
  return smoothStep(away(4, 12) / away(0, 8), 0.15, 0.26)
}

/** What takes the hardness of a bare lamp off nose, cheeks and folds, also where its shadows have an edge. */
function softerForms(
  light: Values,
  level: Values,
  skin: Values,
  { size }: FaceStudy,
  width: number,
  height: number,
): Values {
  const bare = light.map((value, at) => mix(level[at]!, value, skin[at]!))
  const forms = combine(guided(bare, bare, width, height, size * 0.05, 0.05), level, (value, all) =>
    Math.log((Math.max(0, value) + 0.01) / (all + 0.01)),
  )
  const less = 1 - clamp(usualForms / statisticsOf(forms, skin).spread, 0.3, 1)
  // However dark a hollow was, it is skin.
  return forms.map((form, at) => Math.exp((deepest * Math.tanh((form * (1 - less)) / deepest) - form) * skin[at]!))
}

function brightest(light: Values, part: Values, rank: number): number {
  const seen = light.filter((_, at) => part[at]! > 0.8).sort()
  return (seen[Math.floor(seen.length * rank)] ?? 0.8) + 0.02
}

/** The colour of the brightest places of a part. */
function whiteIn(picture: Picture, light: Values, part: Values): number[] {
  const least = brightest(light, part, 0.75) - 0.02
  const seen = light.map((value, at) => (part[at]! > 0.8 && value >= least ? 1 : 0))
  const all = statisticsOf(light, seen).mean + 0.004
  // Redder than this is no white, but the skin around it.
  return planesOf(picture).map((plane, channel) =>
    clamp((statisticsOf(plane, seen).mean + 0.004) / all, ...whites[channel]!),
  )
}
const whites = [
  [0.8, 1.04],
  [0.95, 1.03],
  [0.88, 1.3],
] as const

/** How lips differ from the skin around them where no colour tells. */
const lipTint = [1.07, 0.95, 0.97] as const
/** How far the colours of lips go from those of the skin, painted ones too. */
const lipHues = [
  [1, 1.8],
  [0.4, 1],
  [0.45, 1.05],
] as const
/** The least and the most of each colour in an eye: by a flash and behind lenses eyes turn red, but no iris is. */
const irisTints = [
  [0.6, 1.3],
  [0.85, 1.15],
  [0.5, 1.4],
] as const
const eyeWhite = [1.02, 1, 0.98] as const
const toothTint = [1.03, 1, 0.91] as const

/** Old photos, and new ones that look like them. */
function isColourless(picture: Picture, mask: Values): boolean {
  const light = statisticsOf(luminanceOf(picture), mask).mean + 0.01
  return Math.abs(statisticsOf(picture.red, mask).mean - statisticsOf(picture.blue, mask).mean) / light < 0.03
}
