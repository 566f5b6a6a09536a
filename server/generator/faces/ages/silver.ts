import type { Ageing } from '@server/generator/faces/ages/ages'
import { lightBeside, lightOn, type Strand, withStrands } from '@server/generator/faces/dye'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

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
  const greying = { ...sitter, soft, grey, skinLight, skin, white, tint }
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

/** White strands come among the others, first at the temples and the hairline, until there are hardly any dark ones. */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, onHead, grey, soft } = greying
  const beside = soft(parts.allSkin, 0.035)
  const front = soft(parts.allSkin, 0.08)
  // Colour goes first; half of the strands are white at 65, and nearly all at 80.
  const whites = 0.35 * grey + 0.63 * grey ** 6
  const own = { ...greying, onHead: { ...onHead, share: withoutNeighbours(greying) } }
  const lit = lightBeside(greying)
  return withStrands(own, picture, (strand) => {
    const [x, y] = [strand.at % picture.width, Math.floor(strand.at / picture.width)]
    // Along the forehead it is thin, and beside cheek and throat it lies in the shade.
    const edge = smoothStep(beside[strand.at]!, 0.04, 0.35)
    const shade = lit[strand.at]! ** 0.7 * (1 - edge * mix(0.1, 0.25, smoothStep(below(face, x, y), 0.25, 0.4)))
    return silver(greying, strand, greyAt(face, x, y, front[strand.at]!, whites), shade)
  })
}

/** How far a place lies below the brows, in shares of the face's size. */
function below(face: FaceStudy, x: number, y: number): number {
  const brows = face.at(9)
  return ((x - brows.x) * face.down.x + (y - brows.y) * face.down.y) / face.size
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

/** What a strand becomes where so many of them are white. */
function silver({ white, tint, grey, onHead }: Greying, strand: Strand, whites: number, shade: number): Colour {
  const { usual } = onHead.light
  const plain = brightness(strand.own)
  // Strands that catch the light show first.
  const rank = 0.5 + 0.5 * Math.tanh(0.8 * Math.tanh(0.7 * strand.strand))
  const from = 0.9 - mix(1.5, 2, smoothStep(whites, 0.4, 0.8)) * whites
  const isWhite = smoothStep(rank, from, from + 1)
  const light = white * mix(0.68, 0.8, whites) * shade * lightOn(strand, white)
  // Nobody's fair hair gets darker.
  const pale = Math.max(
    Math.min(plain, 1.5 * usual),
    light < 0.62 ? light : 0.62 + 0.28 * Math.tanh((light - 0.62) / 0.28),
  )
  const faded = 0.85 * smoothStep(grey, 0.1, 0.8)
  return tint.map((share, index) =>
    mix(mix(strand.own[index]!, plain * share, faded), pale * share, isWhite),
  ) as unknown as Colour
}

/** Temples and the hair around the face turn first, the back of the head and long ends last. */
function greyAt({ centre, right, down, size }: FaceStudy, x: number, y: number, front: number, grey: number): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.25, 0.45) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.4, 0)
  const first = clamp(smoothStep(front, 0, 0.4) * 0.1 + temple * 0.35) * smoothStep(below, 1, 0.3)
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
function greyBrows({ study: { light }, parts, mask, onHead, skin, soft, grey, tint }: Greying, picture: Picture): void {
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
      smoothStep(onHead.share[at]!, 0.9, 0.5) *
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
