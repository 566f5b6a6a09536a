import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { edited } from '@/gui_editor_video/film/edits/edited'
import { withMainClips } from '@/gui_editor_video/film/mainClips'
import { clipAt, type Found, find, withNextId } from '@/gui_editor_video/film/timeline'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import { animationsOfHalves, partOf } from '@/gui_editor_video/items/itemParts'

type Film = VideoProjectDocument

/** What the scissors cut: the selected item, where one can cut it, else the clip that shows. */
export function itemToSplit(film: Film, selected: string | null, seconds: number): TimelineItem | undefined {
  const found = find(film, selected)
  return found && found.list !== 'videoClips' && itemKinds[found.list].splits ? found.item : clipAt(film, seconds)
}

/** Whether a cut there leaves a frame at least on both sides. */
export const canSplitAt = (item: TimelineItem, seconds: number): boolean =>
  seconds >= item.startSec + oneFrame && seconds <= endOf(item) - oneFrame

/** Cuts an item in two at a second of the film. */
export function split(film: Film, id: string, seconds: number): Film {
  const found = find(film, id)
  if (!found || !itemKinds[found.list].splits) return film
  const { item, list } = found
  const at = seconds - item.startSec
  if (!canSplitAt(item, seconds)) return film
  const [clipId, next] = withNextId(film, list)
  const [firstMoves, secondMoves] = animationsOfHalves(item.animations, at, item.durationSec - at)
  const first: TimelineItem = {
    ...partOf(item, 0, at),
    animations: firstMoves,
    // Nothing happens at the cut: what the item did at its end, its second half does.
    transition: undefined,
    audioFadeOutSec: 0,
  }
  const second: TimelineItem = {
    ...partOf(item, at, item.durationSec),
    ...asCopy(found, clipId),
    animations: secondMoves,
    audioFadeInSec: 0,
  }
  const halves = film[list].flatMap((one) => (one === item ? [first, second] : one))
  const joined = list === 'videoClips' ? withMainClips(next, halves, halves) : { ...next, [list]: halves }
  return edited(film, joined, `split ${id} -> ${clipId}`)
}

/** What sets a copy apart: its id, and that its files lie with another item. */
export const asCopy = ({ item, list }: Found, clipId: string): Partial<TimelineItem> => ({
  clipId,
  ...(itemKinds[list].stored.includes('mediaClipId') && { mediaClipId: item.mediaClipId ?? item.clipId }),
  ...(item.overlayId && { overlayId: clipId }),
})
