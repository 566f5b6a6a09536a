import { writeFileSync } from 'node:fs'
import { atAge } from '@server/generator/characters/age'
import { type Changes, changed, type HairStyle } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import sharp from 'sharp'
import { as, cast, type Name } from '../cast'
import { texts, writeJson } from '../catalogue'
import { film } from '../film'
import { scenery } from '../grounds'
import { childOfCast } from '../photograph'
import { changedBy, drawn, type Plate, save, stacked } from '../plate'
import { pictured, type Setting } from '../scene'
import type { Task } from '../task'

const picture = (path: string, make: () => Promise<Plate>, quality?: number): Task => ({
  path,
  make: async (target) => save(await make(), target, quality),
})

/** The same person at four ages, with the hair and clothes that go with them. */
const lives: Record<string, [age: number, style: HairStyle, changes: Changes, colours: readonly [string, string]]> = {
  young: [22, 'wavy', { outfit: 'tee', clothes: ['#f3ede2', '#fff'] }, ['#ffe0ec', '#e88aa8']],
  adult: [42, 'bob', { outfit: 'blazer', clothes: ['#24324a', '#b9d3e6'] }, ['#ffe8b8', '#eea04a']],
  old: [
    64,
    'pixie',
    { outfit: 'cardigan', clothes: ['#8a3f58', '#f3ede2'], glasses: { shape: 'cat', colour: '#5a2d1a' } },
    ['#d8f0d0', '#6aa870'],
  ],
  elder: [
    84,
    'bun',
    { outfit: 'turtleneck', clothes: ['#4f5f9a', '#fff'], glasses: { shape: 'round', colour: '#1d1a1c' } },
    ['#e6dcff', '#8a70d0'],
  ],
}
const ages: Task[] = [
  picture('packages/funnel_avatars/assets/agechanger/kid.png', () =>
    childOfCast(['lena'], { width: 240, height: 240 }),
  ),
  ...Object.entries(lives).map(([name, [age, style, changes, colours]]) =>
    picture(`packages/funnel_avatars/assets/agechanger/${name}.png`, () => {
      const person = atAge(cast.lena, age)
      return pictured(changed(person, { ...changes, hair: { ...person.hair, style } }), {
        width: 240,
        height: 240,
        colours,
        form: 'plain',
        camera: portraitCamera(1.08, [0, 2, 0]),
      })
    }),
  ),
]

