import { lampTint } from '@server/generator/characters/colours'
import { type HairMask, softOn } from '@server/generator/faces/hairMask'
import type { HairOnHead } from '@server/generator/faces/hairOnHead'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, mixed } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What hair is dyed by: everything that one photo tells of it. */
export interface Hair {
  study: Study
  face: FaceStudy
  parts: SeenParts
  mask: HairMask
  onHead: HairOnHead
}

export const hairOf = async (person: KnownPerson): Promise<Hair> => ({
  ...{ study: person.study, face: person.face },
  parts: await person.looseParts(),
  mask: await person.hair(),
  onHead: await person.hairOnHead(),
})

/** One place of the hair on a head. */
export interface Strand {
  at: number
  /** Its colour today, without what shines through between the hairs. */
  own: Colour
  /** The light on the lock, and on this strand beside the others: 0 is usual, and few go beyond 2. */
  lock: number
  strand: number
}

/**
 * Gives each strand on the head a new colour. A pixel keeps what it shows and only gets the difference between the new
 * strand and its own, by the share of it that is hair: so edges stay as soft as in the photo. `picture` can have changed
 * since the study, as long as nothing moved.
 */
export function withStrands({ onHead }: Hair, picture: Picture, coloured: (strand: Strand) => Colour): Picture {
  const { share, front, light } = onHead
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < share.length; at++) {
    const cover = share[at]!
    if (cover < 0.004) continue
    const own: Colour = [front[0][at]!, front[1][at]!, front[2][at]!]
    const after = coloured({ at, own, lock: light.locks[at]!, strand: light.strands[at]! })
    for (const [index, plane] of planes.entries()) {
      const [before, to] = [plane[at]!, after[index]!]
      // What shines through between the hairs adds no light of its own, nor takes it away.
      const changed = before + (to - own[index]!) * cover
      plane[at] = clamp(changed, Math.min(before, to), Math.max(before, to))
    }
  }
  return result
}

/**
 * How much light a strand gets, around 1: the lights and shadows that this hair has today, as strong as hair of this
 * brightness has them. What was `covered` by a darker dye, from 0 to 1, shows its fair streaks no more.
 */
export function lightOn({ lock, strand }: Strand, bright: number, covered = 0): number {
  // Black hair lives on its shine, in white hair all strands lie close together.
  const [pale, dark] = [smoothStep(bright, 0.45, 0.85), smoothStep(bright, 0.3, 0.08)]
  const contrast = mix(0.32, 0.2, pale) + 0.26 * dark
  const most = mix(mix(1.8, 1.4, covered), 2.2, dark)
  const bent = (value: number) => (value > 0 ? most * Math.tanh(value / most) : Math.max(-2.5, value))
  // Lights weigh more than shadows: all together they stay at 1.
  return Math.exp(contrast * (bent(lock) + bent(strand) - contrast))
}

/** How much of the light on the face reaches the hair beside it, around 1: a side in the shade has hair in the shade. */
export function lightBeside({ study, face, parts }: Hair): Values {
  const soft = softOn(study.picture.width, study.picture.height, face.size)
  const skinLight = statisticsOf(study.light, parts.skin).mean
  const [sum, weight] = [soft(product(study.light, parts.skin), 0.22), soft(parts.skin, 0.22)]
  return combine(sum, weight, (value, skin) => clamp((value / skinLight + 3e-3) / (skin + 3e-3), 0.4, 1.2))
}

/** From 0 to 1: in a picture that is mostly black, what is dark lies in the dark. */
const darknessOf = (light: Values): number =>
  smoothStep(light.reduce((sum, value) => sum + value, 0) / light.length, 0.22, 0.12)

interface Dye {
  /** From 0 to 1. */
  amountAt?: (at: number) => number
  /** Hair that grew in this colour has it from the roots on. */
  grown?: boolean
}

