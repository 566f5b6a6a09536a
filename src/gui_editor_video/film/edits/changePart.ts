import { mediaItems, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { fileSecond, secondsUntil } from '@/engine/film/times'
import { longestPicture } from '@/gui_editor_video/film/edits/add'
import { inShapeOfOnly } from '@/gui_editor_video/film/edits/canvas'
import { edited } from '@/gui_editor_video/film/edits/edited'
import { isAsLong, type NewVersion, withVersion } from '@/gui_editor_video/film/edits/replace'
import { split } from '@/gui_editor_video/film/edits/split'
import { find, newItemIn } from '@/gui_editor_video/film/timeline'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** A part of a medium's file, in its seconds. */
export interface FilePart {
  readonly from: number
  readonly to: number
}

/** What was sent away to be changed. */
export interface SentPart {
  /** The item that it was taken from. */
  readonly clipId: string
  readonly part: FilePart
  readonly version: number
  /** How long the file is: another version that is as long, such as one without noise, shows the same moments. */
  readonly fileSeconds: number
  /** The other items that were there: copies of the same clip stay as they are. */
  readonly others: readonly string[]
}

/** How far the file of an item reaches. */
export const fileEnd = ({ contentOffsetSec, contentDurationSec }: TimelineItem): number =>
  contentOffsetSec + contentDurationSec

/** So long after its start an item shows a second of its file. What it does not show lies at its start or end. */
export const shownSecond = (item: TimelineItem, second: number): number =>
  clamp(secondsUntil(item, Math.max(0, second - fileSecond(item, 0))), 0, item.durationSec)

/**
 * The items that a changed part belongs to: the one that it was taken from, and whatever was cut off that since. None while
 * it is gone, or shows something else.
 */
export function itemsOfPart(film: Film, sent: SentPart, medium: string): TimelineItem[] {
  const { clipId, version, fileSeconds, others } = sent
  const isSameFilm = (item: TimelineItem) => fileSeconds < longestPicture && isAsLong(fileEnd(item), fileSeconds)
  return mediaItems(film).filter(
    (item) =>
      (item.clipId === clipId || !others.includes(item.clipId)) &&
      (item.mediaClipId ?? item.clipId) === medium &&
      (item.activeVersion === version || isSameFilm(item)),
  )
}

/** Puts a new version in place of the part that it was made of. What else the clip shows is cut off first, and stays. */
export function changePart(film: Film, sent: SentPart, medium: string, made: NewVersion): Film {
  let next = film
  for (const item of itemsOfPart(film, sent, medium)) next = withPart(next, item.clipId, sent.part, made)
  return edited(film, inShapeOfOnly(film, next), `process ${sent.clipId} v${made.version}`)
}

function withPart(film: Film, id: string, part: FilePart, made: NewVersion): Film {
  const { item } = find(film, id)!
  const [from, to] = [shownSecond(item, part.from), shownSecond(item, part.to)]
  if (to - from < oneFrame) return film
  const behind = split(film, id, item.startSec + from)
  const piece = newItemIn(behind, film) ?? id
  const { startSec } = find(behind, piece)!.item
  const end = piece === id ? to : to - from
  return withVersion(split(behind, piece, startSec + end), piece, { ...made, from: part.from })
}
