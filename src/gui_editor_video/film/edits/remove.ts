/*
 * Deletes one item by its id, from whichever list holds it, unless it is the only clip left.
 */
import type { VideoProjectDocument } from '@/engine/film/film'
import { edited, withItems } from '@/gui_editor_video/film/edits/edited'
import { type Found, find, withoutEmptyRows } from '@/gui_editor_video/film/timeline'

/** A film keeps its last clip. */
export const canRemove = ({ videoClips }: VideoProjectDocument, found: Found | null): boolean =>
  found?.list !== 'videoClips' || videoClips.length > 1

/** Takes an item out; clips close the gap. */
export function remove(film: VideoProjectDocument, id: string): VideoProjectDocument {
  const found = find(film, id)
  // `canRemove` also says yes to null, so a missing item needs its own check. Either way the same
  // film object comes back.
  if (!found || !canRemove(film, found)) return film
  const others = film[found.list].filter((item) => item !== found.item)
  const items = found.list === 'videoClips' ? others : withoutEmptyRows(others)
  return edited(film, withItems(film, found.list, items), `delete ${id}`)
}
