import { leftBrow, leftEye, lips, mouth, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, skinOf } from '@server/generator/faces/swap/areas'
import { type LitFace, lampsOn, type Meeting } from '@server/generator/faces/swap/lamps'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * A whole face, with its own shades, in the light of another one that lies in the same places. `mask` is where it will be
 * seen, and `beard` where it has hairs.
 */
export function inLightOf(
  picture: Picture,
  face: FaceStudy,
  there: Picture,
  meeting: Meeting,
  mask: Values,
  beard: Values,
): Picture {
  const { width, height } = picture
  const { bare } = meeting
  const [here, other] = lampsOn(picture, there, face, meeting, mask)
  const [usualHere, usualThere] = [here, other].map(({ light }) => statisticsOf(light, bare).mean) as [number, number]
  const getsGrey = isColourless(there, bare)
  // So dark a photo has lost its colours: brightened, they would be stains. Between coloured lamps nobody can tell what is
  // skin and what is light.
  const isGrey =
    isColourless(picture, bare) ||
    (usualHere < 0.3 && usualThere > usualHere * 1.6) ||
    statisticsOf(here.tints[0]!, bare).spread + statisticsOf(here.tints[2]!, bare).spread > 0.25
  const area = areaOf(face, width, height)
  const skin = product(bare, skinOf(face, width, height))
  const brows = merged(area(leftBrow, 1.15), area(rightBrow, 1.15))
  const hairs = merged(brows, beard)
  const [eyes, teeth, lip] = [merged(area(leftEye, 1), area(rightEye, 1)), area(mouth, 1), area(lips, 1)]

  // Freckles, shades and brows are as strong as whatever that photo shows in their place.
  const contrastOf = ({ light, level }: LitFace, within: Values) => {
    const shades = combine(light, level, (value, around) => Math.log((value + 0.02) / (around + 0.02)))
    const { mean, spread } = statisticsOf(shades, within)
    return { mean, spread }
  }
  const [skinHere, skinThere] = [contrastOf(here, skin), contrastOf(other, skin)]
  const skinDepth = clamp((skinThere.spread / skinHere.spread) ** 0.7, 0.5, 1)
  // Rough or spotted skin would be scars on a smooth head, and so would the coloured blocks of a small file.
  const softHere = softly(here, width, height, face.size)
  const lineDepth = clamp(
    (1.4 * linesOn(other, softly(other, width, height, face.size), skin)) / linesOn(here, softHere, skin),
    0.4,
    1,
  )
  const [huesHere, huesThere] = [huesOn(picture, here, skin), huesOn(there, other, skin)]
  const hueDepth = clamp(Math.min(...huesThere.map((hues, channel) => hues / huesHere[channel]!)), 0.3, 1)
  const [browHere, browThere] = [contrastOf(here, brows), contrastOf(other, brows)]
  const browDepth = clamp(Math.sqrt(clamp(browThere.mean / browHere.mean, 0.2, 1)), 0.55, 1)

  const [whiteHere, whiteThere] = [whiteIn(picture, eyes), whiteIn(there, eyes)]
  const skinTints = other.tints.map(
    (plane, channel) => statisticsOf(plane, bare).mean / (isGrey ? 1 : statisticsOf(here.tints[channel]!, bare).mean),
  )
  const whiteTints = skinTints.map((skins, channel) => {
    const whites = clamp(whiteThere.tint[channel]! / (isGrey ? 1 : whiteHere.tint[channel]!), 0.7, 1.5)
    // Between narrow lids there is hardly any white, and skins differ without a lamp.
    return clamp(Math.sqrt(whites * skins), 0.7, 1.4)
  })
  // Whites are as white as the light lets them be, whatever the eyes' own photo made of them.
  const plainWhite = other.tints.map((plane, channel) =>
    clamp(Math.sqrt(whiteThere.tint[channel]! * statisticsOf(plane, bare).mean), 0.7, 1.4),
  )
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    const [light, from, to] = [here.light[at]! + 0.005, here.level[at]! + 0.005, other.level[at]! + 0.005]
    const shade = light / from
    const depth = mix(mix(Math.sqrt(skinDepth), skinDepth, skin[at]!), browDepth, hairs[at]!)
    const line = (light / (softHere[at]! + 0.005)) ** ((lineDepth - 1) * (1 - hairs[at]!) * skin[at]!)
    const lit = to * shade ** depth * line
    const inside = Math.max(eyes[at]!, teeth[at]!)
    // The white of an eye is no skin, and teeth gleam no more than skin in this light can.
    const seen = light * clamp(to / from, 0.4, mix(Math.max(0.7, whiteThere.light / whiteHere.light), 1.15, teeth[at]!))
    const white = seen / (1 + (seen / Math.min(0.9, to * 1.5)) ** 6) ** (1 / 6)
    const bright = mix(lit, white, inside)
    const hueShare = mix(mix(hueDepth, 1, lip[at]!), 0.4, hairs[at]!)
    // Irises keep their colour; the white around them has that of the light.
    const isWhite = smoothStep(light, whiteHere.light * 0.3, whiteHere.light * 0.65)
    const colour = planes.map((plane, channel) => {
      const [tint, tintThere] = [here.tints[channel]![at]!, other.tints[channel]![at]!]
      const hue = isGrey ? 1 : (plane[at]! + 0.005) / light
      const onSkin = isGrey
        ? mix(1, lipTint[channel]!, lip[at]!)
        : clamp(hue / tint, 0.4, mostTints[channel]!) ** hueShare
      const [least, most] = toothTints[channel]!
      const tooth = clamp(hue * Math.sqrt(skinTints[channel]!), least, most)
      const plain = plainWhite[channel]!
      const [leastIris, mostIris] = irisTints[channel]!
      const iris = clamp(hue * whiteTints[channel]!, plain * leastIris, plain * mostIris)
      const inEye = mix(iris, plain, isWhite)
      const inMouth = mix(hue * whiteTints[channel]!, tooth, smoothStep(light, 0.2, 0.45))
      return bright * mix(onSkin * tintThere, teeth[at]! > eyes[at]! ? inMouth : inEye, inside)
    })
    // Nothing burns out.
    const top = Math.max(...colour)
    const share = top > 0.85 ? (0.85 + 0.15 * Math.tanh((top - 0.85) / 0.15)) / top : 1
    for (const [channel, plane] of planes.entries()) plane[at] = colour[channel]! * share
  }
  if (!getsGrey) return result
  const light = luminanceOf(result)
  return { ...result, red: light, green: light, blue: light }
}

