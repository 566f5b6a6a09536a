import { type ItemList, itemLists, perList, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'

/**
 * What another thread has to hear of a film that it knows an older form of: the changed items, and the others by their place
 * in the older list. What did not change stays the same object there, too.
 */
export interface FilmChanges {
  readonly film: Omit<VideoProjectDocument, ItemList>
  readonly lists: { readonly [list in ItemList]?: readonly (TimelineItem | number)[] }
}

export function changesOf(film: VideoProjectDocument, known: VideoProjectDocument | null): FilmChanges {
  const lists: { [list in ItemList]?: readonly (TimelineItem | number)[] } = {}
  const rest: Partial<VideoProjectDocument> = { ...film }
  for (const list of itemLists) {
    delete (rest as Record<string, unknown>)[list]
    const before = known?.[list]
    if (film[list] === before) continue
    const places = new Map(before?.map((item, at) => [item, at]))
    lists[list] = film[list].map((item) => places.get(item) ?? item)
  }
  return { film: rest as FilmChanges['film'], lists }
}

export function changed(known: VideoProjectDocument | null, { film, lists }: FilmChanges): VideoProjectDocument {
  const items = perList((list) => {
    const before = known?.[list] ?? []
    return lists[list]?.map((item) => (typeof item === 'number' ? before[item]! : item)) ?? before
  })
  return { ...film, ...items }
}
