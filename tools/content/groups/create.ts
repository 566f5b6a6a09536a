import type { Look } from '@server/generator/looks/looks'
import { as } from '../cast'
import { sectionOf, texts, updatedAt, writeJson } from '../catalogue'
import { scenery, type View } from '../grounds'
import { styled } from '../looks'
import type { Changes } from '../people/person'
import { portraitCamera } from '../people/portrait'
import { changedBy, type Plate, save } from '../plate'
import { pictured } from '../scene'
import type { Task } from '../task'

const stylesRoot = 'packages/funnel_aicreate/assets/imgen/styles/'
const ideasRoot = 'packages/funnel_aicreate/assets/imgen/inspirations/'

interface Style {
  name: string
  /** Goes behind the person's own words. */
  prompt: string
  look?: Look
}

/** The first one stands for no style at all, but its words are sent too: they are empty. */
export const styles: Record<string, Style> = {
  none: { name: 'No style|Kein Stil|Sans style|Sin estilo|Nessuno stile|Sem estilo', prompt: '' },
  cinema: { name: 'Cinema|Kino|Cinéma|Cine|Cinema|Cinema', prompt: 'cinematic film still', look: 'cinema' },
  golden: {
    name: 'Golden hour|Goldene Stunde|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
    prompt: 'in warm golden hour light',
    look: 'golden',
  },
  oil: { name: 'Oil painting|Ölgemälde|Peinture à l’huile|Óleo|Olio|Óleo', prompt: 'as an oil painting', look: 'oil' },
  watercolour: {
    name: 'Watercolour|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
    prompt: 'as a watercolour',
    look: 'watercolour',
  },
  sketch: { name: 'Pencil|Bleistift|Crayon|Lápiz|Matita|Lápis', prompt: 'as a pencil sketch', look: 'sketch' },
  comic: { name: 'Comic|Comic|BD|Cómic|Fumetto|Quadrinhos', prompt: 'as a comic', look: 'comic' },
  anime: { name: 'Anime|Anime|Anime|Anime|Anime|Anime', prompt: 'in anime style', look: 'anime' },
  pop: { name: 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art', prompt: 'as pop art', look: 'pop' },
  pixel: {
    name: 'Pixel art|Pixelkunst|Pixel art|Píxel art|Pixel art|Pixel art',
    prompt: 'as pixel art',
    look: 'pixel',
  },
  neon: { name: 'Neon|Neon|Néon|Neón|Neon|Neon', prompt: 'in neon light', look: 'neon' },
  noir: {
    name: 'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
    prompt: 'in film noir black and white',
    look: 'noir',
  },
  vintage: { name: 'Vintage|Vintage|Vintage|Vintage|Vintage|Vintage', prompt: 'as a vintage photo', look: 'vintage' },
  dream: { name: 'Dream|Traum|Rêve|Sueño|Sogno|Sonho', prompt: 'as a soft dream', look: 'dream' },
  frost: { name: 'Frost|Frost|Givre|Escarcha|Gelo|Geada', prompt: 'in cold frost light', look: 'frost' },
  toy: {
    name: 'Toy world|Spielzeug|Jouets|Juguetes|Giocattoli|Brinquedos',
    prompt: 'as a miniature toy world',
    look: 'toy',
  },
}

interface Idea {
  prompt: string
  view?: View
  someone?: [Parameters<typeof as>[0], Changes]
  colours?: readonly [string, string]
  style?: keyof typeof styles
  ratio?: number
  /** What would move if it were a film. */
  moves?: string
}

export const ideas: Record<string, Idea> = {
  lake: {
    prompt: 'A quiet mountain lake at dawn, flowers on the shore',
    view: { place: 'mountains', time: 'dawn', seed: 33 },
    ratio: 0.75,
    moves: 'Mist drifts over a mountain lake at dawn',
  },
  neoncity: {
    prompt: 'A big city at night, endless street between towers of light',
    view: { place: 'city', time: 'night', seed: 21 },
    style: 'neon',
    ratio: 0.75,
    moves: 'A fast drive through a neon city at night',
  },
  planet: {
    prompt: 'A giant planet with a purple nebula, seen from space',
    view: { place: 'space', seed: 9 },
    ratio: 1,
    moves: 'A slow flight past a giant planet',
  },
  poppies: {
    prompt: 'A meadow full of poppies under a summer sky',
    view: { place: 'meadow', time: 'day', seed: 14 },
    style: 'oil',
    ratio: 1,
    moves: 'Wind runs through a meadow full of flowers',
  },
  dunes: {
    prompt: 'Desert dunes in the last light of the day',
    view: { place: 'desert', time: 'sunset', seed: 12 },
    ratio: 0.75,
    moves: 'Sand drifts over desert dunes at sunset',
  },
  queen: {
    prompt: 'A queen of the forest with a silver crown',
    someone: ['priya', { costume: 'queen', clothes: ['#1f6b45', '#d9c2e8'] }],
    view: { place: 'forest', time: 'dawn', seed: 7 },
    ratio: 0.75,
  },
  storm: {
    prompt: 'The open sea in the evening, waves of dark blue',
    view: { place: 'sea', time: 'dusk', seed: 14 },
    ratio: 1.33,
    moves: 'Waves roll over the open sea in the evening',
  },
  winter: {
    prompt: 'Snowy mountains with lonely fir trees',
    view: { place: 'snow', time: 'day', seed: 21 },
    style: 'watercolour',
    ratio: 0.75,
    moves: 'Snow falls on lonely fir trees',
  },
  captain: {
    prompt: 'A pirate captain on her ship at sunset, comic',
    someone: ['maya', { costume: 'pirate', clothes: ['#7a1f25', '#fff'] }],
    view: { place: 'sea', time: 'sunset', seed: 3 },
    style: 'comic',
    ratio: 1,
  },
  canyon: {
    prompt: 'A red canyon under a wide blue sky',
    view: { place: 'canyon', time: 'day', seed: 16 },
    ratio: 1,
    moves: 'An eagle’s flight through a red canyon',
  },
  moonwalk: {
    prompt: 'The surface of the moon with the earth above',
    view: { place: 'moon', time: 'night', seed: 6 },
    ratio: 0.75,
    moves: 'First steps on the surface of the moon',
  },
  arcade: {
    prompt: 'Green hills in the style of an old game',
    view: { place: 'hills', time: 'day', seed: 25 },
    style: 'pixel',
    ratio: 1,
  },
  astronaut: {
    prompt: 'Portrait of an astronaut between the stars',
    someone: ['yuki', { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] }],
    view: { place: 'space', seed: 12 },
    ratio: 0.75,
  },
  rainy: {
    prompt: 'A rainy street at dusk in black and white',
    view: { place: 'city', time: 'dusk', weather: 'rain', seed: 31 },
    style: 'noir',
    ratio: 0.75,
    moves: 'Rain falls on a street at dusk',
  },
  coast: {
    prompt: 'A green coast above a turquoise sea',
    view: { place: 'coast', time: 'day', seed: 18 },
    ratio: 1,
    moves: 'Waves break on a green coast',
  },
  wizard: {
    prompt: 'An old wizard with a long white beard, oil painting',
    someone: ['emil', { costume: 'wizard', clothes: ['#34308a', '#d9d2f0'], beard: 'long' }],
    view: { place: 'forest', time: 'night', seed: 6 },
    style: 'oil',
    ratio: 0.75,
  },
  fog: {
    prompt: 'A deep forest in the morning fog',
    view: { place: 'forest', time: 'dawn', weather: 'fog', seed: 15 },
    ratio: 1,
    moves: 'Fog moves between the trees of a forest',
  },
  toytown: {
    prompt: 'A little town of toys in bright daylight',
    view: { place: 'city', time: 'day', seed: 44 },
    style: 'toy',
    ratio: 1,
  },
}

