import { leftEye, lips, mouth, nostrils, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, browsOf, newFaceArea, skinOf } from '@server/generator/faces/swap/areas'
import { type LitSkin, lampsOn, type Meeting } from '@server/generator/faces/swap/lamps'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, onCurve, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * A whole face, with its own shades, in the light of another one that lies in the same places; `mask` is where it will be
 * seen, and `calm` shows the other one without its features. Hairs, lips and skin all take the same light: nothing has to
 * tell them apart, so nothing leaves a patch.
 */
export function inLightOf(
  picture: Picture,
  face: FaceStudy,
  old: Picture,
  meeting: Meeting,
  mask: Values,
  calm = old,
): Picture {
  const { width, height } = picture
  const [here, there] = lampsOn(picture, calm, face, meeting, mask)
  const [light, lightThere] = [luminanceOf(picture), luminanceOf(old)]
  const bare = product(meeting.shown, meeting.there)
  const area = areaOf(face, width, height)
  const [eyes, lip] = [merged(area(leftEye, 1), area(rightEye, 1)), area(lips, 1.1, 0.012)]
  // Lips that touch reach into the gap between them, and teeth are never as red.
  const teeth = area(mouth, 1).map(
    (value, at) =>
      value &&
      value *
        smoothStep((picture.red[at]! + 0.005) / (light[at]! + 0.005) / tintOn(here, 0, at, light[at]!), 1.15, 1.03),
  )
  const skin = product(bare, skinOf(face, width, height))

  // Shades and marks are as strong as on that photo: in bright light, and on fair skin, they are weaker.
  const brighter = Math.max(1, statisticsOf(there.level, skin).mean / (statisticsOf(here.level, skin).mean + 0.01))
  // At the edge lie shades of hair.
  const inner = product(skin, newFaceArea(face, width, height, 0.8))
  const spreadOn = (one: Values, around: Values) => {
    const shades = combine(one, around, (value, all) => Math.log((value + 0.02) / (all + 0.02)))
    return statisticsOf(shades, inner).spread
  }
  const [soft, softThere] = [light, lightThere].map((one) => blurred(one, width, height, face.size * 0.02)) as [
    Values,
    Values,
  ]
  const shades = clamp(spreadOn(softThere, there.level) / spreadOn(soft, here.level), 0.5, 1)
  const lines = clamp((1.2 * spreadOn(lightThere, softThere)) / spreadOn(light, soft), 0.7, 1)
  // Lids and nostrils are dark on anybody, and brows as dark as they are.
  const features = Math.max(0.75, Math.sqrt(shades)) * brighter ** -0.3
  const gleams = brighter ** -0.7
  const isGrey = isColourless(picture, bare)

  // The whites of eyes tell how bright it is, whatever skin is around them.
  const brightestIn = (one: Values, part: Values, rank: number) => {
    const seen = one.filter((_, at) => part[at]! > 0.8).sort()
    return (seen[Math.floor(seen.length * rank)] ?? 0.6) + 0.02
  }
  const whites = brightestIn(lightThere, eyes, 0.9) / brightestIn(light, eyes, 0.9)
  const lamp = clamp(
    Math.sqrt((whites * statisticsOf(there.level, skin).mean) / (statisticsOf(here.level, skin).mean + 0.01)),
    0.25,
    1.15,
  )
  const whitest = brightestIn(lightThere, eyes, 0.98)
  const gleam = brightestIn(lightThere, product(meeting.there, skinOf(face, width, height)), 0.98) * 1.05
  const brightTeeth = brightestIn(light, teeth, 0.95)
  // All but what has a colour of its own.
  const plain = merged(area(leftEye, 1.5), area(rightEye, 1.5), ...browsOf(face, width, height), lip).map(
    (value) => 1 - value,
  )
  const [holes, brows] = [area(nostrils, 1.3), merged(...browsOf(face, width, height))]
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    const [bright, from, to] = [light[at]! + 0.005, here.level[at]! + 0.005, there.level[at]! + 0.005]
    const shade = bright / from
    // Eyes and teeth are no skin: they gleam no more than others can in this light.
    const inside = Math.max(eyes[at]!, teeth[at]!)
    const broad = Math.log((soft[at]! + 0.005) / from)
    // Bright skin between the hairs of a brow or a beard is no gap in it.
    const hairy = Math.max(brows[at]!, 0.7 * plain[at]! * meeting.hairs[at]!)
    const gap = 1 - 0.7 * hairy
    const dark = broad > 0 ? features * gleams * gap : mix(features, 1, brows[at]!)
    // Dark hairs of a beard would turn grey as weak shades.
    const bareness = plain[at]! * Math.max(1 - 0.5 * meeting.hairs[at]!, holes[at]!)
    const depth = mix(dark, broad > 0 ? shades * gleams : shades, bareness)
    const edge = Math.log(bright / (soft[at]! + 0.005))
    const fold = deepest * Math.tanh(edge / deepest)
    const line = mix(edge * mix(features, 1, inside), mix(fold, edge, meeting.hairs[at]!) * lines, plain[at]!)
    const most = mix(4, strongest, plain[at]! * meeting.shown[at]! * (1 - holes[at]!))
    // Dark hairs stay dark, however bright the skin around them gets.
    const ink = hairy * smoothStep((soft[at]! + 0.005) / from, 0.85, 0.5)
    const level = to * Math.min(1, from / to) ** (0.6 * ink)
    const lit = level * Math.exp(most * Math.tanh((broad * depth) / most) + (line > 0 ? line * gap : line))
    const whiter = Math.max(whitest, 1.6 * to) * (1 - 0.04 * teeth[at]!)
    // Each tooth has its own light: all of it has to stay below the brightest.
    const seen = bright * (teeth[at]! > eyes[at]! ? Math.min(lamp * 1.2, (0.95 * whiter) / brightTeeth) : lamp)
    const white = seen / (1 + (seen / whiter) ** 6) ** (1 / 6)
    // No skin gleams more than the head's own.
    const dull = lit / (1 + (lit / gleam) ** 8) ** (1 / 8)
    const value = mix(mix(lit, dull, meeting.shown[at]!), white, inside)
    // Dark hairs have hardly any colour of their own.
    const hueShare = mix(0.4, 1, smoothStep(shade, 0.3, 0.7))
    // Strands of hair before lids and brows are as loud as lipstick.
    const loudest = mix(mix(0.15, 0.03, plain[at]! * (1 - hairy)), 1, lip[at]!)
    const [low, high] = teeth[at]! > eyes[at]! ? toothTints : irisTints
    const colour = planes.map((plane, channel) => {
      const [tint, tintThere] = [tintOn(here, channel, at, bright), tintOn(there, channel, at, value)]
      const hue = (plane[at]! + 0.005) / bright
      const own = isGrey ? Math.log(mix(1, lipTint[channel]!, lip[at]!)) : Math.log(hue / tint) * hueShare
      // Dark hairs are black or brown, also beside rosy skin.
      const hairOwn = (end: 0 | 1) => Math.log(hairTints[end][channel]! / tintThere)
      const tone = ink && !isGrey ? mix(own, clamp(own, hairOwn(0), hairOwn(1)), ink) : own
      // Lips are redder than skin: a violet or green one is the light of that photo.
      const off = mix(tone, clamp(own, lipHues[0][channel], lipHues[1][channel]), lip[at]!)
      const onSkin = tintThere * Math.exp(loudest * Math.tanh(off / loudest))
      const within = clamp(isGrey ? 1 : hue * Math.sqrt(tintThere / tint), low[channel], high[channel])
      // The white of an eye has no colour, whatever lamp was there.
      const plainly = mix(within, 1, 0.7 * eyes[at]! * smoothStep(value / whiter, 0.45, 0.8))
      return value * mix(onSkin, plainly, inside)
    })
    // Nothing burns out.
    const top = Math.max(...colour)
    const share = top > 0.85 ? (0.85 + 0.15 * Math.tanh((top - 0.85) / 0.15)) / top : 1
    for (const [channel, plane] of planes.entries()) plane[at] = clamp(colour[channel]! * share)
  }
  if (!isColourless(old, bare)) return result
  const grey = luminanceOf(result)
  return { ...result, red: grey, green: grey, blue: grey }
}

