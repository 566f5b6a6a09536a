import { calm } from '@server/generator/characters/face'
import type { Changes } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import type { Look } from '@server/generator/looks/looks'
import { smoothStep } from '@/platform/numbers'
import { as, type Name } from '../cast'
import { type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { card, rate } from '../film'
import { styled } from '../looks'
import { masked, type Plate, stacked } from '../plate'
import { behind, group, type Setting, shot } from '../scene'
import type { Task } from '../task'

const size = { width: 320, height: 426 }
const root = 'packages/funnel_aivideofilter/assets/styles/'

interface Filter {
  name: string
  prompt: string
  who: Name
  changes?: Changes
  setting: Partial<Setting> & Pick<Setting, 'colours'>
}

const shelves: Record<string, { title: string; subtitle: string; filters: Partial<Record<Look, Filter>> }> = {
  painted: {
    title: 'Painted worlds|Gemalte Welten|Mondes peints|Mundos pintados|Mondi dipinti|Mundos pintados',
    subtitle:
      'Every frame by hand|Jedes Bild von Hand|Chaque image à la main|Cada fotograma a mano|Ogni fotogramma a mano|Cada quadro à mão',
    filters: {
      watercolour: {
        name: 'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
        prompt: 'Turn the video into a watercolour',
        who: 'yuki',
        setting: { colours: ['#dff3f7', '#6ab0c8'], form: 'hill' },
      },
      comic: {
        name: 'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos',
        prompt: 'Turn the video into a comic',
        who: 'dario',
        setting: { colours: ['#ffe08a', '#ee7a3a'], form: 'rays' },
      },
      oil: {
        name: 'Oil painting|Ölgemälde|Peinture à l’huile|Pintura al óleo|Pittura a olio|Pintura a óleo',
        prompt: 'Turn the video into an oil painting',
        who: 'ines',
        setting: { colours: ['#f6dcc0', '#a8583a'], form: 'arch' },
      },
      sketch: {
        name: 'Pencil sketch|Bleistift|Crayon|A lápiz|A matita|A lápis',
        prompt: 'Turn the video into a pencil sketch',
        who: 'emil',
        setting: { colours: ['#f4f1ea', '#a8a090'], form: 'disc' },
      },
      anime: {
        name: 'Anime|Anime|Anime|Anime|Anime|Anime',
        prompt: 'Turn the video into an anime',
        who: 'lena',
        setting: { colours: ['#ffd9ec', '#d870a8'], form: 'disc' },
      },
      pop: {
        name: 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art',
        prompt: 'Turn the video into pop-art',
        who: 'ada',
        setting: { colours: ['#d8ff9a', '#2fa88a'], form: 'rays' },
      },
    },
  },
  cinema: {
    title: 'At the movies|Wie im Kino|Comme au cinéma|Como en el cine|Come al cinema|Como no cinema',
    subtitle:
      'A new light for your video|Neues Licht für deinen Film|Une nouvelle lumière pour votre film|Una nueva luz para tu vídeo|Una nuova luce per il tuo video|Uma nova luz para seu vídeo',
    filters: {
      noir: {
        name: 'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
        prompt: 'Turn the video into noir, black-and-white',
        who: 'omar',
        changes: {
          outfit: 'suit',
          clothes: ['#3a3a44', '#8e1b2e'],
          headwear: { kind: 'hat', colours: ['#3a3430', '#17151c'] },
        },
        setting: { colours: ['#d8cfc4', '#6a5f58'], view: { place: 'city', time: 'dusk', seed: 9 } },
      },
      cinema: {
        name: 'Blockbuster|Blockbuster|Superproduction|Superproducción|Kolossal|Superprodução',
        prompt: 'Make the video cinematic',
        who: 'priya',
        setting: { colours: ['#ffe0c0', '#4a8a98'], view: { place: 'canyon', time: 'day', seed: 5 } },
      },
      golden: {
        name: 'Golden hour|Goldene Stunde|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
        prompt: 'Show the video in warm golden-hour colours',
        who: 'maya',
        setting: { colours: ['#ffe6b8', '#d89a5a'], view: { place: 'meadow', time: 'day', seed: 8 } },
      },
      vintage: {
        name: 'Home movie|Super-8|Film de famille|Película casera|Filmino|Filme caseiro',
        prompt: 'Make the video vintage',
        who: 'rosa',
        setting: { colours: ['#e6f0d8', '#8aa878'], view: { place: 'hills', time: 'day', seed: 14 } },
      },
      dream: {
        name: 'Daydream|Tagtraum|Rêverie|Ensueño|Sogno|Devaneio',
        prompt: 'Make the video a soft dream',
        who: 'mei',
        setting: { colours: ['#f0dcff', '#b08ad8'], form: 'disc' },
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
        who: 'sam',
        changes: { headwear: { kind: 'headphones', colours: ['#25c0c8', '#f04a9a'] }, glasses: null },
        setting: { colours: ['#e0b8ff', '#5a3fb0'], form: 'rays' },
      },
      pixel: {
        name: 'Arcade|Spielhalle|Arcade|Arcade|Sala giochi|Fliperama',
        prompt: 'Turn the video into pixel art',
        who: 'leo',
        setting: { colours: ['#c8f0ff', '#3f86d8'], form: 'rings' },
      },
      toy: {
        name: 'Toy town|Spielzeugwelt|Monde de jouets|Mundo de juguete|Mondo giocattolo|Mundo de brinquedo',
        prompt: 'Make the video look like a miniature',
        who: 'nia',
        setting: { colours: ['#fff0a8', '#f09a4a'], view: { place: 'hills', time: 'day', seed: 25 } },
      },
      frost: {
        name: 'Ice age|Eiszeit|Âge de glace|Era de hielo|Era glaciale|Era do gelo',
        prompt: 'Make the video cold and frosty',
        who: 'viktor',
        changes: { costume: 'parka', clothes: ['#b8503a', '#e8d8c0'] },
        setting: { colours: ['#e8f0ff', '#8aa0c8'], view: { place: 'snow', time: 'day', seed: 6 } },
      },
      vivid: {
        name: 'Full color|Volle Farbe|Pleine couleur|A todo color|Tutto colore|Cor total',
        prompt: 'Make the video vivid',
        who: 'kofi',
        setting: { colours: ['#ffe0d0', '#d8886a'], view: { place: 'sea', time: 'day', seed: 11 } },
      },
    },
  },
}

/** Someone who looks around, smiles and blinks, over and over. */
async function performance_({ who, changes, setting }: Filter): Promise<(step: number) => Promise<Plate>> {
  const whole: Setting = { ...size, ...setting, camera: portraitCamera(0.95, [0, changes?.headwear ? 2 : 1, 0]) }
  const back = await behind(whole)
  return async (step) => {
    const turn = step * 2 * Math.PI
    const person = as(who, {
      ...changes,
      mimic: {
        ...calm,
        smile: 0.65 + 0.3 * Math.sin(turn),
        blink: Math.max(0, Math.sin(turn * 2 + 0.6)) ** 30,
        brow: 0.3 + 0.3 * Math.sin(turn * 2),
      },
      turn: { yaw: Math.sin(turn) * 17, pitch: 2 + Math.cos(turn * 2) * 2, roll: Math.sin(turn) * 4 },
    })
    return stacked(back, [shot(await group([[person]], Math.sin(turn) * 0.8), whole)])
  }
}

const clips: Task[] = Object.values(shelves).flatMap(({ filters }) =>
  Object.entries(filters).map(
    ([look, filter]): Task => ({
      path: `${root}videos/${look}.mp4`,
      make: async (path) => {
        const seconds = 3
        // The film shows the same movement twice: first as it was taken, then in its new look.
        const steps = (seconds * rate) / 2
        const perform = await performance_(filter)
        const plain: Plate[] = []
        const changed: Plate[] = []
        for (let step = 0; step < steps; step++) {
          plain.push(await perform(step / steps))
          changed.push(await styled(plain[step]!, look as Look))
        }
        await card(path, { seconds, poster: 0.7, quality: 0.1 }, async (share) => {
          const step = Math.round(share * steps * 2) % steps
          const arrives = smoothStep(share, 0.2, 0.36)
          const leaves = smoothStep(share, 0.9, 1)
          if (arrives >= 1 && !leaves) return changed[step]!
          const [from, to] = leaves ? [leaves, 1] : [0, arrives]
          const { width, height } = size
          const mixed = await masked(
            plain[step]!,
            changed[step]!,
            `<rect x="${from * width}" width="${(to - from) * width}" height="${height}" fill="#fff"/>`,
          )
          const edge = (leaves ? from : to) * width
          return edge > 0 && edge < width
            ? stacked(mixed, [`<rect x="${edge - 2}" width="4" height="${height}" fill="#fff"/>`])
            : mixed
        })
      },
    }),
  ),
)

/** What a look is called, what it asks for, and what it costs. */
export function filterNamed(look: Look) {
  const { name, prompt } = Object.values(shelves).flatMap(({ filters }) => filters[look] ?? [])[0]!
  return { name: texts(name), prompt: { en: prompt }, model: 'gemini-omni', creditPerSec: 10 }
}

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

export const filters: Task[] = [
  ...clips,
  { path: 'assets/rfw/aivideofilter.content.json', make: async (path) => writeJson(path, catalogue()) },
]
