/*
 * Gathers the templates of five modules into one object whose keys serve as the ids of the looks.
 * The type of valid ids and the check at run time both come from that object, so a template added
 * there is known to both.
 */
import { crew, fan, flower, giant, stickers } from '@server/generator/templates/copies'
import { bigWord, introduction, orbit, rows } from '@server/generator/templates/lettered'
import { chalk, echoLines, electric, neon, seventies } from '@server/generator/templates/lines'
import { comic, paper, pixels, sketchbook, watercolour } from '@server/generator/templates/places'
import type { Template } from '@server/generator/templates/template'
import {
  colourOnly,
  frozen,
  manga,
  oldFilm,
  popOut,
  redSun,
  scratch,
  snow,
  spotlight,
  underwater,
} from '@server/generator/templates/worlds'

/** All looks around the people in a clip, by the ids that the catalogue names. */
export const clipTemplates = {
  ...{ neon, echoLines, seventies, electric, chalk },
  ...{ crew, fan, flower, giant, stickers },
  ...{ bigWord, introduction, orbit, rows },
  ...{ comic, paper, pixels, sketchbook, watercolour },
  ...{ colourOnly, frozen, manga, oldFilm, popOut, redSun, scratch, snow, spotlight, underwater },
} satisfies Record<string, Template>

/**
 * `satisfies` checks the values without widening the keys, so this stays a union of the ids and
 * does not become `string`.
 */
export type ClipTemplate = keyof typeof clipTemplates

/**
 * Own keys count, inherited ones do not: 'toString' is refused, though `in` would find it.
 */
export const isClipTemplate = (id: unknown): id is ClipTemplate =>
  typeof id === 'string' && Object.hasOwn(clipTemplates, id)
