import { lampTint } from '@server/generator/characters/colours'
import type { Ageing } from '@server/generator/faces/ages/ages'
import { straightnessOf } from '@server/generator/faces/appearance'
import { darkRoom } from '@server/generator/faces/darkRoom'
import { lightBeside, withStrands } from '@server/generator/faces/dye'
import { fringeOf } from '@server/generator/faces/fringe'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { drawnNoise, type Flow, strandFlow } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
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

/** White hair is a little warm, more so by a warm lamp, and where it was brown or red. */
function whiteTint(skin: Colour, before: Colour): Colour {
  const warmth = ([red, , blue]: Colour) => Math.log((red + 0.02) / (blue + 0.02))
  const warm = clamp(0.03 + 0.2 * warmth(lampTint(skin)) + 0.02 * Math.max(0, warmth(before) - 0.47), 0.02, 0.1)
  // Nearer to red than to blue, or it would be lilac.
  return tintOf([1 + 0.7 * warm, 1 + 0.1 * warm, 1 - warm])
}

/** White strands come among the others, first at the temples and around the face, until there are hardly any dark ones. */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { study, face, parts, onHead, mask, grey, soft, isMan, ownHair, tint, white } = greying
  const { width, height } = picture
  const front = soft(parts.allSkin, 0.08)
  const whites = 1.06 * grey ** 1.3
  // What only looks like hair beside a head stays as it is.
  const near = soft(mask.hair, 0.03)
  const dark = intoTheDark(greying)
  // At first a man's temples are all that is grey.
  const early = isMan ? smoothStep(whites, 0.3, 0.15) : 0
  const flow = curled(strandFlow(study.light, width, height, face.size * 0.009, face.size * 0.07), greying)
  // Thinner than a pixel they would be a pattern.
  const grain = { thick: Math.max(0.9, face.size * 0.002), long: face.size * 0.09, seed: 5 }
  const fine = drawnNoise(flow, width, height, ownHair, grain)
  const beside = lightBeside(greying)
  // Single hairs before the skin are more than they seem: what stays dark there would be a brown rim.
  const share = combine(ownHair, front, (value, skin) =>
    mix(value, 1 - (1 - value) ** 2.5, smoothStep(skin, 0.05, 0.3)),
  )
  const own = { ...greying, onHead: { ...onHead, share } }
  return withStrands(own, picture, ({ at, own, lock, strand }) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const usual = greyAt(face, x, y, front[at]!, whites, early)
    // Strands that catch the light show first.
    const isWhite = clamp(usual + 1.3 * usual * Math.max(0, 1 - usual) * (0.7 * fine[at]! + 0.4 * strand))
    const sure = Math.max(parts.face[at]!, smoothStep(near[at]!, 0.02, 0.25))
    // White hair passes its light on: none of it lies as deep in the shade as dark hair does.
    const shine = 0.19 * bent(lock) + 0.17 * bent(strand) + 0.04 * fine[at]!
    const lit = white * mix(0.95, 1.06, grey) * Math.exp(shine > 0 ? 0.6 * shine : shine) * Math.sqrt(beside[at]!)
    const deep = mix(1, 0.8, smoothStep(below(face, x, y), 0.5, 1.1))
    const light = brightness(own)
    // Nobody's fair hair gets darker.
    const fresh = tint.map((part) => part * Math.min(0.95, Math.max(light, lit * deep))) as unknown as Colour
    const faded = own.map((part) => mix(part, light, 0.5 * grey)) as unknown as Colour
    return mixed(own, mixed(faded, fresh, isWhite), sure * (1 - dark[at]!))
  })
}

/** Where hair is curly, single strands wind around the way that all of them take. */
function curled(flow: Flow, { study, face, onHead }: Greying): Flow {
  const curly = smoothStep(straightnessOf(study, face, onHead.core), 0.55, 0.42)
  if (!curly) return flow
  const noise = noiseFrom(9)
  const { width } = study.picture
  const curl = 0.03 * face.size
  const turns = flow.across.map((_, at) =>
    onHead.share[at]! ? 7 * curly * (noise((at % width) / curl, Math.floor(at / width) / curl) - 0.5) : 0,
  )
  return {
    across: flow.across.map((value, at) => value * Math.cos(turns[at]!) - flow.down[at]! * Math.sin(turns[at]!)),
    down: flow.down.map((value, at) => value * Math.cos(turns[at]!) + flow.across[at]! * Math.sin(turns[at]!)),
  }
}

