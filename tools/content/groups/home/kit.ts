import type { Person } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import type { Vec } from '@server/generator/render/vector'
import { as, type Name } from '../../cast'
import { loop, rate } from '../../film'
import { changedBy, layerOf, type Plate, stacked } from '../../plate'
import { group, pictured, type Setting, shot } from '../../scene'
import type { Task } from '../../task'

export const tall = { width: 360, height: 440 }
export const slim = { width: 360, height: 540 }
export const wide = { width: 540, height: 304 }

/** Frames that come back on the way home are drawn once. */
export function remembered(
  make: (step: number) => Promise<Plate>,
  steps = rate * 1.5,
): (share: number) => Promise<Plate> {
  const known = new Map<number, Promise<Plate>>()
  return (share) => {
    const step = Math.round(share * steps) / steps
    if (!known.has(step)) known.set(step, make(step))
    return known.get(step)!
  }
}

const videos = 'assets/home/videos/'
export const clip = (
  name: string,
  seconds: number,
  prepare: () => Promise<(share: number) => Promise<Plate> | Plate>,
  poster = 0.5,
  quality?: number,
): Task => ({
  path: `${videos}${name}.mp4`,
  make: async (path) => {
    const frame = await prepare()
    await loop(path, { seconds, poster, quality }, async (share) => frame(share))
  },
})

export const near = (factor: number, y = 0, x = 0) => portraitCamera(factor, [x, y, 0])

/** A photo that is good to work on: someone in front of a blurred place. */
export const photo = (person: Person, setting: Partial<Setting> & { width: number; height: number }) =>
  pictured(person, { colours: ['#ffe3c0', '#c98f70'], ...setting })

export const beach = { place: 'sea', time: 'day', sun: -0.5 } as const
export const hills = { place: 'hills', time: 'sunset', sun: -0.5 } as const
export const meadow = { place: 'meadow', time: 'day', sun: -0.4 } as const
export const street = { place: 'city', time: 'dusk', seed: 8 } as const
export const peaks = { place: 'mountains', time: 'dawn', sun: -0.4 } as const

/** Passers-by far behind the person. */
export async function crowd(width: number, height: number, people: readonly [Name, number, number][]) {
  const meshes = await group(
    people.map(([name, x, z]) => [
      as(name, { turn: { yaw: x > 0 ? -34 : 34, pitch: 0, roll: 0 } }),
      [x, z * 0.16 - 3, z] as Vec,
    ]),
  )
  return shot(meshes, { width, height, colours: ['#dfe9f2', '#8aa5bf'] })
}

/** An old print: grey or brown, pale, with scratches where it was folded. */
export async function aged(plate: Plate, torn: boolean): Promise<Plate> {
  const { width, height } = plate
  const grey = await changedBy(plate, (image) =>
    image
      .greyscale()
      .linear(0.78, 34)
      .blur(torn ? 1.1 : 0.6),
  )
  const brown = await changedBy(grey, (image) => image.tint(torn ? '#c9a878' : '#d8cfc2'))
  if (!torn) return brown
  const scratch = Array.from({ length: 22 }, (_, index) => {
    const [a, b] = [Math.abs(Math.sin(index * 12.9) * 437.5) % 1, Math.abs(Math.sin(index * 78.2) * 243.6) % 1]
    return `<path d="M${a * width} ${b * height}q${8 - b * 16} ${10 + a * 30} ${a * 14 - 7} ${30 + b * 70}" opacity="${0.3 + a * 0.5}" stroke-width="${0.8 + b * 2}"/>`
  }).join('')
  return stacked(brown, [
    `<g fill="none" stroke="#f6ead2" stroke-linecap="round">${scratch}<path d="M${width * 0.62} 0L${width * 0.6} ${height * 0.34}L${width * 0.63} ${height * 0.7}L${width * 0.6} ${height}" stroke-width="3.4" opacity=".8"/><path d="M0 ${height * 0.6}L${width * 0.5} ${height * 0.62}L${width} ${height * 0.59}" stroke-width="2.6" opacity=".7"/></g>
    <path d="M0 0H${width * 0.2}L${width * 0.06} ${height * 0.05}L0 ${height * 0.18}z" fill="#efe2c8"/><path d="M${width} ${height}H${width * 0.84}L${width * 0.95} ${height * 0.94}L${width} ${height * 0.82}z" fill="#efe2c8"/>
    <radialGradient id="s"><stop stop-color="#8a5a2a" stop-opacity=".35"/><stop offset=".8" stop-color="#8a5a2a" stop-opacity=".28"/><stop offset="1" stop-color="#8a5a2a" stop-opacity="0"/></radialGradient><ellipse cx="${width * 0.2}" cy="${height * 0.8}" rx="${width * 0.14}" ry="${width * 0.12}" fill="url(#s)"/>`,
  ])
}

/** A layer moved sideways; what leaves the picture is cut. */
export async function shifted(
  ground: Plate,
  layer: Parameters<typeof layerOf>[0],
  x: number,
  drawings: string[],
): Promise<Plate> {
  const { width, height, data: pixels } = layer
  const part = new Uint8ClampedArray(pixels.length)
  for (let row = 0; row < height; row++) {
    const from = row * width
    const [start, end] = [Math.max(0, -x), Math.min(width, width - x)]
    part.set(pixels.subarray((from + start) * 4, (from + end) * 4), (from + start + x) * 4)
  }
  return stacked(ground, [layerOf({ ...layer, data: part }), ...drawings])
}

export const rosy = ['#ffe1dc', '#e9909c'] as const

/** Lying clips carry a title at their left: the camera looks past the people, so that they stand at the right. */
export const titleRoom = -12
