import { lampTint } from '@server/generator/characters/colours'
import type { Ageing } from '@server/generator/faces/ages/ages'
import { darkRoom } from '@server/generator/faces/darkRoom'
import { dyed } from '@server/generator/faces/dye'
import { fringeOf } from '@server/generator/faces/fringe'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { drawnNoise, type Flow } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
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
  /** Where hair hangs over the forehead, one lock beside the other. */
  fringe: Values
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
  const bright = (0.27 + 0.65 * skinLight) * mix(0.86, 1.05, smoothStep(grey, 0.75, 1))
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
  const tint = whiteTint(parts.skinColour, parts.hairColour)
  const fringed = fringeOf(study, face, sitter.onHead.share)
  const ownHair = withoutNeighbours(sitter)
  const fringe = thinFringe(sitter, ownHair, soft).map((value) => value * fringed)
  const greying = { ...sitter, soft, grey, skinLight, skin, ownHair, fringe, white, tint }
  const result = greyHair(greying, picture)
  greyBeard(greying, result)
  greyBrows(greying, result)
  return result
}

/** White hair is a little warm, more so by a warm lamp, which shows on the skin, and where it was brown or red. */
function whiteTint(skin: Colour, before: Colour): Colour {
  const [lamp, old] = [skin, before].map(([red, , blue]) => Math.log((red + 0.02) / (blue + 0.02)) - 0.47)
  const warm = clamp(0.05 + 0.08 * lamp! + 0.02 * Math.max(0, old!), 0, 0.07)
  // Between red and blue as lamps have it: otherwise it would be lilac, or green.
  return tintOf([1 + warm, 1 - 0.2 * warm, 1 - warm])
}

/** White strands come among the others, first at the temples and the hairline, until there are hardly any dark ones. */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, onHead, grey, soft, isMan, fringe, tint } = greying
  const front = soft(parts.allSkin, 0.08)
  // Colour goes first; most strands are white at 65, and nearly all at 80.
  const whites = 0.98 * grey ** 1.5
  // What only looks like hair beside a head stays as it is.
  const near = soft(greying.mask.hair, 0.03)
  const dark = intoTheDark(greying)
  // At first a man's temples are all that is grey.
  const early = isMan ? smoothStep(whites, 0.3, 0.15) : 0
  // The tint knows the lamp already, which a dye gets once more.
  const lamp = lampTint(parts.skinColour)
  const silver = tint.map((part, index) => (part * mix(0.3, 0.82, grey)) / Math.sqrt(lamp[index]!)) as unknown as Colour
  const faded = 0.65 * smoothStep(grey, 0.1, 0.8)
  const amountAt = (at: number) => {
    const [x, y] = [at % picture.width, Math.floor(at / picture.width)]
    // Strands that catch the light show first.
    const from = mix(1.8, -3.5, greyAt(face, x, y, front[at]!, whites, early) ** 1.5)
    const isWhite = smoothStep(onHead.light.strands[at]!, from, from + 2)
    const sure = Math.max(parts.face[at]!, smoothStep(near[at]!, 0.02, 0.25))
    return mix(faded, 1, isWhite) * sure * (1 - dark[at]!) * (1 - fringe[at]!)
  }
  const result = dyed(greying, picture, () => silver, { amountAt, grown: true })
  // Nobody's fair hair gets darker.
  const [before, after] = [luminanceOf(picture), luminanceOf(result)]
  for (const plane of planesOf(result))
    for (let at = 0; at < plane.length; at++)
      if (onHead.share[at]! > 0.01 && after[at]! < before[at]!)
        plane[at] = clamp((plane[at]! * (before[at]! + 0.01)) / (after[at]! + 0.01))
  return result
}

/** In a flash before a dark room the back of a head lies in the dark as well, and nobody sees where it ends: from 0 to 1. */
function intoTheDark({ study, face, parts, mask, soft }: Greying): Values {
  const room = darkRoom(study, face, merged(mask.hair, parts.hair), merged(parts.allSkin, parts.things))
  if (!room) return new Float32Array(study.light.length)
  const [near, light] = [soft(room, 0.1), soft(study.light, 0.02)]
  return combine(near, light, (value, lit) => smoothStep(value, 0.02, 0.3) * smoothStep(lit, 0.25, 0.12))
}

