/*
 * Holds the looks that can be tried on, words the prompts for them and says which of them suit a
 * season or a shape of the face. A look is found by category, section and id, and `promptOf` puts
 * the section into most of its sentences. The tables for seasons and faces name looks by id alone,
 * within one category each. Those ids are plain strings that are not checked against `wardrobe`,
 * so whoever renames or removes a look has to change them there as well.
 */
import type { LookCategory } from '@/funnel_stylmo/looks/look'
import type { Model, Pose } from './people'

/** Something to try on. What its picture gets is told by the generator, which knows it by the name of its file. */
export interface Style {
  /**
   * Comes in three forms: plain English, English with a bracket that keeps equal words apart, as
   * in "Rose (hair)" and "Rose (lips)", or six languages divided by bars, English first.
   */
  readonly name: string
  /** Nails are shown on a hand. */
  readonly who?: Model
  /**
   * Set only where the look needs a certain one; here that is `studio` for the two bobs.
   */
  readonly pose?: Pose
  /**
   * Reaches a prompt only for hair colours. There it is written out as it is, so a colour without
   * one would read "undefined undertone".
   */
  readonly undertone?: 'warm' | 'cool' | 'neutral'
  /** Of hair: the family among which the person looks for it. */
  readonly colorFamily?: 'blonde' | 'brown' | 'black' | 'red' | 'fantasy'
  /** "w" or "m" where it is only for women or men. */
  readonly gender?: 'w' | 'm'
  /** What other generation services are told to change about the skin. */
  readonly asks?: string
  /** Without one it costs what its kind does. */
  readonly credit?: number
}

/**
 * Sections and ids are open strings, so the compiler accepts a mistyped one. An id has to be
 * unique within its whole category, not just its section, since the recommendations leave the
 * section out.
 */
type Shelves = { readonly [section: string]: { readonly [id: string]: Style } }

/**
 * For hair colours. Family and undertone have to be passed each time, which keeps a new colour
 * from being entered without them by oversight; note that the family comes before the undertone.
 */
const colour = (name: string, colorFamily: Style['colorFamily'], undertone: Style['undertone'], who: Model): Style => ({
  name,
  who,
  undertone,
  colorFamily,
})
/**
 * For looks shown on a person. `more` is spread last, so it adds to the name and the model and
 * would also win over them.
 */
const worn = (name: string, who: Model, more: Partial<Style> = {}): Style => ({ name, who, ...more })

/**
 * Leaves model, pose and undertone absent, so code that reads a style has to cope without them.
 */
const polish = (name: string): Style => ({ name })

/**
 * The type demands an entry for every category, so a new `LookCategory` does not compile until it
 * has shelves here. Section keys are more than an order: they are put into prompts word for word,
 * as "cozy" in "(cozy style)", and `color` decides which sentence hair gets. Renaming one
 * therefore changes what is asked for. Each entry under `retouch` needs its `asks`, as its prompt
 * consists of little else.
 */
