import type { Ageing } from '@server/generator/faces/ages/ages'
import { type Strand, withStrands } from '@server/generator/faces/dye'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface Greying extends Ageing {
  soft: Soft
  /** From 0 to 1. */
  grey: number
  skinLight: number
  /** The skin's own colour as it goes on below hair and brows. */
  skin: Values[]
  /** A white hair in full light. */
  white: number
  tint: Colour
  /** From 0 to 1: hair so dark that the photo hardly shows its strands. */
  black: number
  /** How much of today's shades white hair keeps: fair hair all of them. */
  depth: number
}

/**
 * Hair, beard and brows turn grey strand by strand; `grey` from 0 to 1.
 */
export function greyed(sitter: Ageing, picture: Picture, grey: number): Picture {
  const { study, face, parts } = sitter
  const skinLight = statisticsOf(study.light, parts.skin).mean
  // In a dim room white hair is dim as well.
  const bright = (0.34 + 0.58 * skinLight) * mix(0.86, 1.12, smoothStep(grey, 0.75, 1))
  const white = Math.min(bright, Math.max(0.3, endsOf(study.light).high * 0.98))
  const soft = softOn(picture.width, picture.height, face.size)
  const skin = skinBelow(parts.skin, soft, picture)
  const tint = whiteTint(parts.skinColour, parts.hairColour)
  const usual = statisticsOf(study.light, sitter.onHead.core).mean
  const black = smoothStep(usual, 0.14, 0.07)
  const depth = mix(0.55, 1, smoothStep(usual, 0.18, 0.42))
  const greying = { ...sitter, soft, grey, skinLight, skin, white, tint, black, depth }
  const result = greyHair(greying, picture)
  greyBeard(greying, result)
  greyBrows(greying, result)
  return result
}

/** White hair is a little warm, more so by a warm lamp, which shows on the skin, and where it was brown or red. */
function whiteTint(skin: Colour, before: Colour): Colour {
  const [lamp, old] = [skin, before].map(([red, , blue]) => Math.log((red + 0.02) / (blue + 0.02)) - 0.47)
  const warm = clamp(0.03 + 0.07 * lamp! + 0.02 * Math.max(0, old!), 0, 0.07)
  // Between red and blue as lamps have it: otherwise it would be lilac, or green.
  return tintOf([1 + warm, 1, 1 - 1.2 * warm])
}

/** White strands come among the others, most at the temples, until there are hardly any dark ones. */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, onHead, grey, skin, soft } = greying
  const own = ownHair(greying)
  const front = soft(parts.allSkin, 0.08)
  const beside = soft(parts.allSkin, 0.035)
  const result = withStrands({ ...greying, onHead: { ...onHead, share: own } }, picture, (strand) => {
    const [x, y] = [strand.at % picture.width, Math.floor(strand.at / picture.width)]
    const hair = silver(greying, strand, 0.94 * greyAt(face, x, y, front[strand.at]!, grey))
    // Beside cheek and throat it lies in the shade.
    const [near, low] = [smoothStep(beside[strand.at]!, 0.04, 0.35), below(face, x, y)]
    const shade = 1 - 0.5 * near * smoothStep(low, 0.25, 0.4)
    // Where hair begins skin is seen between its strands.
    const thin = 0.45 * near * smoothStep(low, 0.1, -0.1) * clamp(1 + 0.3 * strand.drawn, 0.3)
    return hair.map((value, index) => mix(value * shade, skin[index]![strand.at]! * 0.9, thin)) as unknown as Colour
  })
  greyFringe(greying, own, result)
  return result
}

/** How far a place lies below the brows, in shares of the face's size. */
function below(face: FaceStudy, x: number, y: number): number {
  const brows = face.at(9)
  return ((x - brows.x) * face.down.x + (y - brows.y) * face.down.y) / face.size
}

