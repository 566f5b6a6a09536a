import type { VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { edited, withItem, withItems } from '@/gui_editor_video/film/edits/edited'
import { shortestItem } from '@/gui_editor_video/film/edits/trim'
import { find, freeRow, isFree, withoutEmptyRows } from '@/gui_editor_video/film/timeline'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** Puts a clip at another place in the order. */
export function moveClip(film: Film, id: string, index: number): Film {
  const at = film.videoClips.findIndex(({ clipId }) => clipId === id)
  const to = clamp(index, 0, film.videoClips.length - 1)
  if (at < 0 || at === to) return film
  const others = film.videoClips.toSpliced(at, 1)
  return edited(film, withItems(film, 'videoClips', others.toSpliced(to, 0, film.videoClips[at]!)), `move ${id}`)
}

/** Moves what lies beside the clips to another second, and into another row. Others may be there: see `hasRoom`. */
export function moveItem(film: Film, id: string, seconds: number, rowIndex?: number): Film {
  const next = withItem(film, id, (item, { list }) => {
    if (list === 'videoClips') return item
    // What plays may be cut off by the film's end, but something of it always shows.
    const shown = itemKinds[list].plays(item) ? Math.min(item.durationSec, shortestItem) : item.durationSec
    const latest = filmEnd(film) - shown
    const startSec = Math.max(item.minStartSec, Math.min(seconds, Math.max(latest, 0)))
    const row = rowIndex ?? item.rowIndex
    return startSec === item.startSec && row === item.rowIndex ? item : { ...item, startSec, rowIndex: row }
  })
  return edited(film, next, `move ${id}`)
}

/** Whether an item lies alone at its place. One that is dropped on another goes back to where it was. */
export function hasRoom(film: Film, id: string): boolean {
  const found = find(film, id)
  return !found || found.list === 'videoClips' || isFree(film[found.list], found.item)
}

/** Moves an item into the next row above (-1) or below (1) that has room for it; one new row can be made. */
export function stepRow(film: Film, id: string, by: -1 | 1): Film {
  const next = withItem(film, id, (item, { list }) => {
    if (list === 'videoClips') return item
    const others = film[list].filter((other) => other !== item)
    const last = Math.max(item.rowIndex, ...others.map((other) => other.rowIndex + 1))
    for (let row = item.rowIndex + by; row >= 0 && row <= last; row += by)
      if (isFree(others, item, row)) return { ...item, rowIndex: row }
    return item
  })
  return edited(film, next, `move ${id}`)
}

/** The end of a drag: an item that lies on another gets a row with room, and empty rows close. */
export function settled(film: Film, id: string): Film {
  const found = find(film, id)
  if (!found || found.list === 'videoClips') return film
  const { item, list } = found
  const row = isFree(film[list], item) ? item.rowIndex : freeRow(film[list], item)
  const items = film[list].map((one) => (one === item && row !== item.rowIndex ? { ...one, rowIndex: row } : one))
  const closed = withoutEmptyRows(items)
  return closed.every((one, at) => one === film[list][at]) ? film : { ...film, [list]: closed }
}
