import { counters, type ItemList, perCounter, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { isSame } from '@/gui_editor_video/film/isSame'
import { withMainClips } from '@/gui_editor_video/film/mainClips'
import { speaks, withWordsFollowed } from '@/gui_editor_video/film/spokenWords'
import { type Found, find } from '@/gui_editor_video/film/timeline'
import { localTime } from '@/platform/localTime'

type Film = VideoProjectDocument

/** A film that an edit has changed, with the name of the edit. One that changed nothing, or all of it back, is no step. */
export const edited = (before: Film, after: Film, description: string): Film => {
  const { description: last, createdAt } = before
  return isSame({ ...after, description: last, createdAt }, before)
    ? before
    : { ...after, description, createdAt: localTime() }
}

/** Other items in a list. After main clips what lies on them follows, after any sound the captions of its words. */
export function withItems(film: Film, list: ItemList, items: readonly TimelineItem[]): Film {
  if (list === 'videoClips') return withMainClips(film, items)
  const next = { ...film, [list]: items }
  return speaks(list) ? withWordsFollowed(film, next) : next
}

/** Changes one item; a film that has it no more stays as it is. */
export function withItem(film: Film, id: string, change: (item: TimelineItem, found: Found) => TimelineItem): Film {
  const found = find(film, id)
  if (!found) return film
  const next = change(found.item, found)
  if (next === found.item) return film
  return withItems(
    film,
    found.list,
    film[found.list].map((item) => (item === found.item ? next : item)),
  )
}

/**
 * The film with the largest counters of all steps: what was added and taken back has given its files and results an id
 * that nothing else may have.
 */
export function withGrownCounters(film: Film, steps: readonly Film[]): Film {
  const largest = perCounter((counter) => Math.max(film[counter], ...steps.map((step) => step[counter])))
  return counters.some((counter) => largest[counter] > film[counter]) ? { ...film, ...largest } : film
}
