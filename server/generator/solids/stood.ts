// Modelled things on the ground of a photo: in its light, with their shadow on it, and with its grain.
import { softnessOf } from '@server/generator/faces/softness'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, resized, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { pets } from '@server/generator/solids/pets'
import { type Part, photographed } from '@server/generator/solids/photograph'
import { moved, type Place } from '@server/generator/solids/shapes'
import { type Subject, subjectParts } from '@server/generator/solids/subjects'
import { clamp, mix } from '@/platform/numbers'

/** The models for drawings of the same name. Whoever has none stays a drawing. */
export const modelled: Partial<Record<string, Subject>> = {
  automobile: 'car',
  'sports-car': 'car',
  dog: 'dog',
  'dog-face': 'dog',
  fox: 'fox',
  cat: 'cat',
  'cat-face': 'cat',
  'black-cat': 'cat',
  horse: 'horse',
  unicorn: 'unicorn',
  rabbit: 'rabbit',
  'rabbit-face': 'rabbit',
  'teddy-bear': 'bear',
  penguin: 'penguin',
  bird: 'bird',
  robot: 'robot',
  snowman: 'snowman',
  'snowman-without-snow': 'snowman',
  sailboat: 'boat',
  'hot-beverage': 'cup',
  'birthday-cake': 'cake',
}

export interface Standing {
  subject: Subject
  colour?: Colour
}

export interface Ground {
  left: number
  right: number
  top: number
  bottom: number
}

/** A model is rendered up to this size: larger it shows nothing more. */
const mostSide = 460
/** What a lit ground sends back of its light. */
const returned = 0.42
/** Where the horizon of most photos is, and how steeply one looks at the lower edge from there. */
const [horizon, steepest] = [0.42, 0.75]
const away = 6

/** A model beside others, with its colours where they belong. */
function beside({ solid, material, ...part }: Part, x: number): Part {
  const { colour } = material
  const own = typeof colour === 'function' ? (at: number, y: number, z: number) => colour(at - x, y, z) : colour
  return { ...part, solid: moved(solid, [x, 0, 0]), material: { ...material, colour: own } }
}

/**
 * The things side by side in the marked place, their feet at its lower edge. `light` is what the ground around it shows,
 * `ground` tells where their shadow can lie.
 */
export async function stoodIn(
  picture: Picture,
  place: Ground,
  things: Standing[],
  light: Colour,
  ground?: Values,
): Promise<Picture> {
  const parts: Part[] = things.flatMap(({ subject, colour }, index) =>
    (pets[subject]?.(colour) ?? subjectParts(subject, colour)).map((part) =>
      beside(part, (index - (things.length - 1) / 2) * 1.05),
    ),
  )
  const pitch = clamp((place.bottom / picture.height - horizon) * 1.1, 0.08, steepest)
  const eye: Place = [away * 0.3 * Math.cos(pitch), 0.45 + away * Math.sin(pitch), away * 0.95 * Math.cos(pitch)]
  const view = { eye, target: [0, 0.45, 0] as const, opening: (0.36 * (1 + things.length)) / 2 }
  // A green lawn is green by itself: little of that is its light.
  const bright = brightness(light)
  const shine = scaled(mixed(light, [bright, bright, bright], 0.7), 1 / Math.max(returned, bright * 0.95))
  const lamps = {
    key: [sunSide(picture) * 0.6, 0.72, 0.4] as const,
    keyColour: scaled(shine, 0.85),
    fill: scaled(shine, 0.7),
    rim: scaled(shine, 0.4),
  }
  const probe = photographed({ parts, ...view }, 90, 90)
  const seen = boundsOf(probe)
  const size = Math.min(
    (place.right - place.left) / (seen.right - seen.left),
    (place.bottom - place.top) / (seen.bottom - seen.top),
  )
  const side = Math.max(8, Math.round(size * 90))
  const drawn = Math.min(side, mostSide)
  const sharp = await resized(photographed({ parts, ...view, ...lamps }, drawn, drawn), side, side)
  // As soft as the photo around it.
  const soft = softnessOf(
    luminanceOf(picture),
    new Float32Array(picture.red.length).fill(1),
    picture.width,
    picture.height,
  )
  const body = softened(sharp, soft * 1.1)
  const shade = await shadeOf(parts, view, lamps, Math.min(drawn, 240), side)

  const result = copyOf(picture)
  const left = Math.round((place.left + place.right) / 2 - ((seen.left + seen.right) / 2) * size)
  const top = Math.round(place.bottom - seen.bottom * size)
  const grain = grainOf(picture)
  const random = randomFrom(side)
  const planes = planesOf(result)
  const own = planesOf(body)
  for (let y = Math.max(0, -top); y < side && y + top < picture.height; y++)
    for (let x = Math.max(0, -left); x < side && x + left < picture.width; x++) {
      const [from, at] = [y * side + x, (y + top) * picture.width + x + left]
      const cover = body.alpha![from]!
      const kept = mix(1, shade[from]!, ground ? ground[at]! : 1)
      const noise = (random() + random() + random() - 1.5) * 2 * grain
      for (const [index, plane] of planes.entries())
        plane[at] = clamp(mix(plane[at]! * kept, own[index]![from]! + noise, cover))
    }
  return result
}

