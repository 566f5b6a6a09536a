import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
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

/** The same for a tool that can do nothing without it: the person is told. */
export async function frameToWorkOn(
  item: TimelineItem,
  folder: string,
  second: number,
  side: number,
): Promise<ImageBitmap | null> {
  const frame = await frameOf(item, folder, second, side).catch((error) => {
    logWarning(`A frame of ${item.clipId} cannot be read`, error)
    return null
  })
  if (!frame) {
    logAnalyticsEvent('vid_frame_fail', { reason: 'extract_null', frameIndex: Math.floor(second * item.fps) })
    void showMessageBar(textsOf('video').frameNotReadable)
  }
  return frame
}
