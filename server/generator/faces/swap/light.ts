import {
  leftBrow,
  leftEye,
  lips,
  mouth,
  nose as noseOutline,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, skinOf } from '@server/generator/faces/swap/areas'
import { isUnderManyLamps, lampsBetween, type Meeting } from '@server/generator/faces/swap/lamps'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface OtherHead {
  /** Bent so that its features lie where the new ones will. */
  picture: Picture
  /** The same without features. */
  skin: Picture
}

/**
 * A face in the light and on the skin of another one that lies in the same places. `mask` is where it will be seen, and
 * `beard` where it has hairs.
 */
export function inLightOf(
  picture: Picture,
  face: FaceStudy,
  there: OtherHead,
  meeting: Meeting,
  mask: Values,
  beard?: Values,
): Picture {
  const { width, height } = picture
  const { level, broadly, brighter, tints, tintsThere, mean, meanThere } = lampsBetween(
    picture,
    face,
    there.skin,
    meeting,
  )
  const getsGrey = isColourless(there.picture, meeting.bare)
  // So dark a photo has lost its colours: brightened, they would be stains.
  const isDim = mean < 0.3 && meanThere > mean * 1.6
  const isGrey =
    isDim || isColourless(picture, meeting.bare) || isUnderManyLamps(tints, product(meeting.shown, meeting.area))
  const source = isGrey ? withoutColours(picture) : picture

  const area = areaOf(face, width, height)
  const eyes = merged(area(leftEye, 1), area(rightEye, 1))
  const [teeth, lip, nose] = [area(mouth, 1), area(lips, 1), area(noseOutline, 1.1, 0.02)]
  const plainSkin = skinOf(face, width, height)
  const belowEyes = belowOf(face, 168, width)
  const grows = merged(area(leftBrow, 1.15), area(rightBrow, 1.15), ...(beard ? [beard] : []))
  // With the skin between them.
  const hairs = blurred(grows, width, height, face.size * 0.012).map((value) => smoothStep(value, 0.05, 0.5))

  // Shades and colours differ more on dark skin and would look like dirt on fair skin; hair is as dark on both.
  const darker = mean / meanThere
  // Photos without colours have more contrast.
  const softer = isGrey && !getsGrey ? 0.6 : 1
  const skinDepth = clamp(darker, 0.4, 0.85) ** 0.9 * softer
  const featureDepth = clamp(darker, 0.4, 1.15) ** 0.75 * softer
  const hueDepth = clamp(darker, 0.4, 1) ** 0.75
  const formDepth = clamp(darker, 0.4, 1) ** 0.5
  // Beside bright skin the same hair is darker.
  const hairDepth = clamp(1 / darker, 1, 2.2) ** 0.4

  const [whiteHere, whiteThere] = [whiteIn(source, eyes), whiteIn(there.picture, eyes)]
  const whiteTints = tintsThere.map((plane, channel) => {
    const skins =
      statisticsOf(plane, meeting.bare).mean / (isGrey ? 1 : statisticsOf(tints[channel]!, meeting.shown).mean)
    const whites = clamp(whiteThere.tint[channel]! / whiteHere.tint[channel]!, 0.7, 1.5)
    // Between narrow lids there is hardly any white, and skins differ without a lamp.
    return Math.sqrt(whites * skins)
  })

  const lights = luminanceOf(source)
  const result = copyOf(source)
  const planes = planesOf(result)
  for (let at = 0; at < lights.length; at++) {
    const bright = lights[at]!
    if (!bright || !mask[at]) continue
    const from = level[at]! + 0.01
    const plain = (broadly[at]! + 0.01) * brighter[at]!
    const form = from / (broadly[at]! + 0.01)
    // Folds lie deeper in the light of a single lamp than in any other, but a nose keeps its form.
    const to = plain * form ** (formDepth * mix(form < 1 ? 0.4 : 0.7, 0.9, nose[at]!))
    const [tooth, hair] = [teeth[at]!, hairs[at]!]
    const inside = Math.max(eyes[at]!, tooth)
    const shade = bright / from
    const isSkin = plainSkin[at]! * (1 - nose[at]!)
    const onSkin = mix(smoothStep(shade, 0.05, 0.25), 1, isSkin) * (1 - inside)
    const depth = mix(
      mix(1, mix(featureDepth, skinDepth, isSkin), onSkin),
      hairDepth,
      hair * smoothStep(shade, 0.75, 0.45),
    )
    // A gleam is the lamp's, however dark the skin is, and never burns out.
    const above = Math.max(0, shade - 1) * Math.min(from, to)
    const lit = to * Math.min(1, shade) ** depth
    const skinLight = lit + above / (1 + above / Math.max(0.02, 0.98 - lit))
    // The white of an eye is no skin: it becomes no brighter than what was there.
    const most = mix(whiteThere.light / whiteHere.light, 1.15, tooth)
    const seen = bright * clamp(to / from, 0.4, Math.max(0.7, most))
    // Teeth gleam no more than skin in this light can.
    const whiteLight = seen / (1 + (seen / Math.min(0.88, to * 1.5)) ** 6) ** (1 / 6)
    const light = mix(skinLight, whiteLight, inside)
    // Shade on skin is red, not grey; beside the eyes it is make-up as often.
    const shaded = (isGrey ? 0.8 : 0.25 * plainSkin[at]! * smoothStep(belowEyes(at), 0.04, 0.14)) * (1 - hair)
    const deeper = shaded * (1 - clamp(light / plain))
    // Skin is red in places, but grey or blue only where something else shines on it.
    const isPale = !isGrey && planes[2]![at]! / bright > tints[2]![at]!
    // Few photos tell the colour of dark hair well: it is near that of the skin around it.
    const hueShare = mix(hueDepth * (isPale ? 0.5 : mix(0.85, 0.5, plainSkin[at]!)), 0.3, hair)
    const colour = planes.map((plane, channel) => {
      const own = plane[at]! / bright
      const tint = tintsThere[channel]![at]!
      const hue = isGrey ? 1 : clamp(own / tints[channel]![at]!, 0.4, 1.6) ** hueShare
      const red = isGrey ? mix(1, lipTint[channel]!, lip[at]!) : 1
      const [least, most] = toothTints[channel]!
      const white = own * clamp(whiteTints[channel]!, 0.6 + 0.2 * tooth, 1.4 - 0.2 * tooth)
      const clean = mix(white, clamp(white, least, most) ** 0.7, tooth * smoothStep(bright, 0.2, 0.45))
      return light * mix(hue * red * tint ** (1 + deeper), clean, inside)
    })
    // What is too bright for one colour alone would become another one.
    const share = Math.min(1, 0.97 / Math.max(...colour))
    for (const [channel, plane] of planes.entries()) plane[at] = colour[channel]! * share
  }
  return getsGrey ? withoutColours(result) : result
}

