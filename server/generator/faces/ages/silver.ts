import type { Ageing } from '@server/generator/faces/ages/ages'
import { darkRoom } from '@server/generator/faces/darkRoom'
import { lightBeside, lightOn, type Strand, withStrands } from '@server/generator/faces/dye'
import { fringeOf } from '@server/generator/faces/fringe'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { combed, drawnNoise, strandFlow } from '@server/generator/faces/strands'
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
  const { face, parts, onHead, grey, soft, isMan, ownHair, fringe } = greying
  const beside = soft(parts.allSkin, 0.035)
  const front = soft(parts.allSkin, 0.08)
  // Colour goes first; most strands are white at 65, and nearly all at 80.
  const whites = 0.98 * grey ** 1.5
  // Single hairs far from the others stay as they are, and so does what only looks like hair beside a head.
  const sure = soft(greying.mask.hair, 0.03)
  const dark = intoTheDark(greying)
  const share = ownHair.map(
    (value, at) =>
      value * Math.max(parts.face[at]!, smoothStep(sure[at]!, 0.12, 0.5)) * (1 - dark[at]!) * (1 - fringe[at]!),
  )
  const own = { ...greying, onHead: { ...onHead, share } }
  // At first a man's temples are all that is grey.
  const early = isMan ? smoothStep(whites, 0.3, 0.15) : 0
  const lit = lightBeside(greying)
  // White hair has little of the contrast that dark hair lives on.
  const pale = smoothStep(whites, 0.25, 0.85)
  const [locks, strands] = pale ? softLight(greying, picture) : [onHead.light.locks, onHead.light.strands]
  const scalp = scalpOf(greying, picture)
  return withStrands(own, picture, ({ at, own: before, lock, strand: seen }) => {
    const strand = { at, own: before, lock: mix(lock, locks[at]!, pale), strand: mix(seen, strands[at]!, pale) }
    const [x, y] = [strand.at % picture.width, Math.floor(strand.at / picture.width)]
    // Along the forehead it is thin, and beside cheek and throat it lies in the shade.
    const edge = smoothStep(beside[strand.at]!, 0.04, 0.35)
    const low = below(face, x, y)
    const shade =
      lit[strand.at]! ** mix(0.7, 1, pale) *
      (1 - edge * mix(0.1, 0.25, smoothStep(low, 0.25, 0.4))) *
      mix(1, fromAbove(low, front[strand.at]!), pale)
    const full = silver(greying, strand, greyAt(face, x, y, front[strand.at]!, whites, early), shade)
    // Single white hairs hardly stand out from the forehead that they lie on.
    const single = 0.6 * pale * smoothStep(front[strand.at]!, 0.3, 0.6) * smoothStep(low, -0.03, -0.1)
    return single ? mixed(full, scalp(strand.at), single) : full
  })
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

/** White hair is brightest on top, and darkest where it hangs behind the neck. */
const fromAbove = (below: number, skin: number): number =>
  mix(1.14, 0.9, smoothStep(below, -0.6, 0.5)) * (1 - 0.35 * smoothStep(skin, 0.02, 0.4) * smoothStep(below, 0.35, 0.8))

/** The skin as it goes on below the hair, as rough as that of the forehead in front of it. */
function scalpOf({ face, skin, soft }: Greying, picture: Picture): (at: number) => Colour {
  const light = luminanceOf(picture)
  const even = soft(light, 0.02)
  const { x, y } = face.from({ x: 0, y: 0 }, 0, 0.16)
  const below = Math.round(y) * picture.width + Math.round(x)
  return (at) => {
    const there = Math.min(light.length - 1, at + below)
    const rough = clamp((light[there]! + 0.02) / (even[there]! + 0.02), 0.8, 1.15)
    return skin.map((plane) => plane[at]! * rough) as unknown as Colour
  }
}

/**
 * The light on the locks and strands of hair that is white. Its strands are those of the photo, as smooth or curly as they
 * are there, drawn out a little the way they lie; fine ones lie among them, as the dark can have swallowed all others.
 */
