import type { HairLight } from '@server/generator/faces/hairLight'
import { inside } from '@server/generator/faces/hairLight'
import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, tintOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What hair is dyed by: everything that one photo tells of it. */
export interface Hair {
  study: Study
  face: FaceStudy
  parts: SeenParts
  mask: HairMask
  light: HairLight
}

export const hairOf = async (person: KnownPerson): Promise<Hair> => ({
  ...{ study: person.study, face: person.face },
  parts: await person.looseParts(),
  mask: await person.hair(),
  light: await person.hairLight(),
})

export interface Dye {
  /** Of a strand in middling light, at a place of the picture. */
  colour: (at: number) => Colour
  /** How many strands take it, from 0 to 1. */
  amount: (at: number) => number
}

/**
 * Every strand gets the new colour and keeps the light that falls on it. Loose hairs are put together anew from what is
 * behind them and their own share of the pixel, so no rim of the old colour stays. `picture` can have changed since the
 * study, as long as nothing moved.
 */
export function dyed({ study, face, parts, mask, light: hairLight }: Hair, picture: Picture, dye: Dye): Picture {
  const { light } = study
  const { width, height } = picture
  const soft = softOn(width, height, face.size)
  const { hair, beard, kept } = mask
  const { core, locks, strands, drawn } = hairLight
  const { near, behind, grounds } = surroundings(study, picture, hair, core, parts, soft)
  const own = inside(light, core, soft, 0.04)
  const skinTint = tintOf(parts.skinColour)
  // Beside the face hair lies in its own shade, and where it begins skin shines through.
  const [inner, seam] = [soft(parts.allSkin, 0.06), soft(parts.allSkin, 0.014)]
  const even = soft(light, 0.02)
  const roots = soft(hair, 0.035).map((value) => smoothStep(value, 0.02, 0.25))
  const lit = litSkin(light, parts.allSkin, soft)
  const usual = statisticsOf(light, core).mean
  const beardLight = beard ? statisticsOf(even, beard).mean + 0.01 : 1
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < hair.length; at++) {
    if (near[at]! < 0.004 && hair[at]! < 0.004 && roots[at]! < 0.004) continue
    const [full, skin, bearded] = [core[at]!, parts.allSkin[at]!, beard?.[at] ?? 0]
    // Loose dark hairs before something bright tell themselves how much of a pixel they cover.
    const apart = behind[at]! - own[at]!
    const known = smoothStep(apart, 0.12, 0.28) * (1 - full)
    const covered = clamp((behind[at]! - light[at]!) / Math.max(0.05, apart)) * near[at]! * (1 - kept[at]!)
    const thin = 1 - 0.55 * smoothStep(seam[at]!, 0.12, 0.5)
    // Under a fringe skin lies in the shade, which no comb takes along.
    const shaded = mix(1, smoothStep(hair[at]!, 0.1, 0.7), skin)
    const share =
      mix(mix(smoothStep(hair[at]!, 0.3, 1), smoothStep(covered, 0.1, 0.85), known), 1, full) * thin * shaded
    const changed = mix(smoothStep(share, 0.02, 0.2), smoothStep(covered, 0.03 + 0.1 * skin, 0.12 + 0.2 * skin), known)
    const detail = strands[at]! * Math.max(full, smoothStep(covered, 0.65, 0.95))
    const amount = dye.amount(at)
    const rank = drawn[at]! * 0.3 + detail * 0.35
    const turned = clamp(amount + rank * amount * (1 - amount))
    if (turned < 0.004) continue
    const shade = 0.1 * (1 - full) + 0.22 * smoothStep(inner[at]!, 0.02, 0.45)
    const tone = dye.colour(at)
    const strand = strandIn(tone, Math.tanh(locks[at]! * 0.7), Math.tanh(detail * 0.6), drawn[at]!, shade)
    // Where hair begins it is too thin to be seen singly, and leaves its colour and its shade on the skin.
    const rooted = roots[at]! * (1 - share) * skin * (1 - kept[at]!) * amount
    const brighter = rooted * smoothStep(brightness(tone) - usual, 0, 0.2)
    const gain = mix(1, Math.max(1, (lit[at]! * 0.94) / (light[at]! + 0.01)), brighter * 0.85)
    const toneTint = tintOf(tone)
    const thinHair = rooted * smoothStep(1 - light[at]! / lit[at]!, 0.04, 0.35) * 0.8
    const onBeard = clamp((even[at]! / beardLight) ** 0.7, 0.45, 1.15)
    for (const [index, plane] of planes.entries()) {
      const clean = mix(plane[at]! * gain, mix(skinTint[index]!, toneTint[index]!, 0.4) * light[at]! * gain, thinHair)
      const ground = mix(grounds[index]![at]!, clean, smoothStep(share, 0.06, 0) * (1 - known))
      const hairy = mix(clean, mix(ground, strand[index]!, share), turned * mix(changed, 1, full))
      // A beard lives on the gaps between its hairs: they stay as they are, and all of it gets the new tone.
      const bristles = tone[index]! * 0.8 * onBeard + (light[at]! - even[at]!) * 1.15
      plane[at] = clamp(mix(hairy, mix(plane[at]!, bristles, bearded * turned * 0.85), smoothStep(bearded, 0, 0.1)))
    }
  }
  return result
}

