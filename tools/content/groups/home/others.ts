import { calm } from '@server/generator/characters/face'
import type { Person } from '@server/generator/characters/person'
import type { Look } from '@server/generator/looks/looks'
import type { Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'
import { as } from '../../cast'
import { ground, scenery } from '../../grounds'
import { styled } from '../../looks'
import { changedBy, drawn, masked, type Plate, stacked } from '../../plate'
import { group, pictured, shot } from '../../scene'
import type { Task } from '../../task'
import { inTurn, wiped } from '../../tricks'
import { aged, beach, clip, hills, meadow, near, photo, remembered, street, wide } from './kit'

/** A line of words as bars, of which so much is written already. */
function typed(words: readonly number[], share: number): string {
  const letter = 11
  let left = share * (words.reduce((sum, length) => sum + length, 0) + words.length - 1)
  let x = 76
  return words
    .map((length) => {
      const width = Math.min(length, left) * letter
      const bar = width > 0 ? `<rect x="${x}" y="377" width="${width}" height="10" rx="5" fill="#fff"/>` : ''
      left -= length + 1
      x += (length + 1) * letter
      return bar
    })
    .join('')
}

export const others: Task[] = [
  clip(
    '1',
    4,
    async () => {
      const size = { width: 420, height: 430 }
      // How long the words of each wish are: bars stand for them, since every language reads others.
      const wishes: [words: readonly number[], picture: Promise<Plate>][] = [
        [
          [2, 2, 2, 9],
          pictured(
            as('yuki', {
              costume: 'astronaut',
              clothes: ['#eceae4', '#e8792b'],
              turn: { yaw: 12, pitch: 4, roll: -3 },
            }),
            {
              ...size,
              colours: ['#8fb0ff', '#3a2f80'],
              view: { place: 'space', seed: 9 },
              soft: 0.4,
              camera: near(0.9, 2),
            },
          ),
        ],
        [[9, 2, 4], scenery({ place: 'mountains', time: 'dawn', seed: 33 }, size.width, size.height)],
        [
          [3, 5, 2, 6],
          pictured(
            as('ada', { costume: 'queen', clothes: ['#2f8a5c', '#f4c0d0'], turn: { yaw: -10, pitch: 2, roll: 2 } }),
            { ...size, colours: ['#ffe3ec', '#e58aa8'], view: { place: 'meadow', seed: 12 }, camera: near(0.88, 2) },
          ),
        ],
        [[4, 4, 2, 5], scenery({ place: 'city', time: 'night', seed: 14 }, size.width, size.height)],
      ]
      const plates = await Promise.all(wishes.map(([, plate]) => plate))
      return (share) => {
        const way = share * 4
        const index = Math.floor(way) % 4
        const part = way - Math.floor(way)
        const [words] = wishes[(index + (part > 0.62 ? 1 : 0)) % 4]!
        return stacked(inTurn(plates, share, 0.16), [
          `<rect x="26" y="358" width="368" height="48" rx="24" fill="#10142e" fill-opacity=".78"/><path transform="translate(54 382)" d="M0-10Q1.4-1.4 10 0Q1.4 1.4 0 10Q-1.4 1.4-10 0Q-1.4-1.4 0-10z" fill="#7fe9d8"/>${typed(words, part > 0.62 ? (part - 0.62) / 0.36 : 1)}`,
        ])
      }
    },
    0.1,
    0.055,
  ),
  clip(
    'ai_edit',
    4,
    async () => {
      const looks: (Look | null)[] = [null, 'comic', 'watercolour', 'neon']
      const colours = ['#ffd9a8', '#e8795c'] as const
      const back = await ground(colours, wide.width, 320, 'disc')
      const size = { width: wide.width, height: 320 }
      const plain = remembered(async (step) => {
        const turn = step * 2 * Math.PI
        const person = as('dario', {
          mimic: { ...calm, smile: 0.6 + 0.3 * Math.sin(turn), blink: Math.max(0, Math.sin(turn * 2 - 1)) ** 24 },
          turn: { yaw: Math.sin(turn) * 18, pitch: 2 * Math.cos(turn), roll: Math.sin(turn) * 3 },
        })
        return stacked(back, [
          shot(await group([[person]], Math.sin(turn)), { ...size, colours, camera: near(0.95, 1.5) }),
        ])
      }, 48)
      return async (share) => {
        const way = share * looks.length
        const index = Math.floor(way)
        const base = await plain((share * 2) % 1)
        const look = async (at: number) => (looks[at % looks.length] ? styled(base, looks[at % looks.length]!) : base)
        const next = smoothStep(way - index, 0.72, 1)
        if (!next) return look(index)
        return masked(
          await look(index),
          await look(index + 1),
          `<path d="M-40 0H${next * 640 - 40}L${next * 640 - 90} 320H-40z" fill="#fff"/>`,
        )
      }
    },
    0.3,
    0.06,
  ),
  clip('autoEnhancePortrait', 3, async () => {
    const after = await photo(as('maya', { turn: { yaw: 14, pitch: 1, roll: -2 } }), {
      width: 480,
      height: 306,
      view: meadow,
      camera: near(1, 1.5),
    })
    const before = await changedBy(after, (image) =>
      image.modulate({ saturation: 0.45, brightness: 0.72 }).linear(0.72, 30).blur(1.4),
    )
    return (share) => wiped(before, after, share)
  }),
  clip('restoreoldlandscape', 3, async () => {
    const pair: readonly [Person, Vec][] = [
      [
        as('emil', {
          shape: { age: 34 },
          hair: { style: 'side', dark: '#1a0f0b', light: '#4a2c1c', grey: 0 },
          beard: 'moustache',
          glasses: null,
          outfit: 'suit',
          clothes: ['#3a4258', '#8e1b2e'],
          turn: { yaw: 8, pitch: 0, roll: 2 },
        }),
        [-11.5, 0, -3],
      ],
      [
        as('rosa', {
          shape: { age: 30 },
          hair: { style: 'bob', dark: '#3d1b0d', light: '#93502a', grey: 0 },
          glasses: null,
          outfit: 'polka',
          clothes: ['#c8506a', '#f7ead6'],
          turn: { yaw: -8, pitch: 0, roll: -3 },
        }),
        [11.5, -2, 0],
      ],
    ]
    const after = await pictured(pair, {
      width: 480,
      height: 306,
      colours: ['#d8ecf4', '#7aa8c0'],
      view: hills,
      camera: near(0.98, 1),
    })
    const before = await aged(after, true)
    return (share) => wiped(before, after, share)
  }),
  clip(
    'autoBackgroundPortrait',
    3.5,
    async () => {
      const size = { width: 480, height: 306 }
      const layer = shot(await group([[as('kofi', { turn: { yaw: -8, pitch: 1, roll: 2 } })]]), {
        ...size,
        colours: ['#e8eef4', '#90a8c0'],
        camera: near(1, 1),
      })
      const backs = [
        await drawn(
          size.width,
          size.height,
          `<rect width="480" height="306" fill="#b8ada0"/><rect x="30" y="20" width="120" height="160" fill="#d8d0c4"/><rect x="330" y="120" width="170" height="190" fill="#8a7a6a"/><path d="M360 120c-40-70-10-90 4-40c10-60 40-60 30 0c20-30 40-10 10 40z" fill="#5d7a52"/><path d="M0 250h480v56H0z" fill="#998c7e"/>`,
        ),
        await scenery(beach, size.width, size.height, 2),
        await ground(['#ffd0e0', '#d04a90'], size.width, size.height, 'rays'),
        await scenery(street, size.width, size.height, 3),
      ]
      const plates = await Promise.all(backs.map((back) => stacked(back, [layer])))
      return (share) => inTurn(plates, share, 0.2)
    },
    0.3,
  ),
]
