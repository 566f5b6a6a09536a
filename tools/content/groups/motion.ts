import { calm } from '@server/generator/characters/face'
import { photoWork } from '@server/generator/newFilms'
import { fromPixels, type Picture, resized } from '@server/generator/pixels/picture'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { frameMaker } from '@server/generator/video/frameWork'
import { readWish } from '@server/generator/words/wish'
import { smoothStep } from '@/platform/numbers'
import { as } from '../cast'
import { filmStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { card, loop } from '../film'
import { plateFrom } from '../grounds'
import { styled } from '../looks'
import { masked, type Plate } from '../plate'
import { behind, pictured, type Setting } from '../scene'
import type { Task } from '../task'
import { ideas } from './create'
import { filterNamed } from './filters'
import { type Motion, openMouthed, root, type Shelf, shelves, size } from './motion/motions'

type Film = (share: number) => Promise<Plate>

const pictureOf = ({ width, height, data }: Plate): Picture => {
  const pixels = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let from = 0, to = 0; to < pixels.length; from += 3, to += 4) pixels.set(data.subarray(from, from + 3), to)
  return fromPixels({ width, height, data: pixels })
}

const photoOf = async (people: Motion['people'], setting: Setting): Promise<Picture> =>
  pictureOf(
    people.length
      ? await pictured(
          people.map(([who, changes]) => [as(who, { mimic: { ...calm, smile: 0.3 }, ...changes })]),
          setting,
        )
      : await behind(setting),
  )

/** The generator's own film of these photos. It must understand the sentence: nobody is promised more than they get. */
async function filmed(
  photos: Picture[],
  prompt: string,
  to: { width: number; height: number },
  wishes: Parameters<typeof photoWork>[2] = {},
): Promise<Film> {
  const { work, missing } = await photoWork(photos, prompt, wishes, Math.min(photos[0]!.width, photos[0]!.height))
  if (missing.length) throw new Error(`The generator does not understand "${prompt}"`)
  const make = frameMaker(work)
  return async (share) =>
    plateFrom(await resized(fromPixels(await make({ seconds: share * work.length })), to.width, to.height))
}

async function example({ people, setting, prompt }: Motion, { photos }: Shelf): Promise<Film> {
  const whole: Setting = { ...size, ...setting }
  if (photos !== 'face2') return filmed([await photoOf(people, whole)], prompt, size)
  const pair = await Promise.all(people.map((one) => photoOf([one], whole)))
  return filmed(pair, prompt, { width: size.width, height: size.width }, { together: true })
}

const clip = { seconds: 5, fps: 16, quality: 0.11 }

const clips: Task[] = Object.values(shelves).flatMap((shelf) =>
  Object.entries(shelf.motions).map(
    ([key, motion]): Task => ({
      path: `${root}videos/${key}.mp4`,
      make: async (path) => card(path, { ...clip, poster: motion.poster ?? 0.5 }, await example(motion, shelf)),
    }),
  ),
)

const wide = { width: 480, height: 300 }
const sea: Setting = { ...wide, colours: ['#ffe6b8', '#6a90c0'], view: { place: 'sea', time: 'sunset', seed: 11 } }
const hills: Setting = { ...wide, colours: ['#ffe6b8', '#6a90c0'], view: { place: 'hills', time: 'day', seed: 14 } }

/** One clip for each way into the motion features. */
const heroes: Record<string, () => Promise<Film>> = {
  hero_alive: async () => filmed([await photoOf([['maya', openMouthed]], hills)], 'The person laughs', wide),
  hero_words: async () => {
    const plan = planScene(readWish('Waves at the beach at sunset'))
    const stage = stageOf(plan)
    const moment = async (seconds: number) =>
      plateFrom(finished(await stage.frame(wide.width, wide.height, seconds), plan.seed, { grainy: 0 }))
    return (share) => moment(share * 5)
  },
  hero_picture: async () =>
    filmed([await photoOf([['ines']], sea), await photoOf([['ines']], hills)], 'The camera comes closer', wide),
  hero_depth: async () => filmed([await photoOf([['kofi']], hills)], '', wide, { move: 'circle' }),
  hero_looks: async () => {
    const film = await filmed([await photoOf([['yuki']], sea)], 'The person smiles', wide)
    return async (share) => {
      const plain = await film(share)
      const edge = wide.width * (smoothStep(share, 0.12, 0.4) - smoothStep(share, 0.76, 0.96))
      if (edge < 1) return plain
      const shape = `<rect width="${edge}" height="${wide.height}" fill="#fff"/>`
      return masked(plain, await styled(plain, 'anime'), shape)
    }
  },
}

