import type { Person } from '@server/generator/characters/person'
import { bust, lampsOf, portraitCamera } from '@server/generator/characters/portrait'
import { backdrop } from '@server/generator/people/backdrop'
import { over } from '@server/generator/pixels/blend'
import { hex as colourOf } from '@server/generator/pixels/colour'
import { fromPixels, type Picture } from '@server/generator/pixels/picture'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { photographed } from '@server/generator/render/picture'
import type { Camera } from '@server/generator/render/raster'
import { plus, type Vec } from '@server/generator/render/vector'

export interface CharacterScene {
  width: number
  height: number
  /** Light and shade of the ground, which also colour the lamps. */
  colours: readonly [light: string, shade: string]
  /** Stands behind them instead of a soft wall. */
  ground?: Picture
  /** 1 shows head and shoulders; hats need less. */
  near?: number
  /** The picture's middle, in centimetres up from usual. */
  up?: number
  seed?: number
  /** Where the face shall be, as it was in a photo; instead of `near` and `up`. */
  face?: { x: number; y: number; size: number }
}

/** People who stand at the given places. */
export async function group(people: readonly (readonly [Person, Vec?])[], wind?: number): Promise<Mesh[]> {
  const all = await Promise.all(
    people.map(async ([person, place]) => {
      const meshes = await bust(person, { wind })
      return place ? meshes.map((mesh) => moved(mesh, (point) => plus(point, place), true)) : meshes
    }),
  )
  return all.flat()
}

/** A bust reaches about so far below the middle of its face, and its hair so far above, in centimetres. */
const bustDepth = 24
const hairHeight = 15

/** A bust ends on the picture's lower edge: above a long body it stands a little lower, and is a little larger. */
function cameraAt({ x, y, size }: { x: number; y: number; size: number }, width: number, height: number): Camera {
  const [own, filling] = [size / 14.5, (height - y) / bustDepth]
  const scale = Math.max(own, Math.sqrt(own * filling))
  const middle = Math.max(y, height - bustDepth * scale, Math.min(hairHeight * scale, height * 0.55))
  return portraitCamera((41 * scale) / height, [-(x - width / 2) / scale, 1.6 + (middle - height / 2) / scale, 0])
}

/** One or two characters as a finished picture. */
export async function characterPicture(people: readonly Person[], scene: CharacterScene): Promise<Picture> {
  const {
    width,
    height,
    colours,
    near = people.length > 1 ? Math.min(0.8, (41 * width) / height / 54) : 1.05,
    up = 0.5,
    seed = 1,
  } = scene
  const places: (readonly [Person, Vec?])[] =
    people.length > 1
      ? people.map((person, index) => [person, [index ? 11.5 : -11.5, 0, index ? 0 : -4]])
      : [[people[0]!]]
  const shot = photographed(
    {
      meshes: await group(places),
      camera: scene.face ? cameraAt(scene.face, width, height) : portraitCamera(near, [0, up, 0]),
      lamps: lampsOf({ ground: colours }),
    },
    width,
    height,
  )
  return over(scene.ground ?? backdrop(width, height, colourOf(colours[1]), seed), fromPixels(shot))
}
