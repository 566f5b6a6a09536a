/*
 * Reads the config file of a category into sections of entries that can be tried on, and finds
 * entries again by id. A load goes from the shared map of promises to the file reader and on to
 * the parser, which pairs each media item with its raw record to check the fields that a look
 * needs. An incomplete entry is dropped with a warning and costs only itself. A missing file gives
 * an empty catalogue, while other failures are logged and passed on.
 */
import { service } from '@/app/environment'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { type MediaItem, parseContentSections } from '@/content/catalogue'
import { loadContentJson } from '@/content/contentFiles'
import { sectionTitle } from '@/content/itemTitle'
import type { EntrySelection, LookCategory, LookGender, StyleEntry } from '@/funnel_stylmo/looks/look'
import { PlatformError } from '@/platform/errors'
import { nameOf } from '@/platform/filePaths'

export interface StyleSection {
  readonly key: string
  readonly title: string
  readonly entries: readonly StyleEntry[]
}

/** All that one area offers. An area without a file, or without one good entry, is empty and not offered. */
export type StyleCatalogue = readonly StyleSection[]

export const catalogueFile = (category: LookCategory): string => `packages/funnel_stylmo/assets/${category}/config.json`

/**
 * Holds promises instead of results, so that callers who come while a file is still being read
 * share that one read.
 */
const loading = service(() => new Map<LookCategory, Promise<StyleCatalogue>>())

/** Read once. After a failure the next caller tries again. */
export function loadStyleCatalogue(category: LookCategory): Promise<StyleCatalogue> {
  const known = loading().get(category)
  if (known) return known
  const catalogue = readCatalogue(category)
  loading().set(category, catalogue)
  // Callers get the original promise, not the one made here, so they still see the failure after
  // the map has forgotten it.
  catalogue.catch(() => loading().delete(category))
  return catalogue
}

async function readCatalogue(category: LookCategory): Promise<StyleCatalogue> {
  const path = catalogueFile(category)
  try {
    return parseStyleCatalogue(path, await loadContentJson(path))
  } catch (error) {
    // This counts as success, so the empty catalogue stays in the map and the file is not asked
    // for again.
    if (error instanceof PlatformError && error.code === 'not-found') return []
    logError(`Stylmo: catalogue ${category} could not be loaded from ${path}`, error)
    throw error
  }
}

export function parseStyleCatalogue(path: string, json: JsonObject): StyleCatalogue {
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  return parseContentSections(path, json).sections.flatMap((section) => {
    const raw = json[section.name]
    const records = isJsonObject(raw) && isJsonObject(raw.data) ? raw.data : {}
    const entries = section.mediaItems.flatMap((item) => {
      // Records may be keyed by file name or by whole path: for "a/x.webp" in folder "a/" first
      // "x.webp" is tried, then "a/x.webp".
      const record = records[item.filePath.replace(folder, '')] ?? records[item.filePath]
      const entry = isJsonObject(record) && readEntry(item, record)
      if (entry) return [entry]
      logWarning(`Stylmo: ${item.filePath} lacks its price, "undertone" or "shape" and is not offered`)
      return []
    })
    return entries.length ? [{ key: section.name, title: sectionTitle(section), entries }] : []
  })
}

/**
 * Other letters, or none, make an entry fit for "any".
 */
const genders: Readonly<Record<string, LookGender>> = { w: 'female', m: 'male' }

function readEntry(item: MediaItem, { undertone, shape, colorFamily }: JsonObject): StyleEntry | null {
  // A credit of 0 is a price and passes; only a missing one fails. The undertone and shape are
  // checked here but not carried into the entry.
  if (item.credit === undefined || typeof undertone !== 'string' || typeof shape !== 'string') return null
  return {
    id: nameOf(item.filePath).replace(/\.[^.]*$/, ''),
    item,
    gender: genders[item.metadata.gender ?? ''] ?? 'any',
    ...(typeof colorFamily === 'string' && { colorFamily }),
  }
}

export const isFor = ({ gender }: StyleEntry, person: LookGender | null): boolean =>
  gender === 'any' || !person || person === 'any' || gender === person

/** Everything in a catalogue that can be chosen, in its order. */
export const selectionsIn = (category: LookCategory, catalogue: StyleCatalogue): EntrySelection[] =>
  catalogue.flatMap(({ key, entries }) => entries.map((entry) => ({ entry, category, section: key })))

/** The entries with these ids, in the order of the ids. What the catalogue does not have is left out. */
export function selectionsNamed(
  ids: readonly string[],
  category: LookCategory,
  catalogue: StyleCatalogue,
): EntrySelection[] {
  const all = selectionsIn(category, catalogue)
  // An id that stands in two sections gives the first of them, and an id asked for twice comes
  // back twice.
  return ids.flatMap((id) => all.find(({ entry }) => entry.id === id) ?? [])
}
