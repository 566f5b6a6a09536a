import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { edited, withItems } from '@/gui_editor_video/film/edits/edited'
import { asCopy } from '@/gui_editor_video/film/edits/split'
import { find, freeRow, withNextId } from '@/gui_editor_video/film/timeline'

/**
 * A second item that is the same: a clip comes right behind its own, and becomes the next one as that did; anything else lies
 * in a row of its own beside it.
 */
export function duplicate(film: VideoProjectDocument, id: string): VideoProjectDocument {
  const found = find(film, id)
  if (!found) return film
  const { item, list } = found
  let [clipId, next] = withNextId(film, list)
  const copy: TimelineItem = {
    ...item,
    ...asCopy(found, clipId),
    rowIndex: list === 'videoClips' ? 0 : freeRow(film[list], { ...item, clipId }),
    // Each line of a caption is a thing of its own on the picture.
    ...(item.captionCues && {
      captionCues: item.captionCues.map((cue) => {
        const [overlayId, numbered] = withNextId(next, list)
        next = numbered
        return { ...cue, overlayId }
      }),
    }),
  }
  const items =
    list === 'videoClips'
      ? film[list].flatMap((one) => (one === item ? [{ ...item, transition: undefined }, copy] : one))
      : [...film[list], copy]
  return edited(film, withItems(next, list, items), `duplicate ${id}`)
}