/** Tall pictures for the first minutes with the app. */
const heroes: Record<string, [Name, Changes, Partial<Setting> & Pick<Setting, 'colours'>]> = {
  editor1: ['maya', { turn: { yaw: 12, pitch: 1, roll: -4 } }, { colours: ['#ffd3a8', '#f0745c'], form: 'disc' }],
  editor2: [
    'kofi',
    { turn: { yaw: -10, pitch: 1, roll: 3 }, clothes: ['#f2b134', '#fff'] },
    { colours: ['#b9e6e0', '#2a8c96'], form: 'arch' },
  ],
  editor3: ['yuki', { turn: { yaw: 8, pitch: 1, roll: -3 } }, { colours: ['#dccbff', '#7456d6'], form: 'rays' }],
  avatar2: [
    'lena',
    { costume: 'knight', clothes: ['#9aa3ad', '#8e1b2e'], turn: { yaw: 10, pitch: 1, roll: -2 } },
    { colours: ['#ffe2a0', '#c9682f'], view: { place: 'mountains', time: 'dawn', seed: 4 } },
  ],
  avatar3: [
    'dario',
    { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'], turn: { yaw: -10, pitch: 1, roll: 2 } },
    { colours: ['#a8b8ff', '#3a2f80'], view: { place: 'space', seed: 9 }, soft: 0.5 },
  ],
  beauty2: [
    'ines',
    {
      turn: { yaw: 6, pitch: 1, roll: -3 },
      makeup: { lips: '#b3122f', lipStrength: 0.8, lids: '#8a4a5a', lidStrength: 0.5, blush: 0.8, liner: 0.9 },
    },
    { colours: ['#ffe3e0', '#ee8fa0'], form: 'disc', camera: portraitCamera(1.3, [0, 3, 0]) },
  ],
  beauty3: [
    'ada',
    { turn: { yaw: -8, pitch: 1, roll: 3 } },
    { colours: ['#fff0c8', '#e8a04a'], form: 'rings', camera: portraitCamera(1.02, [0, 2.5, 0]) },
  ],
}
const onboarding: Task[] = Object.entries(heroes).map(([name, [who, changes, setting]]) =>
  picture(`assets/onboarding/hero/${name}.png`, () =>
    pictured(as(who, changes), {
      width: 480,
      height: 640,
      camera: portraitCamera(changes.costume ? 0.92 : 1, [0, changes.costume ? 2 : 1, 0]),
      ...setting,
    }),
  ),
)

const friends: readonly (readonly [Name, readonly [string, string]])[] = [
  ...([
    ['maya', ['#ffd9b0', '#f08a5d']],
    ['tom', ['#cfe3f7', '#4f80c0']],
    ['ada', ['#dccbff', '#7d60d0']],
    ['emil', ['#ffe3c9', '#e6a2a0']],
  ] as const),
  ...([
    ['yuki', ['#f7e6a8', '#d99a3a']],
    ['kofi', ['#bfe6e0', '#3f9aa0']],
    ['leo', ['#d8f0c8', '#7ab060']],
    ['zara', ['#ffe0e8', '#d87a98']],
  ] as const),
]
const tiles = (width: number, height: number) =>
  Promise.all(
    friends.map(([who, colours]) =>
      pictured(as(who, {}), { width, height, colours, form: 'disc', camera: portraitCamera(1.05, [0, 1, 0]) }),
    ),
  )
const placed = (plate: Plate, left: number, top: number) => ({
  input: plate.data,
  raw: { width: plate.width, height: plate.height, channels: 3 as const },
  left,
  top,
})

/** One face in four moods. */
const moods: readonly (readonly [Changes['mimic'], readonly [string, string]])[] = [
  [{ smile: 0.95, brow: 0.2 }, ['#ffe48a', '#f0b429']],
  [{ smile: 0.1, open: 0.5, brow: 1 }, ['#b8ecff', '#3fa9d8']],
  [{ smile: 0, brow: -0.9 }, ['#cdd3f5', '#7482c4']],
  [{ smile: 0.75, wink: 1, brow: 0.3 }, ['#ffc9d9', '#ec7fa6']],
]
async function moodBoard(): Promise<Plate> {
  const [width, height, gap] = [680, 800, 8]
  const [w, h] = [(width - gap) / 2, (height - gap) / 2]
  const camera = portraitCamera(1.25, [0, 1, 0])
  const all = await Promise.all(
    moods.map(([mimic, colours]) =>
      pictured(as('maya', { mimic }), { width: w, height: h, colours, form: 'plain', camera }),
    ),
  )
  return stacked(
    await drawn(width, height, `<rect width="${width}" height="${height}" fill="#fff"/>`),
    all.map((tile, index) => placed(tile, (index % 2) * (w + gap), (index >> 1) * (h + gap))),
  )
}

/** Where the eight portraits lie on the card of the collage app. */
async function board(): Promise<Plate> {
  const [width, height, gap] = [720, 470, 10]
  const [w, h] = [(width - gap * 5) / 4, (height - gap * 3) / 2]
  const all = await tiles(Math.round(w), Math.round(h))
  return stacked(
    await drawn(width, height, `<rect width="${width}" height="${height}" fill="#fff7ec"/>`),
    all.map((tile, index) =>
      placed(tile, Math.round(gap + (index % 4) * (w + gap)), Math.round(gap + (index >> 2) * (h + gap))),
    ),
  )
}

const collageApp: Task[] = [
  picture('assets/otherapps/collage1.png', board),
  picture('assets/otherapps/collageOnboardingBackground.png', () =>
    drawn(
      540,
      810,
      `<defs><linearGradient id="g" x2=".6" y2="1"><stop stop-color="#ff9a62"/><stop offset=".5" stop-color="#d5457a"/><stop offset="1" stop-color="#4b2383"/></linearGradient></defs><rect width="720" height="1080" fill="url(#g)"/><g fill="#fff" opacity=".08"><rect x="-60" y="90" width="300" height="380" rx="40" transform="rotate(-12 90 280)"/><rect x="470" y="-40" width="320" height="300" rx="40" transform="rotate(10 630 110)"/><rect x="430" y="560" width="340" height="420" rx="40" transform="rotate(-8 600 770)"/></g>`,
      '0 0 720 1080',
    ),
  ),
  picture('assets/otherapps/collageLogo.png', () =>
    drawn(
      192,
      192,
      '<rect width="192" height="192" fill="#fff7ec"/><rect x="34" y="34" width="56" height="76" rx="14" fill="#ff7d55"/><rect x="102" y="34" width="56" height="48" rx="14" fill="#4b2383"/><rect x="34" y="122" width="56" height="36" rx="14" fill="#f3b23d"/><rect x="102" y="94" width="56" height="64" rx="14" fill="#d5457a"/>',
    ),
  ),
  {
    path: 'assets/otherapps/videos/collageOnboardingPortrait.mp4',
    make: async (path) => {
      const [width, height] = [336, 640]
      const all = await tiles(152, 200)
      const back = await drawn(width, height, `<rect width="${width}" height="${height}" fill="#fff7ec"/>`)
      const column = (x: number, from: number, share: number) =>
        [0, 1, 2, 3].flatMap((place) => {
          const y = Math.round(((((place + share * 4) % 4) + 4) % 4) * 210 - 200)
          return y <= -200 || y >= height ? [] : [{ plate: all[from + place]!, x, y }]
        })
      const still = await film(path, { seconds: 8, quality: 0.03 }, async (share) => {
        const cut = await Promise.all(
          [...column(11, 0, share), ...column(173, 4, 0.12 - share)].map(async ({ plate, x, y }) => {
            const top = Math.max(0, -y)
            const rows = Math.min(plate.height - top, height - Math.max(0, y))
            const part =
              rows === plate.height
                ? plate
                : await changedBy(plate, (image) => image.extract({ left: 0, top, width: plate.width, height: rows }))
            return placed(part, x, Math.max(0, y))
          }),
        )
        return stacked(back, cut)
      })
      await save(still, 'public/assets/otherapps/collageOnboardingPortrait.poster.jpg', 74)
    },
  },
]

/** "motion" in the strokes of the app's own name, after a mark that plays. */
const motionLogo = (ink: string): Promise<Buffer> => {
  const letters =
    'M0 28V15M0 20a5 5 0 0 1 9.4 0v8M9.4 20a5 5 0 0 1 9.4 0v8M37 21.4a6.4 6.4 0 1 1-12.8 0 6.4 6.4 0 0 1 12.8 0zM45 8.6V24a4 4 0 0 0 4 4M41.4 15H49.6M55 15v13M73.4 21.4a6.4 6.4 0 1 1-12.8 0 6.4 6.4 0 0 1 12.8 0zM79.6 28V15M79.6 20.6a5.3 5.3 0 0 1 10.6 0V28'
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="464" height="152" viewBox="0 0 116 38"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="#ff7d55"/><stop offset="1" stop-color="#7b5cff"/></linearGradient></defs><rect x=".5" y="7" width="22" height="22" rx="7" fill="url(#g)"/><path d="M9 13.4v9.2a.8.8 0 0 0 1.2.7l7.2-4.6a.8.8 0 0 0 0-1.4l-7.2-4.6a.8.8 0 0 0-1.2.7z" fill="#fff"/><g transform="translate(26 -.6) scale(.93)"><path transform="translate(2 0)" d="${letters}" fill="none" stroke="${ink}" stroke-width="3.1" stroke-linecap="round" stroke-linejoin="round"/><circle cx="57" cy="9" r="2.1" fill="url(#g)"/></g></svg>`
  return sharp(Buffer.from(svg)).png({ palette: true }).toBuffer()
}
const logos: Task[] = [
  ['Dark', '#ffffff'],
  ['Light', '#111540'],
].map(([theme, ink]) => ({
  path: `assets/logo/motion${theme}.png`,
  make: async (path) => writeFileSync(path, await motionLogo(ink!)),
}))

/** What the chat offers before anybody has written a word. */
const suggestions = [
  [
    'background',
    'New background|Neuer Hintergrund|Nouveau décor|Fondo nuevo|Nuovo sfondo|Fundo novo',
    'Replace the background with a sunny beach',
  ],
  [
    'light',
    'Golden light|Goldenes Licht|Lumière dorée|Luz dorada|Luce dorata|Luz dourada',
    'Give the picture warm golden hour light',
  ],
  [
    'painting',
    'Make it a painting|Als Gemälde|En peinture|Como un cuadro|Come un dipinto|Como uma pintura',
    'Turn the picture into an oil painting',
  ],
  [
    'sharpen',
    'Sharper, please|Bitte schärfer|Plus net|Más nítido|Più nitido|Mais nítido',
    'Enhance the picture and make it sharper',
  ],
  [
    'noir',
    'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
    'Make it film noir, black and white with hard light',
  ],
  [
    'sky',
    'Dramatic sky|Dramatischer Himmel|Ciel spectaculaire|Cielo dramático|Cielo drammatico|Céu dramático',
    'Replace the sky with a dramatic sunset',
  ],
  [
    'comic',
    'Comic style|Comic-Stil|Style BD|Estilo cómic|Stile fumetto|Estilo quadrinhos',
    'Turn it into a comic with bold ink lines',
  ],
  [
    'neon',
    'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
    'Put the scene into neon light at night',
  ],
] as const

const chat: Task = {
  path: 'packages/funnel_aichat/assets/suggestions.json',
  make: async (path) =>
    writeJson(path, { suggestions: suggestions.map(([id, label, prompt]) => ({ id, label: texts(label), prompt })) }),
}

export const pictures: Task[] = [
  ...ages,
  picture('packages/funnel_avatars/assets/emotions.jpg', moodBoard),
  ...onboarding,
  ...collageApp,
  ...logos,
  chat,
  picture(
    'packages/gui_collage/assets/collage/photo.jpg',
    () => scenery({ place: 'mountains', time: 'day', seed: 9 }, 900, 900),
    78,
  ),
  picture('assets/splash/splash.png', () =>
    drawn(
      360,
      780,
      '<defs><radialGradient id="g" cx=".5" cy=".5" r=".75"><stop stop-color="#1b2350"/><stop offset="1" stop-color="#080d24"/></radialGradient></defs><rect width="360" height="780" fill="url(#g)"/>',
    ),
  ),
]
