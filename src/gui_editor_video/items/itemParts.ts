import type { AnimationSettings, TimelineItem } from '@/engine/film/film'
import { animationsWithin, secondsUntil, sourceAfter, speedsBetween } from '@/engine/film/times'
import { withKeyframesBetween, withKeyframesMoved } from '@/gui_editor_video/items/itemKeyframes'
import { clamp } from '@/platform/numbers'

/**
 * What shows of an item from one moment to another, both counted from its start. They may lie outside of it: then more of
 * its source shows.
 */
export function partOf(item: TimelineItem, from: number, to: number): TimelineItem {
  const source = sourceAfter(item, from)
  const durationSec = to - from
  return {
    ...withKeyframesBetween(item, from, to),
    startSec: item.startSec + from,
    durationSec,
    trimStartSec: item.trimStartSec + source,
    speedSegments: speedsBetween(item.speedSegments, source, sourceAfter(item, to)),
    animations: item.animations && animationsWithin(item.animations, durationSec),
  }
}

/** The same part of the source with other speeds: keyframes, and what repeats, stay on the moment that they were put on. */
export function withSpeeds(
  item: TimelineItem,
  { speedFactor, speedSegments }: Pick<TimelineItem, 'speedFactor' | 'speedSegments'>,
  source = sourceAfter(item, item.durationSec),
): TimelineItem {
  const next = { ...item, speedFactor, speedSegments: speedsBetween(speedSegments, 0, source) }
  const durationSec = secondsUntil(next, source)
  const moved = (seconds: number) => secondsUntil(next, sourceAfter(item, seconds))
  const animations = item.animations && {
    ...item.animations,
    comboStartSec: moved(item.animations.comboStartSec),
    comboEndSec: moved(item.animations.comboEndSec),
  }
  return withKeyframesMoved(
    { ...next, durationSec, animations: animations && animationsWithin(animations, durationSec) },
    moved,
  )
}

/** The animations of the two halves of an item that is cut: each keeps what plays in it. */
export function animationsOfHalves(
  animations: AnimationSettings | undefined,
  first: number,
  second: number,
): [AnimationSettings | undefined, AnimationSettings | undefined] {
  if (!animations) return [undefined, undefined]
  const { startFilePath, endFilePath, comboFilePath, comboStartSec, comboEndSec } = animations
  const combo = (from: number, durationSec: number) => {
    const [start, end] = [comboStartSec - from, comboEndSec - from].map((at) => clamp(at, 0, durationSec))
    return comboFilePath && start! < end! ? { comboFilePath, comboStartSec: start!, comboEndSec: end! } : {}
  }
  const none = { startDurationSec: 0, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 }
  const { startDurationSec, endDurationSec } = animations
  const start = { ...none, ...(startFilePath && { startFilePath, startDurationSec }), ...combo(0, first) }
  const end = { ...none, ...(endFilePath && { endFilePath, endDurationSec }), ...combo(first, second) }
  const halves = [animationsWithin(start, first), animationsWithin(end, second)] as const
  const [a, b] = halves.map((half) =>
    (half.startFilePath ?? half.endFilePath ?? half.comboFilePath) ? half : undefined,
  )
  return [a, b]
}
