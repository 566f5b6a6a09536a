import { calm } from '@server/generator/characters/face'
import { clamp, mix, smoothStep } from '@/platform/numbers'
import { as } from '../../cast'
import { ground, scenery } from '../../grounds'
import { drawn, stacked } from '../../plate'
import { behind, group, type Setting, shot } from '../../scene'
import type { Task } from '../../task'
import { brushed, inTurn, scanned, thereAndBack, wiped } from '../../tricks'
import { aged, beach, clip, crowd, hills, meadow, near, peaks, photo, shifted, street, tall } from './kit'

export const eraser: Task[] = [
  clip(
    'eraser1',
    3,
    async () => {
      const person = as('lena', {
        outfit: 'straps',
        clothes: ['#f3ede2', '#f3ede2'],
        turn: { yaw: 10, pitch: 2, roll: -3 },
      })
      const setting: Setting = { ...tall, colours: ['#cfe6f2', '#6fa8c8'], camera: near(0.8, 3) }
      const empty = await scenery(beach, tall.width, tall.height, 1.6)
      const portrait = shot(await group([[person, [8, 0, 0]]], 0.6), setting)
      const strangers = await crowd(tall.width, tall.height, [['viktor', -27, -130]])
      const after = await stacked(empty, [portrait])
      const before = await stacked(empty, [strangers, portrait])
      const stroke = (x: number) => ({
        size: 0.25,
        path: [
          [x, 0.62],
          [x + 0.06, 0.64],
          [x - 0.04, 0.74],
          [x + 0.08, 0.8],
          [x - 0.04, 0.94],
        ] as const,
      })
      return (share) => brushed(before, after, [stroke(0.12)], share)
    },
    0.4,
  ),
  clip(
    'eraser2',
    3,
    async () => {
      const after = await photo(as('kofi', { turn: { yaw: -12, pitch: 0, roll: 2 } }), {
        ...tall,
        view: hills,
        camera: near(0.95),
      })
      const stamp = `<g font-family="DejaVu Sans" font-weight="700" fill="#fff"><text x="180" y="364" font-size="46" text-anchor="middle" letter-spacing="3" opacity=".94">SUMMER</text><text x="180" y="398" font-size="21" text-anchor="middle" letter-spacing="7" opacity=".94">PARTY 2019</text><text x="338" y="38" font-size="17" text-anchor="end" fill="#ffb14a">12 08 19</text></g>`
      const before = await stacked(after, [stamp])
      return (share) =>
        brushed(
          before,
          after,
          [
            {
              size: 0.2,
              path: [
                [0.12, 0.8],
                [0.9, 0.8],
                [0.86, 0.88],
                [0.2, 0.89],
              ],
            },
            {
              size: 0.12,
              path: [
                [0.68, 0.075],
                [0.95, 0.075],
              ],
            },
          ],
          share,
        )
    },
    0.3,
  ),
  clip(
    'eraser3',
    3,
    async () => {
      const person = as('ines', { turn: { yaw: 8, pitch: 1, roll: -2 } })
      const setting: Setting = { ...tall, colours: ['#f4d9c4', '#b9806a'], view: street }
      const cut = shot(await group([[person]]), setting)
      const before = await stacked(await behind(setting), [cut])
      const grid = await drawn(
        tall.width,
        tall.height,
        `<defs><pattern id="p" width="24" height="24" patternUnits="userSpaceOnUse"><rect width="24" height="24" fill="#f4f4f6"/><path d="M0 0h12v12H0zM12 12h12v12H12z" fill="#d8dae2"/></pattern></defs><rect width="360" height="440" fill="url(#p)"/>`,
      )
      const clear = await stacked(grid, [cut])
      const colour = await stacked(await ground(['#ffc3a0', '#e8567c'], tall.width, tall.height, 'disc'), [cut])
      return async (share) => {
        if (share < 0.5) return scanned(before, clear, share * 1.5)
        return inTurn([clear, colour, before], (share - 0.5) * 1.32 + 0.001, 0.3)
      }
    },
    0.45,
  ),
  clip('move', 3, async () => {
    const person = as('tom', {
      turn: { yaw: 14, pitch: 2, roll: -2 },
      outfit: 'hoodie',
      clothes: ['#e4573d', '#f3ede2'],
    })
    const empty = await scenery(peaks, tall.width, tall.height, 1.2)
    const layer = shot(await group([[person]]), { ...tall, colours: ['#e8d9e8', '#8d86b0'], camera: near(0.72, 5) })
    return (share) => {
      const way = thereAndBack(share, 0.16)
      const x = Math.round(mix(-74, 74, way))
      const drag = way > 0.01 && way < 0.99
      const [cx, cy] = [180 + x, 300]
      const finger = `<circle cx="${cx}" cy="${cy}" r="${drag ? 21 : 26}" fill="#fff" fill-opacity=".5" stroke="#fff" stroke-width="3"/>`
      const frame = `<rect x="${x + 68}" y="96" width="224" height="340" rx="14" fill="none" stroke="#fff" stroke-width="3" stroke-dasharray="11 9" opacity=".9"/>`
      return shifted(empty, layer, x, [frame, finger])
    }
  }),
  clip(
    'addtext',
    3,
    async () => {
      const plate = await photo(as('yuki', { turn: { yaw: -10, pitch: 3, roll: 3 }, mimic: { ...calm, smile: 0.9 } }), {
        ...tall,
        view: meadow,
        camera: near(0.84, 5),
      })
      const words = 'hello sunshine'
      return (share) => {
        const shown = words.slice(0, Math.round(clamp((share - 0.08) / 0.45) * words.length))
        const [first, second = ''] = shown.split(' ')
        const leave = 1 - smoothStep(share, 0.9, 1)
        const caret = Math.floor(share * 12) % 2 && share < 0.62 ? '|' : ''
        const style = `font-family="Noto Serif Display, Noto Serif" font-style="italic" font-weight="700" font-size="62" text-anchor="middle" fill="#fff" stroke="#e2603f" stroke-width="9" paint-order="stroke" stroke-linejoin="round"`
        return stacked(plate, [
          `<g opacity="${leave}" transform="rotate(-5 180 90)"><text x="180" y="72" ${style}>${first}${second || shown.includes(' ') ? '' : caret}</text><text x="180" y="132" ${style}>${second}${shown.includes(' ') ? caret : ''}</text></g>`,
        ])
      }
    },
    0.7,
  ),
  clip('colorize', 3, async () => {
    const after = await photo(
      as('maya', {
        outfit: 'polka',
        clothes: ['#c8352f', '#f7ead6'],
        headwear: { kind: 'band', colours: ['#c8352f', '#c8352f'] },
        turn: { yaw: 14, pitch: 1, roll: -3 },
      }),
      { ...tall, view: meadow },
    )
    const before = await aged(after, false)
    return (share) => wiped(before, after, share)
  }),
]
