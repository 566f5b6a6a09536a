/*
 * Draws a button for each keyframe time of an item and chooses its icon from two questions: does
 * the keyframe change anything, and is the playhead on it. Keyframe times count from the item's
 * start, so the start is added wherever a time of the film is needed.
 */
import { type CSSProperties, useSyncExternalStore } from 'react'
import type { TimelineItem } from '@/engine/film/film'
import { ownValue } from '@/engine/film/keyframes'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import { tracksOf } from '@/gui_editor_video/items/itemKeyframes'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import styles from '@/gui_editor_video/timeline/Timeline.module.css'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/** Whether something is different at a keyframe from what the item is without any. */
const changesAt = (item: TimelineItem, time: number, reach: number): boolean =>
  tracksOf(item).some(([key, frames]) => {
    // Tracks need not have a frame at exactly this time, so one within reach counts; a track
    // without one there changes nothing.
    const frame = frames.find((one) => Math.abs(one.time - time) <= reach)
    // The small tolerance keeps rounding in the fractions from passing for a change.
    return frame !== undefined && Math.abs(frame.value - ownValue(item, key)) > 1e-6
  })

interface KeyframeMarksProps {
  item: TimelineItem
  view: TimelineView
}

/** The keyframes of an item on its tile. A tap takes the playhead there. */
export const KeyframeMarks = ({ item, view }: KeyframeMarksProps) =>
  item.keyframeTimes.map((time) => <KeyframeMark key={time} item={item} view={view} time={time} />)

function KeyframeMark({ item, view, time }: KeyframeMarksProps & { time: number }) {
  const texts = useTexts('video')
  const session = useFilmSession()
  // The snapshot is a plain boolean, so a moving playhead renders the mark anew only when it
  // arrives or leaves. With an item at 4 s and a keyframe at 1.5 s, that is around second 5.5.
  const isHere = useSyncExternalStore(
    (changed) => session.playhead.listen(changed),
    () => Math.abs(session.playhead.value - item.startSec - time) <= session.reach,
  )
  const icon = changesAt(item, time, session.reach) ? 'greenKeyframe' : 'emptyKeyframe'
  return (
    <button
      type="button"
      className={styles.keyframe}
      style={{ '--time': time } as CSSProperties}
      aria-label={texts.keyframeAt({ time: timeCode(item.startSec + time) })}
      aria-pressed={isHere}
      onClick={() => view.glideTo(item.startSec + time)}
    >
      <AppIcon icon={filmIcon(`${icon}${isHere ? 'Focused' : ''}`)} size={22} label="" />
    </button>
  )
}
