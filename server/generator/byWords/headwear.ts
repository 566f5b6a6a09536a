// Puts a hat, a crown or headphones onto people in their own photo.
import type { Bench } from '@server/generator/byWords/bench'
import { crown, type Made, tiara } from '@server/generator/byWords/worn/crowns'
import { wreath } from '@server/generator/byWords/worn/flowers'
import { type HatName, hat } from '@server/generator/byWords/worn/hats'
import { type HeadFit, headFitOf, type Ring, ringOn } from '@server/generator/byWords/worn/headFit'
import { headphones } from '@server/generator/byWords/worn/headphones'
import { surroundingsOf } from '@server/generator/byWords/worn/materials'
import { skull } from '@server/generator/characters/skull'
import { closeUp, type KnownPerson, nothingStays } from '@server/generator/faces/knownPerson'
import { softnessOf } from '@server/generator/faces/softness'
import { exposureOf } from '@server/generator/people/folds'
import { greyOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, combine, luminanceOf } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { meanInside } from '@server/generator/portraits/strokes'
import { keepsOwn, laidOver, shotBeside } from '@server/generator/portraits/worn'
import { blend, hex } from '@server/generator/render/colour'
import { moved } from '@server/generator/render/mesh'
import { minus, plus, type Vec } from '@server/generator/render/vector'
import { isGrey } from '@server/generator/repair/colourise'
import { filledIn } from '@server/generator/repair/inpaint'
import type { Wish } from '@server/generator/words/wish'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Headwear = HatName | 'crown' | 'tiara' | 'wreath' | 'headphones'

/** `colour` as a style sheet has it; without one each thing has its own. */
export const hatted = (bench: Bench, wish: Wish, worn: Headwear, colour?: string): Promise<boolean> =>
  bench.each(wish, async (face) => {
    const { picture: before } = bench.study
    const worked = async (person: KnownPerson) => ({ picture: await under(person, worn, colour) })
    const { picture } = await closeUp(before, bench.shareOf(face), 'hat', worked, before, nothingStays)
    return picture
  })

/** Something made for this head; a hat hides the hair that would stand above its brim. */
interface Fitted extends Made {
  covers?: boolean
  /** What it rests on, where hair can lie over it. */
  ring?: Ring
  /** Where the skull under the hair is, for what lies on top of it. */
  hairAt?: (place: Vec) => Vec
}

