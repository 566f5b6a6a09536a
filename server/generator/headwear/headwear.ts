import { skull } from '@server/generator/characters/skull'
import { crown, type Made, tiara } from '@server/generator/headwear/crowns'
import { wreath } from '@server/generator/headwear/flowers'
import { type HatName, hat } from '@server/generator/headwear/hats'
import { type HeadFit, headFitOf, type Ring, ringOn, widestHat } from '@server/generator/headwear/headFit'
import { headphones } from '@server/generator/headwear/headphones'
import { surroundingsOf } from '@server/generator/headwear/materials'
import { partyHat } from '@server/generator/headwear/partyHat'
import { shotBeside } from '@server/generator/headwear/shown'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { blend, hex } from '@server/generator/render/colour'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { minus, plus, posed, type Vec } from '@server/generator/render/vector'
import { clamp, smoothStep } from '@/platform/numbers'

export type Headwear = HatName | 'party' | 'crown' | 'tiara' | 'wreath' | 'headphones'

/** Something made for this head; a hat hides the hair that would stand above its brim. */
interface Fitted extends Made {
  covers?: boolean
  /** What it rests on, where hair can lie over it. */
  ring?: Ring
  /** Where the skull under the hair is, for what lies on top of it. */
  hairAt?: (place: Vec) => Vec
}

/** Something on a head, as the camera sees it: laid over the person by `laidOver`. */
export interface Placed {
  shot: Picture
  left: number
  top: number
  /** How much of each pixel it hides. */
  cover: Values
  /** What is left of the person: hair above a brim is gone. */
  alpha: Values
  scale: number
}

/** `place` is what shines in metal and stones; `colour` as a style sheet has it. */
export async function placed(
  sitter: Pick<Sitter, 'picture' | 'face' | 'hair'>,
  worn: Headwear,
  lamps: SceneLight,
  place: Picture,
  colour?: string,
): Promise<Placed> {
  const { picture, face } = sitter
  const fit = headFitOf(picture, face)
  const { front, back, ring, covers, hairAt } = await fitted(worn, fit, place, colour)
  const lists = [front, back].map((list) => list.map((mesh) => moved(mesh, (place) => toPhoto(fit.pose, place), true)))
  const view = { up: 8, span: covers || worn === 'party' ? 46 : 38 }
  const seen = (skullAt?: (place: Vec) => Vec) => shotBeside(picture, face, fit.pose, lists, view, lamps, skullAt)
  const before = picture.alpha!
  const tight = seen(hairAt)
  // No drawn skull is as large as the hair everywhere: where nobody is seen, all of a hat is.
  const { shot, left, top, covered } = covers ? seen(() => skull.centre) : tight
  const near = tight.covered[0]!
  const far = covered[covers ? 0 : 1]!
  const over = ring && !covers && ring.beyond > sinksFrom ? hairOver(sitter, fit, ring) : null
  const alpha = covers && ring ? withoutHairAbove(before, near, picture.width, fit, ring) : before
  const cover = near.map((value, at) => Math.min(1, value * (1 - (over?.[at] ?? 0)) + far[at]! * (1 - alpha[at]!)))
  return { shot, left, top, cover, alpha, scale: fit.pose.scale }
}

async function fitted(worn: Headwear, fit: HeadFit, picture: Picture, colour?: string): Promise<Fitted> {
  const own = colour ? hex(colour) : undefined
  const around = surroundingsOf(picture)
  const white = hex('#f6f4f0')
  switch (worn) {
    case 'crown': {
      const ring = ringOn(fit, 9.2, -0.9)
      return { ...crown(ring, own ? blend(own, white, 0.2) : hex('#ffcf74'), hex('#b5122e'), around), ring }
    }
    case 'tiara': {
      const ring = ringOn(fit, 9.6, 5)
      return { ...tiara(ring, own ? blend(own, white, 0.4) : white, hex('#4f8fe0'), around), ring }
    }
    case 'wreath': {
      const ring = ringOn(fit, 9.2, 1.4)
      return { ...wreath(ring, own ?? hex('#d9566b')), ring }
    }
    case 'headphones':
      // Hair hides what of the band lies behind it, but no ear cup.
      return { ...headphones(fit, own ?? hex('#e9e6e0'), around), hairAt: grownSkull(0.92, fit.top - 0.2) }
    case 'party':
      return { ...partyHat(fit, own), hairAt: grownSkull(1, fit.top - 0.2) }
    default: {
      const [front, sinks] = seats[worn] ?? [7, 0.8]
      const ring = ringOn(fit, front, sinks, pressed, widestHat)
      const [left, right] = fit.sides(5)
      const hairAt = grownSkull(
        clamp((left + right) / 2 / skull.radii[0], 0.92, 1.25),
        skull.centre[1] + skull.radii[1],
      )
      const meshes = await hat(worn, fit, ring, around, own)
      return { front: meshes.map(pushedBack(fit, ring)), back: [], ring, covers: true, hairAt }
    }
  }
}

/** On a bowed head a brim would hide the eyes. */
function pushedBack({ pose }: HeadFit, ring: Ring): (mesh: Mesh) => Mesh {
  const bowed = -pose.axes[2][1]
  const { to } = posed(
    { yaw: 0, pitch: clamp((bowed - 0.06) * 50, 0, 17), roll: 0 },
    ring.at(Math.PI / 2, -ring.wide, 0),
  )
  return (mesh) => moved(mesh, to, true)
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

/** Where hats rest that lie elsewhere than in the middle of the forehead, and how much lower behind it. */
const seats: Partial<Record<Headwear, readonly [front: number, sinks: number]>> = {
  cap: [8, 0.8],
  viking: [6.3, 2.4],
  chef: [6.2, -1.2],
}

/** Under a hat hair lies closer than it did. */
const pressed = 0.95

/** Hair that stands out so many centimetres beyond a ring lies over its sides. */
const sinksFrom = 0.7

/** How much of each pixel hair covers of a ring that it lies over: lock by lock, the lighter ones first. */
function hairOver(
  { picture, hair, face }: Pick<Sitter, 'picture' | 'face' | 'hair'>,
  { pose }: HeadFit,
  ring: Ring,
): Values {
  const { width, height } = picture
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
    return y > edge[x]! ? value : value * (1 - smoothStep(high + beside * 0.45, ring.front - 0.6, ring.front + 0.6))
  })
}
