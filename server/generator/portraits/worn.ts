import { costumed } from '@server/generator/characters/costumes'
import { santaHat } from '@server/generator/characters/costumes/legends'
import { graduationCap } from '@server/generator/characters/costumes/wardrobe'
import { beanie, headphones, tiara, wreath } from '@server/generator/characters/extras'
import { headMesh } from '@server/generator/characters/head'
import { skull } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import { type Glasses, glassesOn } from '@server/generator/faces/glasses'
import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { fromPixels, mapPlanes, planesOf } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, merged } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { type Pose, placesOn, poseOf, toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { meanInside } from '@server/generator/portraits/strokes'
import { hex, type Light } from '@server/generator/render/colour'
import { ball, type Mesh, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import { type Camera, traced, viewOf } from '@server/generator/render/raster'
import { minus, plus, times, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Worn = keyof typeof wardrobe | keyof typeof eyeWear

interface Thing {
  /** In the sizes of the drawn heads, in centimetres. */
  make(colour: Light): Mesh[] | Promise<Mesh[]>
  colour: string
  /** Hides the hair that would stand above its brim. */
  covers?: boolean
  /** Real heads are narrower than the drawn ones that it was made for: what lies close to them shows it. */
  close?: number
}

const ofCostume = async (role: 'king' | 'wizard' | 'cowboy' | 'pirate', colour: Light) =>
  (await costumed(role, { scale: 0.8, shoulders: 1, neck: 1 }, 3, colour)).head

const eyeWear = {
  sunglasses: { frame: 'aviator', colour: [0.72, 0.6, 0.36], lens: [0.07, 0.07, 0.09] },
  round: { frame: 'round', colour: [0.24, 0.15, 0.1], lens: null },
  cat: { frame: 'cat', colour: [0.66, 0.12, 0.24], lens: null },
} satisfies Record<string, Glasses>
export const isEyeWear = (thing: Worn): thing is keyof typeof eyeWear => thing in eyeWear

/** Rests on the hair. */
const wardrobe = {
  crown: { make: (colour) => ofCostume('king', colour), colour: '#8e1b2e', close: 0.88 },
  tiara: { make: (colour) => tiara(hex('#e9e4dc'), colour), colour: '#5f9be8' },
  wreath: {
    make: (colour) => wreath([colour, hex('#f0a020'), [0.85, 0.82, 0.75]]),
    colour: '#e8402f',
    close: 0.88,
  },
  headphones: { make: (colour) => headphones(colour, hex('#24324a')), colour: '#f2b134', close: 0.88 },
  santa: { make: santaHat, colour: '#b81f24', covers: true },
  beanie: {
    make: (colour) => beanie(colour, hex('#f4efe6')),
    colour: '#c8302a',
    covers: true,
  },
  wizard: { make: (colour) => ofCostume('wizard', colour), colour: '#34308a', covers: true },
  graduate: { make: (colour) => graduationCap(colour, hex('#f3ede2')), colour: '#1b2440', covers: true },
  cowboy: { make: (colour) => ofCostume('cowboy', colour), colour: '#7a5233', covers: true },
  pirate: { make: (colour) => ofCostume('pirate', colour), colour: '#2a2326', covers: true },
} satisfies Record<string, Thing>

/** What stands above the head needs room in the frame. */
export const isTall = (thing: Worn): boolean =>
  ['santa', 'wizard', 'graduate', 'crown', 'beanie', 'cowboy', 'pirate'].includes(thing)

/** Under these nobody sees whether the photo cut the hair off. */
export const coversHair = (thing: Worn): boolean => !isEyeWear(thing) && 'covers' in wardrobe[thing]

/** Nobody wears two hats, and only dark glasses go over one's own. */
export const keepsOwn = (worn: Worn, { wears }: Pick<Sitter, 'wears'>): boolean =>
  isEyeWear(worn) ? wears.glasses && worn !== 'sunglasses' : wears.hat

/** Puts a thing from the wardrobe onto a person who is already lit: turned as the head is, with its shadow on skin and hair. */
export async function wearing(
  person: Picture,
  sitter: Sitter,
  worn: Worn,
  light: SceneLight,
  colour?: string,
): Promise<Picture> {
  const { face, hair, skin } = sitter
  if (keepsOwn(worn, sitter)) return person
  if (isEyeWear(worn)) {
    const glasses = eyeWear[worn]
    const soft = face.size * 0.002
    return glassesOn(glasses.lens ? withoutEyes(person, sitter) : person, face, { hair, skin, soft }, glasses)
  }
  const thing: Thing = wardrobe[worn]
  const { close = 1 } = thing
  const made = (await thing.make(hex(colour ?? thing.colour))).map((mesh) =>
    moved(mesh, ([x, y, z]) => [x * close, y, z], true),
  )
  return onHead(person, sitter, made, thing.covers ?? false, light)
}

/** Hats and crowns, made for the drawn heads. Those that cover hide the hair that would stand above their brim. */
export function onHead(
  person: Picture,
  { face }: Pick<Sitter, 'face'>,
  made: readonly Mesh[],
  covers: boolean,
  light: SceneLight,
): Picture {
  const { width, height } = person
  const pose = poseOf(face.landmarks)
  // Drawn people have less hair than some.
  const size = hairSize(person.alpha!, width, height, pose)
  const seat: Vec = [0, browHeight, skull.centre[2]]
  const lift: Vec = [0, covers ? -0.9 : 0, 0]
  // On a head that is bent forward a brim would hide the eyes: there the hat is pushed back.
  const back = Math.max(0, Math.asin(clamp(-pose.axes[2][1], -1, 1)) - mostBent)
  const [sin, cos] = [Math.sin(back), Math.cos(back)]
  const seated = (place: Vec): Vec => {
    const [x, y, z] = times(minus(place, seat), size)
    return plus(plus([x, y * cos + z * sin, z * cos - y * sin], seat), lift)
  }
  const things = made.map((mesh) => moved(mesh, (place) => toPhoto(pose, seated(place)), true))
  const view = { up: 8, span: 46 }
  const { shot, left, top, covered } = shotBeside(person, face, pose, [things], view, light, seated)
  const hat = covered[0]!
  if (!covers) return laidOver(person, shot, left, top, hat, pose.scale, light)
  /** The last row of the hat in each column: what lies under it is seen. */
  const edge = new Float32Array(width).fill(height)
  for (let x = 0; x < width; x++)
    for (let y = height - 1; y >= 0 && edge[x] === height; y--) if (hat[y * width + x]! > 0.5) edge[x] = y
  // The way from a pixel to the head's own centimetres is the same everywhere.
  const corner = toHead(pose, 0, 0)
  const [right, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  const alpha = person.alpha!.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const aside = Math.abs(corner[0] + right[0] * x + down[0] * y)
    const high = corner[1] + right[1] * x + down[1] * y
    return y > edge[x]! ? value : value * (1 - smoothStep(high + aside * 0.12, 7.9, 9.1))
  })
  return laidOver({ ...person, alpha }, shot, left, top, hat, pose.scale, light)
}

/**
 * Drawn things as the photo's camera would see them around somebody's head. `covered` has how much of each pixel the
 * things of each list hide; `view` is what is drawn, in centimetres above the middle of the face and from side to side.
 * Whoever makes things larger for much hair says where the head under them is then.
 */
export function shotBeside(
  { width, height }: Picture,
  face: Sitter['face'],
  pose: Pose,
  things: readonly (readonly Mesh[])[],
  view: { up: number; span: number },
  light: SceneLight,
  hairAt = (place: Vec): Vec => place,
): { shot: Picture; left: number; top: number; covered: Values[] } {
  const { up, span } = view
  const dummy = solid([0.5, 0.33, 0.24])
  const head = [
    headMesh(placesOn(pose, face.landmarks), dummy),
    moved(ball(skull.centre, times(skull.radii, 0.99), dummy), hairAt, true),
  ].map((mesh) => moved(mesh, (place) => toPhoto(pose, place), true))
  const side = Math.round(span * pose.scale)
  const camera: Camera = { eye: [0, up, 110], target: [0, up, 0], opening: side / pose.scale }
  const all = [...head, ...things.flat()]
  const owners = [...head.map(() => -1), ...things.flatMap((list, index) => list.map(() => index))]
  const shot = fromPixels(photographed({ meshes: all, camera, lamps: lampsOf(light) }, side, side))
  const hits = traced(all, viewOf(camera, side * 2), side * 2, side * 2)
  const left = Math.round(pose.middle[0] - side / 2)
  const top = Math.round(-pose.middle[1] - up * pose.scale - side / 2)
  const covered = things.map(() => new Float32Array(width * height))
  for (let y = Math.max(0, top); y < Math.min(height, top + side); y++)
    for (let x = Math.max(0, left); x < Math.min(width, left + side); x++)
      for (const [u, v] of quarters) {
        const owner = owners[hits.mesh[((y - top) * 2 + v) * side * 2 + (x - left) * 2 + u]!] ?? -1
        if (owner >= 0) covered[owner]![y * width + x]! += 0.25
      }
  return { shot, left, top, covered }
}

/** Prints and drawings would show eyes through the darkest lenses. */
function withoutEyes(person: Picture, { face, skin }: Sitter): Picture {
  const { width, height } = person
  const mask = merged(
    ...[leftEye, rightEye].map((ring) =>
      filled(width, height, grown(pointsAt(face.landmarks, ring), 1.7), face.size * 0.02),
    ),
  )
  const bare = skin.map((value, at) => value * (1 - mask[at]!))
  return mapPlanes(person, (plane) => {
    const around = meanInside(plane, bare, width, height, face.size * 0.08)
    return plane.map((value, at) => mix(value, around[at]!, mask[at]!))
  })
}

function lampsOf({ fill, lamps }: SceneLight): Lamps {
  const [key, rim = { ...key!, from: [-key!.from[0], 0.3, -0.6] as const }] = lamps
  return {
    key: { from: key!.from, colour: times(key!.colour, key!.power * 1.5) },
    rim: { from: rim.from, colour: times(rim.colour, 0.6) },
    above: times(fill, 0.6),
    below: times(fill, 0.3),
  }
}

const quarters = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const

/** How far a head is bent, as an angle, before its hat is pushed back. */
const mostBent = 0.12

/** Hats of any size sit at this height. */
const browHeight = 8

/** How much larger than a bare skull the hair is, upwards and to the sides; hats and crowns grow with it. */
function hairSize(alpha: Values, width: number, height: number, pose: Pose): number {
  const { centre, radii } = skull
  /** How far from the skull's surface the person goes on in a direction. */
  const beyond = (from: Vec, way: Vec): number => {
    let away = 0
    for (; away < 9; away += 0.25) {
      const [x, y] = toPhoto(pose, plus(from, times(way, away)))
      const column = Math.round(pose.middle[0] + x * pose.scale)
      const row = Math.round(-pose.middle[1] - y * pose.scale)
      if (row < 0 || column < 0 || column >= width || row >= height || alpha[row * width + column]! < 0.5) break
    }
    return away
  }
  const up = beyond([0, centre[1] + radii[1], centre[2]], [0, 1, 0]) / radii[1]
  const sides = [-1, 1].map((side) => beyond([side * 7.2, browHeight + 1.5, centre[2]], [side, 0, 0]) / 7.2)
  return clamp(1 + Math.max(up * 0.35, Math.min(...sides)), 1, 1.35)
}

/** With the shadow that the things throw on whoever wears them. */
export function laidOver(
  person: Picture,
  shot: Picture,
  left: number,
  top: number,
  cover: Values,
  scale: number,
  light: SceneLight,
): Picture {
  const { width, height } = person
  const soft = blurred(cover, width, height, scale * 0.55)
  const across = Math.round(-light.lamps[0]!.from[0] * scale * 0.7)
  const down = Math.round(scale * 1.1)
  // Light from all sides fills the shadows.
  const deep = mix(0.62, 0.25, smoothStep(Math.min(...light.fill), 0.7, 1))
  const result = {
    ...person,
    red: person.red.slice(),
    green: person.green.slice(),
    blue: person.blue.slice(),
    alpha: person.alpha!.slice(),
  }
  const [planes, colours] = [planesOf(result), planesOf(shot)]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const share = cover[at]!
      const from = Math.max(0, y - down) * width + clamp(x - across, 0, width - 1)
      const shade = 1 - deep * soft[from]! * (1 - share)
      const inside = (y - top) * shot.width + x - left
      for (const [index, plane] of planes.entries()) {
        // Red light wanders under the skin: shadows on it are never grey.
        const own = plane[at]! * (index ? shade : shade ** 0.85)
        plane[at] = share ? mix(own, colours[index]![inside]!, share) : own
      }
      result.alpha[at] = Math.max(result.alpha[at]!, share)
    }
  }
  return result
}