/** How much light the ground keeps beside the things, from 0 to 1. */
async function shadeOf(
  parts: Part[],
  view: Pick<Parameters<typeof photographed>[0], 'eye' | 'target' | 'opening'>,
  { key }: { key: Place },
  small: number,
  side: number,
) {
  const floor = { y: 0, colour: [1, 1, 1] as const, fades: 2.2 }
  const lamps = { key, keyColour: [0.62, 0.62, 0.62] as const, fill: [0.5, 0.5, 0.5] as const }
  const hidden = parts.map((part) => ({ ...part, hidden: true }))
  const shaded = photographed({ parts: hidden, floor, ...view, ...lamps }, small, small)
  const lit = 0.62 * (key[1] / Math.hypot(...key)) + 0.5 * 0.72
  const share = shaded.red.map((value, at) => mix(1, clamp(value / lit, 0.25, 1), shaded.alpha![at]!))
  const soft = blurred(share, small, small, 1.5)
  return (await resized({ width: small, height: small, red: soft, green: soft, blue: soft }, side, side)).red
}

/** Blurred with its edge, which takes no dark from the nothing around it. */
function softened(picture: Picture, soft: number): Picture {
  const { width, height } = picture
  const alpha = blurred(picture.alpha!, width, height, soft)
  const plane = (values: Values) =>
    blurred(
      values.map((value, at) => value * picture.alpha![at]!),
      width,
      height,
      soft,
    ).map((value, at) => value / Math.max(1e-3, alpha[at]!))
  return { ...picture, red: plane(picture.red), green: plane(picture.green), blue: plane(picture.blue), alpha }
}

function boundsOf({ width, height, alpha }: Picture): Ground {
  const bounds = { left: width, right: 1, top: height, bottom: 1 }
  for (let at = 0; at < width * height; at++) {
    if (alpha![at]! < 0.3) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    bounds.left = Math.min(bounds.left, x)
    bounds.right = Math.max(bounds.right, x + 1)
    bounds.top = Math.min(bounds.top, y)
    bounds.bottom = Math.max(bounds.bottom, y + 1)
  }
  return bounds
}

/** The brighter side of a photo is mostly where its light comes from: -1 left, 1 right. */
function sunSide(picture: Picture): number {
  const { width } = picture
  const light = luminanceOf(picture)
  let lean = 0
  for (let at = 0; at < light.length; at += 7) lean += light[at]! * ((at % width) / width - 0.5)
  return lean < 0 ? -1 : 1
}

/** How much the photo's calm places flicker. */
function grainOf(picture: Picture): number {
  const light = luminanceOf(picture)
  const soft = blurred(light, picture.width, picture.height, 1.2)
  const rough = light.map((value, at) => Math.abs(value - soft[at]!)).filter((_, at) => at % 31 === 0)
  return Math.min(0.03, rough.sort()[Math.floor(rough.length * 0.3)]! * 1.6)
}
