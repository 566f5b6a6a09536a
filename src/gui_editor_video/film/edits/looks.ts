import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { addItem, longestPicture } from '@/gui_editor_video/film/edits/add'
import { shortestItem } from '@/gui_editor_video/film/edits/trim'
import { clipAt } from '@/gui_editor_video/film/timeline'

type Film = VideoProjectDocument
type LookList = 'effectClips' | 'filterClips'

const effectSeconds = 3

/** A filter acts on the clip that shows, an effect from the playhead on. */
function spanOfLook(film: Film, list: LookList, seconds: number): Pick<TimelineItem, 'startSec' | 'durationSec'> {
  const clip = clipAt(film, seconds)
  if (!clip) return { startSec: seconds, durationSec: effectSeconds }
  if (list === 'filterClips') return clip
  const end = filmEnd(film)
  // At the end, where the playhead rests after playing, there would be nothing left to change.
  const startSec = end - seconds < shortestItem ? Math.max(0, end - effectSeconds) : seconds
  return { startSec, durationSec: Math.min(effectSeconds, end - startSec) }
}

/** A new look or effect: a file of a catalogue, or values that tune the picture. */
export function addLook(
  film: Film,
  list: LookList,
  look: Pick<TimelineItem, 'label' | 'effectFilePath' | 'tuneValues'>,
  seconds: number,
): Film {
  const { startSec, durationSec } = spanOfLook(film, list, seconds)
  return addItem(film, list, { ...look, startSec, durationSec, contentDurationSec: longestPicture, fps: 0 })
}