/** Single hairs on the forehead, and the soft beginning of the others: as much as a place is like hair and not like skin. */
function greyFringe(greying: Greying, own: Values, picture: Picture): void {
  const { study, face, parts, skin, soft, tint, white, grey, onHead } = greying
  const [around, beside] = [soft(own, 0.04), soft(parts.allSkin, 0.03)]
  const dark = statisticsOf(study.light, onHead.core).mean
  const hairTint = tintOf(parts.hairColour)
  const amount = smoothStep(grey, 0, 0.85)
  const planes = planesOf(picture)
  for (let at = 0; at < own.length; at++) {
    if (around[at]! < 0.01 || beside[at]! < 0.08) continue
    const high = smoothStep(below(face, at % picture.width, Math.floor(at / picture.width)), 0, -0.12)
    const near = smoothStep(around[at]!, 0.03, 0.2) * smoothStep(beside[at]!, 0.08, 0.3) * high
    const share = near * amount * (1 - onHead.share[at]!) * (1 - parts.brows[at]!) * (1 - parts.things[at]!)
    if (share < 0.01) continue
    const bare = skin.map((plane) => plane[at]!) as unknown as Colour
    const now = planes.map((plane) => plane[at]!) as unknown as Colour
    const [skinLight, light] = [brightness(bare), brightness(now)]
    const darker = clamp((skinLight * 0.75 - light) / Math.max(0.05, skinLight * 0.75 - dark))
    const hairy = share * Math.max(darker, wayTo(hairTint, tintOf(bare), tintOf(now)))
    const lifted = light + share * darker * Math.max(0, Math.min(white * 0.8, skinLight) - dark)
    for (const [index, plane] of planes.entries())
      plane[at] = mix(now[index]! * (lifted / light), lifted * tint[index]!, hairy)
  }
}

/** How far a tint is on the way from the skin's to that of the hair, if they differ enough to tell. */
function wayTo(hair: Colour, skin: Colour, tint: Colour): number {
  let [along, apart] = [0, 1e-6]
  for (const [index, from] of skin.entries()) {
    along += (tint[index]! - from) * (hair[index]! - from)
    apart += (hair[index]! - from) ** 2
  }
  return smoothStep(along / apart, 0.3, 0.8) * smoothStep(Math.sqrt(apart), 0.12, 0.3)
}

/** Everywhere the colour of the nearest bare skin. */
function skinBelow(skin: Values, soft: Soft, picture: Picture): Values[] {
  const sure = soft(skin, 0.02).map((value) => smoothStep(value, 0.85, 0.99))
  const reaches = [
    [0.02, 1],
    [0.05, 0.03],
    [0.15, 0.001],
  ] as const
  const nearest = (values: Values) =>
    reaches
      .map(([spread, weight]) => soft(values, spread).map((value) => value * weight))
      .reduce<Values>((one, other) => combine(one, other, (a, b) => a + b), new Float32Array(sure.length))
  const weights = nearest(sure)
  return planesOf(picture).map((plane) =>
    combine(nearest(product(plane, sure)), weights, (sum, weight) => sum / (weight + 1e-7)),
  )
}

/** What a strand becomes where so much of the hair is grey. */
function silver({ white, tint, black, depth }: Greying, strand: Strand, amount: number): Colour {
  const { own, lit, fine, shine, drawn, full } = strand
  // Some strands turn before others, and those that catch the light show first.
  const rank = 0.5 + 0.5 * Math.tanh(mix(0.6, 1, black) * shine + mix(0.5, 0.3, black) * drawn)
  const even = clamp(amount + 1.7 * amount * (1 - amount) * (rank - 0.5))
  // In black hair each white strand stands out from the dark ones.
  const isWhite = mix(even, smoothStep(rank, 0.95 - 1.25 * amount, 1.45 - 1.05 * amount), 0.6 * black)
  // Light wanders through white hair: its shades lie closer together than those of dark hair. Along the rim the light is
  // that of what lies beside.
  const texture = mix(clamp(fine, 0.15, mix(0.9, 1.9, full)) ** depth, Math.exp(0.3 * shine), black)
  const light = white * Math.min(1, lit) ** mix(0.3 + 0.5 * depth, 0.45, black) * texture
  const plain = brightness(own)
  // Nobody's fair hair gets darker.
  const soft = Math.max(plain, light < 0.7 ? light : 0.7 + 0.22 * Math.tanh((light - 0.7) / 0.22))
  return tint.map((share, index) =>
    mix(mix(own[index]!, plain * share, amount * 0.85), soft * share, isWhite),
  ) as unknown as Colour
}

/**
 * Where heads touch, hair belongs to the nearer one, also the long hair below it. Beside a neighbour, and far from the face,
 * it also has to look like the hair above the brows, which surely is this person's.
 */
