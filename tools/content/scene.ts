import type { Person } from '@server/generator/characters/person'
import { bust, lampsOf, type Mood, portraitCamera } from '@server/generator/characters/portrait'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed, type Shot } from '@server/generator/render/picture'
import type { Camera } from '@server/generator/render/raster'
import { plus, type Vec } from '@server/generator/render/vector'
import { type Form, ground, scenery, type View } from './grounds'
import { type Plate, stacked } from './plate'

export interface Setting {
  width: number
  height: number
  colours: readonly [string, string]
  form?: Form
  /** A place instead of a plain ground. */
  view?: View
  /** Blur of the place, in pixels. */
  soft?: number
  camera?: Camera
  lamps?: Partial<Lamps>
  strength?: number
  wind?: number
}

export const behind = ({ width, height, colours, form, view, soft }: Setting): Promise<Plate> =>
  view ? scenery(view, width, height, soft ?? width / 150) : ground(colours, width, height, form)

/** People who stand at the given places. */
export async function group(people: readonly [Person, Vec?][], wind?: number): Promise<Mesh[]> {
  const all = await Promise.all(
    people.map(async ([person, place]) => {
      const meshes = await bust(person, { wind })
      return place ? meshes.map((mesh) => moved(mesh, (point) => plus(point, place), true)) : meshes
    }),
  )
  return all.flat()
}

export function shot(meshes: readonly Mesh[], setting: Setting): Shot {
  const mood: Mood = { ground: setting.colours, strength: setting.strength }
  return photographed(
    { meshes, camera: setting.camera ?? portraitCamera(), lamps: { ...lampsOf(mood), ...setting.lamps } },
    setting.width,
    setting.height,
  )
}

/** One person, or several, in front of their ground. */
export async function pictured(people: Person | readonly [Person, Vec?][], setting: Setting): Promise<Plate> {
  const list: readonly [Person, Vec?][] = Array.isArray(people) ? people : [[people as Person]]
  return stacked(await behind(setting), [shot(await group(list, setting.wind), setting)])
}
