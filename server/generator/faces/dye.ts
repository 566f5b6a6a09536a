import { type HairLight, inside } from '@server/generator/faces/hairLight'
import { type HairMask, softOn } from '@server/generator/faces/hairMask'
import type { HairOnHead } from '@server/generator/faces/hairOnHead'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, tintOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { product, statisticsOf, stretchedValues } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What hair is dyed by: everything that one photo tells of it. */
export interface Hair {
  study: Study
  face: FaceStudy
  parts: SeenParts
  mask: HairMask
  light: HairLight
  onHead: HairOnHead
}

export const hairOf = async (person: KnownPerson): Promise<Hair> => ({
  ...{ study: person.study, face: person.face },
  parts: await person.looseParts(),
  mask: await person.hair(),
  light: await person.hairLight(),
  onHead: await person.hairOnHead(),
})

/** One place of the hair on a head. */
export interface Strand {
  at: number
  /** Its colour today, without what shines through between the hairs. */
  own: Colour
  /** The light that falls on the lock around it; 1 where the hair is lit best. */
  lit: number
  /** How much brighter this strand is than those beside it, from −1 to 1. */
  shine: number
  /** The same in the photo's own light, as a factor. */
  fine: number
  /** The same for drawn strands, which every hair has; their spread is 1. */
  drawn: number
  /** From 0 to 1: nothing but hair here. */
  full: number
  /** How near skin is, from 0 to 1. */
  front: number
}

/**
 * Gives each strand on the head a new colour. A pixel keeps what it shows and only gets the difference between the new
 * strand and its own, by the share of it that is hair: so edges stay as soft as in the photo. `picture` can have changed
 * since the study, as long as nothing moved.
 */
export function withStrands(hair: Hair, picture: Picture, coloured: (strand: Strand) => Colour): Picture {
  const { study, face, parts, light: hairLight, onHead } = hair
  const { light } = study
  const { core, share, known } = onHead
  const { strands, drawn } = hairLight
  const soft = softOn(picture.width, picture.height, face.size)
  const broad = inside(
    light.map((value) => Math.log(value + 0.02)),
    core,
    soft,
    0.035,
  )
  const all = statisticsOf(broad, core)
  const best = all.mean + 0.7 * all.spread
  const skinLight = statisticsOf(light, parts.skin).mean
  // Differences in black hair are mostly shine; in brown and fair hair they are light and shadow.
  const darkness = darknessOf(light)
  const contrast = mix(mix(0.5, 0.8, smoothStep(Math.exp(best) / skinLight, 0.12, 0.4)), 1.1, darkness)
  const result = copyOf(picture)
  const planes = planesOf(result)
  const means = planes.map((plane) => inside(plane, core, soft, 0.03))
  const behind = onHead.behind.map((plane) => stretchedValues(plane, ...onHead.grid, picture.width, picture.height))
  // A forehead that shines through has changed like the rest of the skin.
  const since = planes.map(
    (plane, index) =>
      statisticsOf(plane, parts.skin).mean / statisticsOf(planesOf(study.picture)[index]!, parts.skin).mean,
  )
  const front = soft(parts.allSkin, 0.08)
  const beside = soft(product(light, parts.allSkin), 0.08)
  for (let at = 0; at < light.length; at++) {
    // A trace of hair is mostly none: dye would hang around the curls like smoke.
    const cover = share[at]! * smoothStep(share[at]!, 0.05, 0.45)
    if (cover < 0.004) continue
    // Where hardly anything shines through, the photo shows the hair itself.
    const full = smoothStep(cover, 0.85, 1) * core[at]!
    const own = planes.map((plane, index) => mix(means[index]![at]!, plane[at]!, full)) as unknown as Colour
    // Hair beside a cheek in the shade lies there as well.
    const near = clamp(beside[at]! / (front[at]! + 1e-3) / skinLight, 0.2, 1)
    const inShade = mix(1, near, smoothStep(front[at]!, 0.03, 0.25) * 0.9)
    const seen = Math.exp(clamp(broad[at]! - best, -4, 0.25) * contrast) * inShade
    // In the dark black hair shows no light at all, but the skin beside it does.
    const lit = mix(seen, Math.max(seen, near * 0.75), smoothStep(front[at]!, 0.04, 0.25) * darkness)
    // Along the rim the light of what lies behind is no shine of the hair.
    const shine = mix(Math.tanh(drawn[at]! * 0.5) * 0.25, Math.tanh(strands[at]! * 0.6), full)
    const fine = (brightness(own) + 0.02) / Math.exp(broad[at]!)
    const after = coloured({ at, own, lit, shine, fine, drawn: drawn[at]! * full, full, front: front[at]! })
    const rim = known[at]! * smoothStep(Math.min(cover, 1 - cover), 0.04, 0.25) * 0.4
    for (const [index, plane] of planes.entries()) {
      const [before, to] = [plane[at]!, after[index]!]
      const changed = before + (to - own[index]!) * cover
      // What shines through between the hairs adds no light of its own, nor takes it away.
      const seenBehind = behind[index]![at]! * mix(1, since[index]!, smoothStep(front[at]!, 0.1, 0.4))
      const most = Math.max(before, to, seenBehind * smoothStep(cover, 1, 0.7))
      const kept = clamp(changed, Math.max(0, Math.min(before, to)), Math.min(1, most))
      // The shadow that dark hair throws on its own rim would be a line around fair hair.
      plane[at] = mix(kept, mix(seenBehind, to, cover), rim)
    }
  }
  return result
}