function ownHair({ study, face, parts, mask, onHead, soft }: Greying): Values {
  const { width } = study.picture
  const { centre, size } = face
  const crown = lightOfCrown(study, face, onHead.core)
  const locks = soft(study.light, 0.014)
  const near = soft(study.person, 0.03)
  const [around, strands] = [soft(onHead.share, 0.06), soft(study.light, 0.002)]
  const usual = statisticsOf(study.light, onHead.core).mean + 0.005
  const dark = smoothStep(usual, 0.25, 0.12)
  const gaps = soft(
    strands.map((value, at) => dark * smoothStep(around[at]!, 0.97, 0.8) * smoothStep(value, 0.4, 0.65)),
    0.006,
  )
  const hairTint = tintOf(parts.hairColour)
  const { red, green, blue } = study.picture
  const neighbours = study.faces.filter((other) => other !== face)
  return onHead.share.map((value, at) => {
    if (value < 0.004) return 0
    const [x, y] = [at % width, Math.floor(at / width)]
    const own = awayFrom(face, x, y) + 0.01
    const beside = neighbours.reduce((least, other) => Math.min(least, awayFrom(other, x, y) / own), 9)
    const unlike = crown ? smoothStep(Math.abs(Math.log((locks[at]! + 0.02) / crown)), 0.7, 1.2) : 0
    const aside = Math.abs(x - centre.x) / size
    const doubt = Math.max(smoothStep(aside, 0.92, 1.15), smoothStep(beside, 2.4, 1.6) * smoothStep(aside, 0.4, 0.6))
    // Between dark curls at the rim leaves and walls are seen, which are lighter than they are.
    const gap = smoothStep(gaps[at]!, 0.1, 0.5)
    // Beside the throat skin and things can pass for long ends.
    const tint = tintOf([red[at]!, green[at]!, blue[at]!])
    const away = tint.reduce((sum, one, index) => sum + Math.abs(one - hairTint[index]!), 0)
    const other =
      smoothStep(away, 0.5, 0.8) * smoothStep(locks[at]!, 0.22, 0.38) * smoothStep(below(face, x, y), 0.4, 0.6)
    return (
      value *
      (1 - gap) *
      (1 - other) *
      smoothStep(beside, 0.8, 1.05) *
      (1 - doubt * unlike) *
      smoothStep(near[at]!, 0.05, 0.3) *
      smoothStep(mask.kept[at]!, 1, 0.5)
    )
  })
}

const awayFrom = ({ centre, size }: FaceStudy, x: number, y: number): number =>
  Math.hypot((x - centre.x) / 0.85, (y - centre.y) / (y > centre.y ? 2.4 : 1.1)) / size

/** How light the hair above the brows is; null under a hat. */
function lightOfCrown({ light, picture: { width } }: Study, face: FaceStudy, core: Values): number | null {
  const brows = face.at(9)
  const crown = core.map((value, at) =>
    at < brows.y * width && Math.abs((at % width) - face.centre.x) < 0.6 * face.size ? value : 0,
  )
  return sumOf(crown) > 0.03 * face.size ** 2 ? statisticsOf(light, crown).mean + 0.02 : null
}

/** Temples and the hair around the face turn first, the back of the head and long ends last. */
function greyAt({ centre, right, down, size }: FaceStudy, x: number, y: number, front: number, grey: number): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.25, 0.45) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.4, 0)
  const first = clamp(smoothStep(front, 0, 0.4) * 0.3 + temple * 0.6) * smoothStep(below, 1, 0.3)
  return mix(grey, grey ** 0.4, first)
}

/**
 * A beard keeps its hairs and its outline: each place gets the difference between grey and dark hair, by how much hair it
 * shows. It turns from the chin outwards.
 */
