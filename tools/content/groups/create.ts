/*
 * Makes the pictures and the two config files for the styles and the ideas of the create tool. A
 * style's sample begins with a photo of a model, which gets the style's look. An idea's picture is
 * generated from words alone, with the words of its style added at the end. Both tables are keyed
 * by file name, and the ideas refer to the styles by key, so renaming a style touches its picture,
 * both configs and the ideas that use it.
 */
import type { Look } from '@server/generator/looks/looks'
import { sectionOf, texts, updatedAt, writeJson, writeStyles } from '../catalogue'
import { styled } from '../looks'
import { generated, type Model, photoOf } from '../people'
import { changedBy, save } from '../plate'
import type { Task } from '../task'

/**
 * Both roots are joined directly with a key and an ending, so they need their last slash.
 */
const stylesRoot = 'packages/funnel_aicreate/assets/imgen/styles/'
const ideasRoot = 'packages/funnel_aicreate/assets/imgen/inspirations/'

/**
 * A style has two sides: the prompt is for the generator, while look and who serve the sample
 * picture.
 */
interface Style {
  name: string
  /** Goes behind the person's own words. */
  prompt: string
  /**
   * Left out for a style that changes nothing. The sample is then a paler version of the photo.
   */
  look?: Look
  /** Shows it. */
  who: Model
}

