import { costumed } from '@server/generator/characters/costumes'
import { glasses, headwear } from '@server/generator/characters/extras'
import { canon, type FaceForm } from '@server/generator/characters/face'
import { headMesh } from '@server/generator/characters/head'
import { skull } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import { leftEye } from '@server/generator/faces/landmarks'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { fromPixels, planesOf } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { type Pose, poseOf, toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { hex, type Light } from '@server/generator/render/colour'
import { ball, type Mesh, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import { type Camera, traced, viewOf } from '@server/generator/render/raster'
import { minus, plus, times, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Worn = keyof typeof wardrobe

interface Thing {
  /** In the sizes of the drawn heads, in centimetres. */
  make(form: FaceForm, colour: Light): Mesh[] | Promise<Mesh[]>
  colour: string
  /** Rests on the hair instead of the face. */
  onHair?: boolean
  /** Hides the hair that would stand above its brim. */
  covers?: boolean
}

const ofCostume = async (name: 'king' | 'queen' | 'santa' | 'wizard' | 'witch' | 'graduate', colour: Light) =>
  (await costumed(name, colour, hex('#f3ede2'), { scale: 0.8, shoulders: 1, neck: 1 }, 3)).head

const wardrobe = {
  sunglasses: { make: (form, colour) => glasses(form, 'shades', colour), colour: '#17181d' },
  round: { make: (form, colour) => glasses(form, 'round', colour), colour: '#2a1d16' },
  cat: { make: (form, colour) => glasses(form, 'cat', colour), colour: '#a81f3c' },
  crown: { make: (_, colour) => ofCostume('king', colour), colour: '#8e1b2e', onHair: true },
  tiara: { make: (_, colour) => ofCostume('queen', colour), colour: '#27418f', onHair: true },
  wreath: {
    make: (_, colour) => headwear('flowers', colour, hex('#f0a020')),
    colour: '#e8402f',
    onHair: true,
  },
  headphones: { make: (_, colour) => headwear('headphones', colour, hex('#24324a')), colour: '#f2b134', onHair: true },
  santa: { make: (_, colour) => ofCostume('santa', colour), colour: '#b81f24', onHair: true, covers: true },
  beanie: {
    make: (_, colour) => headwear('beanie', colour, hex('#f4efe6')),
    colour: '#c8302a',
    onHair: true,
    covers: true,
  },
  wizard: { make: (_, colour) => ofCostume('wizard', colour), colour: '#34308a', onHair: true, covers: true },
  graduate: { make: (_, colour) => ofCostume('graduate', colour), colour: '#1b2440', onHair: true, covers: true },
} satisfies Record<string, Thing>

/** What stands above the head needs room in the frame. */
export const isTall = (thing: Worn): boolean => ['santa', 'wizard', 'graduate', 'crown', 'beanie'].includes(thing)

/** Under these nobody sees whether the photo cut the hair off. */
export const coversHair = (thing: Worn): boolean => 'covers' in wardrobe[thing]

/** Nobody wears two hats, and only dark glasses go over one's own. */
export const keepsOwn = (worn: Worn, { wears }: Pick<Sitter, 'wears'>): boolean =>
  'onHair' in wardrobe[worn] ? wears.hat : wears.glasses && worn !== 'sunglasses'

/** Puts a thing from the wardrobe onto a person who is already lit: turned as the head is, with its shadow on skin and hair. */
export async function wearing(person: Picture, sitter: Sitter, worn: Worn, light: SceneLight): Promise<Picture> {
  const { width, height } = person
  const thing: Thing = wardrobe[worn]
  const { face, hair, wears } = sitter
  if (keepsOwn(worn, sitter)) return person
  const pose = poseOf(face.landmarks)
  const form = formOf(face.landmarks, pose)
  const [eye] = form.eyes
  // Drawn faces have larger eyes than people, and less hair than some. Dark glasses hide those that somebody wears.
  const size = thing.onHair ? hairSize(person.alpha!, width, height, pose) : wears.glasses ? 1.08 : 0.9
  const seat: Vec = thing.onHair ? [0, browHeight, skull.centre[2]] : [0, drawnEyes, 0]
  const lift: Vec = [0, thing.covers ? -0.9 : thing.onHair ? 0 : eye.centre[1] - drawnEyes, 0]
  const seated = (place: Vec): Vec => plus(plus(times(minus(place, seat), size), seat), lift)
  const things = (await thing.make(form, hex(thing.colour))).map((mesh) =>
    moved(mesh, (place) => toPhoto(pose, seated(place)), true),
  )
  const skin = solid([0.5, 0.33, 0.24])
  const head = [headMesh(form, skin), ball(skull.centre, times(skull.radii, size * 0.99), skin)].map((mesh) =>
    moved(mesh, (place) => toPhoto(pose, place), true),
  )
  // Hats reach high above the face, glasses only need the face itself.
  const [span, up] = thing.onHair ? [46, 8] : [34, 0]
  const side = Math.round(span * pose.scale)
  const camera: Camera = { eye: [0, up, 110], target: [0, up, 0], opening: side / pose.scale }
  const all = [...head, ...things]
  const shot = fromPixels(photographed({ meshes: all, camera, lamps: lampsOf(light) }, side, side))
  const hits = traced(all, viewOf(camera, side * 2), side * 2, side * 2)
  const left = Math.round(pose.middle[0] - side / 2)
  const top = Math.round(-pose.middle[1] - up * pose.scale - side / 2)
  const cover = new Float32Array(width * height)
  const alpha = person.alpha!.slice()
  // The way from a pixel to the head's own centimetres is the same everywhere.
  const corner = toHead(pose, 0, 0)
  const [right, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const aside = Math.abs(corner[0] + right[0] * x + down[0] * y)
      if (thing.covers) {
        const high = corner[1] + right[1] * x + down[1] * y
        alpha[at]! *= 1 - smoothStep(high + aside * 0.12, 7.9, 9.1)
      }
      const [column, row] = [x - left, y - top]
      if (column < 0 || row < 0 || column >= side || row >= side) continue
      let share = 0
      for (const [u, v] of quarters)
        if (hits.mesh[(row * 2 + v) * side * 2 + column * 2 + u]! >= head.length) share += 0.25
      // Hair beside the face falls over the temples of glasses.
      if (!thing.onHair) share *= 1 - smoothStep(hair[at]!, 0.3, 0.7) * smoothStep(aside, 5.4, 6.2)
      cover[at] = share
    }
  }
  return laidOver({ ...person, alpha }, shot, left, top, cover, pose.scale, light, thing.onHair === true)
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

/** The person's own face where the drawn ones would be, for things to rest on and to throw shadows on. */
function formOf(landmarks: Float32Array, pose: Pose): FaceForm {
  const points = canon.points.map((_, at): Vec => {
    const [x, y, z] = [landmarks[at * 3]!, landmarks[at * 3 + 1]!, landmarks[at * 3 + 2]!]
    return toHead(pose, x, y, (-z - pose.middle[2]) / pose.scale)
  })
  const ring = leftEye.map((index) => points[index]!)
  const [x, y] = times(ring.reduce(plus), 1 / ring.length)
  const z = Math.max(...ring.map((point) => point[2])) - 1.2
  const eyes = [-Math.abs(x), Math.abs(x)].map((side) => ({ centre: [side, y, z] as Vec, radius: 1.25 }))
  return { points, eyes: [eyes[0]!, eyes[1]!], childhood: 0, oldAge: 0 }
}

/** Where the drawn heads, for which all things are made, have their eyes. */
const drawnEyes = 2.35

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

function laidOver(
  person: Picture,
  shot: Picture,
  left: number,
  top: number,
  cover: Values,
  scale: number,
  light: SceneLight,
  high: boolean,
): Picture {
  const { width, height } = person
  const soft = blurred(cover, width, height, scale * (high ? 0.55 : 0.3))
  const across = Math.round(-light.lamps[0]!.from[0] * scale * 0.7)
  const down = Math.round(scale * (high ? 1.1 : 0.55))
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
      const shade = 1 - 0.62 * soft[from]! * (1 - share)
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
