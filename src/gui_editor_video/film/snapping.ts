import type { TimelineItem } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'

/** How far a finger may be from a mark that catches it. */
export const snapPixels = 8

/** Where the other items of a row begin and end, and where the film begins. */
export const edgesOf = (items: readonly TimelineItem[], id: string): number[] => [
  ...items.filter(({ clipId }) => clipId !== id).flatMap((item) => [item.startSec, endOf(item)]),
  0,
]

/** The mark that catches a place: the nearest within the tolerance, the first one of equals. */
export function snap(marks: readonly number[], place: number, tolerance: number): number | null {
  let nearest: number | null = null
  let best = tolerance
  for (const mark of marks) {
    const distance = Math.abs(place - mark)
    if (distance < best) [nearest, best] = [mark, distance]
  }
  return nearest
}

/** The same for something that is moved as a whole: its start or its end is caught. Answers its new start as well. */
export function snapSpan(
  marks: readonly number[],
  { startSec, durationSec }: Pick<TimelineItem, 'startSec' | 'durationSec'>,
  tolerance: number,
): { startSec: number; mark: number | null } {
  const starts = marks.flatMap((mark) => [mark, mark - durationSec])
  const caught = snap(starts, startSec, tolerance)
  return caught === null
    ? { startSec, mark: null }
    : { startSec: caught, mark: marks[Math.floor(starts.indexOf(caught) / 2)]! }
}
