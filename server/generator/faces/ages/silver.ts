import type { Ageing } from '@server/generator/faces/ages/ages'
import { darkRoom } from '@server/generator/faces/darkRoom'
import { lightBeside, lightOn, type Strand, withStrands } from '@server/generator/faces/dye'
import { fringeOf } from '@server/generator/faces/fringe'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Greying extends Ageing {
  soft: Soft
  /** From 0 to 1. */
  grey: number
  skinLight: number
  /** The skin's own colour as it goes on below hair and brows. */
  skin: Values[]
  /** The hair on the head without any that belongs to a neighbour. */
  ownHair: Values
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
  const bright =
    Math.min(0.73, 0.4 + 0.5 * skinLight, 0.05 + 2.2 * skinLight) * mix(0.86, 1.05, smoothStep(grey, 0.75, 1))
  const white = Math.min(bright, Math.max(0.3, endsOf(study.light).high * 0.98))
  const soft = softOn(picture.width, picture.height, face.size)
  // Real brows lie a little beside the place where every face has some.
  const hairs = soft(merged(sitter.mask.brows, sitter.onHead.share), 0.01)
  const hairless = combine(parts.allSkin, hairs, (value, hair) => value * smoothStep(hair, 0.2, 0))
  // Cheeks are redder than a forehead.
  const forehead = hairless.map(
    (value, at) => value * smoothStep(below(face, at % picture.width, Math.floor(at / picture.width)), 0.12, 0.04),
  )
  const skin = skinBelow(forehead, soft, picture)
  const tint = whiteTint(parts.skinColour)
  const ownHair = withoutNeighbours(sitter)
  const greying = { ...sitter, soft, grey, skinLight, skin, ownHair, white, tint }
  const result = greyHair(greying, picture)
  greyBeard(greying, result)
  greyBrows(greying, result)
  return result
}

/** White hair is a little warm, more so where the light makes skin golden. */
function whiteTint([red, , blue]: Colour): Colour {
  const warm = clamp(0.035 + 0.1 * (Math.log((red + 0.02) / (blue + 0.02)) - 0.35), 0.025, 0.06)
  // Nearer to red than to blue, or it would be lilac.
  return tintOf([1 + 0.85 * warm, 1, 1 - warm])
}

/**
 * White strands come among the others, first at the temples and around the face. Each keeps the light that it has beside the
 * others, from its root to its tip: so locks stay locks, and it is dark between them.
 */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, onHead, mask, grey, soft, isMan, ownHair } = greying
  const { width } = picture
  const front = soft(parts.allSkin, 0.08)
  const whites = Math.min(1, 1.2 * grey ** 1.2)
  // What only looks like hair beside a head stays as it is.
  const near = soft(mask.beard ? merged(mask.hair, mask.beard) : mask.hair, 0.03)
  const dark = intoTheDark(greying)
  // At first a man's temples are all that is grey.
  const early = isMan ? smoothStep(whites, 0.3, 0.15) : 0
  const { usual } = onHead.light
  const beside = lightBeside(greying)
  const black = blackness(greying)
  const colourOf = ({ at, own, lock, strand }: Strand) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const turned = greyAt(face, x, y, front[at]!, whites, early)
    // Strands that catch the light show first.
    const isWhite = clamp(turned + 0.7 * turned * Math.max(0, 1 - turned) * strand)
    const sure = Math.max(parts.face[at]!, smoothStep(near[at]!, 0.02, 0.25))
    const shine = mix(
      shineOf(own, usual, strand),
      Math.log(1.12 * lightOn({ at, own, lock: 0.8 * lock, strand: 1.5 * strand }, 0.5)),
      black,
    )
    return mixed(own, silver(greying, own, usual, shine, beside[at]!), isWhite * sure * (1 - dark[at]!))
  }
  const result = withStrands({ ...greying, onHead: { ...onHead, share: ownHair } }, picture, colourOf)
  return withSoftRoots(greying, picture, result, front, colourOf)
}

/** From 0 to 1: where black swallows its strands, how they rank tells more than how light they are. */
function blackness({ onHead: { front, core } }: Greying): number {
  const lost = core.map((_, at) => smoothStep(brightness([front[0][at]!, front[1][at]!, front[2][at]!]), 0.13, 0.07))
  return smoothStep(statisticsOf(lost, core).mean, 0.35, 0.6)
}

/**
 * Where hair begins skin is seen between the first hairs, however sure a mask is: how dark a place is tells how much of it
 * is hair. All else would be a grey rim around the forehead.
 */
