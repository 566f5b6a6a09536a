import { atAge } from '@server/generator/characters/age'
import { figure, roundStand } from '@server/generator/characters/figure'
import { skullPaint } from '@server/generator/characters/paint'
import type { Changes, Person } from '@server/generator/characters/person'
import { moved } from '@server/generator/render/mesh'
import { posed, type Vec } from '@server/generator/render/vector'
import { mix } from '@/platform/numbers'
import { as, cast } from '../../cast'
import { castHair } from '../../castHair'
import { ground, lights, scenery } from '../../grounds'
import { changedBy, stacked } from '../../plate'
import { group, pictured, type Setting, shot } from '../../scene'
import type { Task } from '../../task'
import { falling, inTurn, thereAndBack } from '../../tricks'
import { family, swapped } from './encounters'
import { clip, near, remembered, slim, titleRoom, wide } from './kit'

/** One after the other in the same light, with something in the air. */
async function seasonal(people: readonly Person[], setting: Setting, air: (share: number) => string) {
  const plates = await Promise.all(people.map((person) => pictured(person, setting)))
  return (share: number) => stacked(inTurn(plates, share, 0.2), [air(share)])
}

const festive: Changes[] = [
  { costume: 'santa', clothes: ['#b81f24', '#f4efe6'] },
  { outfit: 'sweater', clothes: ['#1f6b45', '#f4efe6'], headwear: { kind: 'beanie', colours: ['#c8302a', '#f4efe6'] } },
  { costume: 'elf', clothes: ['#2f8a4c', '#f4efe6'] },
]
const spooky: Changes[] = [
  { costume: 'witch', clothes: ['#2b2138', '#e8792b'] },
  { costume: 'vampire', clothes: ['#17151c', '#8e1424'] },
  { outfit: 'turtleneck', clothes: ['#e8792b', '#17151c'], paint: skullPaint },
]

const aside = (size: { width: number }) => (size === wide ? titleRoom : 0)

