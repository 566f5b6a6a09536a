import { type ItemList, isOnPicture, newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { edited, withItems } from '@/gui_editor_video/film/edits/edited'
import { freeRow, withNextId } from '@/gui_editor_video/film/timeline'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** A film or picture that becomes a clip. */
export interface ClipSource {
  readonly sourceWidth: number
  readonly sourceHeight: number
  /** Absent for a picture. */
  readonly durationSec?: number
  readonly fps?: number
  /** The extension of a picture, such as ".jpg". */
  readonly picture?: string
}

/** How long a picture shows at first, and at most. */
export const pictureSeconds = 3
export const longestPicture = 3600
export const pictureRate = 30

export function newClip(id: string, { picture, ...source }: ClipSource): TimelineItem {
  const number = Number(id.replace(/\D+/, ''))
  const durationSec = source.durationSec ?? pictureSeconds
  const shared = { ...source, clipId: id, label: number ? `Clip ${number}` : 'Video', startSec: 0, durationSec }
  return picture === undefined
    ? newItem({ ...shared, fps: source.fps ?? pictureRate })
    : newItem({
        ...shared,
        fps: pictureRate,
        contentDurationSec: longestPicture,
        isImage: true,
        imageSourcePath: `clips/${id}/0/image${picture}`,
      })
}

/** What is picked together stays together, in this order, behind a clip or at the end. */
export interface Order {
  readonly ids: readonly string[]
  readonly behind?: string
}

/** One of several clips that come in any order: each finds its place among those that are there. */
export function placeClip(film: Film, clip: TimelineItem, { ids, behind }: Order): Film {
  const placeOf = (id: string) => film.videoClips.findIndex(({ clipId }) => clipId === id)
  const rank = ids.indexOf(clip.clipId)
  const before = ids.slice(0, rank).findLast((id) => placeOf(id) >= 0)
  const after = ids.slice(rank + 1).find((id) => placeOf(id) >= 0)
  const at = before || !after ? placeBehind(film, before ?? behind) : placeOf(after)
  const [first] = film.videoClips
  // The first one gives the film its size, also when another one of them was there before it. It stays until somebody
  // chooses another.
  const isFirst = !first || (at === 0 && ids.includes(first.clipId) && isShapeOf(film, first))
  const next = withItems(film, 'videoClips', film.videoClips.toSpliced(at, 0, clip))
  const size = isFirst ? { canvasWidth: clip.sourceWidth, canvasHeight: clip.sourceHeight } : {}
  return edited(film, { ...next, ...size }, `add ${clip.clipId}`)
}

const isShapeOf = ({ canvasWidth, canvasHeight }: Film, { sourceWidth, sourceHeight }: TimelineItem): boolean =>
  canvasWidth === sourceWidth && canvasHeight === sourceHeight

const placeBehind = ({ videoClips }: Film, behind: string | undefined): number =>
  videoClips.findIndex(({ clipId }) => clipId === behind) + 1 || videoClips.length

/**
 * When a new thing on the picture shows: from the playhead on, but never behind the clips, where it would lie on black. At
 * their end, where the playhead rests after playing, it begins some seconds earlier.
 */
export function spanOfNew(
  film: Film,
  seconds: number,
  longest = pictureSeconds,
): Pick<TimelineItem, 'startSec' | 'durationSec'> {
  const end = filmEnd(film) || Number.POSITIVE_INFINITY
  const startSec = clamp(seconds, 0, end - Math.min(pictureSeconds, longest, end))
  return { startSec, durationSec: Math.min(longest, end - startSec) }
}

/** One more item that lies beside the clips, in the uppermost row with room for it. It may have its id already. */
export function addItem(
  film: Film,
  list: Exclude<ItemList, 'videoClips'>,
  values: Omit<Parameters<typeof newItem>[0], 'clipId'> & { clipId?: string },
): Film {
  const [clipId, next] = values.clipId ? [values.clipId, film] : withNextId(film, list)
  const item = newItem({ ...values, clipId, ...(isOnPicture(list) && { overlayId: clipId }) })
  const added = { ...item, rowIndex: freeRow(film[list], item) }
  return edited(film, withItems(next, list, [...film[list], added]), `add ${clipId}`)
}