/** From 0 to 1: in a picture that is mostly black, what is dark lies in the dark. */
const darknessOf = (light: Values): number =>
  smoothStep(light.reduce((sum, value) => sum + value, 0) / light.length, 0.22, 0.12)

/** Hair in another colour, told for a strand in middling light; it can differ from place to place. `amount` from 0 to 1. */
export function dyed(hair: Hair, picture: Picture, colourAt: (at: number) => Colour, amount = 1): Picture {
  const { study, face, parts } = hair
  const { centre, down, size } = face
  const skinLight = statisticsOf(study.light, parts.skin).mean
  const sure = product(hair.light.core, parts.hair)
  const usual = statisticsOf(study.light, sure).mean + 0.005
  const usualTint = planesOf(study.picture).map((plane) => (statisticsOf(plane, sure).mean + 0.03) / (usual + 0.03))
  // In a dim room every colour is dim.
  const exposure =
    Math.min(clamp(0.62 + 0.6 * skinLight, 0.5, 1.05), 0.3 + endsOf(study.light).high) *
    (1 - 0.2 * darknessOf(study.light))
  // A lock that hardly differs from the next one in the photo would look painted once it has a stronger colour.
  const { spread } = statisticsOf(
    hair.light.core.map((value, at) => (value ? Math.log((study.light[at]! + 0.01) / usual) : 0)),
    sure,
  )
  const vivid = clamp(0.62 / (spread + 0.05), 0.6, 1.5)
  return withStrands(hair, picture, (strand) => {
    const { at, own, fine, front } = strand
    const tone = colourAt(at)
    // The darker the hair was, the deeper its new colour: black hair gets no paler than a colourist would get it.
    const pure = brightness(tone) * exposure
    const deeper = Math.min(1, usual / pure) ** 0.1
    const wanted = pure * deeper
    // Black dye makes no hair lighter.
    const base = mix(Math.min(wanted, usual), wanted, smoothStep(wanted, 0.12, 0.22))
    const lifted = smoothStep(base / usual, 1.1, 2.4)
    // Hair that gets no lighter keeps the light it has; dark hair has more shine for its brightness than fair
    // hair, and in the palest all shades lie close together.
    const darker = smoothStep(base / usual, 0.8, 0.3)
    const pale = smoothStep(usual, 0.5, 0.75)
    const lock = brightness(own) / usual / fine
    // Bleach evens out light and shadow.
    const even = mix(1, 0.7, smoothStep(base / usual, 1, 1.7))
    const today =
      lock ** (mix(0.9, 1.2, pale) * mix(vivid, 1.25, darker) * even) *
      fine ** ((1.1 + 0.6 * darker + 0.9 * pale) * mix(vivid, Math.max(vivid, 1), darker) * even)
    const below =
      (((at % picture.width) - centre.x) * down.x + (Math.floor(at / picture.width) - centre.y) * down.y) / size
    // Where hair begins, and deep between the locks, a colourist leaves it darker.
    const roots =
      smoothStep(front, 0.02, 0.3) *
      smoothStep(below, -0.42, -0.6) *
      lifted *
      (1 - 0.3 * strand.shine) *
      (1 - parts.face[at]!)
    // Sunlit ends stay brown in a dark colour, with shine on single strands only.
    const most = mix(2.4, 3.2, darker)
    // Where a photo shows nothing but white, its strands have to be drawn.
    const drawn = Math.exp(strand.drawn * darker * mix(0.08, 0.22, pale))
    const calm = most * Math.tanh(today / most) * (1 + 0.4 * darker * smoothStep(fine, 1.03, 1.4)) * drawn
    const value = mix(calm, lightened(strand, usual), lifted) * (1 - 0.45 * roots)
    // Warm streaks are still seen through a brown dye; pale ones would be grey in it.
    const streak = own.map((part, index) => (part + 0.03) / (brightness(own) + 0.03) / usualTint[index]!)
    const glow = 0.6 * (1 - lifted) * smoothStep(tone[0] - tone[2], 0.03, 0.12) * smoothStep(streak[0]!, 1, 1.06)
    const fresh = inLight(warmer(tone, 1 - deeper), base, value).map(
      (part, index) => part * clamp(streak[index]!, 0.6, 1.6) ** glow,
    )
    // Nothing in dark hair is that bright but metal.
    const jewel = lifted * smoothStep(fine, 3.5, 5.5)
    // Fair hair thins out toward the temples; in a dark colour its border would be drawn with a pen.
    const thin = darker * smoothStep(front, 0.1, 0.45)
    const share = amount * (1 - 0.55 * roots) * (1 - jewel) * (1 - 0.4 * thin)
    return fresh.map((part, index) => mix(own[index]!, part, share)) as unknown as Colour
  })
}

