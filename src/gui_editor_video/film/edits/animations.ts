import type { AnimationSettings, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'

/** When an animation plays: as a clip comes, as it goes, or again and again between two moments. */
export const animationSlots = ['start', 'end', 'combo'] as const
export type AnimationSlot = (typeof animationSlots)[number]

export interface SlotAnimation {
  readonly path: string
  /** Seconds from the item's start. */
  readonly from: number
  readonly to: number
}

/** What an item does in a slot; null for nothing. */
export function animationIn({ animations, durationSec }: TimelineItem, slot: AnimationSlot): SlotAnimation | null {
  const path = animations?.[`${slot}FilePath`]
  if (!animations || !path) return null
  if (slot === 'start') return { path, from: 0, to: animations.startDurationSec }
  if (slot === 'end') return { path, from: durationSec - animations.endDurationSec, to: durationSec }
  return { path, from: animations.comboStartSec, to: animations.comboEndSec }
}

/** An animation that was just chosen takes its own time, but half of the item at most. One that repeats lies in the middle. */
export function timeOfNew({ durationSec }: TimelineItem, slot: AnimationSlot, ownSeconds: number) {
  const seconds = Math.min(ownSeconds, durationSec / 2)
  if (slot === 'start') return { from: 0, to: seconds }
  if (slot === 'end') return { from: durationSec - seconds, to: durationSec }
  const edge = durationSec * (durationSec < 1.5 ? 1 / 4 : 1 / 3)
  return { from: edge, to: durationSec - edge }
}

const none: AnimationSettings = { startDurationSec: 0, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 }

/** Gives an item another animation in one of its slots; null for none. The one at the other end gives way to it. */
export function setAnimation(
  film: VideoProjectDocument,
  id: string,
  slot: AnimationSlot,
  animation: SlotAnimation | null,
): VideoProjectDocument {
  const next = withItem(film, id, (item) => {
    const { path, from, to } = animation ?? { path: undefined, from: 0, to: 0 }
    const times = slot === 'combo' ? { comboStartSec: from, comboEndSec: to } : { [`${slot}DurationSec`]: to - from }
    const animations = { ...none, ...item.animations, [`${slot}FilePath`]: path, ...times }
    const givesWay = slot === 'start' ? 'endDurationSec' : 'startDurationSec'
    if (slot !== 'combo') animations[givesWay] = Math.min(animations[givesWay], item.durationSec - (to - from))
    const isAny = animationSlots.some((one) => animations[`${one}FilePath`])
    return { ...item, animations: isAny ? animations : undefined }
  })
  return edited(film, next, `animation clip ${id}`)
}
