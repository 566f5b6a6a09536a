/*
 * Builds the video styles of the filter page: one short film for each look, and the JSON catalogue
 * that lists them. Both are drawn from the one table of shelves, so a look's key there becomes its
 * file name, its card and the look that is laid over its film. Nothing is filmed when the module
 * loads; the exported tasks hold functions that do the work once somebody calls them. The
 * catalogue only names the films by path and does not wait for them.
 */
import type { Look } from '@server/generator/looks/looks'
import { type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { danced } from '../dancers'
import { card } from '../film'
import { filmed, fine, inLook, photographed } from '../filmed'
import type { Model } from '../people'
import type { Task } from '../task'

/**
 * 320 by 426 is about 0.751, which fits the aspectRatio of 0.75 that the catalogue gives every
 * card; change the two together.
 */
const size = { width: 320, height: 426 }
/**
 * Used twice: in front of each film's path when it is made, and as the catalogue's root, under
 * which the cards name their films as `videos/...`.
 */
const root = 'packages/funnel_aivideofilter/assets/styles/'

/**
 * One of `selfie` and `dancer` has to be set. If both are, the dancer wins, and without a dancer
 * the selfie is taken for granted. `name` holds six texts parted by `|`, in the same order of
 * languages as the titles of the shelves.
 */
interface Filter {
  name: string
  prompt: string
  /** Somebody who films their own face, or dances before the camera. */
  selfie?: Model
  dancer?: Model
}

/**
 * A look belongs on one shelf only. On two, it would give two tasks that write the same file, and
 * filterNamed would answer with the first shelf's entry for both cards. The order of shelves and
 * looks here is the order in which tasks and cards are built.
 */
const shelves: Record<string, { title: string; subtitle: string; filters: Partial<Record<Look, Filter>> }> = {
  painted: {
    title: 'Painted worlds|Gemalte Welten|Mondes peints|Mundos pintados|Mondi dipinti|Mundos pintados',
    subtitle:
      'Every frame by hand|Jedes Bild von Hand|Chaque image à la main|Cada fotograma a mano|Ogni fotogramma a mano|Cada quadro à mão',
    filters: {
      watercolour: {
        name: 'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
        prompt: 'Turn the video into a watercolour',
        selfie: 'anjali',
      },
      comic: {
        name: 'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos',
        prompt: 'Turn the video into a comic',
        selfie: 'luis',
      },
      oil: {
        name: 'Oil painting|Ölgemälde|Peinture à l’huile|Pintura al óleo|Pittura a olio|Pintura a óleo',
        prompt: 'Turn the video into an oil painting',
        selfie: 'ella',
      },
      sketch: {
        name: 'Pencil sketch|Bleistift|Crayon|A lápiz|A matita|A lápis',
        prompt: 'Turn the video into a pencil sketch',
        selfie: 'samira',
      },
      anime: {
        name: 'Anime|Anime|Anime|Anime|Anime|Anime',
        prompt: 'Turn the video into an anime',
        selfie: 'finn',
      },
      pop: {
        name: 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art',
        prompt: 'Turn the video into pop-art',
        selfie: 'nora',
      },
    },
  },
  cinema: {
    title: 'At the movies|Wie im Kino|Comme au cinéma|Como en el cine|Come al cinema|Como no cinema',
    subtitle:
      'A new light for your video|Neues Licht für dein Video|Une nouvelle lumière pour votre vidéo|Una nueva luz para tu vídeo|Una nuova luce per il tuo video|Uma nova luz para seu vídeo',
    filters: {
      noir: {
        name: 'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
        prompt: 'Turn the video into noir, black-and-white',
        selfie: 'leyla',
      },
      cinema: {
        name: 'Blockbuster|Blockbuster|Superproduction|Superproducción|Kolossal|Superprodução',
        prompt: 'Make the video cinematic',
        dancer: 'marco',
      },
      golden: {
        name: 'Golden hour|Goldene Stunde|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
        prompt: 'Show the video in warm golden-hour colours',
        dancer: 'anjali',
      },
      vintage: {
        name: 'Home movie|Super-8|Film de famille|Película casera|Filmino|Filme caseiro',
        prompt: 'Make the video vintage',
        dancer: 'finn',
      },
      dream: {
        name: 'Daydream|Tagtraum|Rêverie|Ensueño|Sogno|Devaneio',
        prompt: 'Make the video a soft dream',
        selfie: 'zoe',
      },
    },
  },
  playful: {
    title: 'Just for fun|Nur zum Spaß|Juste pour rire|Solo por diversión|Solo per divertimento|Só por diversão',
    subtitle:
      'Made to be shared|Gemacht zum Teilen|Fait pour être partagé|Hecho para compartir|Fatto per essere condiviso|Feito para compartilhar',
    filters: {
      neon: {
        name: 'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
        prompt: 'Turn the video into neon',
        selfie: 'marco',
      },
      pixel: {
        name: 'Arcade|Spielhalle|Arcade|Arcade|Sala giochi|Fliperama',
        prompt: 'Turn the video into pixel art',
        selfie: 'leyla',
      },
      toy: {
        name: 'Toy town|Spielzeugwelt|Monde de jouets|Mundo de juguete|Mondo giocattolo|Mundo de brinquedo',
        prompt: 'Make the video look like a miniature',
        selfie: 'luis',
      },
      frost: {
        name: 'Ice age|Eiszeit|Âge de glace|Era de hielo|Era glaciale|Era do gelo',
        prompt: 'Make the video cold and frosty',
        dancer: 'nora',
      },
      vivid: {
        name: 'Full color|Volle Farbe|Pleine couleur|A todo color|Tutto colore|Cor total',
        prompt: 'Make the video vivid',
        dancer: 'ella',
      },
    },
  },
}

/**
 * Handed to card for all of the films alike, so a change here touches each look.
 */
const clip = { seconds: 3, poster: 0.58, quality: 0.1 }

const clips: Task[] = Object.values(shelves).flatMap(({ filters }) =>
  Object.entries(filters).map(
    ([look, { selfie, dancer }]): Task => ({
      path: `${root}videos/${look}.mp4`,
      // People are photographed and filmed in here rather than while the list is built, so
      // importing this module stays cheap.
      make: async (path) => {
        // A dancer comes as a finished film. A selfie is first a photo at the finer size, which is
        // then set in motion with a short instruction.
        const film = dancer
          ? await danced(dancer, size)
          : await filmed([await photographed({ who: selfie! }, fine(size))], 'The person nods', size)
        // Object.entries gives its keys as plain strings, hence the cast; the type of the shelves
        // has already made sure that they are looks.
        await card(path, clip, inLook(film, look as Look))
      },
    }),
  ),
)

/** What a look is called, what it asks for, and what it costs. */
export function filterNamed(look: Look) {
  // A shelf without this look adds an empty list, which flatMap drops, so what remains is the one
  // entry that was found. For `oil` the shelves give [oil], [] and [], and [0] is the oil
  // painting. A look on no shelf leaves nothing to take apart, and the call throws.
  const { name, prompt } = Object.values(shelves).flatMap(({ filters }) => filters[look] ?? [])[0]!
  return { name: texts(name), prompt: { en: prompt }, model: 'gemini-omni', creditPerSec: 10 }
}

/**
 * A function, so that the lists are put together when the JSON is written. Each card gets its
 * texts, prompt and price from filterNamed, the same source that other callers use, and so cannot
 * drift from them.
 */
const catalogue = () => ({
  updatedAt,
  input: { type: 'video', trim: true, maxSec: 10 },
  lists: {
    styles: {
      root,
      sections: sectionsOf(
        Object.fromEntries(
          Object.entries(shelves).map(([shelf, { title, subtitle, filters }]): [string, Section] => [
            shelf,
            {
              title,
              subtitle,
              cards: Object.fromEntries(
                Object.keys(filters).map((look) => [
                  `videos/${look}.mp4`,
                  { aspectRatio: 0.75, ...filterNamed(look as Look), inputType: 'video' },
                ]),
              ),
            },
          ]),
        ),
      ),
    },
  },
})

/**
 * The catalogue is a task like the films and can be made without them.
 */
export const filters: Task[] = [
  ...clips,
  { path: 'assets/rfw/aivideofilter.content.json', make: async (path) => writeJson(path, catalogue()) },
]