/** Somebody in their own photo, with something on their head. */
export async function under(person: KnownPerson, worn: Headwear, colour?: string): Promise<Picture> {
  const { picture, light, person: everybody } = person.study
  const { width, height } = picture
  const sitter = await person.cutOut()
  if (keepsOwn('crown', sitter)) throw new GenerationError(422, 'hidden_hair', 'There is a hat on this head already.')
  const fit = headFitOf(sitter.picture, sitter.face)
  const lamps = lampsIn(light, everybody, sitter)
  const { front, back, ring, covers, hairAt } = await fitted(worn, fit, picture, colour)
  const lists = [front, back].map((list) => list.map((mesh) => moved(mesh, (place) => toPhoto(fit.pose, place), true)))
  const view = { up: 8, span: covers ? 46 : 38 }
  const seen = (skullAt?: (place: Vec) => Vec) =>
    shotBeside(picture, sitter.face, fit.pose, lists, view, lamps, skullAt)
  const before = sitter.picture.alpha!
  const tight = seen(hairAt)
  // No drawn skull is as large as the hair everywhere: where nobody is seen, all of a hat is.
  const { shot, left, top, covered } = covers ? seen(() => skull.centre) : tight
  const near = tight.covered[0]!
  const far = covered[covers ? 0 : 1]!
  const over = ring && !covers && ring.beyond > sinksFrom ? hairOver(picture, sitter, fit, ring) : null
  const alpha = covers && ring ? withoutHairAbove(before, near, width, fit, ring) : before
  const cover = near.map((value, at) => Math.min(1, value * (1 - (over?.[at] ?? 0)) + far[at]! * (1 - alpha[at]!)))
  // Single hairs stand off what was cut out.
  const gone = blurred(
    combine(before, alpha, (one, other) => one - other),
    width,
    height,
    sitter.face.size * 0.04,
  )
  const hidden = gone.map((value, at) => (value > 0.012 && cover[at]! < 0.95 && alpha[at]! < 0.95 ? 1 : 0))
  const behind = hidden.some(Boolean) ? await filledIn(picture, hidden, { avoid: everybody, isAside: true }) : picture
  // As sharp and as grainy as the photo: anything else looks glued on.
  const soft = softnessOf(light, sitter.skin, width, height)
  const rough = grainOf(light, width, height)
  const noise = grain(shot.width, shot.height, 5)
  const taken = mapPlanes(isGrey(picture) ? greyOf(shot) : shot, (plane) =>
    blurred(plane, shot.width, shot.height, soft).map((value, at) => value + noise[at]! * rough),
  )
  const edge = blurred(cover, width, height, soft)
  const dressed = planesOf(laidOver({ ...picture, alpha }, taken, left, top, edge, fit.pose.scale, lamps))
  const grounds = planesOf(behind)
  const result = copyOf(picture)
  for (const [index, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++) {
      const ground = hidden[at] ? mix(grounds[index]![at]!, plane[at]!, smoothStep(alpha[at]!, 0, 0.95)) : plane[at]!
      // Only on the person themselves lies the shadow.
      plane[at] = mix(ground, dressed[index]![at]!, Math.max(edge[at]!, alpha[at]!))
    }
  return result
}

async function fitted(worn: Headwear, fit: HeadFit, picture: Picture, colour?: string): Promise<Fitted> {
  const own = colour ? hex(colour) : undefined
  const around = surroundingsOf(picture)
  const white = hex('#f6f4f0')
  switch (worn) {
    case 'crown': {
      const ring = ringOn(fit, 10, 0)
      return { ...crown(ring, own ? blend(own, white, 0.2) : hex('#ffcf74'), hex('#b5122e'), around), ring }
    }
    case 'tiara': {
      const ring = ringOn(fit, 9.8, 1)
      return { ...tiara(ring, own ? blend(own, white, 0.4) : white, hex('#4f8fe0'), around), ring }
    }
    case 'wreath': {
      const ring = ringOn(fit, 9.2, 1.4)
      return { ...wreath(ring, own ?? hex('#d9566b')), ring }
    }
    case 'headphones':
      // Hair hides what of the band lies behind it, but no ear cup.
      return { ...headphones(fit, own ?? hex('#e9e6e0'), around), hairAt: grownSkull(0.92, fit.top - 0.2) }
    default: {
      const ring = ringOn(fit, 8.4, 0.8, pressed)
      const [left, right] = fit.sides(5)
      const hairAt = grownSkull(
        clamp((left + right) / 2 / skull.radii[0], 0.92, 1.25),
        skull.centre[1] + skull.radii[1],
      )
      return { front: await hat(worn, fit, ring, own), back: [], ring, covers: true, hairAt }
    }
  }
}

/** A skull with its hair, which hides what is behind it: so much wider, and up to a height. */
function grownSkull(wide: number, top: number): (place: Vec) => Vec {
  const { centre, radii } = skull
  const tall = (top - centre[1]) / radii[1]
  return (place) => {
    const [x, y, z] = minus(place, centre)
    return plus(centre, [x * wide, y * tall, z])
  }
}

/** Under a hat hair lies closer than it did. */
const pressed = 0.95

/** Hair that stands out so many centimetres beyond a ring lies over its sides. */
const sinksFrom = 0.7

/** How much of each pixel hair covers of a ring that it lies over: lock by lock, the lighter ones first. */
function hairOver({ width, height }: Picture, { picture, hair, face }: Sitter, { pose }: HeadFit, ring: Ring): Values {
  const light = luminanceOf(picture)
  const broad = blurred(light, width, height, face.size * 0.03)
  const fine = blurred(light, width, height, face.size * 0.004)
  const corner = toHead(pose, 0, 0)
  const [right, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  return hair.map((value, at) => {
    if (value < 0.1) return 0
    const [x, y] = [at % width, Math.floor(at / width)]
    const aside = Math.abs(corner[0] + right[0] * x + down[0] * y - ring.middle) / ring.wide
    const lock = clamp((fine[at]! - broad[at]!) / (broad[at]! + 0.05), -0.5, 0.5)
    return value * smoothStep(smoothStep(aside, 0.7, 1.02) + lock * 0.6, 0.35, 0.65)
  })
}

/** What is left of a person under a hat: hair beside it ends at the brim. */
function withoutHairAbove(alpha: Values, hat: Values, width: number, { pose }: HeadFit, ring: Ring): Values {
  const height = alpha.length / width
  /** The last row of the hat in each column: what lies under it is seen. */
  const edge = new Float32Array(width).fill(height)
  for (let x = 0; x < width; x++)
    for (let y = height - 1; y >= 0 && edge[x] === height; y--) if (hat[y * width + x]! > 0.5) edge[x] = y
  // The way from a pixel to the head's own centimetres is the same everywhere.
  const corner = toHead(pose, 0, 0)
  const [right, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  return alpha.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const beside = Math.max(0, Math.abs(corner[0] + right[0] * x + down[0] * y - ring.middle) - ring.wide)
    const high = corner[1] + right[1] * x + down[1] * y
    // Pressed down under the hat, it falls away to the sides.
    return y > edge[x]! ? value : value * (1 - smoothStep(high + beside * 0.45, 7.8, 9))
  })
}

/** The spread of a photo's grain, where it shows nothing else. */
function grainOf(light: Values, width: number, height: number): number {
  const even = blurred(light, width, height, 1)
  const size = 12
  const spreads: number[] = []
  for (let top = 0; top + size <= height; top += size * 2)
    for (let left = 0; left + size <= width; left += size * 2) {
      let [sum, mean] = [0, 0]
      for (let y = top; y < top + size; y++)
        for (let x = left; x < left + size; x++) {
          sum += (light[y * width + x]! - even[y * width + x]!) ** 2
          mean += light[y * width + x]!
        }
      mean /= size * size
      if (mean > 0.12 && mean < 0.92) spreads.push(Math.sqrt(sum / size / size))
    }
  return Math.min(0.03, spreads.sort((one, other) => one - other)[Math.floor(spreads.length * 0.15)] ?? 0)
}

/** The room's light comes from the side where the face is brighter. */
function lampsIn(light: Values, everybody: Values, { face, skin, picture }: Sitter): SceneLight {
  const { width, height } = picture
  const lit = meanInside(light, skin, width, height, face.size * 0.15)
  const [left, right] = [234, 454].map((index) => {
    const { x, y } = face.from(index, index === 234 ? 0.15 : -0.15, 0)
    return lit[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  }) as [number, number]
  const bright = exposureOf(light, everybody)
  const white: Colour = [1, 1, 1]
  return {
    fill: white.map((value) => value * 0.82 * bright) as unknown as Colour,
    lamps: [{ from: [clamp((right - left) * 3, -0.5, 0.5), 0.6, 0.7], colour: white, power: 0.56 * bright }],
  }
}