async function drawIdea({ view, someone, colours = ['#ffe3c0', '#8a6a9a'], style, ratio = 1 }: Idea): Promise<Plate> {
  const height = ratio < 1 ? 480 : 400
  const width = Math.round(height * ratio)
  const plate = someone
    ? await pictured(as(someone[0], { turn: { yaw: 8, pitch: 1, roll: -2 }, ...someone[1] }), {
        width,
        height,
        colours,
        view,
        camera: portraitCamera(0.88, [0, 2.5, 0]),
      })
    : await scenery(view!, width, height)
  const look = style && styles[style]!.look
  return look ? styled(plate, look) : plate
}

const samples: Task[] = Object.entries(styles).map(([key, { look }]) => ({
  path: `${stylesRoot}${key}.webp`,
  make: async (path) => {
    const side = 400
    const plate = await pictured(as('lena', { turn: { yaw: 8, pitch: 1, roll: -3 } }), {
      width: side,
      height: side,
      colours: ['#d8f0ff', '#4a9ad0'],
      view: { place: 'meadow', time: 'day', seed: 14 },
      soft: 1,
      camera: portraitCamera(1, [0, 1.5, 0]),
    })
    // "No style" is the plain picture, held back a little: it is no choice of its own.
    const drawn = look
      ? await styled(plate, look)
      : await changedBy(plate, (image) => image.modulate({ saturation: 0.55 }).linear(0.82, 36))
    await save(await changedBy(drawn, (image) => image.resize(240)), path, 76)
  },
}))

const english = (name: string) => name.split('|')[0]!

export const create: Task[] = [
  ...samples,
  ...Object.entries(ideas).map(
    ([key, idea]): Task => ({
      path: `${ideasRoot}${key}.webp`,
      make: async (path) => save(await drawIdea(idea), path, 76),
    }),
  ),
  {
    path: `${stylesRoot}config.json`,
    make: async (path) =>
      writeJson(path, {
        updatedAt,
        styles: sectionOf({
          title: 'Styles|Stile|Styles|Estilos|Stili|Estilos',
          cards: Object.fromEntries(
            Object.entries(styles).map(([key, { name, prompt }]) => [
              `${key}.webp`,
              { name: texts(name), prompt: { en: prompt } },
            ]),
          ),
        }),
      }),
  },
  {
    path: `${ideasRoot}config.json`,
    make: async (path) =>
      writeJson(path, {
        updatedAt,
        ideas: sectionOf({
          title: 'Inspirations|Inspirationen|Inspirations|Inspiraciones|Ispirazioni|Inspirações',
          subtitle:
            'Tap one and make it yours|Tippe auf eine und mach sie zu deiner|Touchez-en une et faites-la vôtre|Toca una y hazla tuya|Toccane una e falla tua|Toque em uma e deixe-a com a sua cara',
          cards: Object.fromEntries(
            Object.entries(ideas).map(([key, { prompt, style, ratio = 1 }]) => [
              `${key}.webp`,
              {
                aspectRatio: ratio,
                prompt: { en: prompt },
                style: { default: style ? english(styles[style]!.name) : '-' },
              },
            ]),
          ),
        }),
      }),
  },
]