const parallax = 'packages/gui_parallax/assets/parallax/videos/'
const moves = [
  ...['up_down', 'down_up', 'left_to_right', 'right_to_left', 'zoom_in', 'zoom_out'],
  ...['shake_side', 'shake_up', 'circle', 'circle_in', 'circle_out'],
]

const openings: Task[] = [
  ...Object.entries(heroes).map(
    ([key, make]): Task => ({
      path: `${root}videos/${key}.mp4`,
      make: async (path) => card(path, { ...clip, poster: 0.5 }, await make()),
    }),
  ),
  ...moves.map(
    (move): Task => ({
      path: `${parallax}${move}.mp4`,
      make: async (path) => {
        const square: Setting = { ...hills, width: 360, height: 360 }
        const film = await filmed([await photoOf([['maya']], square)], '', square, { move })
        await loop(path, { ...clip, seconds: 4, poster: 0.5 }, film)
      },
    }),
  ),
]

const show = (title: string, subtitle: string, cards: Section['cards']): Section => ({ title, subtitle, cards })
const looksFolder = 'packages/funnel_aivideofilter/assets/styles/videos/'

/** Looks for a clip of one's own, among the templates as well. */
const clipLooks: Section = {
  title: 'For your clips|Für deine Clips|Pour vos clips|Para tus clips|Per le tue clip|Para seus clipes',
  subtitle:
    'A new look from start to end|Ein neuer Look von Anfang bis Ende|Un nouveau style du début à la fin|Un nuevo estilo de principio a fin|Un nuovo stile dall’inizio alla fine|Um novo estilo do início ao fim',
  cards: Object.fromEntries(
    (['noir', 'neon', 'golden', 'vintage', 'anime', 'dream'] as const).map((look) => [
      `${looksFolder}${look}.mp4`,
      {
        aspectRatio: 0.75,
        ...filterNamed(look),
        feature: 'aiVideoEdit',
        imageType: 'none',
        inputType: 'video',
        input: { type: 'video', trim: true, maxSec: 10 },
      },
    ]),
  ),
}

/** A banner says which group of rows it follows. */
const banner = (after: string, section: Section) => ({ ...sectionsOf({ it: section }).it, after })