/** The first one stands for no style at all, but its words are sent too: they are empty. */
export const styles: Record<string, Style> = {
  none: { name: 'No style|Kein Stil|Sans style|Sin estilo|Nessuno stile|Sem estilo', prompt: '', who: 'zoe' },
  cinema: {
    name: 'Cinema|Kino|Cinéma|Cine|Cinema|Cinema',
    prompt: 'cinematic film still',
    look: 'cinema',
    who: 'luis',
  },
  golden: {
    name: 'Golden hour|Goldene Stunde|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
    prompt: 'in warm golden hour light',
    look: 'golden',
    who: 'finn',
  },
  oil: {
    name: 'Oil painting|Ölgemälde|Peinture à l’huile|Óleo|Olio|Óleo',
    prompt: 'as an oil painting',
    look: 'oil',
    who: 'samira',
  },
  watercolour: {
    name: 'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
    prompt: 'as a watercolour',
    look: 'watercolour',
    who: 'nora',
  },
  sketch: {
    name: 'Pencil|Bleistift|Crayon|Lápiz|Matita|Lápis',
    prompt: 'as a pencil sketch',
    look: 'sketch',
    who: 'marco',
  },
  comic: { name: 'Comic|Comic|BD|Cómic|Fumetto|Quadrinhos', prompt: 'as a comic', look: 'comic', who: 'leyla' },
  anime: { name: 'Anime|Anime|Anime|Anime|Anime|Anime', prompt: 'in anime style', look: 'anime', who: 'ella' },
  pop: { name: 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art', prompt: 'as pop art', look: 'pop', who: 'anjali' },
  pixel: {
    name: 'Pixel art|Pixelkunst|Pixel art|Píxel art|Pixel art|Pixel art',
    prompt: 'as pixel art',
    look: 'pixel',
    who: 'zoe',
  },
  neon: { name: 'Neon|Neon|Néon|Neón|Neon|Neon', prompt: 'in neon light', look: 'neon', who: 'finn' },
  noir: {
    name: 'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
    prompt: 'noir, black-and-white',
    look: 'noir',
    who: 'luis',
  },
  vintage: {
    name: 'Vintage|Vintage|Vintage|Vintage|Vintage|Vintage',
    prompt: 'as a vintage photo',
    look: 'vintage',
    who: 'nora',
  },
  dream: { name: 'Dream|Traum|Rêve|Sueño|Sogno|Sonho', prompt: 'as a soft dream', look: 'dream', who: 'ella' },
  frost: { name: 'Frost|Frost|Givre|Escarcha|Gelo|Geada', prompt: 'in cold frost light', look: 'frost', who: 'leyla' },
  vivid: {
    name: 'Vivid|Leuchtend|Éclatant|Vivo|Vivido|Vibrante',
    prompt: 'in vivid colours',
    look: 'vivid',
    who: 'samira',
  },
  toy: {
    name: 'Toy world|Spielzeug|Jouets|Juguetes|Giocattoli|Brinquedos',
    prompt: 'as a miniature toy world',
    look: 'toy',
    who: 'marco',
  },
}

/**
 * Describes a picture to be generated. The prompt serves twice: it is sent to the generator and
 * shown in the catalogue.
 */
interface Idea {
  prompt: string
  /**
   * Has to be a key of styles. That record is typed with plain strings as keys, so a misspelt one
   * passes the compiler and fails only when the tasks run.
   */
  style?: keyof typeof styles
  /**
   * Square if left out. This default is written both in drawIdea and in the config, and the two
   * have to agree, or the tile would not fit its picture.
   */
  ratio?: '1:1' | '3:4'
  /** What would happen if it were a film. */
  moves?: string
}

/**
 * The key names the picture and its entry in the config, so it has to work as a file name.
 */
export const ideas: Record<string, Idea> = {
  balloon: {
    prompt: 'A hot-air balloon above green hills at sunset',
    ratio: '3:4',
    moves: 'A hot-air balloon rises above the hills at sunset',
  },
  fox: { prompt: 'A fox in a snowy forest', ratio: '3:4' },
  boat: { prompt: 'A sailing boat on the sea in the morning', moves: 'A sailing boat on the open sea' },
  neoncity: {
    prompt: 'A big city street at night',
    style: 'neon',
    ratio: '3:4',
    moves: 'A drive through a neon city at night',
  },
  poppies: { prompt: 'A meadow full of poppies in summer', style: 'oil', moves: 'Wind in a meadow full of poppies' },
  planet: { prompt: 'A giant planet in a purple nebula', moves: 'A flight past a planet in space' },
  castle: { prompt: 'A castle in the mountains', style: 'watercolour', ratio: '3:4' },
  cat: { prompt: 'An orange cat by the window', style: 'anime' },
  robot: { prompt: 'A robot in the desert at sunset', ratio: '3:4' },
  lake: { prompt: 'A quiet mountain lake at dawn', moves: 'Mist over a mountain lake at dawn' },
  lighthouse: {
    prompt: 'A lighthouse on the coast at dusk',
    ratio: '3:4',
    moves: 'Waves below a lighthouse at dusk',
  },
  bear: { prompt: 'A teddy bear in a flower meadow' },
  rocket: { prompt: 'A red rocket on the moon', ratio: '3:4', moves: 'A rocket on the moon' },
  coffee: { prompt: 'A cup of coffee in a cosy cafe', style: 'golden' },
  street: {
    prompt: 'A rainy city street at dusk',
    style: 'noir',
    ratio: '3:4',
    moves: 'Rain on a city street at dusk',
  },
  dragon: { prompt: 'A green dragon in a red canyon', style: 'comic' },
  cabin: { prompt: 'A small cabin in the snow at dawn', ratio: '3:4', moves: 'Snow falling on a small cabin at dawn' },
  arcade: { prompt: 'Green hills on a sunny day', style: 'pixel' },
  dunes: { prompt: 'Desert dunes at sunset', ratio: '3:4', moves: 'Desert dunes at sunset' },
  cake: { prompt: 'A pink birthday cake' },
  flowers: { prompt: 'A bouquet of purple flowers', style: 'dream', ratio: '3:4' },
  island: { prompt: 'A tropical island on a sunny day', style: 'vivid', moves: 'Waves on a tropical island' },
  unicorn: { prompt: 'A white unicorn on green hills at dawn' },
  mountains: {
    prompt: 'Snowy mountains on a clear day',
    style: 'frost',
    ratio: '3:4',
    moves: 'Clouds over snowy mountains',
  },
}

/** Made by the app's own generator, so that everybody who taps an idea gets what it shows. */
async function drawIdea({ prompt, style, ratio = '1:1' }: Idea, path: string): Promise<void> {
  // For poppies this gives "A meadow full of poppies in summer, as an oil painting". The filter
  // drops an empty part, so an idea without a style, such as fox, ends without a stray comma.
  const words = [prompt, style ? styles[style]!.prompt : ''].filter(Boolean).join(', ')
  // A single step that takes no picture. The ratio is asked for here, because nothing is cropped
  // afterwards.
  const steps = [{ engine: 'gemini', inputs: [], prompt: words, outputs: [{ ratio, resolution: '1K' }] }]
  // No inputs at all: the words are everything the generator gets.
  const idea = await generated({ parameters: { steps }, inputs: {} })
  // Only the width is fixed and the height follows the picture: 400 for 1:1, about 533 for 3:4.
  await save(await changedBy(idea, (image) => image.resize({ width: 400 })), path, 78)
}

/**
 * The words of a style play no part here: changing a prompt alters the ideas that use it, but not
 * the sample of the style.
 */
const samples: Task[] = Object.entries(styles).map(([key, { look, who }]) => ({
  path: `${stylesRoot}${key}.webp`,
  make: async (path) => {
    // Each style starts from a square selfie framed by the same numbers, so the samples differ by
    // model and look, not by crop. Where there is no look, the colours are weakened and each value
    // becomes 0.82 × value + 36: black rises from 0 to 36, and white falls from 255 to about 245.
    const photo = await photoOf(who, 'selfie', { width: 400, height: 400, face: 0.4, y: 0.44 })
    // "No style" is the plain picture, held back a little: it is no choice of its own.
    const drawn = look
      ? await styled(photo, look)
      : await changedBy(photo, (image) => image.modulate({ saturation: 0.55 }).linear(0.82, 36))
    // Made smaller last, so that the look works on 400 pixels and not on 240.
    await save(await changedBy(drawn, (image) => image.resize(240)), path, 66)
  },
}))

/**
 * Takes what stands before the first bar: "Golden hour" out of the names of golden. A text without
 * bars comes back whole.
 */
const english = (name: string) => name.split('|')[0]!

/**
 * The pictures come first, then the two configs, which are built from the tables and not from the
 * finished files.
 */
export const create: Task[] = [
  ...samples,
  ...Object.entries(ideas).map(
    ([key, idea]): Task => ({
      path: `${ideasRoot}${key}.webp`,
      // Hands over the path it is given, so the caller decides where the picture lands.
      make: (path) => drawIdea(idea, path),
    }),
  ),
  {
    path: `${stylesRoot}config.json`,
    // Hands over the whole table, the empty style included.
    make: async (path) => writeStyles(path, styles),
  },
  {
    path: `${ideasRoot}config.json`,
    // Each key repeats the file name of an idea's picture. The style is given by its English name
    // and not by its key, so coffee says "Golden hour", and an idea without one says "-". A ratio
    // of 3:4 becomes 0.75.
    make: async (path) =>
      writeJson(path, {
        updatedAt,
        ideas: sectionOf({
          title: 'Inspirations|Inspirationen|Inspirations|Inspiraciones|Ispirazioni|Inspirações',
          subtitle:
            'Tap one and make it yours|Tippe auf eine und mach sie zu deiner|Touchez-en une et faites-la vôtre|Toca una y hazla tuya|Toccane una e falla tua|Toque em uma e deixe-a com a sua cara',
          cards: Object.fromEntries(
            Object.entries(ideas).map(([key, { prompt, style, ratio = '1:1' }]) => [
              `${key}.webp`,
              {
                aspectRatio: ratio === '1:1' ? 1 : 0.75,
                prompt: texts(prompt),
                style: { default: style ? english(styles[style]!.name) : '-' },
              },
            ]),
          ),
        }),
      }),
  },
]
