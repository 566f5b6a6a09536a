import { changed } from '@server/generator/characters/person'
import { mix, smoothStep } from '@/platform/numbers'
import { as } from '../../cast'
import { edited } from '../../edited'
import { scenery } from '../../grounds'
import { changedBy, masked, stacked } from '../../plate'
import { group, pictured, type Setting, shot } from '../../scene'
import type { Task } from '../../task'
import { inTurn, scanned, sparkles, thereAndBack, wiped } from '../../tricks'
import { clip, near, peaks, photo, street, tall } from './kit'

export const aiTools: Task[] = [
  clip(
    'aitools1',
    3.5,
    async () => {
      const person = as('dario', { turn: { yaw: -16, pitch: 3, roll: 2 } })
      const layer = shot(await group([[person]], 0.5), {
        ...tall,
        colours: ['#f3dccb', '#b58a90'],
        camera: near(0.74, 6),
      })
      const skies = [
        { place: 'hills', time: 'day', weather: 'cloudy' },
        { place: 'hills', time: 'sunset', sun: 0.1 },
        { place: 'hills', time: 'night' },
      ] as const
      const plates = await Promise.all(
        skies.map(async (view) => stacked(await scenery({ seed: 11, ...view }, tall.width, tall.height, 0.6), [layer])),
      )
      return (share) => inTurn(plates, share, 0.3)
    },
    0.4,
  ),
  clip(
    'aitools2',
    3,
    async () => {
      const frames = [
        null,
        { shape: 'round', colour: '#1d1a1c' },
        { shape: 'cat', colour: '#c8352f' },
        { shape: 'shades', colour: '#17181d' },
      ] as const
      const plates = await Promise.all(
        frames.map((glasses) =>
          pictured(as('ines', { glasses, turn: { yaw: 10, pitch: 0, roll: -2 } }), {
            ...tall,
            colours: ['#d6e4ff', '#6a8ae0'],
            form: 'disc',
            camera: near(1.2, 2),
          }),
        ),
      )
      return (share) => inTurn(plates, share, 0.18)
    },
    0.6,
  ),
  clip(
    'dress',
    3.5,
    async () => {
      const plain = await pictured(
        as('mei', { outfit: 'tee', clothes: ['#cfd3da', '#fff'], turn: { yaw: -8, pitch: 1, roll: 2 } }),
        { ...tall, colours: ['#f0dcff', '#a878d8'], form: 'arch', camera: near(0.95) },
      )
      const plates = [plain]
      for (const look of ['navy and white dotted clothes', 'red and black checked clothes', 'gold sequins'])
        plates.push(await edited('dress', plain, look))
      return async (share) => {
        const way = share * plates.length
        const index = Math.floor(way)
        const next = smoothStep(way - index, 0.66, 1)
        if (!next) return plates[index]!
        return masked(
          plates[index]!,
          plates[(index + 1) % plates.length]!,
          `<rect y="${440 * (1 - next * 0.62)}" width="360" height="440" fill="#fff"/>`,
        )
      }
    },
    0.55,
  ),
  clip('expand', 3, async () => {
    const full = await photo(as('zara', { turn: { yaw: 12, pitch: 1, roll: -2 } }), {
      ...tall,
      view: { ...peaks, seed: 21 },
      soft: 1,
      camera: near(0.6, 6.5),
    })
    const dim = await changedBy(full, (image) => image.greyscale().linear(0.16, 24))
    return (share) => {
      const way = thereAndBack(share, 0.18)
      const [x, y] = [mix(82, 0, way), mix(112, 0, way)]
      const [w, h] = [360 - 2 * x, mix(250, 440, way)]
      return masked(
        dim,
        full,
        `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${10 * (1 - way)}" fill="#fff"/>`,
      ).then((plate) =>
        stacked(plate, [
          `<g fill="none" stroke="#fff" opacity="${1 - smoothStep(way, 0.9, 1)}"><rect x="${x}" y="${y}" width="${w}" height="${h}" stroke-width="2.5" stroke-dasharray="10 8"/><path d="M${x} ${y + 26}V${y}H${x + 26}M${x + w - 26} ${y}H${x + w}V${y + 26}M${x + w} ${y + h - 26}V${y + h}H${x + w - 26}M${x + 26} ${y + h}H${x}V${y + h - 26}" stroke-width="7" stroke-linejoin="round"/></g>`,
        ]),
      )
    }
  }),
  clip('alter', 3, async () => {
    const person = as('sam', { turn: { yaw: 8, pitch: 1, roll: -3 }, glasses: null })
    const setting: Setting = { ...tall, colours: ['#fff0b8', '#eea24a'], form: 'disc', camera: near(0.92, 3) }
    const before = await pictured(person, setting)
    const after = await pictured(
      changed(person, { headwear: { kind: 'flowers', colours: ['#f05a78', '#ffd166'] } }),
      setting,
    )
    return async (share) =>
      stacked(
        await scanned(before, after, share, '#ffd6f0'),
        share > 0.35 && share < 0.86
          ? [
              sparkles(
                tall.width,
                tall.height,
                [
                  [0.24, 0.2, 0.07],
                  [0.74, 0.13, 0.09],
                  [0.82, 0.32, 0.05],
                ],
                share,
              ),
            ]
          : [],
      )
  }),
  clip('hdresolution', 3, async () => {
    const after = await photo(as('omar', { turn: { yaw: -10, pitch: 0, roll: 2 } }), {
      ...tall,
      view: street,
      camera: near(1.35, 2.5),
    })
    const small = await changedBy(after, (image) => image.resize(54))
    const before = await changedBy(small, (image) =>
      image.resize(tall.width, tall.height, { kernel: 'nearest', fit: 'fill' }).blur(1.6),
    )
    return (share) => wiped(before, after, share)
  }),
]
