import { type Changes, changed } from '@server/generator/characters/person'
import { as, cast, type Name } from '../../cast'
import { scenery } from '../../grounds'
import { drawn, type Plate, save, stacked } from '../../plate'
import { group, pictured, shot } from '../../scene'
import type { Task } from '../../task'
import { beach, crowd, near, rosy, slim, street, tall } from './kit'

const picture = (name: string, make: () => Promise<Plate>): Task => ({
  path: `assets/home/${name}.png`,
  make: async (path) => save(await make(), path),
})
const header = { width: 640, height: 380 }

/** The two halves of a pair share everything but the change. */
const pair = (name: string, before: () => Promise<Plate>, after: () => Promise<Plate>): Task[] => [
  picture(`${name}before`, before),
  picture(`${name}after`, after),
]

const friends = async (strangers: boolean): Promise<Plate> => {
  const layers = [
    strangers
      ? await crowd(header.width, header.height, [
          ['omar', -62, -120],
          ['yuki', 66, -130],
          ['sam', -88, -190],
        ])
      : null,
    shot(
      await group(
        [
          [
            as('ines', { outfit: 'straps', clothes: ['#f2b134', '#fff'], turn: { yaw: 8, pitch: 1, roll: -3 } }),
            [-2, 0, 0],
          ],
        ],
        0.7,
      ),
      { ...header, colours: ['#d8ecf6', '#6fa8c8'], camera: near(0.98, 1.5) },
    ),
  ]
  return stacked(
    await scenery({ ...beach, seed: 3 }, header.width, header.height, 1.6),
    layers.filter((layer) => layer !== null),
  )
}

const headerPerson = as('tom', { turn: { yaw: -6, pitch: 1, roll: 2 } })
export const pictures: Task[] = [
  ...pair(
    'header1',
    () => friends(true),
    () => friends(false),
  ),
  ...pair(
    'header2',
    () => pictured(headerPerson, { ...header, colours: ['#cfd6de', '#8a97a8'], form: 'plain' }),
    () =>
      pictured(changed(headerPerson, { costume: 'king', clothes: ['#8e1b2e', '#3a1f5c'] }), {
        ...header,
        colours: ['#ffd98a', '#8e4a1f'],
        form: 'rays',
      }),
  ),
  ...pair(
    'header3',
    () =>
      pictured(as('zara', { turn: { yaw: 8, pitch: 1, roll: -2 } }), {
        ...header,
        colours: ['#f4e0d0', '#a88a7a'],
        view: street,
      }),
    () =>
      pictured(as('zara', { turn: { yaw: 8, pitch: 1, roll: -2 } }), {
        ...header,
        colours: ['#c9f0e4', '#2f9a8c'],
        form: 'disc',
      }),
  ),
  ...pair(
    'beauty2',
    () =>
      pictured(
        changed(cast.ines, { makeup: null, freckles: 0.9, shape: { age: 58 }, turn: { yaw: 0, pitch: 1, roll: 0 } }),
        { ...slim, colours: rosy, form: 'disc', camera: near(1.4, 3), strength: 0.85 },
      ),
    () =>
      pictured(changed(cast.ines, { turn: { yaw: 0, pitch: 1, roll: 0 } }), {
        ...slim,
        colours: rosy,
        form: 'disc',
        camera: near(1.4, 3),
        strength: 1.06,
      }),
  ),
  ...pair(
    'aitools3',
    () =>
      pictured(as('yuki', { eyes: '#3f2416', turn: { yaw: 0, pitch: 0, roll: 0 } }), {
        ...tall,
        colours: ['#e0d4ff', '#7a62d0'],
        form: 'disc',
        camera: near(2, 5.5),
      }),
    () =>
      pictured(as('yuki', { eyes: '#3fa0e8', shape: { eyes: 2.2 }, turn: { yaw: 0, pitch: 0, roll: 0 } }), {
        ...tall,
        colours: ['#e0d4ff', '#7a62d0'],
        form: 'disc',
        camera: near(2, 5.5),
      }),
  ),
  picture('2', async () => {
    const size = 312
    const four: [Name, Changes, readonly [string, string]][] = [
      ['priya', { costume: 'queen', clothes: ['#27418f', '#d9c2e8'] }, ['#ffe3a8', '#e08a3c']],
      ['priya', { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] }, ['#a8b8ff', '#4a3fa8']],
      ['priya', { costume: 'flapper', clothes: ['#1c1a24', '#d9a13c'] }, ['#f4c8d8', '#b0507a']],
      ['priya', { costume: 'hero', clothes: ['#1f4fb0', '#c3202f'] }, ['#b8f0e0', '#2f9a8c']],
    ]
    const tiles = await Promise.all(
      four.map(([who, changes, colours]) =>
        pictured(as(who, { ...changes, turn: { yaw: 6, pitch: 1, roll: -2 } }), {
          width: size,
          height: size,
          colours,
          form: 'disc',
          camera: near(1, 2),
        }),
      ),
    )
    return stacked(
      await drawn(size * 2, size * 2, '<rect width="100%" height="100%"/>'),
      tiles.map((tile, index) => ({
        input: tile.data,
        raw: { width: size, height: size, channels: 3 as const },
        left: (index % 2) * size,
        top: (index >> 1) * size,
      })),
    )
  }),
]