/** Where locks lie on the forehead one by one, with skin between them: from 0 to 1. */
function thinFringe({ study, face, parts }: Ageing, ownHair: Values, soft: Soft): Values {
  const { width } = study.picture
  const { centre, right, size } = face
  const skin = soft(parts.allSkin, 0.05)
  return soft(ownHair, 0.03).map((hair, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const aside = Math.abs((x - centre.x) * right.x + (y - centre.y) * right.y) / size
    const onForehead = smoothStep(below(face, x, y), -0.04, -0.1) * smoothStep(aside, 0.42, 0.36)
    return smoothStep(skin[at]!, 0.1, 0.35) * onForehead * smoothStep(hair, 0.02, 0.12) * smoothStep(hair, 0.85, 0.5)
  })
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
 * A beard turns grey as far as there are hairs, seen by how rough it is: shade on a cheek is smooth, and stubble gets thin
 * without a border. All of a place gets lighter at once, so each hair keeps its light beside the others.
 */
function greyBeard(greying: Greying, picture: Picture): void {
  const { study, face, parts, beard, mask, onHead, soft, grey, skinLight, white, tint } = greying
  if (!beard) return
  const { light } = study
  const { width } = picture
  const { box, planes: bare } = beard.skin
  const even = soft(light, 0.012)
  const rough = soft(
    combine(light, even, (value, around) => Math.abs(value - around) / (around + 0.08)),
    0.025,
  )
  const smooth = Math.min(
    ...[50, 280, 151].map((index) => {
      const { x, y } = face.at(index)
      return rough[Math.round(clamp(y, 0, picture.height - 1)) * width + Math.round(clamp(x, 0, width - 1))]!
    }),
  )
  // Without a thick beard, what is dark without a single hair can lie in the shade.
  const thick = smoothStep(beard.cover, 0.12, 0.35)
  // Below a full beard the throat has a few hairs at most.
  const near = mask.beard && soft(mask.beard, 0.04)
  const found = soft(beard.hairs, 0.03)
  const grown = soft(
    beard.zone.map((zone, at) => {
      const hairs = smoothStep(rough[at]! / (smooth + 0.01), 1.05, 1.9)
      const beside = near ? mix(1, smoothStep(near[at]!, 0.02, 0.4), thick) : 1
      // Grain and folds are rough as well: hair is also darker than the skin around it.
      const sure = mix(smoothStep(found[at]!, 0.05, 0.4), 1, 0.6 * parts.face[at]!)
      return Math.max((mask.beard?.[at] ?? 0) * mix(0.5 + 0.5 * hairs, 1, thick), zone * hairs * beside) * sure
    }),
    0.015,
  )
  const others = soft(merged(parts.lips, parts.things, parts.clothes, parts.eyes), 0.006)
  const planes = planesOf(picture)
  // Skin shines through every beard.
  const tone = mixed(tint, tintOf(parts.skinColour), mix(0.35, 0.2, thick))
  // On a chin the first hairs are white long before those on the head.
  const amount = 0.95 * grey ** 0.5
  const old = smoothStep(grey, 0.4, 0.95)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const at = (box.y + row) * width + box.x + column
      const share = grown[at]! * amount * (1 - others[at]!) * (1 - onHead.share[at]!)
      if (share < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const lit = clamp(skin / skinLight, 0.5, 1.1)
      const pale = mix(skin * 0.86, white * lit * mix(0.62, 0.9, old), thick)
      const gain = clamp(pale / (even[at]! + 0.02), 1, mix(mix(1.5, 1.9, old), 5, thick))
      const hair = clamp((light[at]! + 0.02) / (even[at]! + 0.02), 0.5, 1.5) ** mix(-0.25, mix(-0.7, -0.2, thick), old)
      const lifted = mix(1, gain * hair, share)
      const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour)
      for (const [index, plane] of planes.entries())
        plane[at] = clamp(mix(plane[at]!, now * tone[index]!, share * 0.92) * lifted)
    }
  }
}

/**
 * Brows turn grey hair by hair, and so do thin locks on the forehead: white hairs come among the old ones, a few fall out,
 * and the skin between them stays as it is.
 */
function greyBrows(greying: Greying, picture: Picture) {
  const { study, face, parts, mask, onHead, skin, skinLight, soft, grey, fringe, tint, white } = greying
  const { light } = study
  const near = soft(mask.brows, 0.012)
  const eyes = soft(parts.eyes, 0.012)
  const places = near.map(
    (value, at) =>
      Math.max(smoothStep(value, 0.2, 0.55) * smoothStep(onHead.share[at]!, 0.9, 0.5), fringe[at]!) *
      smoothStep(eyes[at]!, 0.35, 0.12) *
      (1 - parts.things[at]!),
  )
  const planes = planesOf(picture)
  const own = planes.map((plane) => statisticsOf(plane, mask.brows).mean) as unknown as Colour
  const dark = Math.min(brightness(own), 0.9 * skinLight)
  const strands = drawnNoise(browFlow(face, picture), picture.width, picture.height, places, {
    thick: face.size * 0.0012,
    long: face.size * 0.03,
    seed: 3,
  })
  const old = smoothStep(grey, 0.45, 1)
  // Warm skin shines through.
  const tone = mixed(tint, tintOf(parts.skinColour), 0.35)
  // On dark skin hairs as white as those on the head would be blobs.
  const pale = Math.min((0.72 * white) / skinLight, 1.15)
  const faded = mixed(own, tone.map((part) => part * dark * 1.1) as unknown as Colour, 0.75 * grey)
  for (let at = 0; at < light.length; at++) {
    if (places[at]! < 0.01) continue
    const bare = skin.map((plane) => plane[at]!) as unknown as Colour
    const lit = brightness(bare)
    const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour)
    const hairy = places[at]! * clamp((lit - now) / Math.max(0.04, lit - dark))
    if (hairy < 0.01) continue
    const isWhite = smoothStep(strands[at]!, mix(0.6, 0, old), mix(2.6, 2, old))
    const fresh = tone.map((part) => part * pale * lit) as unknown as Colour
    // A brow gets thin from its edges.
    const bald = grey * mix(0.2, 0.75, smoothStep(near[at]!, 1, 0.6))
    const thin = mix(bald, 0.8 * old, fringe[at]!)
    const hair = mixed(mixed(faded, fresh, isWhite), bare, thin)
    for (const [index, plane] of planes.entries()) plane[at] = clamp(plane[at]! + (hair[index]! - own[index]!) * hairy)
  }
}

/** Brows grow away from the nose, and a little upwards. */
function browFlow({ centre, right, down }: FaceStudy, { width, height }: Picture): Flow {
  const flow = { across: new Float32Array(width * height), down: new Float32Array(width * height) }
  for (let at = 0; at < flow.across.length; at++) {
    const [x, y] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const side = x * right.x + y * right.y < 0 ? -1 : 1
    flow.across[at] = 0.9 * side * right.x - 0.4 * down.x
    flow.down[at] = 0.9 * side * right.y - 0.4 * down.y
  }
  return flow
}
