import type { TimelineItem } from '@/engine/film/film'
import type { AnimationSlot, SlotAnimation } from '@/gui_editor_video/film/edits/animations'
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
  const change = (edge: RangeEdge, share: number) => {
    // Each of the two has half of the item at most, or they would meet.
    const within = slot === 'start' ? Math.min(share, 0.5) : slot === 'end' ? Math.max(share, 0.5) : share
    const { from, to } = withEdge(part, edge, within, durationSec, shortest)
    onChange({ ...animation, from: from * durationSec, to: to * durationSec })
  }
  return (
    <div className={styles.times}>
      <SpanBar
        part={part}
        seconds={durationSec}
        edges={edgesOf[slot]}
        label={(seconds) => secondsText(seconds, 1)}
        onChange={change}
        onEnd={onEnd}
      />
    </div>
  )
}
