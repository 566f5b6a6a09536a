/*
 * Sets the easing that leads from the keyframe at the playhead to the next one, then plays that
 * stretch as a sample. The playhead is read once, when the panel opens, since the sample itself
 * moves it. Each choice is a preview in the session, and the marked tile follows from what the
 * item then holds.
 */
import { useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { MediaItem } from '@/content/catalogue'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import styles from '@/editing/panels/panels.module.css'
import { type KeyframeEasing, keyframeEasings } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { setEasing } from '@/gui_editor_video/film/edits/keyframes'
import { easingAt, oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { useSections } from '@/gui_editor_video/panels/catalogues'
import { EasingTile } from '@/gui_editor_video/panels/EasingTile'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'

/** What shows of a way that goes on to the item's end, in seconds. */
const longestShown = 10

/**
 * Gives undefined when the first attachment isn't a known easing. A tap on such an entry does
 * nothing, and its tile draws the linear curve.
 */
const easingOf = ({ metadata }: MediaItem): KeyframeEasing | undefined =>
  keyframeEasings.find((name) => name === metadata.attachments?.[0])

/** The shape of the way from a keyframe to the next one. */
export function Panel() {
  const session = useFilmSession()
  const sections = useSections('packages/gui_editor_video/assets/keyframe_easings/config.json')
  const item = useSelectedItem()
  // It stays with its keyframe while the film plays.
  const [seconds] = useState(session.playhead.value)
  if (!sections || !item) return <ProgressRing size={32} className={styles.waiting} />

  // Keyframes count from the item's start, the playhead from the film's.
  const present = easingAt(item, seconds - item.startSec)
  const choose = (chosen: MediaItem) => {
    const easing = easingOf(chosen)
    if (!easing) return
    logAnalyticsEvent('ctlbar_kfease_tap', { easing })
    session.preview((film) => setEasing(film, item.clipId, seconds, easing))
    // The margin of one frame passes over the keyframe one stands on. With an item from second 4,
    // keyframes at 1 and 3 and the playhead at 5, the first is at 5 and is skipped, and the sample
    // runs from 5 to 7. The first match is the nearest one only while the times ascend.
    const next = item.keyframeTimes.find((time) => item.startSec + time > seconds + oneFrame)
    session.glimpse(seconds, next === undefined ? Math.min(endOf(item), seconds + longestShown) : item.startSec + next)
  }
  return (
    <ConfigItemStrip
      sections={sections}
      selected={sections.flatMap(({ mediaItems }) => mediaItems.filter((one) => easingOf(one) === present))}
      // A second tap shows it again.
      onSelect={(_, tapped) => choose(tapped)}
      picture={(one) => <EasingTile easing={easingOf(one) ?? 'linear'} />}
    />
  )
}
