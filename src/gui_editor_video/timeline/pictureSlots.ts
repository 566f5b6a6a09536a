import type { TimelineItem } from '@/engine/film/film'
import { fileSecond, secondsUntil, sourceLength } from '@/engine/film/times'
import type { Place } from '@/gui_editor_video/timeline/places'

/** About as wide as a picture of a strip. */
export const pictureWidth = 52

/** A picture of a strip: the second of the file that it shows, and where it lies. */
interface PictureSlot extends Place {
  readonly seconds: number
}

/**
 * The seconds of the file from one picture to the next. They double and halve, so that a strip keeps half of its pictures
 * when somebody zooms.
 */
export const pictureStep = (item: TimelineItem, { width }: Place): number =>
  2 ** Math.round(Math.log2((pictureWidth * sourceLength(item)) / width))

/**
 * The pictures of a film's strip between two places. They hold on to the moments of the file: whoever trims a start sees
 * them stand still.
 */
export function pictureSlots(item: TimelineItem, place: Place, from: number, to: number): PictureSlot[] {
  const { left, width } = place
  const pixelsPerSecond = width / item.durationSec
  const step = pictureStep(item, place)
  const start = item.contentOffsetSec + item.trimStartSec
  const at = (index: number) => left + secondsUntil(item, index * step - start) * pixelsPerSecond
  // A short tile shows one picture whole.
  if (width <= pictureWidth) return [{ seconds: Math.floor(start / step) * step, left, width }]
  const slots: PictureSlot[] = []
  const first = Math.floor(fileSecond(item, Math.max(0, from - left) / pixelsPerSecond) / step)
  for (let index = first; at(index) < Math.min(to, left + width); index++)
    slots.push({ seconds: index * step, left: at(index), width: at(index + 1) - at(index) })
  return slots
}
