import type { LookCategory } from '@/funnel_stylmo/looks/look'
import type { Name } from './cast'

/** Something to try on. What its picture gets is told by the generator, which knows it by the name of its file. */
export interface Style {
  readonly name: string
  readonly who: Name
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

type Shelves = { readonly [section: string]: { readonly [id: string]: Style } }

const colour = (name: string, colorFamily: Style['colorFamily'], undertone: Style['undertone'], who: Name): Style => ({
  name,
  who,
  undertone,
  colorFamily,
})
const worn = (name: string, who: Name, more: Partial<Style> = {}): Style => ({ name, who, ...more })

const cut = (name: string, who: Name): Style => ({ name, who, gender: 'w' })

export const wardrobe: Readonly<Record<LookCategory, Shelves>> = {
  hair: {
    style: {
      'classic-bob': cut('Classic bob', 'ines'),
      'long-bob': cut('Long bob', 'ines'),
      'beach-waves': cut('Beach waves', 'ines'),
      blowout: worn('Blowout', 'lena'),
      fringe: cut('Fringe', 'ines'),
    },
    color: {
      'honey-blonde': colour('Honey blonde', 'blonde', 'warm', 'maya'),
      caramel: colour('Caramel', 'brown', 'warm', 'ines'),
      chestnut: colour('Chestnut', 'brown', 'warm', 'lena'),
      chocolate: colour('Chocolate', 'brown', 'neutral', 'lena'),
      'ash-brown': colour('Ash brown', 'brown', 'cool', 'tom'),
      'jet-black': colour('Jet black', 'black', 'cool', 'ines'),
      copper: colour('Copper', 'red', 'warm', 'priya'),
      auburn: colour('Auburn|Rotbraun|Auburn|Caoba|Ramato|Acaju', 'red', 'warm', 'ines'),
      burgundy: colour('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'red', 'cool', 'priya'),
      rose: colour('Rose (hair)', 'fantasy', 'cool', 'lena'),
      lavender: colour('Lavender (hair)', 'fantasy', 'cool', 'ines'),
      ocean: colour('Ocean (hair)', 'fantasy', 'cool', 'priya'),
      silver: colour('Silver|Silber|Argent|Plata|Argento|Prata', 'fantasy', 'cool', 'lena'),
    },
  },
  nails: {
    classic: {
      'red-polish': worn('Red (nails)', 'ines'),
      'nude-polish': worn('Nude (nails)', 'ines'),
      'french-tips': worn('French tips', 'ines'),
    },
    bold: {
      'black-polish': worn('Black (nails)', 'ines'),
      'cobalt-polish': worn('Cobalt (nails)', 'ines'),
    },
    glam: {
      'gold-glitter': worn('Gold glitter', 'ines'),
      chrome: worn('Chrome', 'ines'),
    },
    pastel: {
      mint: worn('Mint', 'ines'),
      lilac: worn('Lilac (nails)', 'ines'),
    },
    art: {
      'little-hearts': worn('Little hearts', 'ines'),
      daisies: worn('Daisies', 'ines'),
      'fine-lines': worn('Fine lines', 'ines'),
    },
  },
  clothes: {
    classic: {
      white: worn('White|Weiß|Blanc|Blanco|Bianco|Branco', 'tom', { undertone: 'cool' }),
      black: worn('Black|Schwarz|Noir|Negro|Nero|Preto', 'ines', { undertone: 'cool' }),
      navy: worn('Navy|Marineblau|Bleu marine|Azul marino|Blu navy|Azul-marinho', 'kofi', { undertone: 'cool' }),
      camel: worn('Camel', 'mei', { undertone: 'warm' }),
    },
    casual: {
      denim: worn('Denim|Jeans|Denim|Vaquero|Denim|Jeans', 'kofi'),
      checks: worn('Checks|Karo|Carreaux|Cuadros|Quadri|Xadrez', 'omar', { undertone: 'warm' }),
      stripes: worn('Stripes|Streifen|Rayures|Rayas|Righe|Listras', 'mei', { undertone: 'cool' }),
    },
    elegant: {
      emerald: worn('Emerald|Smaragd|Émeraude|Esmeralda|Smeraldo|Esmeralda', 'omar', { undertone: 'cool' }),
      red: worn('Red|Rot|Rouge|Rojo|Rosso|Vermelho', 'ada', { undertone: 'cool' }),
    },
    cozy: {
      knit: worn('Knit|Strick|Tricot|Punto|Maglia|Tricô', 'tom', { undertone: 'warm' }),
      charcoal: worn('Charcoal', 'viktor', { undertone: 'cool' }),
    },
    bold: {
      yellow: worn('Yellow|Gelb|Jaune|Amarillo|Giallo|Amarelo', 'tom', { undertone: 'warm' }),
      flowers: worn('Flowers|Blumen|Fleurs|Flores|Fiori|Flores', 'ada', { undertone: 'warm' }),
    },
  },
  makeup: {
    natural: {
      fresh: worn('Fresh (sets)', 'priya', { undertone: 'neutral' }),
      peach: worn('Peach (sets)', 'mei', { undertone: 'warm' }),
      dewy: worn('Dewy (sets)', 'lena', { undertone: 'cool' }),
    },
    eyes: {
      'cat-eye': worn('Cat Eye (eyeliner)', 'mei', { undertone: 'neutral' }),
      'golden-eyes': worn('Gold (eyeShadow)', 'priya', { undertone: 'warm' }),
      'rose-eyes': worn('Rose (eyeShadow)', 'lena', { undertone: 'cool' }),
      'smoky-eyes': worn('Smoky (eyeShadow)', 'ada', { undertone: 'neutral' }),
      'ocean-eyes': worn('Ocean (eyeShadow)', 'mei', { undertone: 'cool' }),
    },
    lips: {
      'nude-lips': worn('Nude (lips)', 'priya', { undertone: 'warm' }),
      'rose-lips': worn('Rose (lips)', 'lena', { undertone: 'cool' }),
      'coral-lips': worn('Coral (lips)', 'mei', { undertone: 'warm' }),
      'red-lips': worn('Red (lips)', 'ada', { undertone: 'neutral' }),
      'burgundy-lips': worn('Burgundy (lips)', 'priya', { undertone: 'cool' }),
      'plum-lips': worn('Plum (lips)', 'ada', { undertone: 'cool' }),
    },
    glam: {
      classic: worn('Classic (sets)', 'mei', { undertone: 'neutral' }),
      smoky: worn('Smoky (sets)', 'lena', { undertone: 'neutral' }),
      sunset: worn('Sunset (sets)', 'priya', { undertone: 'warm' }),
      evening: worn('Evening (sets)', 'ada', { undertone: 'neutral' }),
      orchid: worn('Orchid (sets)', 'mei', { undertone: 'cool' }),
    },
  },
  retouch: {
    natural: {
      'fresh-skin': worn('Fresh skin', 'priya', { asks: 'the skin: make it fresh and even, with all its pores.' }),
      'white-teeth': worn('White teeth', 'kofi', { asks: 'the teeth: make them naturally white.' }),
      'bright-eyes': worn('Bright eyes', 'ines', { asks: 'the whites of the eyes: make them clear.' }),
    },
  },
}

/** Prompts are for other generation services; a combined look is told from their words, so each area has its own form. */
export function promptOf(category: LookCategory, section: string, name: string, { undertone, asks }: Style): string {
  const others = 'Preserve face, pose, light and background.'
  switch (category) {
    case 'hair':
      return section === 'color'
        ? `Modify ONLY the user's hair color to ${name} (${undertone} undertone), with natural shine. ${others}`
        : `Modify ONLY the user's hair to a precision-cut ${name} (${section} look). ${others}`
    case 'makeup':
      return `Apply ${name} make-up (${section} look), blending eyeshadow, liner, lipstick, and blush. ${others}`
    case 'clothes':
      return `Adaptively replace ONLY the visible clothing with ${name} (${section} style). ${others}`
    case 'nails':
      return `Give the visible nails a ${name} (${section} style) nail design and polish. ${others}`
    case 'retouch':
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
    recommendedClothesIds: ['camel', 'yellow', 'flowers', 'denim'],
  },
  summer: {
    name: 'Summer (season)',
    group: 'Cool and light',
    undertone: 'cool',
    description: 'Soft colours with a little blue in them go with your own: rose, lavender, dove grey, navy.',
    recommendedColorIds: ['ash-brown', 'rose', 'silver'],
    recommendedMakeupIds: ['dewy', 'rose-lips', 'rose-eyes', 'orchid'],
    recommendedNailIds: ['lilac', 'french-tips', 'little-hearts'],
    recommendedClothesIds: ['navy', 'stripes', 'white', 'denim'],
  },
  autumn: {
    name: 'Autumn (season)',
    group: 'Warm and deep',
    undertone: 'warm',
    description: 'Rich, earthy colours go with your own: rust, olive, mustard, chocolate.',
    recommendedColorIds: ['chestnut', 'auburn', 'chocolate', 'copper'],
    recommendedMakeupIds: ['sunset', 'golden-eyes', 'nude-lips', 'coral-lips'],
    recommendedNailIds: ['gold-glitter', 'nude-polish', 'red-polish'],
    recommendedClothesIds: ['knit', 'checks', 'camel', 'flowers'],
  },
  winter: {
    name: 'Winter (season)',
    group: 'Cool and deep',
    undertone: 'cool',
    description: 'Clear, strong colours and hard contrasts go with your own: black, white, emerald, true red.',
    recommendedColorIds: ['jet-black', 'burgundy', 'ocean'],
    recommendedMakeupIds: ['classic', 'red-lips', 'smoky-eyes', 'plum-lips'],
    recommendedNailIds: ['black-polish', 'red-polish', 'chrome'],
    recommendedClothesIds: ['black', 'white', 'emerald', 'red'],
  },
}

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
    reasoning: 'Fullness at the chin and a fringe bring top and bottom together.',
    recommendedStyleIds: ['classic-bob', 'fringe', 'long-bob', 'beach-waves'],
  },
  diamond: {
    name: 'Diamond (face)',
    trait: 'Widest at the cheekbones',
    reasoning: 'Width at the forehead and the chin makes the cheekbones shine without standing alone.',
    recommendedStyleIds: ['fringe', 'classic-bob', 'blowout', 'beach-waves'],
  },
  long: {
    name: 'Long (face)',
    trait: 'Clearly longer than wide',
    reasoning: 'A fringe shortens, and fullness at the sides widens.',
    recommendedStyleIds: ['fringe', 'classic-bob', 'beach-waves', 'blowout'],
  },
}
