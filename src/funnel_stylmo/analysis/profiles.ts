/*
 * Reads two JSON tables from the app's content and turns their records into typed profiles. Both
 * loaders go through loadTable, which checks the outer structure and hands each record to a
 * reader; the readers check the fields. One bad record rejects the whole load, so a caller gets a
 * complete list or an error, never part of a table. pickProfile then finds the record for a
 * measured id in such a list, or answers null.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { loadContentJson } from '@/content/contentFiles'
import { type LocalizedText, parseLocalizedText } from '@/l10n/localizedText'

/** A colour season, with the entries of the catalogues that suit it. */
export interface SeasonProfile {
  readonly id: string
  readonly name: LocalizedText
  readonly group: LocalizedText
  readonly undertone: string
  readonly description: LocalizedText
  readonly recommendedColorIds: readonly string[]
  readonly recommendedMakeupIds: readonly string[]
  readonly recommendedNailIds: readonly string[]
  readonly recommendedClothesIds: readonly string[]
}

/** The shape of a face, with the haircuts that suit it. */
export interface FaceShapeProfile {
  readonly id: string
  readonly name: LocalizedText
  readonly trait: LocalizedText
  readonly reasoning: LocalizedText
  readonly recommendedStyleIds: readonly string[]
}

export const loadSeasons = (): Promise<SeasonProfile[]> => loadTable('seasons', 'seasons', readSeasonProfile)
export const loadFaceShapes = (): Promise<FaceShapeProfile[]> => loadTable('faceshapes', 'shapes', readFaceShapeProfile)

/** The record that a measurement names. */
export const pickProfile = <T extends { readonly id: string }>(records: readonly T[], id: string): T | null =>
  records.find((record) => record.id === id) ?? null

/**
 * The records lie under `data` inside `root`, in an object whose keys become the ids: `{ shapes: {
 * data: { oval: {…} } } }` yields one profile with the id `oval`. The path is part of each
 * message, so that a broken table can be found from the error alone.
 */
async function loadTable<T>(folder: string, root: string, read: (id: string, record: JsonObject) => T): Promise<T[]> {
  const path = `packages/funnel_stylmo/assets/${folder}/config.json`
  const table = (await loadContentJson(path))[root]
  if (!isJsonObject(table) || !isJsonObject(table.data)) throw new SyntaxError(`${path} has no "data" in "${root}"`)
  return Object.entries(table.data).map(([id, record]) => {
    if (!isJsonObject(record)) throw new SyntaxError(`"${id}" of ${path} is no object`)
    return read(id, record)
  })
}

export const readSeasonProfile = (id: string, record: JsonObject): SeasonProfile => ({
  id,
  name: parseLocalizedText(record.name),
  group: parseLocalizedText(record.group),
  undertone: textIn(record, 'undertone'),
  description: parseLocalizedText(record.description),
  recommendedColorIds: idsIn(record, 'recommendedColorIds'),
  recommendedMakeupIds: idsIn(record, 'recommendedMakeupIds'),
  recommendedNailIds: idsIn(record, 'recommendedNailIds'),
  recommendedClothesIds: idsIn(record, 'recommendedClothesIds'),
})

export const readFaceShapeProfile = (id: string, record: JsonObject): FaceShapeProfile => ({
  id,
  name: parseLocalizedText(record.name),
  trait: parseLocalizedText(record.trait),
  reasoning: parseLocalizedText(record.reasoning),
  recommendedStyleIds: idsIn(record, 'recommendedStyleIds'),
})

function textIn(record: JsonObject, key: string): string {
  const value = record[key]
  if (typeof value !== 'string') throw new SyntaxError(`"${key}" is no text`)
  return value
}

/**
 * An empty list passes, but a missing key does not, since undefined is no array. A record without
 * recommendations must therefore still carry `[]`.
 */
function idsIn(record: JsonObject, key: string): string[] {
  const value = record[key]
  if (!Array.isArray(value) || value.some((id) => typeof id !== 'string'))
    throw new SyntaxError(`"${key}" is no list of texts`)
  return value as string[]
}
