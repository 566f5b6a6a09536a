import {
  counterOf,
  type ItemList,
  idStarts,
  isMedia,
  itemLists,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { endOf, isAt, overlapsOf } from '@/engine/film/times'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'

type Film = VideoProjectDocument

/** Times that are nearer than this are the same. */
export const sameMoment = 0.001
const mostRows = 100

/** An item and the list that holds it, which tells its kind. */
export interface Found {
  readonly list: ItemList
  readonly item: TimelineItem
}

/** Null for an item that is gone, such as one that was selected before a step back. */
export function find(film: Film, id: string | null): Found | null {
  for (const list of itemLists) {
    const item = film[list].find(({ clipId }) => clipId === id)
    if (item) return { list, item }
  }
  return null
}

/** The id that a new item of this list gets, and the film that gives it to nobody else. */
export function withNextId(film: Film, list: ItemList): [id: string, film: Film] {
  const counter = counterOf(list)
  return [idStarts[counter] + film[counter], { ...film, [counter]: film[counter] + 1 }]
}

/** The id of the item that a film has and an earlier form of it had not. */
export function newItemIn(film: Film, before: Film): string | null {
  const idsOf = (film: Film) => itemLists.flatMap((list) => film[list].map(({ clipId }) => clipId))
  const known = idsOf(before)
  return idsOf(film).find((id) => !known.includes(id)) ?? null
}

/**
 * The clip that shows then. Where two overlap it is the first, but for the moment in which the second one begins. Nothing
 * after the last clip is one's own.
 */
export function clipHolding(clips: readonly TimelineItem[], seconds: number): TimelineItem | undefined {
  const near = seconds + sameMoment
  const at = clips.findIndex((clip) => clip.startSec <= near && near < endOf(clip))
  const next = at < 0 ? undefined : clips[at + 1]
  return next && Math.abs(next.startSec - seconds) < sameMoment ? next : clips[at]
}

/** The same for the playhead, which may rest behind the last clip. */
export const clipAt = (film: Film, seconds: number): TimelineItem | undefined =>
  clipHolding(film.videoClips, seconds) ?? (seconds > 0 ? film.videoClips.at(-1) : undefined)

/** The moments of an item's first and last picture that show alone, without a clip that comes or goes meanwhile. */
export function ownSeconds({ videoClips }: Film, item: TimelineItem): { readonly start: number; readonly end: number } {
  const at = videoClips.indexOf(item)
  const overlaps = at < 0 ? [] : overlapsOf(videoClips)
  const start = item.startSec + (overlaps[at - 1] ?? 0)
  return { start, end: Math.max(start, endOf(item) - (overlaps[at] ?? 0) - (item.fps ? 1 / item.fps : oneFrame)) }
}

/**
 * What is chosen once the playhead has moved. A chosen clip makes way for the one that shows, and so does a film on top for
 * another one there; anything else stays chosen.
 */
export function chosenAt(film: VideoProjectDocument, chosen: string | null, seconds: number): string | null {
  const found = find(film, chosen)
  if (found?.list === 'videoClips') return clipAt(film, seconds)?.clipId ?? chosen
  if (found?.list !== 'videoOverlayClips') return chosen
  const shown = [found.item, ...film.videoOverlayClips].find((item) => isAt(item, seconds))
  return shown?.clipId ?? chosen
}

/** What is placed and sized on the canvas: the selected clip or film on top, else the clip that shows. */
export function clipToPlace(film: Film, selected: string | null, seconds: number): TimelineItem | undefined {
  const found = find(film, selected)
  return found && isMedia(found.list) ? found.item : clipAt(film, seconds)
}

const overlap = (one: TimelineItem, other: TimelineItem): boolean =>
  one.startSec < endOf(other) - sameMoment && other.startSec < endOf(one) - sameMoment

/** Whether nothing else lies in the row where the item lies. */
export const isFree = (items: readonly TimelineItem[], item: TimelineItem, rowIndex = item.rowIndex): boolean =>
  !items.some((other) => other.clipId !== item.clipId && other.rowIndex === rowIndex && overlap(other, item))

/** The uppermost row with room for the item; the last one takes all that find none. */
export function freeRow(items: readonly TimelineItem[], item: TimelineItem): number {
  for (let row = 0; row < mostRows; row++) if (isFree(items, item, row)) return row
  return mostRows - 1
}

/** The same items, none over another one: whatever has come to lie on an earlier one of the list gets a row with room. */
export function withRoom(items: readonly TimelineItem[]): readonly TimelineItem[] {
  const placed: TimelineItem[] = []
  for (const [at, item] of items.entries()) {
    const others = () => [...placed, ...items.slice(at + 1)]
    placed.push(isFree(placed, item) ? item : { ...item, rowIndex: freeRow(others(), item) })
  }
  return withoutEmptyRows(placed)
}

/** The same rows in the same order, without empty ones between them. */
export function withoutEmptyRows(items: readonly TimelineItem[]): readonly TimelineItem[] {
  const rows = [...new Set(items.map(({ rowIndex }) => rowIndex))].sort((a, b) => a - b)
  if (rows.every((row, at) => row === at)) return items
  return items.map((item) => ({ ...item, rowIndex: rows.indexOf(item.rowIndex) }))
}