const bent = (value: number): number => 2 * Math.tanh(value / 2)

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
  return soft(ownHair, 0.04).map((hair, at) => {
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
 * A beard turns grey wherever something is darker than the skin would be, and rough: shade on a cheek is smooth. Each hair
 * keeps some of its light beside the others.
 */
function greyBeard(greying: Greying, picture: Picture): void {
  const { study, parts, beard, mask, onHead, soft, grey, skinLight, white, tint } = greying
  if (!beard) return
  const { light } = study
  const { width } = picture
  const { box, planes: bare } = beard.skin
  const even = soft(light, 0.012)
  const rough = soft(
    combine(light, even, (value, around) => Math.abs(value - around) / (around + 0.04)),
    0.025,
  )
  const thick = smoothStep(beard.cover, 0.08, 0.35)
  // Around what surely is a beard all is hair that is darker than skin.
  const whole = smoothStep(beard.cover, 0.04, 0.12)
  const near = soft(beard.mask, 0.1).map((value, at) => whole * parts.face[at]! * smoothStep(value, 0.005, 0.06))
  const grown = soft(
    beard.zone.map((zone, at) => Math.max(mask.beard?.[at] ?? 0, zone * Math.max(beard.hairs[at]!, near[at]!))),
    0.014,
  )
  const others = soft(merged(parts.lips, parts.things, parts.clothes, parts.eyes), 0.006)
  const planes = planesOf(picture)
  // Skin shines through every beard.
  const tone = mixed(tint, tintOf(parts.skinColour), mix(0.4, 0.1, thick))
  // On a chin the first hairs are white long before those on the head.
  const amount = 1.03 * grey ** 0.7
  const dark = brightness(beard.colour) + 0.02
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const at = (box.y + row) * width + box.x + column
      const share = grown[at]! * smoothStep(rough[at]!, 0.015, 0.05) * (1 - others[at]!) * (1 - onHead.share[at]!)
      if (share < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const lit = clamp(skin / skinLight, 0.2, 1.1) ** 0.7
      // What is as light as skin is skin.
      const way = Math.log((skin + 0.02) / (even[at]! + 0.02))
      const hairy = share * smoothStep(way / Math.max(0.25, Math.log((skin + 0.02) / dark)), 0.12, 0.45)
      const beside = clamp((light[at]! + 0.04) / (even[at]! + 0.04), 0.3, 2.5)
      const pale = mix(skin, white * lit * mix(0.75, 1, grey), thick) * beside ** 0.6
      // Hairs that catch the light show first.
      const isWhite = clamp(amount + 1.8 * amount * Math.max(0, 1 - amount) * Math.log(beside))
      // Stubble that is too thin to be told from skin has lost its brown as well.
      const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour)
      for (const [index, plane] of planes.entries()) {
        const faded = mix(plane[at]!, now * tone[index]!, 0.6 * share * clamp(amount))
        plane[at] = clamp(mix(faded, pale * tone[index]!, hairy * isWhite))
      }
    }
  }
}

/** Brows turn grey hair by hair: dark ones come near to the skin's own light, and a few at the edges fall out. */
function greyBrows(greying: Greying, picture: Picture) {
  const { study, face, parts, mask, onHead, skin, soft, grey, fringe, tint } = greying
  // On brown skin each fold is as dark as a brow elsewhere.
  const usual = soft(parts.brows, 0.02)
  const found = mask.brows.map((value, at) => Math.max(parts.brows[at]!, value * smoothStep(usual[at]!, 0.1, 0.4)))
  const near = soft(found, 0.012)
  const eyes = soft(parts.eyes, 0.012)
  const places = near.map(
    (value, at) =>
      Math.max(smoothStep(value, 0.3, 0.8), fringe[at]!) *
      smoothStep(onHead.share[at]!, 0.9, 0.5) *
      smoothStep(eyes[at]!, 0.35, 0.12) *
      (1 - parts.things[at]!),
  )
  const around = combine(parts.skin, near, (value, brow) => value * smoothStep(brow, 0.2, 0.02))
  const [beside, clear] = [soft(product(study.light, around), 0.04), soft(around, 0.04)]
  const even = soft(study.light, 0.01)
  const planes = planesOf(picture)
  const { width, height } = picture
  const grain = { thick: Math.max(0.7, face.size * 0.0012), long: face.size * 0.03, seed: 3 }
  const strands = drawnNoise(browFlow(face, picture), width, height, places, grain)
  const old = smoothStep(grey, 0.1, 1)
  // Warm skin shines through.
  const tone = mixed(tint, tintOf(parts.skinColour), 0.4)
  for (let at = 0; at < study.light.length; at++) {
    if (places[at]! < 0.01) continue
    const bare = skin.map((plane) => plane[at]!) as unknown as Colour
    const lit = Math.min(brightness(bare), (beside[at]! + 1e-3) / (clear[at]! + 1e-3)) + 0.02
    const now = brightness(planes.map((plane) => plane[at]!) as unknown as Colour) + 0.02
    const dark = Math.log(lit / now)
    if (dark <= 0) continue
    const hairy = smoothStep(dark, 0.15 - 0.12 * fringe[at]!, 0.7 - 0.4 * fringe[at]!)
    const kept = mix(1, mix(0.36, 0.24, smoothStep(near[at]!, 1, 0.6)), old) - 0.07 * old * strands[at]!
    const hair = ((study.light[at]! + 0.03) / (even[at]! + 0.03)) ** (0.5 * old)
    const pale = lit * hair * Math.exp(-mix(dark * kept, 0.45 * Math.tanh((dark * kept) / 0.45), old)) - 0.02
    // Between the hairs the skin has its own colour: that of a dark edge would shine orange.
    const colour = mixed(tintOf(bare), tone, 0.85 * hairy)
    const share = places[at]! * old * smoothStep(dark, 0.05, 0.3)
    for (const [index, plane] of planes.entries()) plane[at] = clamp(mix(plane[at]!, pale * colour[index]!, share))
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
