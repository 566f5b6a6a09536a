import { formOf } from '@server/generator/characters/face'
import { type OwnHair, ownHairOf } from '@server/generator/characters/ownHair'
import type { Person } from '@server/generator/characters/person'
import { lampsOf, partsOf } from '@server/generator/characters/portrait'
import { hex } from '@server/generator/pixels/colour'
import { fromPixels } from '@server/generator/pixels/picture'
import { photographed } from '@server/generator/render/picture'
import { type Camera, traced, viewOf } from '@server/generator/render/raster'
import { posed } from '@server/generator/render/vector'

const [width, height] = [900, 1200]
/** From far away, as the photo's plane has no depth. */
const camera: Camera = { eye: [0, 0, 600], target: [0, 0, -2], opening: 48 }

/**
 * The hair of one of the app's own people, who have no photo: modelled strand by strand it is photographed once, and then
 * read and sculpted like anybody's.
 */
export async function castHair(person: Person): Promise<OwnHair> {
  const plain: Person = { ...person, beard: null, stubble: 0, glasses: null, headwear: null, earrings: null }
  const { head, body } = await partsOf(plain)
  // Hair comes last: everything that a bald head has not.
  const { head: bald } = await partsOf({ ...plain, hair: { ...plain.hair, style: 'bald' } })
  const meshes = [...head, ...body]
  const shot = photographed({ meshes, camera, lamps: lampsOf({ ground: ['#dddddd', '#999999'] }) }, width, height)
  const { mesh } = traced(meshes, viewOf(camera, height), width, height)
  const pose = posed(person.turn, [0, -5, -5])
  const scale = height / camera.opening
  const landmarks = formOf(person.shape, person.mimic).points.flatMap((point) => {
    const [x, y, z] = pose.to(point)
    return [width / 2 + x * scale, height / 2 - y * scale, -z * scale]
  })
  const share = (isIn: (index: number) => boolean) => Float32Array.from(mesh, (index) => (isIn(index) ? 1 : 0))
  const seen = {
    hair: share((index) => index >= bald.length && index < head.length),
    skin: share((index) => index === 0),
    person: share((index) => index >= 0),
    ...{
      beard: null,
      neighbours: [],
      skinColour: hex(person.skin),
      age: person.hair.grey > 0.3 ? 70 : 20,
    },
  }
  return ownHairOf({ ...fromPixels(shot), alpha: undefined }, seen, Float32Array.from(landmarks))
}
