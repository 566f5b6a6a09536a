import type { TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { shownSecond } from '@/gui_editor_video/film/edits/changePart'
import type { Part } from '@/gui_editor_video/film/edits/speed'

/** Seconds of a file; without one end it goes on as far as the file does. */
export interface FileRange {
  readonly from?: number
  readonly to?: number
}

/** A chosen part of an item in seconds of its file: there it stays, however the item is trimmed, cut or sped up. */
export const rangeInFile = (item: TimelineItem, { from, to }: Part): FileRange => ({
  from: from > 0 ? fileSecond(item, from * item.durationSec) : undefined,
  to: to < 1 ? fileSecond(item, to * item.durationSec) : undefined,
})

/** The part of an item that lies between two seconds of its file. */
export function partOf(item: TimelineItem, { from, to }: FileRange): Part {
  const share = (second: number) => shownSecond(item, second) / item.durationSec
  return { from: from === undefined ? 0 : share(from), to: to === undefined ? 1 : share(to) }
}
