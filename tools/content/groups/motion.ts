import type { Person } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import { smooth, type Vec } from '@server/generator/render/vector'
import { finished } from '@server/generator/scenes/finish'
import { filmStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { card, rate } from '../film'
import { plateFrom, stageOf } from '../grounds'
import { changedBy, type Plate, stacked } from '../plate'
import { behind, group, type Setting, shot } from '../scene'
import type { Task } from '../task'
import { ideas } from './create'

import { type Motion, root, shelves, size } from './motion/motions'

async function played({ setting, at, place }: Motion): Promise<(share: number) => Promise<Plate>> {
  if (place) {
    const stage = stageOf(place)
    // A place moves on and on; the loop fades from its end into its start.
    const moment = async (seconds: number) =>
      plateFrom(finished(await stage.frame(size.width, size.height, seconds), place.seed ?? 5, { grainy: 0 }))
    const { faded } = await import('../plate')
    return async (share) => {
      const now = await moment(share * 3 + 0.8)
      return share > 0.74 ? faded(now, await moment(share * 3 - 2.2), smooth(0.74, 1, share)) : now
    }
  }
  const whole: Setting = { ...size, ...setting! }
  const big: Setting = { ...whole, width: Math.round(size.width * 1.24), height: Math.round(size.height * 1.24) }
  const back = await behind(big)
  return async (share) => {
    const { people, wind, camera = portraitCamera(0.96, [0, 1, 0]), lamps, over } = at!(share * 2 * Math.PI, share)
    // What is far away moves less than the person in front.
    const [dx, dy] = [camera.eye[0] / 46, (camera.eye[1] - 1) / 60]
    const left = Math.round((big.width - size.width) * Math.min(1, Math.max(0, 0.5 + dx * 0.5)))
    const top = Math.round((big.height - size.height) * Math.min(1, Math.max(0, 0.5 - dy * 0.5)))
    const ground = await changedBy(back, (image) => image.extract({ left, top, ...size }))
    return stacked(ground, [
      shot(await group(people as [Person, Vec?][], wind), { ...whole, camera, lamps }),
      ...(over ? [over] : []),
    ])
  }
}

const clips: Task[] = Object.values(shelves).flatMap(({ motions }) =>
  Object.entries(motions).map(
    ([key, motion]): Task => ({
      path: `${root}videos/${key}.mp4`,
      make: async (path) => {
        const frame = await played(motion)
        await card(
          path,
          { seconds: 60 / rate, poster: motion.poster ?? 0.1, quality: motion.place ? 0.12 : 0.1 },
          frame,
        )
      },
    }),
  ),
)

const show = (title: string, subtitle: string, cards: Section['cards']): Section => ({ title, subtitle, cards })
const home = 'assets/home/videos/'

/** A banner says which group of rows it follows. */
const banner = (after: string, section: Section) => ({ ...sectionsOf({ it: section }).it, after })

function catalogue() {
  const rows = Object.fromEntries(
    Object.entries(shelves).map(([shelf, { title, subtitle, motions }]): [string, Section] => [
      shelf,
      {
        ...{ title, subtitle },
        cards: Object.fromEntries(
          Object.entries(motions).map(([key, { name, prompt, photos }]) => [
            `videos/${key}.mp4`,
            {
              aspectRatio: 0.75,
              name: texts(name),
              feature: 'faceAnimate',
              imageType: photos ? `face${photos}` : 'none',
              inputType: 'photo',
              outputRatio: '3:4',
              credit: 60,
              estimatedSec: 40,
              steps: filmStep(prompt, Math.max(1, photos)),
            },
          ]),
        ),
      },
    ]),
  )
  const looks = ['watercolour', 'comic', 'neon', 'noir', 'anime', 'golden']
  return {
    updatedAt,
    lists: {
      home: { root, sections: sectionsOf(rows) },
      showcase: {
        root,
        sections: {
          ...sectionsOf({
            hero: show(
              'Bring photos to life|Erwecke Fotos zum Leben|Donnez vie à vos photos|Da vida a tus fotos|Dai vita alle foto|Dê vida às fotos',
              'Pick a photo and watch|Foto wählen und staunen|Choisissez une photo et regardez|Elige una foto y mira|Scegli una foto e guarda|Escolha uma foto e veja',
              {
                [`${home}parallaxLandscape.mp4`]: { aspectRatio: 1.78, action: { id: 'parallax' } },
                [`${home}ageChangerLandscape.mp4`]: { aspectRatio: 1.78, route: { path: '/page_init_age_changer' } },
                [`${home}ai_edit.mp4`]: { aspectRatio: 1.69, action: { id: 'aiVideo' } },
              },
            ),
            aiVideo: show(
              'AI video filters|KI-Videofilter|Filtres vidéo IA|Filtros de vídeo con IA|Filtri video IA|Filtros de vídeo com IA',
              'Your film in a new look|Dein Film in neuem Look|Votre film dans un nouveau style|Tu vídeo con otro estilo|Il tuo video in un nuovo stile|Seu vídeo em um novo estilo',
              Object.fromEntries(
                looks.map((look) => [
                  `packages/funnel_aivideofilter/assets/styles/videos/${look}.mp4`,
                  { aspectRatio: 0.75, action: { id: 'aiVideo' } },
                ]),
              ),
            ),
          }),
          custom: banner(
            'a',
            show(
              'Describe the motion|Beschreib die Bewegung|Décrivez le mouvement|Describe el movimiento|Descrivi il movimento|Descreva o movimento',
              'Your words become a film|Aus deinen Worten wird ein Film|Vos mots deviennent un film|Tus palabras se vuelven vídeo|Le tue parole diventano un video|Suas palavras viram um vídeo',
              { 'videos/waves.mp4': { aspectRatio: 0.75, action: { id: 'customMotion', source: 'btn' } } },
            ),
          ),
          picture: banner(
            'b',
            show(
              'Animate a picture|Animiere ein Bild|Animez une image|Anima una imagen|Anima un’immagine|Anime uma imagem',
              'From a first to a last frame|Vom ersten zum letzten Bild|De la première à la dernière image|De la primera a la última imagen|Dal primo all’ultimo fotogramma|Do primeiro ao último quadro',
              { 'videos/wind.mp4': { aspectRatio: 0.75, action: { id: 'pictureMotion', source: 'vidcard' } } },
            ),
          ),
          depth: banner(
            'c',
            show(
              'Parallax|Parallaxe|Parallaxe|Paralaje|Parallasse|Paralaxe',
              'Your photo gets depth|Dein Foto bekommt Tiefe|Votre photo prend de la profondeur|Tu foto gana profundidad|La tua foto prende profondità|Sua foto ganha profundidade',
              { [`${home}parallaxPortrait.mp4`]: { aspectRatio: 0.67, action: { id: 'parallax' } } },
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
              Object.entries(ideas)
                .filter(([, { moves }]) => moves)
                .map(([key, { moves }]) => [`${key}.webp`, { prompt: { en: moves } }]),
            ),
          ),
        }),
      },
    },
  }
}

export const motion: Task[] = [
  ...clips,
  { path: 'assets/rfw/motion.content.json', make: async (path) => writeJson(path, catalogue()) },
]