/** A bare lamp throws shades and gleams that no nose has in softer light, and makes cuts of folds. */
const [strongest, deepest] = [0.34, 0.2]

/** The colour that skin of some brightness has at a place, as shares of that. */
const tintOn = ({ palette, tints }: LitSkin, channel: number, at: number, light: number): number =>
  onCurve(palette[channel]!, light) * tints[channel]![at]!

/** How lips differ from the skin around them. */
const lipTint = [1.07, 0.95, 0.97] as const

/** How far the colours of lips go from those of the skin around them, painted ones too. */
const lipHues = [
  [0, -0.9, -0.7],
  [0.6, 0, 0.05],
] as const

/** The least and the most of each colour: by a flash and behind lenses eyes turn red, but no iris is. */
const irisTints = [
  [0.6, 0.85, 0.5],
  [1.35, 1.15, 1.4],
] as const

/** The same of dark hairs. */
const hairTints = [
  [1.1, 0.8, 0.4],
  [1.6, 1.02, 0.8],
] as const

/** Teeth are yellow or white, but never blue. */
const toothTints = [
  [1.03, 0.5, 0.4],
  [2, 1.01, 0.92],
] as const

/** Old photos, and new ones that look like them. */
function isColourless(picture: Picture, mask: Values): boolean {
  const light = statisticsOf(luminanceOf(picture), mask).mean + 0.01
  return Math.abs(statisticsOf(picture.red, mask).mean - statisticsOf(picture.blue, mask).mean) / light < 0.03
}
