import { type HairLight, inside } from '@server/generator/faces/hairLight'
import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness } from '@server/generator/pixels/colour'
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
  light: HairLight
}

export const hairOf = async (person: KnownPerson): Promise<Hair> => ({
  ...{ study: person.study, face: person.face },
  parts: await person.looseParts(),
  mask: await person.hair(),
  light: await person.hairLight(),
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
  const { study, face, parts, light: hairLight } = hair
  const { light } = study
  const { strands, drawn } = hairLight
  const soft = softOn(picture.width, picture.height, face.size)
  const { head, core, kept } = onHead(hair, soft)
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
  const share = hairShare(kept, parts.allSkin, soft, planes, head, means)
  const front = soft(parts.allSkin, 0.08)
  const beside = soft(product(light, parts.allSkin), 0.08)
  for (let at = 0; at < light.length; at++) {
    const cover = share[at]!
    if (cover < 0.004) continue
    // Where hardly anything shines through, the photo shows the hair itself.
    const full = Math.max(core[at]!, smoothStep(cover, 0.6, 0.95) * head[at]!)
    const own = planes.map((plane, index) => mix(means[index]![at]!, plane[at]!, full)) as unknown as Colour
    // Hair beside a cheek in the shade lies there as well.
    const near = clamp(beside[at]! / (front[at]! + 1e-3) / skinLight, 0.2, 1)
    const inShade = mix(1, near, smoothStep(front[at]!, 0.03, 0.25) * 0.9)
    const seen = Math.exp(clamp(broad[at]! - best, -4, 0.4) * contrast) * inShade
    // In the dark black hair shows no light at all, but the skin beside it does.
    const lit = mix(seen, Math.max(seen, near * 0.75), smoothStep(front[at]!, 0.04, 0.25) * darkness)
    // Along the rim, where the photo shows no strands, drawn ones stand in.
    const shine = mix(Math.tanh(drawn[at]! * 0.5) * 0.8, Math.tanh(strands[at]! * 0.6), full)
    const fine = (brightness(own) + 0.02) / Math.exp(broad[at]!)
    const after = coloured({ at, own, lit, shine, fine, drawn: drawn[at]!, full, front: front[at]! })
    for (const [index, plane] of planes.entries()) {
      const [before, to] = [plane[at]!, after[index]!]
      const changed = before + (to - own[index]!) * cover
      // What shines through between the hairs adds no light of its own, nor takes it away.
      plane[at] = clamp(changed, Math.max(0, Math.min(before, to)), Math.min(1, Math.max(before, to)))
    }
  }
  return result
}

/** From 0 to 1: in a picture that is mostly black, what is dark lies in the dark. */
const darknessOf = (light: Values): number =>
  smoothStep(light.reduce((sum, value) => sum + value, 0) / light.length, 0.22, 0.12)

/** Only what grows on the head. */
function onHead(
  { study, face, parts, mask, light: { core } }: Hair,
  soft: Soft,
): Record<'head' | 'core' | 'kept', Values> {
  const { hair, beard } = mask
  // The edge of a hat is nobody's hair; but hair that lies on clothes is hair.
  const worn = soft(parts.things, 0.03)
  const kept = mask.kept.map((value, at) => Math.max(value, smoothStep(worn[at]!, 0.03, 0.12)) * (1 - hair[at]!))
  if (!beard) return { head: hair, core, kept }
  const { width } = study.picture
  const { size, down } = face
  const mouth = face.at(13)
  const belowMouth = (at: number) =>
    (((at % width) - mouth.x) * down.x + (Math.floor(at / width) - mouth.y) * down.y) / size
  const [close, around] = [soft(beard, 0.012), soft(beard, 0.06)]
  // Locks at the neck lie right beside the beard: what tells them from its rim is how much there is.
  let long = 0
  for (let at = 0; at < hair.length; at++)
    if (belowMouth(at) > -0.12) long += parts.hair[at]! * (1 - parts.face[at]!) * (1 - close[at]!)
  // The rim of a beard looks like hair; short hair ends at the ears, and behind them at the nape.
  const isShort = smoothStep(long / size ** 2, 0.065, 0.035)
  const bearded = close.map((value, at) => {
    const below = belowMouth(at)
    const rim = isShort * Math.max(smoothStep(around[at]!, 0.01, 0.06), smoothStep(below, 0.14, 0.24))
    const onFace = parts.face[at]! * smoothStep(parts.hair[at]!, 0.9, 0.4)
    return Math.max(
      smoothStep(value, 0.1, 0.6) * smoothStep(parts.hair[at]!, 1, 0.5),
      Math.max(rim, onFace) * smoothStep(below, -0.25, -0.12),
    )
  })
  const bare = (values: Values) => combine(values, bearded, (value, share) => value * (1 - share))
  return { head: bare(hair), core: bare(core), kept: combine(kept, bearded, Math.max) }
}

/**
 * How much of each pixel is hair: where it lies between the hair's colour and that of what is beside it, its place on the
 * way tells. The mask alone decides where the two are alike.
 */
function hairShare(kept: Values, skin: Values, soft: Soft, planes: Values[], head: Values, own: Values[]): Values {
  const [near, edge] = [soft(head, 0.03), soft(head, 0.008)]
  const free = near.map((value, at) => smoothStep(value, 0.08, 0.01) * (1 - kept[at]!) + 1e-5)
  const weight = soft(free, 0.06)
  const ground = planes.map((plane) => soft(product(plane, free), 0.06))
  /** How far a pixel is on the way from the hair's colour to that behind it, and how sure that is. */
  const seen = (at: number, behind: (index: number) => number) => {
    let [along, long, all] = [0, 1e-4, 0]
    for (const [index, plane] of planes.entries()) {
      const hair = own[index]![at]!
      const way = behind(index) - hair
      const here = plane[at]! - hair
      along += here * way
      long += way * way
      all += here * here
    }
    const beside = Math.max(0, all - (along * along) / long) / long
    return { other: clamp(along / long), sure: smoothStep(long, 0.02, 0.08) * smoothStep(beside, 0.14, 0.05) }
  }
  const far = soft(head, 0.11)
  const others = new Float32Array(head.length)
  const alike = new Float32Array(head.length)
  const share = head.map((value, at) => {
    if (far[at]! < 0.004) return 0
    const plain = Math.min(value, smoothStep(edge[at]!, 0.2, 0.9))
    if (weight[at]! < 0.004) return plain
    const { other, sure } = seen(at, (index) => ground[index]![at]! / weight[at]!)
    alike[at] = (1 - other) * (1 - head[at]!)
    others[at] = Math.exp(6 * other) * (1 - kept[at]!) * smoothStep(edge[at]!, 0.95, 0.5)
    const hairy = smoothStep(1 - other, 0.2, 0.95) * smoothStep(near[at]!, 0.004, 0.07) * (1 - kept[at]!)
    return mix(plain, hairy, sure * smoothStep(weight[at]!, 0.004, 0.05))
  })
  // Whatever lies close around tells more exactly, and shows single hairs far off the head: thin lines of its colour.
  const clear = soft(others, 0.014)
  const close = planes.map((plane) => soft(product(plane, others), 0.014))
  const loose = loosenessOf(head, near, skin, soft)
  const things = soft(kept, 0.015)
  // The edge of something dark is no line.
  const thick = soft(alike, 0.025)
  return share.map((value, at) => {
    const reach =
      Math.max(
        loose * smoothStep(far[at]!, 0.004, 0.05) * smoothStep(thick[at]!, 0.42, 0.25),
        smoothStep(near[at]!, 0.05, 0.2),
      ) *
      smoothStep(things[at]!, 0.2, 0.02) *
      Math.max(1 - skin[at]!, smoothStep(near[at]!, 0.1, 0.3))
    if (reach < 0.01 || clear[at]! < 0.5) return value
    const { other, sure } = seen(at, (index) => close[index]![at]! / clear[at]!)
    return mix(value, clamp((1 - other - 0.06) / 0.82), sure * reach)
  })
}

/** From 0, cut short or combed flat with a sharp outline, to 1, with hairs that stand off. */
function loosenessOf(head: Values, near: Values, skin: Values, soft: Soft): number {
  const rim = near.map((value, at) => value * (1 - value) * (1 - skin[at]!))
  const open = soft(
    head.map((value) => value * (1 - value)),
    0.06,
  )
  return smoothStep(statisticsOf(open, rim).mean, 0.02, 0.026)
}

/** Hair in another colour, told for a strand in middling light; it can differ from place to place. `amount` from 0 to 1. */
export function dyed(hair: Hair, picture: Picture, colourAt: (at: number) => Colour, amount = 1): Picture {
  const { study, face, parts } = hair
  const { centre, down, size } = face
  const skinLight = statisticsOf(study.light, parts.skin).mean
  const usual = statisticsOf(study.light, product(hair.light.core, parts.hair)).mean + 0.005
  // In a dim room every colour is dim.
  const exposure =
    Math.min(clamp(0.62 + 0.6 * skinLight, 0.5, 1.05), 0.3 + endsOf(study.light).high) *
    (1 - 0.2 * darknessOf(study.light))
  return withStrands(hair, picture, (strand) => {
    const { at, own, fine, front } = strand
    const tone = colourAt(at)
    const wanted = brightness(tone) * exposure
    // Black dye makes no hair lighter.
    const base = mix(Math.min(wanted, usual), wanted, smoothStep(wanted, 0.12, 0.22))
    const lifted = smoothStep(base / usual, 1.1, 2.4)
    // Hair that gets no lighter keeps the light it has; dark hair has more shine for its brightness than fair
    // hair, and in the palest all shades lie close together.
    const darker = smoothStep(base / usual, 0.8, 0.3)
    const pale = smoothStep(usual, 0.5, 0.75)
    const lock = brightness(own) / usual / fine
    const today =
      lock ** mix(mix(0.65, 1, smoothStep(usual, 0.35, 0.1)), 1.2, pale) * fine ** (1 + 0.8 * darker + 0.9 * pale)
    const below =
      (((at % picture.width) - centre.x) * down.x + (Math.floor(at / picture.width) - centre.y) * down.y) / size
    // Where hair begins, and deep between the locks, a colourist leaves it darker.
    const roots = smoothStep(front, 0.04, 0.4) * smoothStep(below, 0.05, -0.25) * lifted
    const value = mix(today, lightened(strand), lifted) * (1 - 0.35 * roots)
    const fresh = inLight(tone, base, value)
    return fresh.map((part, index) => mix(own[index]!, part, amount * (1 - 0.25 * roots))) as unknown as Colour
  })
}

/** Black hair shows little but its shine: made fair, it gets the light that fair hair would have there, around 1. */
const lightened = ({ lit, shine, drawn }: Strand): number =>
  1.35 * Math.tanh(lit ** 1.1) * (1 + shine * (shine < 0 ? 0.4 : 0.24) + drawn * 0.04)

/** Shade is deeper in colour, that of fair hair most, and shine is paler. */
function inLight(tone: Colour, base: number, value: number): Colour {
  const own = brightness(tone)
  const light = base * value
  const soft = light < 0.7 ? light : 0.7 + 0.25 * Math.tanh((light - 0.7) / 0.25)
  const vivid = 1 - Math.min(...tone) / Math.max(...tone)
  // Grey stays grey in the shade.
  const deeper = mix(1.6, 0.3, smoothStep(vivid, 0.15, 0.5)) * smoothStep(vivid, 0.06, 0.14) * Math.max(0, 1 - value)
  return tone.map((part) => {
    const full = part / own
    return soft * (value < 1 ? full ** (1 + deeper) : mix(full, 1, clamp((value - 1) * 0.35, 0, 0.5)))
  }) as unknown as Colour
}