export const featured: Task[] = [
  ...(
    [
      ['christmasPortrait', slim, 1.02],
      ['christmasLandscape', wide, 0.95],
    ] as const
  ).map(([name, size, close]) =>
    clip(
      name,
      3.5,
      async () => {
        const people = (['lena', 'kofi', 'nia'] as const).map((who, index) =>
          as(who, { ...festive[index], turn: { yaw: 8 - index * 9, pitch: 1, roll: 2 - index * 2 } }),
        )
        const setting: Setting = {
          ...size,
          colours: ['#f0563f', '#7a1226'],
          form: 'disc',
          camera: near(close, 2.5, aside(size)),
        }
        const bright = lights(size.width, size.height, 4, ['#ffd98a', '#ffe9c0', '#ffb35c'], 22)
        return seasonal(
          people,
          setting,
          (share) => `<g opacity=".35">${bright}</g>${falling(size.width, size.height, share, ['#fff'], 46, 0.011)}`,
        )
      },
      0.02,
      0.075,
    ),
  ),
  ...(
    [
      ['halloweenfeatured', slim, 1],
      ['halloweenLandscape', wide, 0.95],
    ] as const
  ).map(([name, size, close]) =>
    clip(
      name,
      3.5,
      async () => {
        const people = (['priya', 'viktor', 'dario'] as const).map((who, index) =>
          as(who, { ...spooky[index], turn: { yaw: index * 9 - 9, pitch: 1, roll: index * 2 - 2 } }),
        )
        const setting: Setting = {
          ...size,
          colours: ['#ff9a3d', '#3a1757'],
          form: 'disc',
          camera: near(close, 3, aside(size)),
        }
        const bat = (x: number, y: number, s: number, flap: number) =>
          `<path transform="translate(${x} ${y}) scale(${s} ${s * flap})" d="M0 0c6-10 10-10 12-16c12 4 26 4 36-4c-2 14-8 20-16 20c0 8-10 8-14 4c-4 6-14 8-18 14c-4-6-14-8-18-14c-4 4-14 4-14-4c-8 0-14-6-16-20c10 8 24 8 36 4c2 6 6 6 12 16z" fill="#170b26"/>`
        return seasonal(people, setting, (share) =>
          [
            [0.14, 0.16, 0.9],
            [0.8, 0.1, 1.2],
            [0.9, 0.36, 0.7],
            [0.1, 0.48, 0.6],
          ]
            .map(([x, y, s], index) =>
              bat(
                (x! + Math.sin((share + index * 0.3) * 6.283) * 0.05) * size.width,
                (y! + Math.cos((share + index * 0.2) * 6.283) * 0.02) * size.height,
                s!,
                0.75 + 0.4 * Math.sin((share * 6 + index * 0.4) * 6.283),
              ),
            )
            .join(''),
        )
      },
      0.02,
      0.075,
    ),
  ),
  ...(
    [
      ['littleFiguresPortrait', slim, 60],
      ['littleFiguresLandscape', wide, 57],
    ] as const
  ).map(([name, size, opening]) =>
    clip(
      name,
      3,
      async () => {
        const colours = ['#c9f0e4', '#2f9a8c'] as const
        const back = await ground(colours, size.width, size.height, 'disc')
        const who = name.includes('Land') ? (['yuki', 'tom'] as const) : (['yuki'] as const)
        const figures = await Promise.all(
          who.map(async (one) => {
            const person = as(one, { turn: { yaw: 0, pitch: 2, roll: 0 } })
            return [...(await figure({ ...person, own: await castHair(person) })), roundStand()]
          }),
        )
        const frame = remembered(async (step) => {
          const meshes = figures.flatMap((parts, index) => {
            const yaw = Math.sin(step * Math.PI * 2) * 38 + index * 10
            const x = who.length > 1 ? index * 26 - 10 : 0
            const spin = posed({ yaw, pitch: 0, roll: 0 }, [0, 0, 0], [x, 0, 0])
            return parts.map((mesh) => moved(mesh, spin.to, true))
          })
          return stacked(back, [
            shot(meshes, {
              ...size,
              colours,
              camera: { eye: [aside(size), 8, 150], target: [aside(size), who.length > 1 ? 0.5 : -3, 0], opening },
            }),
          ])
        }, 72)
        return frame
      },
      0.1,
    ),
  ),
  ...(
    [
      ['futureChildPortrait', slim],
      ['futureChildLandscape', wide],
    ] as const
  ).map(([name, size]) =>
    clip(
      name,
      3,
      async () => {
        const couple = name.includes('Land') ? (['ada', 'viktor'] as const) : (['ines', 'kofi'] as const)
        return family(couple, size)
      },
      0.75,
    ),
  ),
  ...(
    [
      ['faceswapPortrait', slim],
      ['faceswapLandscape', wide],
    ] as const
  ).map(([name, size]) =>
    clip(
      name,
      3,
      async () => {
        const [one, other]: [Person, Person] = name.includes('Land')
          ? [as('tom', { costume: 'knight', clothes: ['#9aa3ad', '#8e1b2e'] }), as('kofi', {})]
          : [as('lena', { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] }), as('priya', {})]
        return swapped(one, other, size)
      },
      0.7,
    ),
  ),
  ...(
    [
      ['ageChangerPortrait', slim, 1.08],
      ['ageChangerLandscape', wide, 1],
    ] as const
  ).map(([name, size, close]) =>
    clip(
      name,
      4,
      async () => {
        const colours = ['#ffe7b0', '#e89a3c'] as const
        const back = await ground(colours, size.width, size.height, 'arch')
        const who = name.includes('Land') ? cast.tom : cast.maya
        const frame = remembered(async (step) => {
          const age = Math.round(mix(6, 80, step))
          const layer = shot(await group([[atAge(who, mix(6, 80, step))]]), {
            ...size,
            colours,
            camera: near(close, 1, aside(size)),
          })
          const y = size.height - 40
          const [from, to] = [size.width * (size === wide ? 0.45 : 0.16), size.width * (size === wide ? 0.9 : 0.84)]
          const x = mix(from, to, step)
          return stacked(back, [
            layer,
            `<g stroke-linecap="round"><path d="M${from} ${y}H${to}" stroke="#fff" stroke-opacity=".5" stroke-width="7"/><path d="M${from} ${y}H${x}" stroke="#fff" stroke-width="7"/></g><circle cx="${x}" cy="${y}" r="21" fill="#fff"/><text x="${x}" y="${y + 7}" font-family="DejaVu Sans" font-weight="700" font-size="19" text-anchor="middle" fill="#c4631a">${age}</text>`,
          ])
        }, 42)
        return (share) => frame(thereAndBack(share, 0.06))
      },
      0.5,
      0.068,
    ),
  ),
  ...(
    [
      ['parallaxPortrait', slim],
      ['parallaxLandscape', wide],
    ] as const
  ).map(([name, size]) =>
    clip(
      name,
      3,
      async () => {
        const meshes = await group(
          [[as('mei', { outfit: 'hoodie', clothes: ['#f2b134', '#fff'], turn: { yaw: 0, pitch: 2, roll: 0 } })]],
          0.4,
        )
        const [w, h] = [Math.round(size.width * 1.3), Math.round(size.height * 1.3)]
        const far = await scenery({ place: 'mountains', time: 'sunset', seed: 15 }, w, h, 1.2)
        const frame = remembered(async (step) => {
          const turn = step * 2 * Math.PI
          const [dx, dy] = [Math.sin(turn), Math.cos(turn) * 0.35]
          const back = await changedBy(far, (image) =>
            image.extract({
              left: Math.round(size.width * (0.15 + dx * 0.12)),
              top: Math.round(size.height * (0.15 - dy * 0.1)),
              width: size.width,
              height: size.height,
            }),
          )
          const camera = {
            eye: [dx * 26 + aside(size), 3 + dy * 16, 112] as Vec,
            target: [dx * 1.5 + aside(size), -0.5, -4] as Vec,
            opening: size.width > size.height ? 44 : 46,
          }
          return stacked(back, [shot(meshes, { ...size, colours: ['#ffc9a0', '#a0507a'], camera })])
        }, 72)
        return frame
      },
      0.25,
    ),
  ),
]
