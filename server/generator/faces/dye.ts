import { type HairMask, softOn } from '@server/generator/faces/hairMask'
import type { HairOnHead } from '@server/generator/faces/hairOnHead'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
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
 * brightness has them. Black hair lives on its shine, in white hair all strands lie close together. Hair that was
 * `lifted` from the dark, from 0 to 1, showed little but single wires of shine: it gets broad soft lights.
 */
export function lightOn({ lock, strand }: Strand, bright: number, lifted: number): number {
  const pale = smoothStep(bright, 0.12, 0.65)
  const shine = mix(mix(2, 1.3, pale), 1.2, lifted)
  const bent = (value: number) => (value > 0 ? shine * Math.tanh(value / shine) : 2.2 * Math.tanh(value / 2.2))
  const broad = mix(mix(0.36, 0.25, pale), 0.36, lifted)
  // Between the locks it stays dark.
  const fine = mix(mix(0.42, 0.24, pale), strand < 0 ? mix(0.45, 0.2, smoothStep(bright, 0.4, 0.75)) : 0.25, lifted)
  // Lights weigh more than shadows: all together they stay at 1.
  return Math.exp(broad * bent(lock) + fine * bent(strand) - (broad ** 2 + fine ** 2) / 2)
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

/** Hair in another colour, told for a strand in middling light; it can differ from place to place. `amount` from 0 to 1. */
export function dyed(hair: Hair, picture: Picture, colourAt: (at: number) => Colour, amount = 1): Picture {
  const { study, face, parts } = hair
  const { usual } = hair.onHead.light
  const skinLight = statisticsOf(study.light, parts.skin).mean
  // In a dim room every colour is dim.
  const exposure =
    Math.min(clamp(0.62 + 0.6 * skinLight, 0.5, 1.05), 0.3 + endsOf(study.light).high) *
    (1 - 0.2 * darknessOf(study.light))
  const beside = lightBeside(hair)
  const soft = softOn(picture.width, picture.height, face.size)
  const front = soft(parts.allSkin, 0.08)
  const thick = soft(hair.onHead.core, 0.08)
  const { cropped, below } = lengthOf(hair)
  return withStrands(hair, picture, (strand) => {
    const tone = colourAt(strand.at)
    // The darker the hair was, the deeper its new colour: black hair gets no paler than a colourist would get it.
    const pure = brightness(tone) * exposure
    const deeper = Math.min(1, (usual + 0.005) / pure) ** 0.1
    const wanted = pure * deeper
    // Black dye makes no hair lighter.
    const base = mix(Math.min(wanted, usual), wanted, smoothStep(wanted, 0.12, 0.22))
    // A colourist leaves hair that gets lighter a little darker where it begins, and beside the face it lies in the shade.
    const lifted = smoothStep(base / usual, 1.1, 2.4)
    const blackness = smoothStep(usual, 0.25, 0.08)
    // What lies on the forehead itself are the ends of a fringe.
    const near = front[strand.at]!
    const roots = smoothStep(near, 0.02, 0.35) * smoothStep(near, 0.75, 0.45) * lifted
    const lit = lightOn(strand, base, lifted * blackness) * beside[strand.at]! ** lifted
    const fresh = inLight(warmer(tone, 1 - deeper), base, lit * (1 - 0.4 * roots))
    // Where short hair gets thin beside the ears and at the nape, a barber leaves it dark.
    const thin = smoothStep(thick[strand.at]!, 0.65, 0.35) * smoothStep(below(strand.at), -0.3, 0.05)
    const sides = cropped * lifted * blackness * thin
    return mixed(strand.own, fresh, amount * (1 - 0.25 * roots) * (1 - 0.8 * sides))
  })
}

/** Whether hair ends at the ears, from 0 to 1, and how far each place lies below the middle of the face. */
function lengthOf({ study, face, onHead }: Hair): { cropped: number; below(at: number): number } {
  const { centre, down, size } = face
  const { width } = study.picture
  const below = (at: number) =>
    (((at % width) - centre.x) * down.x + (Math.floor(at / width) - centre.y) * down.y) / size
  const long = onHead.core.reduce((sum, value, at) => (value > 0.5 && below(at) > 0 ? sum + 1 : sum), 0)
  return { cropped: smoothStep(long / size ** 2, 0.12, 0.07), below }
}

/** What a dye takes out of dark hair last is its gold. */
const warmer = (tone: Colour, share: number): Colour => {
  const own = brightness(tone)
  const deep = tone.map((part) => (part / own) ** (1 + share)) as unknown as Colour
  return deep.map((part) => (part * own) / brightness(deep)) as unknown as Colour
}

const brownTint = tintOf([0.47, 0.32, 0.22])
const goldTint = tintOf([1, 0.88, 0.74])

/** Shade is deeper in colour, that of fair hair most, and shine is paler: on warm hair it is golden. */
function inLight(tone: Colour, base: number, value: number): Colour {
  const own = brightness(tone)
  const light = base * value
  const soft = light < 0.6 ? light : 0.6 + 0.36 * Math.tanh((light - 0.6) / 0.45)
  const vivid = 1 - Math.min(...tone) / Math.max(...tone)
  // Grey stays grey in the shade.
  const deeper = mix(1.6, 0.3, smoothStep(vivid, 0.15, 0.5)) * smoothStep(vivid, 0.06, 0.14) * Math.max(0, 1 - value)
  // Fair hair is brown where little light gets.
  const [red, green, blue] = tone
  const isWarm = red > green && green > blue
  const brown = isWarm ? smoothStep(vivid, 0.08, 0.2) * smoothStep(own, 0.3, 0.6) * clamp(1 - value) * 0.8 : 0
  const fair = smoothStep(own, 0.3, 0.55)
  return tone.map((part, index) => {
    const full = mix(part / own, brownTint[index]!, brown)
    return (
      soft *
      (value < 1
        ? full ** (1 + deeper)
        : mix(full, isWarm ? goldTint[index]! : 1, clamp((value - 1) * mix(0.2, 0.8, fair), 0, mix(0.12, 0.5, fair))))
    )
  }) as unknown as Colour
}
