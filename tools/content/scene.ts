import type { Person } from '@server/generator/characters/person'
import { lampsOf, type Mood, portraitCamera } from '@server/generator/characters/portrait'
import { group } from '@server/generator/characters/scene'
import type { Mesh } from '@server/generator/render/mesh'
import { type Lamps, photographed, type Shot } from '@server/generator/render/picture'
import type { Camera } from '@server/generator/render/raster'
import type { Vec } from '@server/generator/render/vector'
import { type Form, ground, scenery, type View } from './grounds'
import { type Plate, stacked } from './plate'

export { group }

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