export const wardrobe: Readonly<Record<LookCategory, Shelves>> = {
  hair: {
    style: {
      'classic-bob': worn('Classic bob', 'zoe', { pose: 'studio', gender: 'w' }),
      'long-bob': worn('Long bob', 'finn', { pose: 'studio' }),
      'beach-waves': worn('Beach waves', 'finn'),
      blowout: worn('Blowout', 'zoe'),
    },
    color: {
      'honey-blonde': colour('Honey blonde', 'blonde', 'warm', 'samira'),
      caramel: colour('Caramel', 'brown', 'warm', 'leyla'),
      chestnut: colour('Chestnut', 'brown', 'warm', 'finn'),
      chocolate: colour('Chocolate', 'brown', 'neutral', 'ella'),
      'ash-brown': colour('Ash brown', 'brown', 'cool', 'luis'),
      'jet-black': colour('Jet black', 'black', 'cool', 'marco'),
      copper: colour('Copper', 'red', 'warm', 'samira'),
      auburn: colour('Auburn|Rotbraun|Auburn|Caoba|Ramato|Acaju', 'red', 'warm', 'ella'),
      burgundy: colour('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'red', 'cool', 'luis'),
      rose: colour('Rose (hair)', 'fantasy', 'cool', 'leyla'),
      lavender: colour('Lavender (hair)', 'fantasy', 'cool', 'luis'),
      ocean: colour('Ocean (hair)', 'fantasy', 'cool', 'nora'),
      silver: colour('Silver|Silber|Argent|Plata|Argento|Prata', 'fantasy', 'cool', 'finn'),
    },
  },
  nails: {
    classic: {
      'red-polish': polish('Red (nails)'),
      'nude-polish': polish('Nude (nails)'),
      'french-tips': polish('French tips'),
    },
    bold: {
      'black-polish': polish('Black (nails)'),
      'cobalt-polish': polish('Cobalt (nails)'),
    },
    glam: {
      'gold-glitter': polish('Gold glitter'),
      chrome: polish('Chrome'),
    },
    pastel: {
      mint: polish('Mint'),
      lilac: polish('Lilac (nails)'),
    },
    art: {
      'little-hearts': polish('Little hearts'),
      daisies: polish('Daisies'),
    },
  },
  clothes: {
    classic: {
      white: worn('White|Weiß|Blanc|Blanco|Bianco|Branco', 'ella', { undertone: 'cool' }),
      black: worn('Black|Schwarz|Noir|Negro|Nero|Preto', 'marco', { undertone: 'cool' }),
      navy: worn('Navy|Marineblau|Bleu marine|Azul marino|Blu navy|Azul-marinho', 'anjali', { undertone: 'cool' }),
      camel: worn('Camel', 'finn', { undertone: 'warm' }),
    },
    elegant: {
      emerald: worn('Emerald|Smaragd|Émeraude|Esmeralda|Smeraldo|Esmeralda', 'ella', { undertone: 'cool' }),
      red: worn('Red|Rot|Rouge|Rojo|Rosso|Vermelho', 'anjali', { undertone: 'cool' }),
      yellow: worn('Yellow|Gelb|Jaune|Amarillo|Giallo|Amarelo', 'ella', { undertone: 'warm' }),
    },
    cozy: {
      knit: worn('Knit|Strick|Tricot|Punto|Maglia|Tricô', 'finn', { undertone: 'warm' }),
      charcoal: worn('Charcoal', 'marco', { undertone: 'cool' }),
    },
  },
  makeup: {
    natural: {
      fresh: worn('Fresh (sets)', 'nora', { undertone: 'neutral' }),
      peach: worn('Peach (sets)', 'ella', { undertone: 'warm' }),
    },
    eyes: {
      'cat-eye': worn('Cat Eye (eyeliner)', 'zoe', { undertone: 'neutral' }),
      'golden-eyes': worn('Gold (eyeShadow)', 'anjali', { undertone: 'warm' }),
      'rose-eyes': worn('Rose (eyeShadow)', 'ella', { undertone: 'cool' }),
      'ocean-eyes': worn('Ocean (eyeShadow)', 'samira', { undertone: 'cool' }),
    },
    lips: {
      'nude-lips': worn('Nude (lips)', 'nora', { undertone: 'warm' }),
      'rose-lips': worn('Rose (lips)', 'ella', { undertone: 'cool' }),
      'coral-lips': worn('Coral (lips)', 'zoe', { undertone: 'warm' }),
      'red-lips': worn('Red (lips)', 'leyla', { undertone: 'neutral' }),
      'burgundy-lips': worn('Burgundy (lips)', 'samira', { undertone: 'cool' }),
      'plum-lips': worn('Plum (lips)', 'anjali', { undertone: 'cool' }),
    },
    glam: {
      classic: worn('Classic (sets)', 'samira', { undertone: 'neutral' }),
      smoky: worn('Smoky (sets)', 'anjali', { undertone: 'neutral' }),
      sunset: worn('Sunset (sets)', 'zoe', { undertone: 'warm' }),
      evening: worn('Evening (sets)', 'leyla', { undertone: 'neutral' }),
    },
  },
  retouch: {
    natural: {
      'fresh-skin': worn('Fresh skin', 'nora', { asks: 'the skin: make it fresh and even, with all its pores.' }),
      'white-teeth': worn('White teeth', 'luis', { asks: 'the teeth: make them naturally white.' }),
      'bright-eyes': worn('Bright eyes', 'ella', { asks: 'the whites of the eyes: make them clear.' }),
    },
  },
}

/** Prompts are for other generation services; a combined look is told from their words, so each area has its own form. */
export function promptOf(category: LookCategory, section: string, name: string, { undertone, asks }: Style): string {
  // Shared by every category but `retouch`, which changes parts of the face itself and so has an
  // ending of its own.
  const others = 'Preserve face, pose, light and background.'
  // Each category returns, so there is no default. `name` is passed separately from the style
  // because the style's own name may hold brackets or several languages, which would end up in the
  // sentence.
  switch (category) {
    case 'hair':
      // Colours are told by undertone and cuts by section. "Copper" in `color` with a warm
      // undertone gives "hair color to Copper (warm undertone)"; "Long bob" in `style` gives "a
      // precision-cut Long bob (style look)".
      return section === 'color'
        ? `Modify ONLY the user's hair color to ${name} (${undertone} undertone), with natural shine. ${others}`
        : `Modify ONLY the user's hair to a precision-cut ${name} (${section} look). ${others}`
    case 'makeup':
      // The sentence is the same for every section, so a look from `lips` also mentions eyeshadow,
      // liner and blush; only "(lips look)" tells where it belongs.
      return `Apply ${name} make-up (${section} look), blending eyeshadow, liner, lipstick, and blush. ${others}`
    case 'clothes':
      // "Camel" from `classic` becomes "the visible clothing with Camel (classic style)". The
      // undertone of the clothes is not mentioned.
      return `Adaptively replace ONLY the visible clothing with ${name} (${section} style). ${others}`
    case 'nails':
      // Speaks of visible nails only, so a picture in which some fingers are hidden still fits the
      // sentence.
      return `Give the visible nails a ${name} (${section} style) nail design and polish. ${others}`
    case 'retouch':
      // Neither name nor section is used. `asks` starts with the part to change and brings its own
      // full stop: "Modify ONLY the teeth: make them naturally white. Preserve everything else."
      // Without `asks` the word "undefined" would stand there.
      return `Modify ONLY ${asks} Preserve everything else.`
  }
}

/** Colours that suit somebody, by the undertone of the skin and how deep their own colours are. */
export const seasons = {
  spring: {
    name: 'Spring (season)',
    group: 'Warm and light',
    undertone: 'warm',
    description: 'Clear, sunny colours with a golden ground go with your own: peach, coral, camel, fresh green.',
    recommendedColorIds: ['honey-blonde', 'copper', 'caramel'],
    recommendedMakeupIds: ['peach', 'coral-lips', 'golden-eyes', 'nude-lips'],
    recommendedNailIds: ['nude-polish', 'mint', 'daisies'],
    recommendedClothesIds: ['camel', 'yellow', 'red', 'white'],
  },
  summer: {
    name: 'Summer (season)',
    group: 'Cool and light',
    undertone: 'cool',
    description: 'Soft colours with a little blue in them go with your own: rose, lavender, dove grey, navy.',
    recommendedColorIds: ['ash-brown', 'rose', 'silver'],
    recommendedMakeupIds: ['fresh', 'rose-lips', 'rose-eyes', 'cat-eye'],
    recommendedNailIds: ['lilac', 'french-tips', 'little-hearts'],
    recommendedClothesIds: ['navy', 'emerald', 'white', 'charcoal'],
  },
  autumn: {
    name: 'Autumn (season)',
    group: 'Warm and deep',
    undertone: 'warm',
    description: 'Rich, earthy colours go with your own: rust, olive, mustard, chocolate.',
    recommendedColorIds: ['chestnut', 'auburn', 'chocolate', 'copper'],
    recommendedMakeupIds: ['sunset', 'golden-eyes', 'nude-lips', 'coral-lips'],
    recommendedNailIds: ['gold-glitter', 'nude-polish', 'red-polish'],
    recommendedClothesIds: ['knit', 'camel', 'red', 'charcoal'],
  },
  winter: {
    name: 'Winter (season)',
    group: 'Cool and deep',
    undertone: 'cool',
    description: 'Clear, strong colours and hard contrasts go with your own: black, white, emerald, true red.',
    recommendedColorIds: ['jet-black', 'burgundy', 'ocean'],
    recommendedMakeupIds: ['classic', 'red-lips', 'evening', 'plum-lips'],
    recommendedNailIds: ['black-polish', 'red-polish', 'chrome'],
    recommendedClothesIds: ['black', 'white', 'emerald', 'red'],
  },
}

/**
 * Each shape lists the same four cuts, which are all those in the `style` section of hair, so only
 * their order tells the shapes apart: round begins with `long-bob`, square with `beach-waves`.
 * Sorting these lists would lose that. A cut added to `wardrobe` does not show up here by itself;
 * it has to be given its place in each list.
 */
export const faceShapes = {
  oval: {
    name: 'Oval (face)',
    trait: 'Even from forehead to chin',
    reasoning: 'Nothing has to be balanced: nearly every length works, so choose by what your hair likes.',
    recommendedStyleIds: ['classic-bob', 'beach-waves', 'long-bob', 'blowout'],
  },
  round: {
    name: 'Round (face)',
    trait: 'About as wide as long, with soft lines',
    reasoning: 'Length below the chin draws the face out, and height on top does the same.',
    recommendedStyleIds: ['long-bob', 'blowout', 'beach-waves', 'classic-bob'],
  },
  square: {
    name: 'Square (face)',
    trait: 'Forehead, cheeks and jaw of one width',
    reasoning: 'Waves and soft ends take the edge off a strong jaw.',
    recommendedStyleIds: ['beach-waves', 'long-bob', 'blowout', 'classic-bob'],
  },
  heart: {
    name: 'Heart (face)',
    trait: 'A wide forehead and a narrow chin',
    reasoning: 'Fullness at the chin brings top and bottom together.',
    recommendedStyleIds: ['classic-bob', 'long-bob', 'beach-waves', 'blowout'],
  },
  diamond: {
    name: 'Diamond (face)',
    trait: 'Widest at the cheekbones',
    reasoning: 'Width at the forehead and the chin makes the cheekbones shine without standing alone.',
    recommendedStyleIds: ['classic-bob', 'blowout', 'beach-waves', 'long-bob'],
  },
  long: {
    name: 'Long (face)',
    trait: 'Clearly longer than wide',
    reasoning: 'Fullness at the sides widens.',
    recommendedStyleIds: ['classic-bob', 'beach-waves', 'blowout', 'long-bob'],
  },
}