function withSoftRoots(
  greying: Greying,
  before: Picture,
  after: Picture,
  front: Values,
  colourOf: (strand: Strand) => Colour,
): Picture {
  const { study, face, skin, soft, onHead, ownHair } = greying
  const usual = onHead.light.usual + 0.01
  // A fringe ends in the midst of skin, and none of it is a root.
  const rooted = 1 - fringeOf(study, face, onHead.share)
  const around = soft(ownHair, 0.012)
  const { locks, strands } = onHead.light
  // Before a cheek black hair ends in the same way, and other hair shines too much to be told from skin.
  const black = blackness(greying)
  const [planes, results] = [planesOf(before), planesOf(after)]
  for (let at = 0; at < front.length; at++) {
    const down = below(face, at % before.width, Math.floor(at / before.width))
    const first =
      smoothStep(front[at]!, 0.06, 0.25) *
      smoothStep(around[at]!, 0.03, 0.3) *
      Math.max(black, smoothStep(down, 0.2, 0))
    const isNeighbours = onHead.share[at]! > 0 && !ownHair[at]
    if (first < 0.01 || isNeighbours) continue
    const bare = brightness(skin.map((plane) => plane[at]!) as unknown as Colour)
    const share = rooted * first * smoothStep(Math.log((bare + 0.02) / usual), 0.2, 0.5)
    const light = study.light[at]!
    const hairy = smoothStep((bare - light) / Math.max(0.05, bare - usual), 0.15, 0.95)
    const seen = onHead.front.map((plane) => plane[at]!) as unknown as Colour
    const least = Math.min(light, usual) / (brightness(seen) + 0.01)
    const own = seen.map((part) => part * least) as unknown as Colour
    // All the others throw their shade on them.
    const shaded = own.map((part) => part * 0.55) as unknown as Colour
    const fresh = colourOf({ at, own: shaded, lock: Math.min(-0.5, locks[at]!), strand: black * strands[at]! })
    for (const [index, plane] of results.entries()) {
      const [was, to] = [planes[index]![at]!, fresh[index]!]
      plane[at] = clamp(mix(plane[at]!, Math.max(was + (to - own[index]!) * hairy, Math.min(was, to)), share))
    }
  }
  return after
}

/** How much lighter a hair is than most, whose light is `usual`; `strand` tells by how much it stands out. */
const shineOf = (own: Colour, usual: number, strand: number): number =>
  0.85 * Math.log((brightness(own) + 0.03) / (usual + 0.03)) + 0.17 * bent(strand)

/** A white hair in place of one that is lighter than most by `shine`; `lit` tells how much light there is at all. */
function silver({ white, grey, tint }: Greying, own: Colour, usual: number, shine: number, lit = 1): Colour {
  const light = brightness(own)
  // Black hair shows little of its depth, and all of it would be one pale grey, long before it is white.
  const least = mix(0.75, 1, smoothStep(grey, 0.85, 1))
  const middle = mix(0.42, 0.7, grey) * lit * mix(least, 1, smoothStep(usual, 0.05, 0.17))
  const pale = white * 1.3 * Math.tanh(middle * Math.exp(shine))
  const before = tintOf(own)
  // Nobody's fair hair gets darker.
  return tint.map((part, index) => mix(part, before[index]!, 0.06) * Math.max(light, pale)) as unknown as Colour
}

const bent = (value: number): number => 2 * Math.tanh(value / 2)

/** In a flash before a dark room the back of a head lies in the dark as well, and nobody sees where it ends: from 0 to 1. */
function intoTheDark({ study, face, parts, mask, soft }: Greying): Values {
  const room = darkRoom(study, face, merged(mask.hair, parts.hair), merged(parts.allSkin, parts.things))
  if (!room) return new Float32Array(study.light.length)
  const [near, light] = [soft(room, 0.1), soft(study.light, 0.02)]
  return combine(near, light, (value, lit) => smoothStep(value, 0.02, 0.3) * smoothStep(lit, 0.25, 0.12))
}

/** How far a place lies below the brows, in shares of the face's size. */
export function below(face: FaceStudy, x: number, y: number): number {
  const brows = face.at(9)
  return ((x - brows.x) * face.down.x + (y - brows.y) * face.down.y) / face.size
}

/** Everywhere the colour of the nearest bare skin. */
function skinBelow(skin: Values, soft: Soft, picture: Picture): Values[] {
  const sure = soft(skin, 0.02).map((value) => smoothStep(value, 0.85, 0.99))
  const reaches = [
    [0.02, 1],
    [0.05, 0.03],
    [0.09, 0.005],
    [0.18, 0.0005],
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

/** Temples and the hair around the face turn first, the back of the head and long ends last. */
function greyAt(
  { centre, right, down, size }: FaceStudy,
  x: number,
  y: number,
  front: number,
  grey: number,
  early: number,
): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.25, 0.45) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.4, 0)
  const first = clamp(smoothStep(front, 0, 0.4) * 0.1 + temple * mix(0.35, 0.8, early)) * smoothStep(below, 1, 0.3)
  return mix(grey, grey ** mix(0.4, 0.25, early), first)
}

/**
 * A beard turns grey wherever something is darker than the skin would be, and rough: shade on a cheek is smooth. Each hair
 * keeps some of its light beside the others.
 */
