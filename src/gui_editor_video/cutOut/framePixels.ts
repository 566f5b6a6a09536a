import type { TimelineItem } from '@/engine/film/film'
import { pixelsOf } from '@/engine/pixels'
import { frameOf } from '@/gui_editor_video/items/itemFrame'
import type { Pixels } from '@/platform/codec'

const frameSide = 300
/** What lies under a finger, in pixels of that frame. */
const reach = 4

/** A frame of a clip as it was filmed, or what of it lies around a place. */
export async function pixelsAround(
  item: TimelineItem,
  folder: string,
  second: number,
  at?: { readonly x: number; readonly y: number },
): Promise<Pixels | null> {
  const frame = await frameOf(item, folder, second, frameSide)
  if (!frame || !at) return frame && pixelsOf(frame)
  const { width, height } = frame
  const part = await createImageBitmap(frame, at.x * width - reach, at.y * height - reach, 2 * reach, 2 * reach)
  frame.close()
  return pixelsOf(part)
}
