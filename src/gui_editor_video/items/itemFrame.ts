import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { smallPicture } from '@/media/views/thumbnails'

export const isPicture = (item: TimelineItem): boolean =>
  item.isImage === true || (item.mediaOverlayPath !== undefined && !item.isVideoOverlay)

/**
 * An item as it was taken, at a second of its file; `side` is the shorter one. Null for what cannot be read. `folder` is the
 * project's "proc/".
 */
export function frameOf(item: TimelineItem, folder: string, second: number, side: number): Promise<ImageBitmap | null> {
  const path = filmFilePath(folder, mediumOf(item))
  return isPicture(item) ? smallPicture(path, side) : thumbnailPlayer().frame(path, second, side)
}
