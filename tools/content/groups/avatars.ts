import { calm } from '@server/generator/characters/face'
import type { Changes } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import type { Vec } from '@server/generator/render/vector'
import { as } from '../cast'
import { pictureStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { styled } from '../looks'
import { type Plate, save, stacked } from '../plate'
import { pictured, type Setting } from '../scene'
import type { Task } from '../task'

import { root, shelves, size, type Template } from './avatars/shelves'

async function draw(template: Template, colours: readonly [string, string]): Promise<Plate> {
  const { who, changes = {}, look, air } = template
  const setting: Setting = { ...size, colours, ...template.setting }
  const plate = await (who.length === 1
    ? pictured(as(who[0]!, { ...changes, turn: { pitch: 1 } }), {
        camera: portraitCamera(changes.costume || changes.headwear ? 0.9 : 0.98, [
          0,
          changes.costume || changes.headwear ? 2 : 0.5,
          0,
        ]),
        ...setting,
      })
    : pictured(
        who.map((name, index): [ReturnType<typeof as>, Vec] => {
          const side = index ? 1 : -1
          const own: Changes =
            !index && changes.costume === 'king' ? { costume: 'queen', clothes: ['#27418f', '#d9c2e8'] } : changes
          return [
            as(name, { ...own, turn: { yaw: -side * 14, pitch: 0, roll: side * -5 }, mimic: { ...calm, smile: 0.85 } }),
            [side * 9.6, index ? 0 : -2.5, index ? -2 : 3],
          ]
        }),
        { camera: portraitCamera(0.76, [0, 1.5, 0]), ...setting },
      ))
  const aired = air ? await stacked(plate, [air]) : plate
  return look ? styled(aired, look) : aired
}

const pictures: Task[] = Object.entries(shelves).flatMap(([shelf, { colours, templates }]) =>
  Object.entries(templates).map(
    ([key, template], index): Task => ({
      path: `${root}${shelf}_${key}.webp`,
      make: async (path) => save(await draw(template, colours[index % colours.length]!), path, 78),
    }),
  ),
)

const wide = { width: 720, height: 406 }
const heroes: Record<string, { category: string; make(): Promise<Plate> }> = {
  hero_legends: {
    category: 'legends',
    make: () =>
      pictured(
        [
          [
            as('tom', { costume: 'knight', clothes: ['#9aa3ad', '#8e1b2e'], turn: { yaw: 12, pitch: 0, roll: 2 } }),
            [-25, -1, -6],
          ],
          [
            as('ada', { costume: 'queen', clothes: ['#27418f', '#d9c2e8'], turn: { yaw: 0, pitch: 1, roll: 0 } }),
            [0, 0, 4],
          ],
          [
            as('emil', {
              costume: 'wizard',
              clothes: ['#34308a', '#d9d2f0'],
              beard: 'long',
              turn: { yaw: -12, pitch: 0, roll: -2 },
            }),
            [25, -2, -6],
          ],
        ],
        { ...wide, colours: ['#ffdf9a', '#c0552f'], form: 'rays', camera: portraitCamera(0.84, [0, 3.5, 0]) },
      ),
  },
  hero_places: {
    category: 'places',
    make: () =>
      pictured(
        [
          [
            as('maya', { costume: 'lei', clothes: ['#1f8a8f', '#f4c04e'], turn: { yaw: 10, pitch: 0, roll: 4 } }),
            [-13, 0, 0],
          ],
          [
            as('dario', {
              outfit: 'tee',
              clothes: ['#f2b134', '#fff'],
              turn: { yaw: -10, pitch: 0, roll: -4 },
              glasses: { shape: 'shades', colour: '#17181d' },
            }),
            [13, 1, -3],
          ],
        ],
        {
          ...wide,
          colours: ['#d8f0ff', '#4a9ad0'],
          view: { place: 'sea', time: 'day', seed: 7 },
          camera: portraitCamera(0.94, [0, 1, 0]),
        },
      ),
  },
  hero_painted: {
    category: 'painted',
    make: async () => {
      const plate = await pictured(
        [
          [as('ines', { turn: { yaw: 6, pitch: 1, roll: -2 } }), [-14, 0, 0]],
          [as('kofi', { turn: { yaw: -6, pitch: 1, roll: 2 } }), [14, 0, 0]],
        ],
        { ...wide, colours: ['#ffd9b0', '#b8603c'], form: 'disc', camera: portraitCamera(0.96, [0, 0.5, 0]) },
      )
      return styled(plate, 'oil')
    },
  },
  hero_pairs: {
    category: 'pairs',
    make: () =>
      pictured(
        [
          [as('rosa', { turn: { yaw: 12, pitch: 0, roll: 5 } }), [-11, -2, 2]],
          [as('emil', { turn: { yaw: -12, pitch: 0, roll: -4 } }), [11, 0, -2]],
        ],
        {
          ...wide,
          colours: ['#ffe8b8', '#e08a4a'],
          view: { place: 'meadow', time: 'sunset', seed: 3 },
          camera: portraitCamera(0.92, [0, 1, 0]),
        },
      ),
  },
}

const filters = [
  {
    metadata: 'imageType',
    chips: [
      { value: 'face1', title: texts('Just me|Nur ich|Juste moi|Solo yo|Solo io|Só eu') },
      { value: 'face2', title: texts('Two of us|Zu zweit|À deux|Los dos|Noi due|Nós dois') },
    ],
  },
  {
    metadata: 'facestyle',
    chips: [
      { value: 'photo', title: texts('Photos|Fotos|Photos|Fotos|Foto|Fotos') },
      { value: 'costume', title: texts('Costumes|Kostüme|Costumes|Disfraces|Costumi|Fantasias') },
      { value: 'art', title: texts('Art|Kunst|Art|Arte|Arte|Arte') },
    ],
  },
]

const banner = (title: string, subtitle: string, page: string, film: string): Section => ({
  title,
  subtitle,
  cards: { [`assets/home/videos/${film}.mp4`]: { aspectRatio: 1.78, route: { path: `/${page}` } } },
})

function catalogue() {
  const thumbnails = Object.fromEntries(
    Object.entries(shelves).map(([shelf, { title, subtitle, templates }]): [string, Section] => [
      shelf,
      {
        ...{ title, subtitle },
        cards: Object.fromEntries(
          Object.entries(templates).map(([key, { name, who, prompt, style }]) => [
            `${shelf}_${key}.webp`,
            {
              ...{
                aspectRatio: 0.75,
                name: texts(name),
                feature: 'avatar',
                imageType: `face${who.length}`,
                facestyle: style,
                outputRatio: '3:4',
                estimatedSec: 25,
              },
              steps: pictureStep(
                `Portrait of ${who.length > 1 ? 'these two people' : 'this person'} ${prompt}. Keep the face${who.length > 1 ? 's' : ''} unchanged.`,
                who.length,
              ),
            },
          ]),
        ),
      },
    ]),
  )
  return {
    updatedAt,
    lists: {
      thumbnails: { root, sections: sectionsOf(thumbnails) },
      home: {
        root,
        sections: sectionsOf({
          hero: {
            title: 'Avatars|Avatare|Avatars|Avatares|Avatar|Avatares',
            cards: Object.fromEntries(
              Object.entries(heroes).map(([name, { category }]) => [
                `${name}.webp`,
                { aspectRatio: 1.78, route: { path: '/page_init_avatars', params: { category } } },
              ]),
            ),
          },
        }),
      },
      banners: {
        root,
        sections: sectionsOf({
          1: banner(
            'Little figures|Kleine Figuren|Petites figurines|Figuritas|Piccole statuine|Miniaturas',
            'You, small enough for a shelf|Du, klein genug fürs Regal|Vous, assez petit pour une étagère|Tú, en tamaño de estantería|Tu, a misura di mensola|Você, do tamanho da estante',
            'page_init_little_figures',
            'littleFiguresLandscape',
          ),
          3: banner(
            'Face swap|Gesichtertausch|Échange de visages|Cambio de cara|Scambio di volti|Troca de rostos',
            'Into any picture|In jedes Bild|Dans n’importe quelle image|En cualquier imagen|In qualsiasi immagine|Em qualquer imagem',
            'page_faceswap',
            'faceswapLandscape',
          ),
          5: banner(
            'Your future child|Euer Kind|Votre futur enfant|Vuestro futuro hijo|Il vostro futuro figlio|O futuro filho',
            'Two faces, one smile|Zwei Gesichter, ein Lächeln|Deux visages, un sourire|Dos caras, una sonrisa|Due volti, un sorriso|Dois rostos, um sorriso',
            'page_init_child_maker',
            'futureChildLandscape',
          ),
          7: banner(
            'Age changer|Altersreise|Voyage dans l’âge|Cambia de edad|Cambia età|Mude a idade',
            'Meet yourself at eighty|Triff dich mit achtzig|Rencontrez-vous à quatre-vingts ans|Conócete a los ochenta|Incontra te stesso a ottant’anni|Encontre-se aos oitenta',
            'page_init_age_changer',
            'ageChangerLandscape',
          ),
        }),
      },
    },
    filters,
  }
}

export const avatars: Task[] = [
  ...pictures,
  ...Object.entries(heroes).map(
    ([name, { make }]): Task => ({ path: `${root}${name}.webp`, make: async (path) => save(await make(), path, 78) }),
  ),
  { path: 'assets/rfw/avatars.content.json', make: async (path) => writeJson(path, catalogue()) },
]