function softLight({ study, face, onHead, soft }: Greying, { width, height }: Picture): [Values, Values] {
  const { size } = face
  const { share, core, light } = onHead
  const steps = study.light.map((value) => Math.log(value + 0.05))
  const crown = { from: face.from(10, 0, -0.25), reach: size * 0.16 }
  const flow = strandFlow(steps, width, height, size * 0.007, size * 0.04, crown)
  const around = soft(steps, 0.03)
  const seen = steps.map((value, at) => (value - around[at]!) * core[at]!)
  const calm = combed(seen, flow, width, height, share, { thick: 1, long: size * 0.012 })
  const fine = drawnNoise(flow, width, height, share, { thick: size * 0.0018, long: size * 0.05, seed: 5 })
  const [sum, weight] = [soft(product(light.locks, share), 0.07), soft(share, 0.07)]
  return [
    // Streaks of another colour are no shade.
    combine(sum, weight, (value, hair) => Math.tanh((1.5 * value) / (hair + 1e-3))),
    combine(calm, fine, (value, hair) => 2 * Math.tanh(1.6 * value) + 0.4 * hair),
  ]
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

/** What a strand becomes where so many of them are white. */
function silver({ white, tint, grey, onHead }: Greying, strand: Strand, whites: number, shade: number): Colour {
  const { usual } = onHead.light
  const plain = brightness(strand.own)
  // Strands that catch the light show first.
  const rank = 0.5 + 0.5 * Math.tanh(0.8 * Math.tanh(0.7 * strand.strand))
  const from = 0.9 - mix(1.5, 2, smoothStep(whites, 0.4, 0.8)) * whites
  const isWhite = smoothStep(rank, from, from + 1)
  const light = white * mix(0.68, 0.94, smoothStep(whites, 0.3, 1)) * shade * lightOn(strand, white)
  // Nobody's fair hair gets darker.
  const pale = Math.max(
    Math.min(plain, 1.5 * usual),
    light < 0.7 ? light : 0.7 + 0.24 * Math.tanh((light - 0.7) / 0.24),
  )
  const faded = 0.85 * smoothStep(grey, 0.1, 0.8)
  return tint.map((share, index) =>
    mix(mix(strand.own[index]!, plain * share, faded), pale * share, isWhite),
  ) as unknown as Colour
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
 * Brows turn grey hair by hair, and so do thin locks on the forehead: each keeps its own light beside its neighbours, on
 * skin that shines through more and more. Nothing of the old dark stays as a shadow below them.
 */
function greyBrows(
  { study: { light }, parts, mask, onHead, isMan, skin, soft, grey, fringe, tint, white }: Greying,
  picture: Picture,
) {
  const near = soft(mask.brows, 0.012)
  const eyes = soft(parts.eyes, 0.012)
  // Beside other hairs, not beside the skin.
  const [lights, hairs] = [soft(product(light, mask.brows), 0.016), soft(mask.brows, 0.016)]
  const even = light.map((value, at) => (lights[at]! + 0.05 * value) / (hairs[at]! + 0.05))
  const dark = Math.min(statisticsOf(light, mask.brows).mean, 0.9 * statisticsOf(light, parts.skin).mean)
  const tone = mixed(tint, tintOf(parts.skinColour), 0.6)
  const old = smoothStep(grey, 0.45, 1)
  const planes = planesOf(picture)
  for (let at = 0; at < light.length; at++) {
    const brow = smoothStep(near[at]!, 0.2, 0.55) * smoothStep(onHead.share[at]!, 0.9, 0.5)
    const share =
      Math.max(brow, fringe[at]!) *
      smoothStep(eyes[at]!, 0.35, 0.12) *
      (1 - parts.things[at]!) *
      smoothStep(grey, 0, 0.6)
    if (share < 0.01) continue
    const bare = brightness(skin.map((plane) => plane[at]!) as unknown as Colour)
    const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour)
    const hairy = share * smoothStep((bare - now) / Math.max(0.04, bare - dark), 0.15, 0.75)
    if (hairy < 0.01) continue
    const hair = ((now + 0.02) / (even[at]! + 0.02)) ** 0.5
    const faded = Math.max(
      bare * mix(0.45, isMan ? 0.68 : 0.75, old),
      Math.min(0.9 * bare, white * mix(0.2, 0.45, old)),
    )
    // A thin white lock hardly stands out from the skin below it.
    const pale = mix(faded, bare, 0.8 * old * fringe[at]!)
    // The skin between the hairs is no hair that shines.
    const lifted = Math.max(now, Math.min(pale * hair, Math.max(0.97 * bare, 1.15 * pale)))
    for (const [index, plane] of planes.entries())
      plane[at] = clamp(mix(plane[at]!, lifted * mix(plane[at]! / (now + 1e-4), tone[index]!, mix(0.6, 1, old)), hairy))
  }
}
