import type { TimelineItem } from '@/engine/film/film'
import { type AnimationSlot, animationIn, type SlotAnimation } from '@/gui_editor_video/film/edits/animations'
import styles from '@/gui_editor_video/panels/panels.module.css'
import { bothEdges, type RangeEdge, withEdge } from '@/gui_editor_video/range/range'
import { SpanBar } from '@/gui_editor_video/range/SpanBar'
import { secondsText } from '@/gui_editor_video/timeline/timeTexts'

const shortest = 0.2

/** What can be dragged: the one at the start begins with the item, the one at the end ends with it. */
const edgesOf: { readonly [slot in AnimationSlot]: readonly RangeEdge[] } = {
  start: ['to'],
  end: ['from'],
  combo: bothEdges,
}

interface AnimationTimesProps {
  item: TimelineItem
  slot: AnimationSlot
  animation: SlotAnimation
  onChange: (animation: SlotAnimation) => void
  onEnd: () => void
}

/** When an animation plays within its clip. */
export function AnimationTimes({ item, slot, animation, onChange, onEnd }: AnimationTimesProps) {
  const { durationSec } = item
  const part = { from: animation.from / durationSec, to: animation.to / durationSec }
  /** One at the other end can become short, but never goes. */
  const least = animationIn(item, slot === 'start' ? 'end' : 'start') ? shortest / durationSec : 0
  const change = (edge: RangeEdge, share: number) => {
    const within = slot === 'start' ? Math.min(share, 1 - least) : slot === 'end' ? Math.max(share, least) : share
    const { from, to } = withEdge(part, edge, within, durationSec, shortest)
    onChange({ ...animation, from: from * durationSec, to: to * durationSec })
  }
  return (
    <div className={styles.times}>
      <SpanBar
        part={part}
        seconds={durationSec}
        edges={edgesOf[slot]}
        // One that ends with the item tells how long it takes, too.
        label={(seconds) => secondsText(slot === 'end' ? durationSec - seconds : seconds, 1)}
        onChange={change}
        onEnd={onEnd}
      />
    </div>
  )
}