/** Hair in another colour, told for a strand in middling light; it can differ from place to place. */
export function dyed(
  hair: Hair,
  picture: Picture,
  colourAt: (at: number) => Colour,
  { amountAt = () => 1, grown }: Dye = {},
): Picture {
  const { study, face, parts, onHead } = hair
  const { usual } = onHead.light
  const skinLight = statisticsOf(study.light, parts.skin).mean
  // In a dim room every colour is dim.
  const exposure =
    Math.min(clamp(0.62 + 0.6 * skinLight, 0.5, 1.05), 0.3 + endsOf(study.light).high) *
    (1 - 0.2 * darknessOf(study.light))
  const beside = lightBeside(hair)
  const soft = softOn(picture.width, picture.height, face.size)
  const share = withoutNeighbours(hair)
  const own = { ...hair, onHead: { ...onHead, share } }
  const front = soft(parts.allSkin, 0.12)
  // The first hairs beside the skin, whatever line the mask ends by.
  const first = combine(
    soft(share, 0.035),
    soft(parts.allSkin, 0.045),
    (inside, skin) => smoothStep(inside, 0.97, 0.5) * smoothStep(skin, 0.02, 0.15),
  )
  const faint = mix(0.92, 0.2, smoothStep(usual / skinLight, 0.9, 1.15))
  const shaved = fadedSides(hair, skinLight)
  const flesh = warmthOf(parts.skinColour)
  const asFlesh = (own: Colour) => (flesh > 0.05 ? smoothStep(warmthOf(own) / flesh, 0.2, 0.6) : 1)
  const toSkin = Math.log((skinLight + 0.01) / (usual + 0.01))
  // Skin differs as well: half of what it shows is the lamp's.
  const lamp = lampTint(parts.skinColour).map(Math.sqrt)
  return withStrands(own, picture, (strand) => {
    const tone = colourAt(strand.at).map((part, channel) => part * lamp[channel]!) as unknown as Colour
    // The darker the hair was, the deeper its new colour: black hair gets no paler than a colourist would get it.
    const pure = brightness(tone) * exposure
    const wanted = pure * Math.min(1, (usual + 0.005) / pure) ** 0.2
    // Black dye makes no hair lighter.
    const base = mix(Math.min(wanted, usual), wanted, smoothStep(wanted, 0.12, 0.22))
    const lifted = smoothStep(base / usual, 1.1, 2.4)
    const covered = smoothStep(usual / base, 1.1, 2)
    const lit = lightOn(strand, base, covered) * beside[strand.at]! ** lifted
    // Bleached hair stays darker where it begins, and between its locks any is deep: one even tone is a wig.
    // What lies on the forehead itself are the ends of a fringe.
    const near = front[strand.at]!
    const isFringe = smoothStep(near, 0.5, 0.7)
    const roots = grown ? 0 : 0.22 * smoothStep(near, 0, 0.35) * (1 - isFringe)
    const depths = 0.6 * smoothStep(strand.lock + 0.6 * strand.strand, 0, -2)
    const fresh = inLight(tone, base * lit * (1 - lifted * roots) * (1 - Math.max(lifted, 0.6 * covered) * depths))
    // Through the first thin hairs their old colour and the skin are seen; white ones would be a rim. But what is
    // as dark there as the hair would stay a dark line around a lighter colour.
    const edge = Math.max(
      mix(faint, 0.4 * (1 - isFringe), lifted) * first[strand.at]!,
      shaved[strand.at]! * asFlesh(strand.own),
    )
    const asSkin = Math.log((brightness(strand.own) + 0.01) / (usual + 0.01)) / Math.max(0.1, toSkin)
    const thin = edge * mix(1, Math.max(0.3, smoothStep(asSkin, 0.1, 0.6)), lifted * smoothStep(toSkin, 0.5, 1))
    return mixed(strand.own, fresh, amountAt(strand.at) * (1 - thin))
  })
}

/** Between curls a window shines through, which is no scalp: it has less red than that. */
const warmthOf = ([red, , blue]: Colour): number => (red - blue) / (red + blue + 0.02)

/** How much of the skin is seen through short sides, from 0 to 1: on its way to it hair gets paler. Long hair has none. */
function fadedSides({ study, face, parts, onHead }: Hair, skinLight: number): Values {
  const { picture, light } = study
  const { centre, right, down, size } = face
  const sides = new Float32Array(light.length)
  let hanging = 0
  for (let at = 0; at < sides.length; at++) {
    if (parts.hair[at]! < 0.1) continue
    const [x, y] = [(at % picture.width) - centre.x, Math.floor(at / picture.width) - centre.y]
    const across = Math.abs(x * right.x + y * right.y) / size
    const below = (x * down.x + y * down.y) / size
    if (below > 0.2) hanging += parts.hair[at]!
    sides[at] = smoothStep(across, 0.3, 0.42) * smoothStep(below, -0.6, -0.4)
  }
  const short = smoothStep(hanging / size ** 2, 0.06, 0.03)
  // Between curls the place behind them shines through, and is no skin.
  const soft = softOn(picture.width, picture.height, size)
  const even = combine(
    soft(product(light, parts.hair), 0.025),
    soft(parts.hair, 0.025),
    (sum, all) => sum / (all + 1e-3),
  )
  const usual = onHead.light.usual + 0.005
  const way = Math.log(skinLight / usual)
  const clear = short * smoothStep(way, 0.5, 1)
  return sides.map((side, at) =>
    side && clear ? 0.85 * side * clear * smoothStep(Math.log(even[at]! / usual) / way, 0.2, 0.7) : 0,
  )
}

/** What light loses on its way through hair is colour: the less of it comes back, the deeper that is. */
const depth = 0.6

/** A colour that is told for middling light, in another one. */
function inLight(tone: Colour, light: number): Colour {
  const own = brightness(tone)
  const soft = light < 0.6 ? light : 0.6 + 0.36 * Math.tanh((light - 0.6) / 0.45)
  const lit = tone.map((part) => {
    const tint = part / own
    return tint * Math.min(1.4, soft / own) ** (-depth * Math.log(tint))
  }) as unknown as Colour
  const bright = soft / brightness(lit)
  return lit.map((part) => part * bright) as unknown as Colour
}
