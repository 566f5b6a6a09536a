import { writeFileSync } from 'node:fs'
import { calm } from '@server/generator/characters/face'
import { type Changes, changed } from '@server/generator/characters/person'
import sharp from 'sharp'
import { as, type Name } from '../cast'
import { edited } from '../edited'
import type { View } from '../grounds'
import { styled } from '../looks'
import { changedBy, drawn, masked, type Plate, stacked } from '../plate'
import { behind, group, pictured, type Setting, shot } from '../scene'
import type { Task } from '../task'
import { aged, beach, crowd, hills, meadow, near, peaks, rosy, street } from './home/kit'

/** Twice the size it is shown at, so that edits have something to hold on to. */
const size = { width: 960, height: 720 }
const [sky, sand, violet] = [
  ['#cfe3f7', '#4f80c0'],
  ['#fff0c8', '#e8a04a'],
  ['#e9dcff', '#8a70d0'],
] as const
const straight = { yaw: 0, pitch: 1, roll: 0 }

type Pair = readonly [before: Plate, after: Plate]

/** The same person before and after something about them changed. */
async function twice(
  who: Name,
  [before, after]: readonly [Changes, Changes],
  setting: Partial<Setting> & Pick<Setting, 'colours'>,
): Promise<Pair> {
  const whole = { ...size, ...setting }
  const person = as(who, { turn: straight })
  return [await pictured(changed(person, before), whole), await pictured(changed(person, after), whole)]
}

const outdoors = (who: Name, view: View, changes: Changes = {}, camera = near(0.95, 1)): Promise<Plate> =>
  pictured(as(who, changes), { ...size, colours: ['#ffe3c0', '#c98f70'], view, camera })

const words = (text: string, x: number, y: number, letters: number, more = ''): string =>
  `<text x="${x}" y="${y}" font-family="DejaVu Sans" font-weight="700" font-size="${letters}" text-anchor="middle" fill="#fff" ${more}>${text}</text>`