/** How lips differ from the skin around them. */
const lipTint = [1.07, 0.95, 0.97] as const

/** Teeth are yellow or white, but never blue. */
const toothTints = [
  [1.03, 1.3],
  [0.9, 0.98],
  [0.6, 0.98],
] as const

function withoutColours(picture: Picture): Picture {
  const light = luminanceOf(picture)
  return { ...picture, red: light, green: light, blue: light }
}

/** Old photos, and new ones that look like them. */
function isColourless(picture: Picture, mask: Values): boolean {
  const [red, , blue] = tintOf(picture, mask)
  return Math.abs(red - blue) < 0.03
}

type Tint = readonly [red: number, green: number, blue: number]

/** The colour of what the mask holds, as shares of its brightness. */
function tintOf(picture: Picture, mask: Values): Tint {
  const light = statisticsOf(luminanceOf(picture), mask).mean + 0.01
  return planesOf(picture).map((plane) => (statisticsOf(plane, mask).mean + 0.01) / light) as unknown as Tint
}

/** The white of the eyes: how bright it may be, and its colour in this light. */
function whiteIn(picture: Picture, eyes: Values): { light: number; tint: Tint } {
  const light = luminanceOf(picture)
  const found = light.filter((_, at) => eyes[at]! > 0.8).sort()
  const [some, most] = [0.7, 0.95].map((share) => found[Math.floor(found.length * share)] ?? 0.7) as [number, number]
  const bright = combine(eyes, light, (eye, value) => (eye > 0.8 && value >= some ? 1 : 0))
  return { light: most + 0.05, tint: tintOf(picture, bright) }
}
