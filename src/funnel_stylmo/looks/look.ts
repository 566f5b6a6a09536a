import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'

/** What can be tried on, each with a catalogue of its own. */
export const lookCategories = ['hair', 'nails', 'clothes', 'makeup', 'retouch'] as const
export type LookCategory = (typeof lookCategories)[number]

/** What a change alters. */
export type ChangeKind = 'hairStyle' | 'hairColor' | 'clothes' | 'nails' | 'makeup' | 'retouch'

export type LookGender = 'female' | 'male' | 'any'

/** One thing of a catalogue to try on. */
export interface StyleEntry {
  /** The name of its file, by which saved looks and recommendations know it. */
  readonly id: string
  readonly item: MediaItem
  readonly gender: LookGender
  readonly colorFamily?: string
}

/** An entry with the place in the catalogues that it was chosen from. */
export interface EntrySelection {
  readonly entry: StyleEntry
  readonly category: LookCategory
  readonly section: string
}

/**
 * What somebody wears: one change of each kind, but any number of retouches, in the order in which they were chosen. The
 * picture, its chips, the price, a saved look and a batch all read this one list.
 */
export type Look = readonly EntrySelection[]

/** A change as it is stored. */
export interface LookOperation {
  readonly itemId: string
  readonly area: string
  readonly section: string
  readonly name: string
}

export const isLookCategory = (name: unknown): name is LookCategory =>
  (lookCategories as readonly unknown[]).includes(name)

/** The section of the hair catalogue that holds colours instead of cuts. */
export const colorSection = 'color'

export function changeKindOf(category: LookCategory, section: string): ChangeKind {
  if (category !== 'hair') return category
  return section === colorSection ? 'hairColor' : 'hairStyle'
}

export const entryName = ({ id, item }: StyleEntry): string => itemName(item) || id

export const operationOf = ({ entry, category, section }: EntrySelection): LookOperation => ({
  itemId: entry.id,
  area: category,
  section,
  name: entryName(entry),
})

/** Of two operations with the same key a look keeps the later one. */
export function lookOperationKey({ itemId, area, section }: Omit<LookOperation, 'name'>): string {
  if (!isLookCategory(area)) return `${area}/${section}/${itemId}`
  const kind = changeKindOf(area, section)
  return kind === 'retouch' ? `${kind}:${itemId}` : kind
}

const keyOf = (change: EntrySelection) => lookOperationKey(operationOf(change))

/** The look with one more change, in place of an earlier one of its kind. */
export const withChange = (look: Look, change: EntrySelection): Look => [
  ...look.filter((one) => keyOf(one) !== keyOf(change)),
  change,
]

export const wears = (look: Look, { entry, category, section }: EntrySelection): boolean =>
  look.some((one) => one.entry.id === entry.id && keyOf(one) === keyOf({ entry, category, section }))

/** Looks with the same entries are the same look, whatever they are called. */
export const lookSignature = (operations: readonly LookOperation[]): string =>
  operations.map(({ itemId }) => itemId).join('>')

export const lookName = (operations: readonly LookOperation[]): string => operations.map(({ name }) => name).join(' + ')

/** What a look costs on a photo for which these entries, named by their catalogue paths, were paid before. */
export const lookPrice = (look: Look, paid: ReadonlySet<string> = new Set()): number =>
  look.reduce((sum, { entry: { item } }) => sum + (paid.has(item.filePath) ? 0 : (item.credit ?? 0)), 0)