function catalogue() {
  const rows = Object.fromEntries(
    Object.entries(shelves).map(([shelf, { title, subtitle, photos, motions }]): [string, Section] => [
      shelf,
      {
        ...{ title, subtitle },
        cards: Object.fromEntries(
          Object.entries(motions).map(([key, { name, prompt }]) => [
            `videos/${key}.mp4`,
            {
              aspectRatio: photos === 'face2' ? 1 : 0.75,
              name: texts(name),
              feature: photos === 'face1' ? 'faceAnimate' : 'bodyAnimate',
              imageType: photos,
              inputType: 'photo',
              steps: filmStep(prompt, photos === 'face2' ? 'person' : null),
            },
          ]),
        ),
      },
    ]),
  )
  const looks = ['watercolour', 'comic', 'neon', 'noir', 'anime', 'golden'] as const
  return {
    updatedAt,
    lists: {
      home: { root, sections: sectionsOf({ ...rows, clips: clipLooks }) },
      showcase: {
        root,
        sections: {
          ...sectionsOf({
            hero: show(
              'Bring photos to life|Erwecke Fotos zum Leben|Donnez vie à vos photos|Da vida a tus fotos|Dai vita alle foto|Dê vida às fotos',
              'Pick a photo and watch|Foto wählen und staunen|Choisissez une photo et regardez|Elige una foto y mira|Scegli una foto e guarda|Escolha uma foto e veja',
              {
                'videos/hero_alive.mp4': {
                  aspectRatio: 1.6,
                  name: texts(shelves.alive!.title),
                  action: { id: 'seeAll', section: 'alive' },
                },
                'videos/hero_looks.mp4': {
                  aspectRatio: 1.6,
                  name: texts(
                    'AI video filters|KI-Videofilter|Filtres vidéo IA|Filtros de vídeo con IA|Filtri video IA|Filtros de vídeo com IA',
                  ),
                  action: { id: 'aiVideo' },
                },
                'videos/hero_words.mp4': {
                  aspectRatio: 1.6,
                  name: texts(
                    'A video from your words|Ein Video aus deinen Worten|Une vidéo à partir de vos mots|Un vídeo con tus palabras|Un video dalle tue parole|Um vídeo com suas palavras',
                  ),
                  action: { id: 'customMotion' },
                },
                'videos/hero_picture.mp4': {
                  aspectRatio: 1.6,
                  name: texts(
                    'Animate a picture|Animiere ein Bild|Animez une image|Anima una imagen|Anima un’immagine|Anime uma imagem',
                  ),
                  action: { id: 'pictureMotion' },
                },
                'videos/hero_depth.mp4': {
                  aspectRatio: 1.6,
                  name: texts('Parallax|Parallaxe|Parallaxe|Paralaje|Parallasse|Paralaxe'),
                  action: { id: 'parallax' },
                },
              },
            ),
            aiVideo: show(
              'AI video filters|KI-Videofilter|Filtres vidéo IA|Filtros de vídeo con IA|Filtri video IA|Filtros de vídeo com IA',
              'Your video in a new look|Dein Video in neuem Look|Votre vidéo dans un nouveau style|Tu vídeo con otro estilo|Il tuo video in un nuovo stile|Seu vídeo em um novo estilo',
              Object.fromEntries(
                looks.map((look) => [
                  `${looksFolder}${look}.mp4`,
                  { aspectRatio: 0.75, name: filterNamed(look).name, action: { id: 'aiVideo' } },
                ]),
              ),
            ),
          }),
          custom: banner(
            'a',
            show(
              'Describe the motion|Beschreib die Bewegung|Décrivez le mouvement|Describe el movimiento|Descrivi il movimento|Descreva o movimento',
              'Your words become a video|Aus deinen Worten wird ein Video|Vos mots deviennent une vidéo|Tus palabras se vuelven vídeo|Le tue parole diventano un video|Suas palavras viram um vídeo',
              { 'videos/hero_words.mp4': { aspectRatio: 1.6, action: { id: 'customMotion', source: 'btn' } } },
            ),
          ),
          picture: banner(
            'b',
            show(
              'Animate a picture|Animiere ein Bild|Animez une image|Anima una imagen|Anima un’immagine|Anime uma imagem',
              'From a first to a last frame|Vom ersten zum letzten Bild|De la première à la dernière image|De la primera a la última imagen|Dal primo all’ultimo fotogramma|Do primeiro ao último quadro',
              { 'videos/hero_picture.mp4': { aspectRatio: 1.6, action: { id: 'pictureMotion', source: 'vidcard' } } },
            ),
          ),
          depth: banner(
            'c',
            show(
              'Parallax|Parallaxe|Parallaxe|Paralaje|Parallasse|Paralaxe',
              'Your photo gets depth|Dein Foto bekommt Tiefe|Votre photo prend de la profondeur|Tu foto gana profundidad|La tua foto prende profondità|Sua foto ganha profundidade',
              { 'videos/hero_depth.mp4': { aspectRatio: 1.6, action: { id: 'parallax' } } },
            ),
          ),
        },
      },
      inspirations: {
        root: 'packages/funnel_aicreate/assets/imgen/inspirations/',
        sections: sectionsOf({
          ideas: show(
            'Get inspired|Lass dich inspirieren|Trouvez l’inspiration|Inspírate|Lasciati ispirare|Inspire-se',
            'Tap a picture and make it yours|Tippe auf ein Bild und mach es zu deinem|Touchez une image et faites-la vôtre|Toca una imagen y hazla tuya|Tocca un’immagine e falla tua|Toque em uma imagem e deixe-a com a sua cara',
            Object.fromEntries(
              Object.entries(ideas).flatMap(([key, { moves }]) =>
                moves ? [[`${key}.webp`, { prompt: texts(moves) }]] : [],
              ),
            ),
          ),
        }),
      },
    },
  }
}

export const motion: Task[] = [
  ...clips,
  ...openings,
  { path: 'assets/rfw/motion.content.json', make: async (path) => writeJson(path, catalogue()) },
]
