import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf, filmEnd, secondsUntil } from '@/engine/film/times'
import { longestPicture } from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { type Found, sameMoment } from '@/gui_editor_video/film/timeline'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import { partOf } from '@/gui_editor_video/items/itemParts'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

export const shortestItem = 0.2

interface Limits {
  /** Other items of the row are no obstacle, as where one row stands for all; `settled` finds room in the end. */
  readonly passesOthers?: boolean
}

/** Those that lie in the same row and do not overlap already. */
function neighboursOf(film: Film, { item, list }: Found, { passesOthers }: Limits): readonly TimelineItem[] {
  if (list === 'videoClips' || passesOthers) return []
  return film[list].filter((other) => other !== item && other.rowIndex === item.rowIndex)
}

/** Lets an item end at another second: not behind its source, nor over the next one of its row. */
export function trimEnd(film: Film, id: string, seconds: number, limits: Limits = {}): Film {
  const next = withItem(film, id, (item, found) => {
    const { plays } = itemKinds[found.list]
    const end = endOf(item)
    const source = item.contentDurationSec - item.trimStartSec
    const latest = Math.min(
      item.startSec + (plays(item) ? secondsUntil(item, source) : longestPicture),
      found.list === 'videoClips' ? Number.POSITIVE_INFINITY : filmEnd(film),
      ...neighboursOf(film, found, limits).flatMap(({ startSec }) => (startSec > end - sameMoment ? startSec : [])),
    )
    const earliest = Math.min(end, item.startSec + shortestItem)
    const to = clamp(seconds, earliest, Math.max(end, latest))
    return to === end ? item : partOf(item, 0, to - item.startSec)
  })
  return edited(film, next, `trim ${id}`)
}

/**
 * Lets an item begin at another second, while its end stays. A clip keeps its place behind the one before it: there its end
 * moves, and the timeline scrolls along.
 */
export function trimStart(film: Film, id: string, seconds: number, limits: Limits = {}): Film {
  const next = withItem(film, id, (item, found) => {
    const { startSec, durationSec } = item
    const isClip = found.list === 'videoClips'
    const earliest = Math.max(
      itemKinds[found.list].plays(item)
        ? startSec + secondsUntil(item, -item.trimStartSec)
        : endOf(item) - longestPicture,
      isClip ? Number.NEGATIVE_INFINITY : item.minStartSec,
      ...neighboursOf(film, found, limits).flatMap((other) =>
        endOf(other) < startSec + sameMoment ? endOf(other) : [],
      ),
    )
    const latest = Math.max(startSec, endOf(item) - shortestItem)
    const from = clamp(seconds, Math.min(startSec, earliest), latest)
    return from === startSec ? item : partOf(item, from - startSec, durationSec)
  })
  return edited(film, next, `trim ${id}`)
}
