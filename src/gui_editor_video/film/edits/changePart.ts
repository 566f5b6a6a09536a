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

/** What is known of a clip that was sent away: by that its result finds it. */
export interface SentClip {
  /** The item that it was taken from. */
  readonly clipId: string
  /** The clip in whose folder its files lie. */
  readonly medium: string
  readonly version: number
  /** How long the file is: another version that is as long, such as one without noise, shows the same moments. */
  readonly fileSeconds: number
  /** The other items that were there: copies of the same clip stay as they are. */
  readonly others: readonly string[]
  /** Versions that were made of it since, some of them of a part only. */
  readonly later?: readonly number[]
  /** What of the file the result is about; without it everything. */
  readonly part?: FilePart
}

/** How far the file of an item reaches. */
export const fileEnd = ({ contentOffsetSec, contentDurationSec }: TimelineItem): number =>
  contentOffsetSec + contentDurationSec

/** So long after its start an item shows a second of its file. What it does not show lies at its start or end. */
export const shownSecond = (item: TimelineItem, second: number): number =>
  clamp(secondsUntil(item, Math.max(0, second - fileSecond(item, 0))), 0, item.durationSec)

/** What is to be known of an item that is sent away. */
export function sentClip(film: Film, item: TimelineItem): SentClip {
  const { clipId, mediaClipId: medium = clipId, activeVersion: version } = item
  const others = mediaItems(film).flatMap((one) => (one.clipId === clipId ? [] : one.clipId))
  return { clipId, medium, version, fileSeconds: fileEnd(item), others }
}

/**
 * The items that a result belongs to: the one that was sent, and whatever was cut off that since. None while it is gone, or
 * shows something else.
 */
export function itemsOfClip(
  film: Film,
  { clipId, medium, version, fileSeconds, others, later = [], part }: SentClip,
): TimelineItem[] {
  const isSameFilm = (item: TimelineItem) => fileSeconds < longestPicture && isAsLong(fileEnd(item), fileSeconds)
  return mediaItems(film).filter(
    (item) =>
      (item.clipId === clipId || !others.includes(item.clipId)) &&
      (item.mediaClipId ?? item.clipId) === medium &&
      ([version, ...later].includes(item.activeVersion) || isSameFilm(item)) &&
      (!part || shownSecond(item, part.to) - shownSecond(item, part.from) >= oneFrame),
  )
}

/** Puts a new version in place of the part that it was made of. What else the clip shows is cut off first, and stays. */
export function changePart(film: Film, sent: SentClip & { readonly part: FilePart }, made: NewVersion): Film {
  const next = itemsOfClip(film, sent).reduce((now, { clipId }) => withPart(now, clipId, sent.part, made), film)
  return edited(film, inShapeOfOnly(film, next), `process ${sent.clipId} v${made.version}`)
}

function withPart(film: Film, id: string, part: FilePart, made: NewVersion): Film {
  const { item } = find(film, id)!
  const [from, to] = [shownSecond(item, part.from), shownSecond(item, part.to)]
  const behind = split(film, id, item.startSec + from)
  const piece = newItemIn(behind, film) ?? id
  const { startSec } = find(behind, piece)!.item
  const end = piece === id ? to : to - from
  return withVersion(split(behind, piece, startSec + end), piece, { ...made, from: part.from })
}
