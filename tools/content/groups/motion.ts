/*
 * Makes the example clips of the motion templates, the opening clips of the motion features, the
 * parallax clips, and the JSON catalogue that arranges the cards. The shelves feed both sides: a
 * motion's key names its clip and its card, and its prompt goes into the film as well as into the
 * step stored with the card. Clips are first described as a `Film` and then written by `card` or
 * `loop`. All of it hangs on tasks, so photos are loaded and films made only when a `make` runs;
 * the catalogue refers to clips by path and does not check that they exist.
 */
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { readWish } from '@server/generator/words/wish'
import { filmStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { card, loop } from '../film'
import { type Film, filmed, fine, inLook, photographed, type Sitter } from '../filmed'
import { plateFrom } from '../grounds'
import { behind } from '../scene'
import type { Task } from '../task'
import { ideas } from './create'
import { filterNamed } from './filters'
import { type Motion, root, type Shelf, shelves, size } from './motion/motions'

/**
 * Picks one of three ways to film a motion. A `place` wins and makes `people` irrelevant;
 * otherwise each person becomes a photo, in the order given, since `Promise.all` keeps it. With
 * neither, `filmed` gets an empty list, so a motion needs one of the two.
 */
async function example({ people = [], place, prompt }: Motion, { photos }: Shelf): Promise<Film> {
  if (place) return filmed([await behind({ ...size, ...place })], prompt, size)
  const pictures = await Promise.all(people.map((one) => photographed(one, fine(size))))
  if (photos !== 'face2') return filmed(pictures, prompt, size)
  // Shelves for two people are filmed square: the width stands for both sides, 320 by 320 instead
  // of 320 by 426. This has to agree with the `aspectRatio` of 1 that the catalogue gives the same
  // cards.
  return filmed(pictures, prompt, { width: size.width, height: size.width }, { together: true })
}

/**
 * Shared by the clips here, which override single values after spreading it. Whoever changes
 * `seconds` must also change the 5 in `hero_words`, which turns shares into seconds by itself.
 */
const clip = { seconds: 5, fps: 16, quality: 0.11 }

const clips: Task[] = Object.values(shelves).flatMap((shelf) =>
  Object.entries(shelf.motions).map(
    ([key, motion]): Task => ({
      path: `${root}videos/${key}.mp4`,
      // The shelf is not part of the path, so a motion's key must be unique across all shelves, or
      // two tasks would write the same file. `??` fills in 0.5 only where no poster is given; a
      // poster of 0 would be kept.
      make: async (path) => card(path, { ...clip, poster: motion.poster ?? 0.5 }, await example(motion, shelf)),
    }),
  ),
)

/**
 * 480 / 300 = 1.6, the `aspectRatio` of the hero cards in the catalogue. The two have to change
 * together.
 */
const wide = { width: 480, height: 300 }
const wideFilm = async (people: readonly Sitter[], prompt: string, wishes?: Parameters<typeof filmed>[3]) =>
  filmed(await Promise.all(people.map((one) => photographed(one, fine(wide)))), prompt, wide, wishes)

/** One clip for each way into the motion features. */
const heroes: Record<string, () => Promise<Film>> = {
  // Each entry is a function, so defining the table loads no photo; the film is made when its task
  // calls it. The keys become file names that the catalogue spells out by hand, so renaming one
  // means changing its cards too.
  hero_alive: () => wideFilm([{ who: 'samira', face: 0.2, x: 0.42 }], 'The person laughs'),
  // This one has no photo: the sentence is read, planned and turned into a stage, and the frames
  // are drawn from that. The plan and the stage are made once, outside `moment`, so that all
  // frames come from the same scene and only the time differs.
  hero_words: async () => {
    const plan = planScene(readWish('Waves at the beach at sunset'))
    const stage = stageOf(plan)
    // The same `plan.seed` goes into the finish of every frame, so that the finish does not get a
    // new seed from one frame to the next.
    const moment = async (seconds: number) =>
      plateFrom(finished(await stage.frame(wide.width, wide.height, seconds), plan.seed, { grainy: 0 }))
    // A film is asked for a share of its length, while the stage wants seconds: a share of 0.3
    // becomes 0.3 * 5 = 1.5 seconds.
    return (share) => moment(share * 5)
  },
  // Two pictures of the same person go into one film, the outdoor one first. Their order matters:
  // the catalogue presents this clip as going from a first to a last frame.
  hero_picture: () =>
    wideFilm(
      [
        { who: 'finn', pose: 'outdoors', face: 0.1, y: 0.3 },
        { who: 'finn', face: 0.2 },
      ],
      'The camera comes closer',
    ),
  // The camera path is given directly as a wish here, not described in the sentence.
  hero_depth: () => wideFilm([{ who: 'luis', pose: 'outdoors', face: 0.1 }], '', { move: 'circle' }),
  // The film is made in the ordinary way first, and `inLook` then wraps it.
  hero_looks: async () => inLook(await wideFilm([{ who: 'ella', y: 0.5 }], 'The person nods'), 'oil'),
}

/**
 * The parallax clips go to another package than the rest, so `root` does not apply to them.
 */
const parallax = 'packages/gui_parallax/assets/parallax/videos/'
/**
 * Each word is used twice, as the `move` handed to `filmed` and as the file name, so a new entry
 * must be a move that `filmed` knows.
 */
const moves = [
  ...['up_down', 'down_up', 'left_to_right', 'right_to_left', 'zoom_in', 'zoom_out'],
  ...['shake_side', 'shake_up', 'circle', 'circle_in', 'circle_out'],
]

const openings: Task[] = [
  ...Object.entries(heroes).map(
    ([key, make]): Task => ({
      path: `${root}videos/${key}.mp4`,
      make: async (path) => card(path, { ...clip, poster: 0.3 }, await make()),
    }),
  ),
  ...moves.map(
    (move): Task => ({
      path: `${parallax}${move}.mp4`,
      make: async (path) => {
        const square = { width: 360, height: 360 }
        // All moves use the same sitter and framing, so the clips differ in the movement alone.
        const ella: Sitter = { who: 'ella', pose: 'outdoors', wears: ['clothes/yellow'], face: 0.13, y: 0.26 }
        const photo = await photographed(ella, fine(square))
        const film = await filmed([photo], '', square, { move })
        // `seconds` comes after the spread and so replaces the 5 with 4: at 16 frames a second
        // that is 64 frames instead of 80. These clips are written by `loop`, not by `card` like
        // the others.
        await loop(path, { ...clip, seconds: 4, poster: 0.3 }, film)
      },
    }),
  ),
]

const show = (title: string, subtitle: string, cards: Section['cards']): Section => ({ title, subtitle, cards })
/**
 * The tasks here write nothing to this folder; the catalogue only points to clips in it, for
 * `clipLooks` and for the showcase. A look added to either list therefore needs its clip there and
 * a filter that `filterNamed` can find.
 */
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

/**
 * Puts together three lists. `home` has a row for each shelf, followed by the looks for clips;
 * `showcase` has cards that open a feature through an `action` and carry no steps; `inspirations`
 * offers pictures with a sentence. It is called inside the task, so the tables are read only when
 * the file is written.
 */
function catalogue() {
  // `photos` decides nearly everything about a card. For `face1` it becomes 0.75, `faceAnimate`
  // and no word for `filmStep`; for `face2` it becomes 1, `bodyAnimate` and 'person'; `none`
  // shares the ratio of the first and the feature of the second. The value itself is passed on as
  // `imageType`, so renaming one changes the written file. The row for `clips` is added after
  // these, so a shelf with that key would be replaced by it.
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
  // A list of its own, apart from `clipLooks`: neon, noir, anime and golden are in both,
  // watercolour and comic only here. These cards take just the name from the filter and lead to
  // the feature instead of applying the look.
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

/**
 * One flat list, in which each task has its own path: the clips of the shelves, the openings with
 * the parallax moves, and the catalogue last.
 */
export const motion: Task[] = [
  ...clips,
  ...openings,
  { path: 'assets/rfw/motion.content.json', make: async (path) => writeJson(path, catalogue()) },
]