/** How lips differ from the skin around them. */
const lipTint = [1.07, 0.95, 0.97] as const

/** Lips and moles are redder than the skin around them. */
const mostTints = [1.7, 1.15, 1.25] as const

/** Behind lenses, in old prints and by a flash eyes turn red, but no iris is. */
const irisTints = [
  [0.65, 1.08],
  [0.9, 1.15],
  [0.7, 1.3],
] as const

/** Teeth are yellow or white, but never blue. */
const toothTints = [
  [1, 1.2],
  [0.92, 1],
  [0.7, 1],
] as const

/** Without lines and pores. */
const softly = ({ light }: LitFace, width: number, height: number, size: number): Values =>
  blurred(light, width, height, size * 0.02)

/** How strong lines and pores are on most of the skin. */
function linesOn({ light }: LitFace, soft: Values, skin: Values): number {
  const lines = combine(light, soft, (value, around) => Math.abs(value - around) / (around + 0.02))
  const found = lines.filter((_, at) => skin[at]! > 0.9).sort()
  return (found[Math.floor(found.length * 0.7)] ?? 0) + 0.002
}

/** How much each colour changes from place to place, lamps aside. */
const huesOn = (picture: Picture, { light, tints }: LitFace, skin: Values): number[] =>
  planesOf(picture).map((plane, channel) => {
    const hues = plane.map((value, at) => Math.log((value + 0.005) / (light[at]! + 0.005) / tints[channel]![at]!))
    return statisticsOf(hues, skin).spread
  })

/** Old photos, and new ones that look like them. */
function isColourless(picture: Picture, mask: Values): boolean {
  const light = statisticsOf(luminanceOf(picture), mask).mean + 0.01
  return Math.abs(statisticsOf(picture.red, mask).mean - statisticsOf(picture.blue, mask).mean) / light < 0.03
}

/** The white of the eyes: how bright it may be, and its colour in this light. */
function whiteIn(picture: Picture, eyes: Values): { light: number; tint: number[] } {
  const light = luminanceOf(picture)
  const found = light.filter((_, at) => eyes[at]! > 0.8).sort()
  const [some, most] = [0.7, 0.95].map((share) => found[Math.floor(found.length * share)] ?? 0.7) as [number, number]
  const bright = combine(eyes, light, (eye, value) => (eye > 0.8 && value >= some ? 1 : 0))
  const mean = statisticsOf(light, bright).mean + 0.01
  return {
    light: most + 0.05,
    tint: planesOf(picture).map((plane) => (statisticsOf(plane, bright).mean + 0.01) / mean),
  }
}