/** What each tool of the photo editor does, by the names of its two pictures. */
const pairs: Record<string, () => Promise<Pair>> = {
  'erase erase-1': async () => {
    const setting: Setting = {
      ...size,
      colours: ['#cfe6f2', '#6fa8c8'],
      view: beach,
      soft: 3,
      camera: near(0.85, 3, -7),
    }
    const person = as('lena', {
      outfit: 'straps',
      clothes: ['#f3ede2', '#f3ede2'],
      turn: { yaw: 8, pitch: 1, roll: -2 },
    })
    const [empty, portrait] = [await behind(setting), shot(await group([[person]], 0.6), setting)]
    const stranger = await crowd(size.width, size.height, [['viktor', -32, -110]])
    return [await stacked(empty, [stranger, portrait]), await stacked(empty, [portrait])]
  },
  'text_eraser text_eraser1': async () => {
    const after = await outdoors('kofi', hills, { turn: { yaw: -10, pitch: 0, roll: 2 } }, near(0.95, 0))
    const stamp = `${words('SUMMER', 480, 610, 104, 'letter-spacing="8"')}${words('PARTY 2019', 480, 680, 48, 'letter-spacing="18"')}`
    return [await stacked(after, [stamp]), after]
  },
  'cut cut1': async () => {
    const setting: Setting = { ...size, colours: ['#f4d9c4', '#b9806a'], view: street }
    const person = shot(await group([[as('ines', { turn: { yaw: 8, pitch: 1, roll: -2 } })]]), setting)
    const grid = await drawn(
      size.width,
      size.height,
      '<defs><pattern id="p" width="60" height="60" patternUnits="userSpaceOnUse"><rect width="60" height="60" fill="#fff"/><path d="M0 0h30v30H0zM30 30h30v30H30z" fill="#d3d6e0"/></pattern></defs><rect width="960" height="720" fill="url(#p)"/>',
    )
    return [await stacked(await behind(setting), [person]), await stacked(grid, [person])]
  },
  'move move1': async () => {
    const person = as('tom', {
      turn: { yaw: 8, pitch: 1, roll: -2 },
      outfit: 'hoodie',
      clothes: ['#e4573d', '#f3ede2'],
    })
    const setting: Setting = { ...size, colours: ['#e8d9e8', '#8d86b0'], view: peaks }
    const [back, meshes] = [await behind(setting), await group([[person]])]
    const at = (x: number) => stacked(back, [shot(meshes, { ...setting, camera: near(0.7, 6, x) })])
    return [await at(15), await at(-15)]
  },
  'add_text add_text1': async () => {
    const before = await outdoors('yuki', meadow, { turn: { yaw: -8, pitch: 2, roll: 3 } }, near(0.8, 6))
    const style =
      'style="font-family:Noto Serif Display,Noto Serif;font-style:italic" stroke="#e2603f" stroke-width="20" paint-order="stroke" stroke-linejoin="round"'
    return [
      before,
      await stacked(before, [`<g transform="rotate(-4 480 130)">${words('hello sunshine', 480, 150, 98, style)}</g>`]),
    ]
  },
  'blur blur1': async () => {
    const people = await group([
      [as('maya', { turn: { yaw: 6, pitch: 1, roll: 2 } }), [-13, 0, 0]],
      [as('dario', { turn: { yaw: -6, pitch: 1, roll: -2 } }), [13, 0, 0]],
    ])
    const setting: Setting = { ...size, colours: sand, view: street, camera: near(0.8, 1) }
    const before = await stacked(await behind(setting), [shot(people, setting)])
    const soft = await changedBy(before, (image) => image.blur(22))
    return [
      before,
      await masked(
        before,
        soft,
        '<ellipse cx="297" cy="352" rx="118" ry="150" fill="#fff"/><ellipse cx="663" cy="352" rx="118" ry="150" fill="#fff"/>',
      ),
    ]
  },
  'resolution resolution1': async () => {
    const after = await outdoors('omar', street, { turn: { yaw: -8, pitch: 0, roll: 2 } }, near(1.3, 2))
    const small = await changedBy(after, (image) => image.resize(90))
    return [
      await changedBy(small, (image) =>
        image.resize(size.width, size.height, { kernel: 'nearest', fit: 'fill' }).blur(4),
      ),
      after,
    ]
  },
  'colorize colorize1': async () => {
    const portrait = await pictured(as('ada', { turn: { yaw: 8, pitch: 1, roll: -2 } }), { ...size, colours: sky })
    const before = await changedBy(portrait, (image) => image.greyscale())
    return [before, await edited('colorize', before)]
  },
  'restore restore1': async () => {
    const whole = await outdoors('rosa', hills, { turn: { yaw: 8, pitch: 1, roll: -2 } })
    const folds =
      '<g fill="none" stroke="#f6ead2" stroke-linecap="round" opacity=".9"><path d="M640 0L618 250L648 480L626 720" stroke-width="7"/><path d="M0 470L420 486L960 462" stroke-width="6"/><path d="M150 90q30 60 10 130M820 120q-16 70 14 120M260 560q40 30 30 110M760 560q-20 60 12 100" stroke-width="3"/></g>'
    const before = await stacked(await aged(whole, false), [folds])
    return [before, await edited('restoreold', before)]
  },
  'retake retake1': () =>
    twice('priya', [{ mimic: { ...calm, blink: 1, smile: 0.3 } }, { mimic: { ...calm, smile: 0.85 } }], {
      colours: sky,
      camera: near(1.5, 3),
    }),
  'alter alter1': () =>
    twice(
      'sam',
      [{ glasses: null }, { glasses: null, headwear: { kind: 'flowers', colours: ['#f05a78', '#ffd166'] } }],
      { colours: sand, camera: near(1, 3) },
    ),
  'sky sky1': async () => {
    const before = await outdoors(
      'zara',
      { place: 'hills', time: 'day', weather: 'cloudy', seed: 11 },
      { turn: { yaw: 12, pitch: 1, roll: -2 } },
      near(0.65, 7),
    )
    return [before, await edited('skypaint', before, 'red sunset')]
  },
  'ai_light ai_light1': async () => {
    const before = await pictured(as('kofi', { turn: straight }), {
      ...size,
      colours: ['#c9ccd6', '#7a7f90'],
      camera: near(1.15, 2),
    })
    return [before, await edited('ailighting', before, 'neon')]
  },
  'dress dress1': async () => {
    const before = await pictured(as('mei', { outfit: 'tee', clothes: ['#cfd3da', '#fff'], turn: straight }), {
      ...size,
      colours: violet,
      form: 'arch',
      camera: near(0.9, -2),
    })
    return [before, await edited('dress', before, 'red and black checked clothes')]
  },
  'glasses glasses1': async () => {
    const before = await pictured(as('ines', { turn: straight }), { ...size, colours: sky, camera: near(1.3, 2) })
    return [before, await edited('glasses', before, 'black round glasses')]
  },
  'hair hair1': () =>
    twice('lena', [{}, { hair: { style: 'bob', dark: '#8a2458', light: '#f08cb4', grey: 0 } }], {
      colours: violet,
      camera: near(0.95, 1),
    }),
  'beard beard1': async () => {
    const before = await pictured(as('tom', { stubble: 0, turn: straight }), {
      ...size,
      colours: sand,
      camera: near(1.3, 1.5),
    })
    return [before, await edited('beard', before, 'full beard')]
  },
  'expand expand1': async () => {
    const after = await outdoors(
      'zara',
      { ...peaks, seed: 21 },
      { turn: { yaw: 10, pitch: 1, roll: -2 } },
      near(0.6, 6.5),
    )
    const dark = await drawn(size.width, size.height, '<rect width="960" height="720" fill="#1b2038"/>')
    const frame = 'x="250" y="130" width="460" height="590"'
    return [
      await stacked(await masked(dark, after, `<rect ${frame} fill="#fff"/>`), [
        `<rect ${frame} fill="none" stroke="#fff" stroke-width="6" stroke-dasharray="24 18"/>`,
      ]),
      after,
    ]
  },
  'face_sculpt face_sculpt1': () =>
    twice(
      'viktor',
      [
        { beard: null, shape: { jaw: 2.6, cheeks: 1.4, chin: -1, nose: 1.2 } },
        { beard: null, shape: { jaw: -1.8, cheeks: -0.6, chin: 0.8, nose: -0.6 } },
      ],
      { colours: rosy, form: 'rings', camera: near(1.35, 2.5) },
    ),
  'beautify beautify1': async () => {
    const made = { lips: '#b84a50', lipStrength: 0.5, lids: '#8a5a48', lidStrength: 0.3, blush: 0.6, liner: 0.7 }
    const [before, after] = await twice(
      'mei',
      [
        { makeup: null, shape: { age: 52 } },
        { makeup: made, shape: { age: 26 } },
      ],
      { colours: rosy, camera: near(1.5, 3) },
    )
    return [await changedBy(before, (image) => image.modulate({ saturation: 0.75, brightness: 0.85 })), after]
  },
  'make-up make-up1': () =>
    twice(
      'priya',
      [
        { makeup: null },
        { makeup: { lips: '#b3122f', lipStrength: 0.9, lids: '#8a3f7a', lidStrength: 0.75, blush: 1, liner: 1 } },
      ],
      { colours: rosy, form: 'arch', camera: near(1.7, 3) },
    ),
  'light light1': async () => {
    const setting: Setting = { ...size, colours: ['#6a5a80', '#2a2140'], camera: near(1.3, 2.5) }
    const [back, meshes] = [await behind(setting), await group([[as('ada', { turn: straight })]])]
    const lit = (strength: number) =>
      stacked(back, [
        shot(meshes, {
          ...setting,
          lamps: {
            key: { from: [-0.9, 0.5, 0.75], colour: [2 * strength, 1.6 * strength, 1.2 * strength] },
            above: [0.12, 0.1, 0.18],
            below: [0.06, 0.05, 0.1],
          },
        }),
      ])
    return [await changedBy(await lit(0.1), (image) => image.modulate({ brightness: 0.7 })), await lit(1.7)]
  },
  'eyes eyes1': () =>
    twice('lena', [{ shape: { eyes: -0.6 } }, { shape: { eyes: 2.2 } }], { colours: rosy, camera: near(2, 5) }),
  'teeth teeth1': () => {
    const mimic = { ...calm, smile: 1, open: 0.25 }
    return twice(
      'kofi',
      [
        { mimic, beard: null, teeth: '#c9a45c', shape: { age: 27 } },
        { mimic, beard: null },
      ],
      { colours: ['#bfeae4', '#3f9aa0'], camera: near(2.3, -1) },
    )
  },
  'adjust adjust1': async () => {
    const after = await outdoors('maya', beach, { turn: { yaw: 8, pitch: 1, roll: -3 } })
    return [await changedBy(after, (image) => image.modulate({ saturation: 0.45 }).linear(0.5, 30)), after]
  },
  'filter filter1': async () => {
    const before = await outdoors('dario', street, { turn: { yaw: -8, pitch: 1, roll: 2 } })
    return [before, await styled(before, 'golden')]
  },
  'color color1': async () => {
    const before = await outdoors(
      'yuki',
      { place: 'sea', time: 'day', sun: 0.3 },
      { turn: { yaw: 8, pitch: 1, roll: -2 } },
    )
    return [
      before,
      await changedBy(before, (image) =>
        image.recomb([
          [1.18, 0.05, 0],
          [0, 0.82, 0.05],
          [0.1, 0.15, 1.1],
        ]),
      ),
    ]
  },
}

const mostBytes = 60_000

/** As good as it may be and still light. */
async function small({ width, height, data }: Plate, path: string): Promise<void> {
  for (const [quality, dither] of [
    [100, 0.5],
    [70, 0.3],
    [50, 0.2],
    [30, 0],
    [15, 0],
  ] as const) {
    const bytes = await sharp(data, { raw: { width, height, channels: 3 } })
      .resize(480, 360)
      .png({ palette: true, quality, dither, effort: 10 })
      .toBuffer()
    writeFileSync(path, bytes)
    if (bytes.length <= mostBytes) return
  }
}

export const help: Task[] = Object.entries(pairs).map(([names, make]) => {
  const [first, second] = names.split(' ').map((name) => `assets/info/${name}.png`) as [string, string]
  return {
    path: first,
    make: async (path) => {
      const folder = path.slice(0, -first.length)
      const [before, after] = await make()
      await small(before, `${folder}${first}`)
      await small(after, `${folder}${second}`)
    },
  }
})
