import { writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { texts, writeJson } from '../catalogue'
import { childOf, flow, portrait, versions } from '../edited'
import { film } from '../film'
import { fine, photographed } from '../filmed'
import { scenery } from '../grounds'
import { generated, type Model, posed, triedOn } from '../people'
import { changedBy, drawn, type Plate, save, stacked } from '../plate'
import type { Task } from '../task'
import { layerAt } from './home/kit'

const picture = (path: string, make: () => Promise<Plate>, quality?: number): Task => ({
  path,
  make: async (target) => save(await make(), target, quality),
})

/** The same person at all the ages that the buttons of the age changer offer. */
const ages = { young: 20, adult: 45, old: 65, elder: 85 }
const button = { width: 240, height: 240 }
const agesOfAll: Task[] = [
  picture('packages/funnel_avatars/assets/agechanger/kid.png', () => childOf(['finn'], button)),
  ...Object.entries(ages).map(([name, years]) =>
    picture(`packages/funnel_avatars/assets/agechanger/${name}.png`, async () => {
      const photo = await photographed({ who: 'finn', face: 0.5, y: 0.46 }, fine(button))
      return (await versions(button, photo, flow('agechanger', `${years} years old`)))[1]!
    }),
  ),
]

/** Tall pictures for the first minutes with the app. */
const hero = { width: 480, height: 640 }
const heroes: Record<string, () => Promise<Plate>> = {
  editor1: () => posed('samira', 'selfie', { ...hero, face: 0.4, colours: ['#ffd3a8', '#f0745c'], form: 'disc' }),
  editor2: () => posed('luis', 'selfie', { ...hero, face: 0.4, colours: ['#b9e6e0', '#2a8c96'], form: 'arch' }),
  editor3: () => posed('zoe', 'selfie', { ...hero, face: 0.4, colours: ['#dccbff', '#7456d6'], form: 'rays' }),
  avatar2: () => portrait('samira', 'comic', hero),
  avatar3: () => portrait('luis', 'on film, space with stars', hero),
  beauty2: async () => triedOn(await photographed({ who: 'leyla', face: 0.6 }, hero), 'makeup/evening'),
  beauty3: async () =>
    triedOn(await photographed({ who: 'zoe', face: 0.6 }, hero), 'makeup/golden-eyes', 'makeup/red-lips'),
}
const onboarding: Task[] = Object.entries(heroes).map(([name, make]) =>
  picture(`assets/onboarding/hero/${name}.png`, make),
)

const friends: readonly (readonly [Model, readonly [string, string]])[] = [
  ...([
    ['leyla', ['#ffd9b0', '#f08a5d']],
    ['finn', ['#cfe3f7', '#4f80c0']],
    ['samira', ['#dccbff', '#7d60d0']],
    ['marco', ['#ffe3c9', '#e6a2a0']],
  ] as const),
  ...([
    ['luis', ['#f7e6a8', '#d99a3a']],
    ['zoe', ['#bfe6e0', '#3f9aa0']],
    ['anjali', ['#d8f0c8', '#7ab060']],
    ['ella', ['#ffe0e8', '#d87a98']],
  ] as const),
]
const tiles = (width: number, height: number) =>
  Promise.all(friends.map(([who, colours]) => posed(who, 'selfie', { width, height, colours, face: 0.46 })))

/** Four of the moods that the app gives to one face, out of the sheet with all of them. */
async function moodBoard(): Promise<Plate> {
  const photo = await photographed({ who: 'anjali', face: 0.42 }, { width: 900, height: 1200 })
  const sheet = await generated({ parameters: { flow_id: 'emotions' }, inputs: { image: photo } })
  const [width, height, gap] = [680, 800, 8]
  const [w, h] = [(width - gap) / 2, (height - gap) / 2]
  const [side, margin] = [sheet.width / 3, sheet.width / 40]
  const tiles = await Promise.all(
    [0, 2, 3, 4].map((place) => {
      const [column, row] = [place % 3, Math.floor(place / 3)]
      const part = { left: column * side + margin, top: row * side + margin, width: side - margin * 2 }
      const [left, top, whole] = [part.left, part.top, part.width].map(Math.round) as [number, number, number]
      return changedBy(sheet, (image) => image.extract({ left, top, width: whole, height: whole }).resize(w, h))
    }),
  )
  return stacked(
    await drawn(width, height, `<rect width="${width}" height="${height}" fill="#fff"/>`),
    tiles.map((tile, index) => layerAt(tile, (index % 2) * (w + gap), (index >> 1) * (h + gap))),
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
      layerAt(tile, Math.round(gap + (index % 4) * (w + gap)), Math.round(gap + (index >> 2) * (h + gap))),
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
            return layerAt(part, x, Math.max(0, y))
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
  ...agesOfAll,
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