function greyBeard(greying: Greying, picture: Picture): void {
  const { study, parts, beard, mask, onHead, soft, grey, tint } = greying
  if (!beard) return
  const { light } = study
  const { width } = picture
  const { box, planes: bare } = beard.skin
  const [close, even] = [soft(light, 0.006), soft(light, 0.012)]
  const rough = soft(
    combine(light, even, (value, around) => Math.abs(value - around) / (around + 0.04)),
    0.025,
  )
  const thick = smoothStep(beard.cover, 0.08, 0.35)
  // Around what surely is a beard all is hair that is darker than skin.
  const whole = smoothStep(beard.cover, 0.04, 0.12)
  const near = soft(beard.mask, 0.1).map((value, at) => whole * parts.allSkin[at]! * smoothStep(value, 0.005, 0.06))
  const grown = soft(
    beard.zone.map((zone, at) =>
      Math.max(mask.beard?.[at] ?? 0, smoothStep(zone, 0.02, 0.3) * Math.max(beard.hairs[at]!, near[at]!)),
    ),
    0.014,
  )
  // At the rim of a beard single hairs lie beside skin.
  const dense = soft(merged(beard.hairs, mask.beard ?? beard.mask), 0.03).map((value) => smoothStep(value, 0.7, 0.97))
  const others = soft(merged(parts.things, parts.clothes, parts.eyes), 0.006)
  const lips = soft(parts.lips, 0.006)
  const planes = planesOf(picture)
  // Skin shines through every beard.
  const tone = mixed(tint, tintOf(parts.skinColour), mix(0.4, 0.1, thick))
  // On a chin the first hairs are white long before those on the head.
  const amount = 1.03 * grey ** 0.7
  const dark = brightness(beard.colour)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const at = (box.y + row) * width + box.x + column
      const share = grown[at]! * smoothStep(rough[at]!, 0.015, 0.05) * (1 - others[at]!) * (1 - onHead.share[at]!)
      if (share < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      // What is as light as skin is skin.
      const around = mix(close[at]!, even[at]!, mix(1, dense[at]!, thick))
      const way = Math.log((skin + 0.02) / (around + 0.02)) / Math.max(0.25, Math.log((skin + 0.02) / (dark + 0.02)))
      // Hairs hang over a lip, and are far darker.
      const isLip = lips[at]! * smoothStep(way, 0.75, 0.5)
      const hairy = share * (1 - isLip) * smoothStep(way, 0.12, mix(0.45, 0.75, thick))
      const own = planes.map((plane) => plane[at]!) as unknown as Colour
      const now = brightness(own)
      const strand = Math.log((light[at]! + 0.04) / (even[at]! + 0.04))
      const white = silver(greying, own, dark, shineOf(own, dark, strand))
      // Single short hairs are no lighter than the skin that they stand on.
      const least = Math.min(1, mix(skin / (brightness(white) + 0.01), 1, thick))
      // Hairs that catch the light show first.
      const isWhite = clamp(amount + amount * Math.max(0, 1 - amount) * strand)
      // Stubble that is too thin to be told from skin has lost its brown as well.
      for (const [index, plane] of planes.entries()) {
        const faded = mix(own[index]!, now * tone[index]!, 0.6 * share * (1 - isLip) * clamp(amount))
        plane[at] = clamp(mix(faded, white[index]! * least, hairy * isWhite * mix(0.6, 1, thick)))
      }
    }
  }
}

/** Brows lose their colour, and each hair comes nearer to the skin's own light. */
function greyBrows(greying: Greying, picture: Picture) {
  const { study, parts, mask, onHead, skin, soft, grey, tint } = greying
  // On brown skin each fold is as dark as a brow elsewhere.
  const usual = soft(parts.brows, 0.02)
  const found = mask.brows.map((value, at) => Math.max(parts.brows[at]!, value * smoothStep(usual[at]!, 0.1, 0.4)))
  const near = soft(found, 0.012)
  const eyes = soft(parts.eyes, 0.012)
  const places = near.map(
    (value, at) =>
      smoothStep(value, 0.3, 0.8) *
      smoothStep(onHead.share[at]!, 0.9, 0.5) *
      smoothStep(eyes[at]!, 0.35, 0.12) *
      (1 - parts.things[at]!),
  )
  const around = combine(parts.skin, near, (value, brow) => value * smoothStep(brow, 0.2, 0.02))
  const [beside, clear] = [soft(product(study.light, around), 0.04), soft(around, 0.04)]
  const planes = planesOf(picture)
  const old = smoothStep(grey, 0.1, 1)
  const kept = mix(1, 0.34, grey)
  for (let at = 0; at < study.light.length; at++) {
    if (places[at]! < 0.01) continue
    const bare = skin.map((plane) => plane[at]!) as unknown as Colour
    const lit = Math.min(brightness(bare), (beside[at]! + 1e-3) / (clear[at]! + 1e-3)) + 0.02
    const own = planes.map((plane) => plane[at]!) as unknown as Colour
    const now = brightness(own) + 0.02
    const dark = Math.log(lit / now)
    if (dark <= 0) continue
    const pale = lit * Math.exp(-dark * kept) - 0.02
    // The edge of a brow has the colour of deep shade, and would shine orange.
    const colour = mixed(mixed(tintOf(bare), tintOf(own), 0.4), tint, 0.6 * smoothStep(dark, 0.1, 0.7))
    const share = places[at]! * old * smoothStep(dark, 0.05, 0.35)
    for (const [index, plane] of planes.entries()) plane[at] = clamp(mix(plane[at]!, pale * colour[index]!, share))
  }
}