/** Black hair shows little but its shine: made fair, it gets the light that fair hair would have there, around 1. */
function lightened({ lit, fine, drawn }: Strand, usual: number): number {
  // Brown hair shows its strands already: as strong as the shine of black hair they would be straw.
  const contrast = mix(1, 0.55, smoothStep(usual, 0.08, 0.25))
  return (
    1.35 *
    Math.tanh(0.93 * lit ** (1.3 * contrast) * Math.min(fine, 2.5) ** (0.9 * contrast)) *
    Math.min(fine, 2) ** (0.35 * contrast) *
    Math.exp(drawn * 0.08)
  )
}

/** What a dye takes out of dark hair last is its gold. */
const warmer = (tone: Colour, share: number): Colour => {
  const own = brightness(tone)
  const deep = tone.map((part) => (part / own) ** (1 + share)) as unknown as Colour
  return deep.map((part) => (part * own) / brightness(deep)) as unknown as Colour
}

const brownTint = tintOf([0.47, 0.32, 0.22])
const goldTint = tintOf([1, 0.8, 0.6])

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
  return tone.map((part, index) => {
    const full = mix(part / own, brownTint[index]!, brown)
    return (
      soft *
      (value < 1 ? full ** (1 + deeper) : mix(full, isWarm ? goldTint[index]! : 1, clamp((value - 1) * 0.4, 0, 0.4)))
    )
  }) as unknown as Colour
}
