/*
 * Ties catalogue ids to the values that change a picture, and turns a list of catalogue paths into
 * one outfit. For each path outfitOf splits off area and id, partOf looks the id up in the tables
 * of that area, and the part found is merged into the outfit. An unknown path fails the whole
 * request instead of being skipped. pathOf writes the form that the pattern in place reads, so the
 * two have to change together.
 */
import type { HaircutName } from '@server/generator/hair/haircuts'
import { nailLooks } from '@server/generator/nails/looks'
import type { Polish } from '@server/generator/nails/polish'
import type { Cloth } from '@server/generator/people/cloth'
import { hex } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { GenerationError } from '@server/jobs/generator'
import type { MakeUp, MakeUpArea } from '@/engine/vision/face/makeUp'

/*
 * What each entry of the try-on's catalogues does, by the name of its file. The catalogues themselves are written by
 * `tools/content/groups/tryOn.ts`.
 */

export const haircuts: { readonly [id: string]: HaircutName } = {
  'classic-bob': 'classic-bob',
  'long-bob': 'long-bob',
  'beach-waves': 'beach-waves',
  blowout: 'blowout',
}

/** A strand in middling light. */
export const hairColours: { readonly [id: string]: Colour } = {
  'honey-blonde': hex('#c69e78'),
  caramel: hex('#a0764f'),
  chestnut: hex('#5c3f2d'),
  chocolate: hex('#4a3022'),
  'ash-brown': hex('#745e4f'),
  'jet-black': hex('#1f1d1d'),
  copper: hex('#9c5c3a'),
  auburn: hex('#6b3829'),
  burgundy: hex('#4f2029'),
  rose: hex('#d2999d'),
  lavender: hex('#a598bd'),
  ocean: hex('#3b6886'),
  silver: hex('#b2acac'),
}

/** Clothes keep their cut. */
export const outfits: { readonly [id: string]: Cloth } = {
  white: { colour: hex('#f1efea') },
  black: { colour: hex('#222225') },
  navy: { colour: hex('#1f2c4c') },
  camel: { colour: hex('#b8946c') },
  emerald: { colour: hex('#11684c') },
  knit: { colour: hex('#8a3b35'), fabric: 'knit' },
  charcoal: { colour: hex('#44474d'), fabric: 'knit' },
  red: { colour: hex('#b81f2d') },
  yellow: { colour: hex('#e3b13a') },
}

/**
 * Gives each named area the same strength: worn({ eyeliner: 4, eyelashes: 3 }) becomes eyeliner {
 * look: 4, strength: 0.9 } and eyelashes { look: 3, strength: 0.9 }.
 */
const worn = (parts: { readonly [area in MakeUpArea]?: number }, strength = 0.9): MakeUp =>
  Object.fromEntries(Object.entries(parts).map(([area, look]) => [area, { look, strength }]))

/** The photo editor's own looks. */
export const makeUps: { readonly [id: string]: MakeUp } = {
  fresh: worn({ sets: 1 }, 0.7),
  peach: worn({ sets: 2 }),
  'cat-eye': worn({ eyeliner: 4, eyelashes: 3 }),
  'golden-eyes': worn({ eyeShadow: 3, eyelashes: 2 }),
  'rose-eyes': worn({ eyeShadow: 2, eyelashes: 2 }),
  'ocean-eyes': worn({ eyeShadow: 8, eyelashes: 2 }),
  'nude-lips': worn({ lips: 1 }),
  'rose-lips': worn({ lips: 2 }),
  'coral-lips': worn({ lips: 7 }),
  'red-lips': worn({ lips: 4 }),
  'burgundy-lips': worn({ lips: 6 }),
  'plum-lips': worn({ lips: 12 }),
  classic: worn({ sets: 3 }),
  smoky: worn({ sets: 4 }),
  sunset: worn({ sets: 6 }),
  evening: worn({ sets: 7 }),
}

/** What is done to a face, and how strongly. */
export interface Retouch {
  /**
   * An entry sets only the fields it changes, so that merging several does not clear what an
   * earlier one set.
   */
  readonly skin?: number
  readonly teeth?: number
  readonly eyes?: number
}

export const retouches: { readonly [id: string]: Retouch } = {
  'fresh-skin': { skin: 0.78 },
  'white-teeth': { teeth: 1 },
  'bright-eyes': { eyes: 1 },
}

/** All that somebody wears, taken apart by what it changes. */
export interface Outfit {
  haircut?: HaircutName
  hairColour?: Colour
  cloth?: Cloth
  /**
   * The only field that is required: it starts out empty and gathers the retouches.
   */
  retouch: Retouch
  makeUp?: MakeUp
  polish?: Polish
}

export const pathOf = (area: string, id: string): string => `packages/funnel_stylmo/assets/${area}/${id}.webp`

/**
 * Matches the whole path or nothing: 'packages/funnel_stylmo/assets/hair/long-bob.webp' gives
 * 'hair' and 'long-bob'. The file's ending may differ from the one that pathOf writes.
 */
const place = /^packages\/funnel_stylmo\/assets\/(\w+)\/([\w-]+)\.\w+$/
/**
 * Ids come from the request, and a plain lookup of one such as 'constructor' would find what every
 * object inherits.
 */
const has = <T>(all: { readonly [id: string]: T }, id: string): T | undefined =>
  Object.hasOwn(all, id) ? all[id] : undefined

/** From the catalogue paths of the entries; of each kind the last one is worn, and every retouch. */
export function outfitOf(items: readonly string[]): Outfit {
  const outfit: Outfit = { retouch: {} }
  for (const item of items) {
    // A path that does not match leaves both names empty, which partOf answers with null and so
    // leads to the error below.
    const [, area = '', id = ''] = place.exec(item) ?? []
    const one = partOf(area, id)
    if (!one) throw new GenerationError(400, 'bad_request', `Nobody can try on "${item}"`)
    // Later parts replace earlier ones of the same kind, but retouches are joined: 'fresh-skin'
    // and then 'white-teeth' give { skin: 0.78, teeth: 1 }.
    Object.assign(outfit, one, one.retouch && { retouch: { ...outfit.retouch, ...one.retouch } })
  }
  return outfit
}

function partOf(area: string, id: string): Partial<Outfit> | null {
  switch (area) {
    case 'hair': {
      // Cuts and colours share one area, so an id must not stand in both tables: the cut would
      // win. As they fill different fields, one of each can be worn together.
      const [haircut, hairColour] = [has(haircuts, id), has(hairColours, id)]
      return haircut ? { haircut } : hairColour ? { hairColour } : null
    }
    case 'clothes': {
      const cloth = has(outfits, id)
      return cloth ? { cloth } : null
    }
    case 'nails': {
      const polish = has(nailLooks, id)
      return polish ? { polish } : null
    }
    case 'makeup': {
      // Make-up is replaced as a whole: 'red-lips' after 'cat-eye' leaves no eyeliner.
      const makeUp = has(makeUps, id)
      return makeUp ? { makeUp } : null
    }
    case 'retouch': {
      const retouch = has(retouches, id)
      return retouch ? { retouch } : null
    }
    default:
      return null
  }
}
