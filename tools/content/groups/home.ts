import type { Look } from '@server/generator/looks/looks'
import { as, cast, type Name } from '../cast'
import { loop, rate } from '../film'
import { ground, lights, scenery } from '../grounds'
import { styled } from '../looks'
import { calm } from '../people/face'
import { figure } from '../people/figure'
import { skullPaint } from '../people/paint'
import { type Changes, changed, type Person } from '../people/person'
import { portraitCamera } from '../people/portrait'
import { changedBy, drawn, faded, layerOf, masked, type Plate, save, stacked } from '../plate'
import { moved } from '../render/mesh'
import { clamp, mix, posed, smooth, type Vec } from '../render/vector'
import { behind, group, pictured, type Setting, shot } from '../scene'
import type { Task } from '../task'
import { brushed, falling, inTurn, scanned, sparkles, thereAndBack, wiped } from '../tricks'

const tall = { width: 360, height: 440 }
const slim = { width: 360, height: 540 }
const wide = { width: 540, height: 304 }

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
const clip = (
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

const near = (factor: number, y = 0, x = 0) => portraitCamera(factor, [x, y, 0])

/** A photo that is good to work on: someone in front of a blurred place. */
const photo = (person: Person, setting: Partial<Setting> & { width: number; height: number }) =>
  pictured(person, { colours: ['#ffe3c0', '#c98f70'], ...setting })

const beach = { place: 'sea', time: 'day', sun: -0.5 } as const
const hills = { place: 'hills', time: 'sunset', sun: -0.5 } as const
const meadow = { place: 'meadow', time: 'day', sun: -0.4 } as const
const street = { place: 'city', time: 'dusk', seed: 8 } as const
const peaks = { place: 'mountains', time: 'dawn', sun: -0.4 } as const

/** Passers-by far behind the person. */
async function crowd(width: number, height: number, people: readonly [Name, number, number][]) {
  const meshes = await group(
    people.map(([name, x, z]) => [
      as(name, { turn: { yaw: x > 0 ? -34 : 34, pitch: 0, roll: 0 } }),
      [x, z * 0.16 - 3, z] as Vec,
    ]),
  )
  return shot(meshes, { width, height, colours: ['#dfe9f2', '#8aa5bf'] })
}

const eraser: Task[] = [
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
        const leave = 1 - smooth(0.9, 1, share)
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

/** An old print: grey or brown, pale, with scratches where it was folded. */
async function aged(plate: Plate, torn: boolean): Promise<Plate> {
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
async function shifted(
  ground: Plate,
  layer: Parameters<typeof layerOf>[0],
  x: number,
  drawings: string[],
): Promise<Plate> {
  const { width, height, pixels } = layer
  const part = new Uint8ClampedArray(pixels.length)
  for (let row = 0; row < height; row++) {
    const from = row * width
    const [start, end] = [Math.max(0, -x), Math.min(width, width - x)]
    part.set(pixels.subarray((from + start) * 4, (from + end) * 4), (from + start + x) * 4)
  }
  return stacked(ground, [layerOf({ ...layer, pixels: part }), ...drawings])
}

const rosy = ['#ffe1dc', '#e9909c'] as const
const beauty: Task[] = [
  clip('beauty1', 3, async () => {
    const bare = as('priya', { makeup: null, turn: { yaw: 6, pitch: 1, roll: -2 }, mimic: { ...calm, smile: 0.5 } })
    const made = changed(bare, {
      makeup: { lips: '#b3122f', lipStrength: 0.9, lids: '#8a3f7a', lidStrength: 0.7, blush: 1, liner: 1 },
    })
    const setting: Setting = { ...slim, colours: rosy, form: 'arch', camera: near(1.5, 3.5) }
    const [before, after] = [await pictured(bare, setting), await pictured(made, setting)]
    return (share) => wiped(before, after, share)
  }),
  clip(
    'beauty3',
    3,
    async () => {
      const person = as('ada', { turn: { yaw: 0, pitch: 1, roll: 0 } })
      const meshes = await group([[person]])
      const backs = await ground(['#4b3a5c', '#1d1730'], slim.width, slim.height, 'disc')
      const frame = remembered(async (step) => {
        const turn = step * 2 * Math.PI
        const from: Vec = [-Math.cos(turn) * 1.1, 0.45 + 0.35 * Math.sin(turn), 0.75]
        const setting: Setting = {
          ...{ ...slim, colours: ['#8a5fb0', '#2a1f45'] as const, camera: near(1.25, 2.5) },
          lamps: { key: { from, colour: [2, 1.55, 1.1] }, above: [0.07, 0.06, 0.14], below: [0.05, 0.04, 0.09] },
        }
        const [x, y] = [180 - Math.cos(turn) * 132, 250 - Math.sin(turn) * 92 - 70]
        return stacked(backs, [
          shot(meshes, setting),
          `<radialGradient id="g"><stop stop-color="#fff6d8"/><stop offset=".25" stop-color="#ffd98a" stop-opacity=".75"/><stop offset="1" stop-color="#ffb84a" stop-opacity="0"/></radialGradient><circle cx="${x}" cy="${y}" r="46" fill="url(#g)"/><circle cx="${x}" cy="${y}" r="10" fill="#fff"/>`,
        ])
      }, 72)
      return frame
    },
    0.05,
  ),
  clip('facesculpt', 3, async () => {
    const ground_ = await ground(rosy, slim.width, slim.height, 'rings')
    const frame = remembered(async (step) => {
      const person = as('viktor', {
        beard: null,
        shape: {
          jaw: mix(3, -2.6, step),
          cheeks: mix(1.6, -1, step),
          chin: mix(-1, 1.2, step),
          nose: mix(1.4, -0.8, step),
        },
        turn: { yaw: 0, pitch: 0, roll: 0 },
      })
      const layer = shot(await group([[person]]), { ...slim, colours: rosy, camera: near(1.45, 3.5) })
      const pull = mix(0, 16, step)
      const arrows = [-1, 1]
        .map(
          (side) =>
            `<path d="M${180 + side * (152 - pull)} 322l${-side * 22} 0m${side * 9} -9l${-side * 9} 9l${side * 9} 9" />`,
        )
        .join('')
      return stacked(ground_, [
        layer,
        `<g fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" opacity=".95">${arrows}</g>`,
      ])
    })
    return (share) => frame(thereAndBack(share, 0.1))
  }),
  clip(
    'eyes',
    3,
    async () => {
      const tones = ['#5a3520', '#2f8f6a', '#3f7fd0', '#8a5fc0']
      const plates = await Promise.all(
        tones.map((eyes, index) =>
          pictured(
            as('lena', {
              eyes,
              shape: { eyes: 0.6 + index * 0.5 },
              makeup: { lips: '#b84a50', lipStrength: 0.5, lids: '#8a4a38', lidStrength: 0.35, blush: 0.5, liner: 0.9 },
              turn: { yaw: 0, pitch: 0, roll: 0 },
            }),
            { ...slim, colours: rosy, form: 'disc', camera: near(2.3, 6) },
          ),
        ),
      )
      return (share) =>
        stacked(inTurn(plates, share), [
          `<g>${tones.map((tone, index) => `<circle cx="${84 + index * 64}" cy="490" r="${Math.floor(((share + 0.05) % 1) * 4) === index ? 24 : 17}" fill="${tone}" stroke="#fff" stroke-width="4"/>`).join('')}</g>`,
        ])
    },
    0.3,
  ),
  clip('teeth', 3, async () => {
    const person = as('kofi', {
      beard: null,
      mimic: { ...calm, smile: 1, open: 0.25 },
      turn: { yaw: 0, pitch: 4, roll: 0 },
    })
    const setting: Setting = { ...slim, colours: ['#bfeae4', '#3f9aa0'], form: 'disc', camera: near(2.6, -1.5) }
    const after = await pictured(person, setting)
    const before = await pictured(changed(person, { shape: { age: 27 }, teeth: '#c9a45c' }), setting)
    return async (share) =>
      stacked(
        await wiped(before, after, share),
        share > 0.3 && share < 0.72
          ? [
              sparkles(
                slim.width,
                slim.height,
                [
                  [0.4, 0.47, 0.1],
                  [0.58, 0.5, 0.07],
                ],
                share * 2,
              ),
            ]
          : [],
      )
  }),
]

const aiTools: Task[] = [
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
      const looks: Changes[] = [
        { outfit: 'tee', clothes: ['#cfd3da', '#fff'] },
        { costume: 'leather', clothes: ['#1d1b1e', '#e9e4da'] },
        { costume: 'gown', clothes: ['#a81f3a', '#f4efe6'] },
        { costume: 'kimono', clothes: ['#2f5f9a', '#f6d6cf'] },
      ]
      const plates = await Promise.all(
        looks.map((look) =>
          pictured(as('mei', { ...look, turn: { yaw: -8, pitch: 1, roll: 2 } }), {
            ...tall,
            colours: ['#f0dcff', '#a878d8'],
            form: 'arch',
            camera: near(0.95),
          }),
        ),
      )
      return async (share) => {
        const way = share * plates.length
        const index = Math.floor(way)
        const next = smooth(0.66, 1, way - index)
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
          `<g fill="none" stroke="#fff" opacity="${1 - smooth(0.9, 1, way)}"><rect x="${x}" y="${y}" width="${w}" height="${h}" stroke-width="2.5" stroke-dasharray="10 8"/><path d="M${x} ${y + 26}V${y}H${x + 26}M${x + w - 26} ${y}H${x + w}V${y + 26}M${x + w} ${y + h - 26}V${y + h}H${x + w - 26}M${x + 26} ${y + h}H${x}V${y + h - 26}" stroke-width="7" stroke-linejoin="round"/></g>`,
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

const featured: Task[] = [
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
        const setting: Setting = { ...size, colours: ['#f0563f', '#7a1226'], form: 'disc', camera: near(close, 2.5) }
        const bright = lights(size.width, size.height, 4, ['#ffd98a', '#ffe9c0', '#ffb35c'], 22)
        return seasonal(
          people,
          setting,
          (share) => `<g opacity=".35">${bright}</g>${falling(size.width, size.height, share, ['#fff'], 46, 0.011)}`,
        )
      },
      0.02,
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
        const setting: Setting = { ...size, colours: ['#ff9a3d', '#3a1757'], form: 'disc', camera: near(close, 3) }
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
    ),
  ),
  ...(
    [
      ['littleFiguresPortrait', slim, 60],
      ['littleFiguresLandscape', wide, 46],
    ] as const
  ).map(([name, size, opening]) =>
    clip(
      name,
      3,
      async () => {
        const colours = ['#c9f0e4', '#2f9a8c'] as const
        const back = await ground(colours, size.width, size.height, 'disc')
        const who = name.includes('Land') ? (['yuki', 'tom'] as const) : (['yuki'] as const)
        const figures = await Promise.all(who.map((one) => figure(cast[one])))
        const frame = remembered(async (step) => {
          const meshes = figures.flatMap((parts, index) => {
            const yaw = Math.sin(step * Math.PI * 2) * 38 + index * 10
            const x = who.length > 1 ? index * 34 - 17 : 0
            const spin = posed({ yaw, pitch: 0, roll: 0 }, [0, 0, 0], [x, 0, 0])
            return parts.map((mesh) => moved(mesh, spin.to, true))
          })
          return stacked(back, [
            shot(meshes, {
              ...size,
              colours,
              camera: { eye: [0, 8, 150], target: [0, who.length > 1 ? -1.5 : -3, 0], opening },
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
        const child = name.includes('Land')
          ? as('nia', { skin: '#b47a52', hair: { style: 'puff', dark: '#3d1b0d', light: '#93502a', grey: 0 } })
          : as('nia', { skin: '#a86a44' })
        return family(couple, child, size)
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
            camera: near(close, 1),
          })
          const y = size.height - 40
          const [from, to] = [size.width * 0.16, size.width * 0.84]
          const x = mix(from, to, step)
          return stacked(back, [
            layer,
            `<g stroke-linecap="round"><path d="M${from} ${y}H${to}" stroke="#fff" stroke-opacity=".5" stroke-width="7"/><path d="M${from} ${y}H${x}" stroke="#fff" stroke-width="7"/></g><circle cx="${x}" cy="${y}" r="21" fill="#fff"/><text x="${x}" y="${y + 7}" font-family="DejaVu Sans" font-weight="700" font-size="19" text-anchor="middle" fill="#c4631a">${age}</text>`,
          ])
        }, 42)
        return (share) => frame(thereAndBack(share, 0.06))
      },
      0.5,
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
            eye: [dx * 26, 3 + dy * 16, 112] as Vec,
            target: [dx * 1.5, -0.5, -4] as Vec,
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

/** The same person at another age. */
export function atAge(person: Person, age: number): Person {
  const grey = clamp((age - 44) / 32)
  const child = clamp((15 - age) / 9)
  return changed(person, {
    shape: { age },
    hair: { ...person.hair, grey },
    makeup:
      age < 17 || !person.makeup
        ? null
        : { ...person.makeup, lipStrength: person.makeup.lipStrength * smooth(16, 22, age) },
    stubble: person.stubble * smooth(18, 24, age),
    ...{ earrings: age < 12 ? null : person.earrings, brows: person.brows * (1 - child * 0.35) },
    turn: { yaw: 6, pitch: 1, roll: -2 },
  })
}

/** Two parents come together, and their child appears. */
async function family([one, other]: readonly [Name, Name], child: Person, size: { width: number; height: number }) {
  const { width, height } = size
  const colours = ['#ffd3dc', '#e0607e'] as const
  const lying = width > height
  const round = Math.round((lying ? height * 0.62 : width * 0.5) / 2) * 2
  const face = async (person: Person, tones: readonly [string, string]) =>
    pictured(changed(person, { turn: { yaw: 0, pitch: 1, roll: 0 } }), {
      width: round,
      height: round,
      colours: tones,
      form: 'plain',
      camera: near(1.15, 2),
    })
  const png = async (plate: Plate) =>
    `data:image/png;base64,${(
      await (await import('sharp'))
        .default(plate.data, { raw: { width: plate.width, height: plate.height, channels: 3 } })
        .png()
        .toBuffer()
    ).toString('base64')}`
  const parents = await Promise.all([
    face(cast[one], ['#ffe6b8', '#f0a24a']).then(png),
    face(cast[other], ['#c9e4ff', '#5a8fd8']).then(png),
  ])
  const young = await pictured(
    changed(child, { turn: { yaw: -4, pitch: 2, roll: 3 }, mimic: { ...calm, smile: 0.9 } }),
    { ...size, colours, form: 'disc', camera: near(1, 1) },
  )
  const plain = await ground(colours, width, height, 'plain')
  return async (share: number): Promise<Plate> => {
    const meet = smooth(0.08, 0.4, share) - smooth(0.94, 1, share)
    const born = smooth(0.42, 0.54, share) * (1 - smooth(0.9, 0.99, share))
    const r = round / 2
    const places = lying
      ? [
          [mix(width * 0.26, width * 0.5 - r * 0.42, meet), height / 2],
          [mix(width * 0.74, width * 0.5 + r * 0.42, meet), height / 2],
        ]
      : [
          [mix(width * 0.34, width / 2, meet), mix(height * 0.26, height * 0.42, meet)],
          [mix(width * 0.66, width / 2, meet), mix(height * 0.72, height * 0.58, meet)],
        ]
    const circles = places
      .map(
        ([x, y], index) =>
          `<clipPath id="c${index}"><circle cx="${x}" cy="${y}" r="${r}"/></clipPath><circle cx="${x}" cy="${y}" r="${r + 6}" fill="#fff"/><image href="${parents[index]}" x="${x! - r}" y="${y! - r}" width="${round}" height="${round}" clip-path="url(#c${index})"/>`,
      )
      .join('')
    const beat = 1 + 0.12 * Math.sin(share * 25)
    const heart = `<path transform="translate(${width / 2} ${height / 2}) scale(${beat * (1 - meet * 0.4) * 1.5})" d="M0 16C-26 0-18-18-8-17C-3-17 0-12 0-10C0-12 3-17 8-17C18-18 26 0 0 16z" fill="#fff" stroke="#e0607e" stroke-width="3"/>`
    return faded(await stacked(plain, [circles, heart]), young, born)
  }
}

/** Two people whose faces change places; hair, clothes and light stay. */
async function swapped(one: Person, other: Person, size: { width: number; height: number }) {
  const lying = size.width > size.height
  const half = lying ? { width: size.width / 2, height: size.height } : { width: size.width, height: size.height / 2 }
  const face = ({ shape, skin, eyes, brows, freckles, makeup, beard, stubble }: Person): Changes => ({
    shape,
    skin,
    eyes,
    brows,
    freckles,
    makeup,
    beard,
    stubble,
  })
  const tones = [
    ['#ffdca8', '#ee8a4a'],
    ['#c4d8ff', '#5f7fe0'],
  ] as const
  const picture = (person: Person, index: number) =>
    pictured(changed(person, { turn: { yaw: lying ? 6 - index * 12 : 0, pitch: 1, roll: 0 } }), {
      ...half,
      colours: tones[index]!,
      form: 'disc',
      camera: near(lying ? 1.05 : 1.25, 3),
    })
  const joined = async (first: Plate, second: Plate) =>
    stacked(
      await ground(tones[0], size.width, size.height, 'plain'),
      [first, second].map((plate, index) => ({
        input: plate.data,
        raw: { width: half.width, height: half.height, channels: 3 as const },
        left: lying ? index * half.width : 0,
        top: lying ? 0 : index * half.height,
      })),
    )
  const before = await joined(await picture(one, 0), await picture(other, 1))
  const after = await joined(await picture(changed(one, face(other)), 0), await picture(changed(other, face(one)), 1))
  return (share: number) => {
    const way = smooth(0.3, 0.46, share) - smooth(0.86, 1, share)
    const spin = smooth(0.24, 0.52, share) * 180 + smooth(0.8, 1, share) * 180
    const [x, y] = [size.width / 2, size.height / 2]
    const arrows = `<circle cx="${x}" cy="${y}" r="33" fill="#fff"/><g transform="translate(${x} ${y}) rotate(${spin + (lying ? 0 : 90)})" fill="none" stroke="#e8792b" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"><path d="M-15 -7H13l-7 -7M15 7H-13l7 7"/></g>`
    return stacked(faded(before, after, way), [arrows])
  }
}

const others: Task[] = [
  clip(
    '1',
    4,
    async () => {
      const size = { width: 420, height: 430 }
      const wishes: [string, Promise<Plate>][] = [
        [
          'a fox astronaut',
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
        ['mountains at dawn', scenery({ place: 'mountains', time: 'dawn', seed: 33 }, size.width, size.height)],
        [
          'the queen of spring',
          pictured(
            as('ada', { costume: 'queen', clothes: ['#2f8a5c', '#f4c0d0'], turn: { yaw: -10, pitch: 2, roll: 2 } }),
            { ...size, colours: ['#ffe3ec', '#e58aa8'], view: { place: 'meadow', seed: 12 }, camera: near(0.88, 2) },
          ),
        ],
        ['neon city at night', scenery({ place: 'city', time: 'night', seed: 14 }, size.width, size.height)],
      ]
      wishes[0]![0] = 'me as an astronaut'
      const plates = await Promise.all(wishes.map(([, plate]) => plate))
      return (share) => {
        const way = share * 4
        const index = Math.floor(way) % 4
        const part = way - Math.floor(way)
        const text = wishes[(index + (part > 0.62 ? 1 : 0)) % 4]![0]
        const typed = part > 0.62 ? text.slice(0, Math.ceil(((part - 0.62) / 0.36) * text.length)) : text
        return stacked(inTurn(plates, share, 0.16), [
          `<rect x="26" y="358" width="368" height="48" rx="24" fill="#10142e" fill-opacity=".78"/><path transform="translate(54 382)" d="M0-10Q1.4-1.4 10 0Q1.4 1.4 0 10Q-1.4 1.4-10 0Q-1.4-1.4 0-10z" fill="#7fe9d8"/><text x="76" y="389" font-family="Noto Sans" font-weight="600" font-size="20" fill="#fff">${typed}</text>`,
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
        const next = smooth(0.72, 1, way - index)
        if (!next) return look(index)
        return masked(
          await look(index),
          await look(index + 1),
          `<path d="M-40 0H${next * 640 - 40}L${next * 640 - 90} 320H-40z" fill="#fff"/>`,
        )
      }
    },
    0.3,
    0.11,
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
const pictures: Task[] = [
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

export const home: Task[] = [...eraser, ...beauty, ...aiTools, ...featured, ...others, ...pictures]