/**
 * One strand in its light. Dark hair has the same shine as fair hair and so, for its own brightness, far more of it; shade is
 * deeper in colour, and shine is paler.
 */
function strandIn(tone: Colour, lock: number, shine: number, drawn: number, shade: number): Colour {
  const base = brightness(tone)
  const dark = smoothStep(base, 0.6, 0.12)
  const lit =
    lock * (lock < 0 ? 0.5 : mix(0.16, 0.3, dark)) +
    shine * (shine < 0 ? mix(0.34, 0.42, dark) : mix(0.22, 0.62, dark)) +
    drawn * mix(0.025, 0.06, dark)
  const value = Math.max(0.08, 1 + lit - shade)
  return tone.map((part) => {
    const full = part / base
    return value < 1
      ? base * value * full ** (1 + 0.3 * (1 - value))
      : base * value * mix(full, 1, clamp((value - 1) * 0.5))
  }) as unknown as Colour
}

/**
 * What lies behind loose hairs: the brightest around them that is no hair. Behind those that stand off the head it is the
 * place, however bright an ear beside it may be.
 */
function surroundings(
  { light, person }: Study,
  picture: Picture,
  hair: Values,
  core: Values,
  parts: SeenParts,
  soft: Soft,
) {
  const [wide, close] = [soft(hair, 0.04), soft(hair, 0.018)]
  // On skin, what is dark a little away from the hair is a shadow.
  const near = wide.map((value, at) =>
    mix(smoothStep(value, 0.005, 0.1), smoothStep(close[at]!, 0.04, 0.3), parts.allSkin[at]!),
  )
  const all = light.map((value, at) => Math.exp(9 * value) * (1.001 - core[at]!))
  const [onAll, onPlace] = [all, all.map((value, at) => value * (1 - parts.allSkin[at]!))].map((weights) => {
    const total = soft(weights, 0.018)
    return (values: Values) =>
      soft(product(values, weights), 0.018).map((value, at) => (total[at]! > 1e-3 ? value / total[at]! : values[at]!))
  }) as [(values: Values) => Values, (values: Values) => Values]
  const behindOf = (values: Values) => {
    const place = onPlace(values)
    return onAll(values).map((value, at) => mix(place[at]!, value, smoothStep(person[at]!, 0.3, 0.8)))
  }
  return { near, behind: behindOf(light), grounds: planesOf(picture).map(behindOf) }
}

/** The light on skin a little away from hair and its shade. */
function litSkin(light: Values, skin: Values, soft: Soft): Values {
  const weights = light.map((value, at) => Math.exp(6 * value) * skin[at]! + 1e-4)
  const total = soft(weights, 0.05)
  return soft(product(light, weights), 0.05).map((value, at) => value / total[at]! + 0.01)
}