function greyBeard(greying: Greying, picture: Picture): void {
  const { study, face, parts, beard, mask, onHead, soft, grey, skinLight, white, tint } = greying
  if (!beard || !mask.beard) return
  const { light } = study
  const { width } = picture
  const { box, planes: bare } = beard.skin
  const even = soft(light, 0.012)
  // Dark hair goes on from the beard to that of the head, and belongs to neither of them.
  const near = soft(mask.hair, 0.05)
  const dark = statisticsOf(light, product(mask.beard, beard.hairs)).mean * 0.9
  // On dark skin shade looks like a beard, except where there are hairs.
  const fair = smoothStep(skinLight, 0.2, 0.38)
  const hairs = soft(beard.hairs, 0.03)
  const sure = mask.beard.map((value, at) => value * mix(smoothStep(hairs[at]!, 0.15, 0.5), 1, fair))
  // Stubble gets thin towards the cheeks; between hairs on all sides there are more of them.
  const filled = soft(combine(sure, beard.hairs, Math.max), 0.035).map(
    (value, at) => smoothStep(value, 0.06, 0.4) * beard.zone[at]!,
  )
  const hairTint = tintOf(beard.colour)
  const planes = planesOf(picture)
  // Skin shines through every beard.
  const tone = mixed(tint, tintOf(parts.skinColour), 0.2)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const [x, y] = [box.x + column, box.y + row]
      const at = y * width + x
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const covered = clamp((skin - even[at]!) / Math.max(0.06, skin - dark))
      const other = Math.max(parts.eyes[at]!, parts.brows[at]!, parts.lips[at]!, parts.things[at]!, parts.clothes[at]!)
      const beside = Math.max(parts.facial[at]!, parts.hair[at]!) * (1 - onHead.share[at]!) * (1 - other)
      if (sure[at]! + filled[at]! + beside < 0.01) continue
      const reach = Math.max(smoothStep(near[at]!, 0.05, 0.35), beard.zone[at]!)
      const hairy = covered * Math.max(sure[at]!, smoothStep(covered, 0.3, 0.7) * beside * reach * fair)
      // Red and fair hair is no darker than skin, but has another tint.
      const tinted = wayTo(
        hairTint,
        tintOf([bare[0][from]!, bare[1][from]!, bare[2][from]!]),
        tintOf([picture.red[at]!, picture.green[at]!, picture.blue[at]!]),
      )
      const coloured = Math.max(
        hairy,
        filled[at]! * (1 - other) * mix(0.5, 1, fair),
        tinted * beard.zone[at]! * beside * fair,
      )
      if (coloured < 0.01) continue
      const chin = Math.exp(-((Math.hypot(x - face.chin.x, y - face.chin.y) / (face.size * 0.42)) ** 2))
      const amount = mix(grey ** 1.2 * 0.92, grey ** 0.7 * 0.95, chin)
      // Hairs that catch the light are the grey ones.
      const hair = Math.log((light[at]! + 0.04) / (even[at]! + 0.04))
      const turned = hairy * clamp(amount * (1 + clamp(hair * 0.9, -0.45, 0.4)))
      const pale = Math.max(dark, white * mix(0.85, 1, smoothStep(grey, 0.83, 1)) * clamp(skin / skinLight, 0.55, 1.1))
      const plain = brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!]) + turned * (pale - dark)
      for (const [index, plane] of planes.entries())
        plane[at] = clamp(mix(plane[at]! + turned * (pale - dark), plain * tone[index]!, coloured * amount))
    }
  }
}

/** Brows get thin and pale, hair by hair: skin shines through them, and most of their colour goes. */
function greyBrows({ study: { light }, parts, mask, skin, soft, grey, tint }: Greying, picture: Picture): void {
  const near = soft(combine(parts.brows, mask.brows, Math.max), 0.014)
  const eyes = soft(parts.eyes, 0.012)
  const tone = mixed(tint, tintOf(parts.skinColour), 0.55)
  const old = smoothStep(grey, 0.7, 1)
  const dark = statisticsOf(light, mask.brows).mean
  const planes = planesOf(picture)
  for (let at = 0; at < light.length; at++) {
    const share =
      smoothStep(near[at]!, 0.06, 0.3) *
      smoothStep(eyes[at]!, 0.35, 0.12) *
      (1 - parts.things[at]!) *
      (1 - parts.hair[at]!) *
      smoothStep(grey, 0, 0.8)
    if (share < 0.01) continue
    const bare = 0.92 * brightness(skin.map((plane) => plane[at]!) as unknown as Colour)
    const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour)
    const hairy = share * clamp((bare - now) / Math.max(0.05, bare - dark))
    const lifted = now + hairy * mix(0.45, 0.85, old) * Math.max(0, bare - dark)
    for (const [index, plane] of planes.entries())
      plane[at] = clamp(mix((plane[at]! * lifted) / (now + 1e-4), lifted * tone[index]!, hairy))
  }
}
