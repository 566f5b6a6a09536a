import type { Keyframe, KeyframeEasing, Keyframes, ParamKey, TimelineItem } from '@/engine/film/film'
import { between, ownValue, putKeyframe, valueAt } from '@/engine/film/keyframes'
import { clamp } from '@/platform/numbers'

/** Whether two values differ by no more than what was lost in computing them. */
export const isSameValue = (one: number, other: number): boolean => Math.abs(one - other) <= 1e-6

/** About as long as a frame shows. Keyframes that are nearer are one, and no cut leaves less of an item. */
export const oneFrame = 0.034

/** Ten pixels of the timeline, but never less than a frame: so near to a keyframe the playhead is on it. */
export const keyframeReach = (pixelsPerSecond: number): number => Math.max(10 / pixelsPerSecond, oneFrame)

/** The item's keyframe that is nearest to a time, counted from the item's start. */
export function keyframeNear({ keyframeTimes }: TimelineItem, seconds: number, reach = oneFrame): number | null {
  let nearest: number | null = null
  for (const time of keyframeTimes) {
    const distance = Math.abs(time - seconds)
    if (distance <= reach && (nearest === null || distance < Math.abs(nearest - seconds))) nearest = time
  }
  return nearest
}

export const tracksOf = ({ keyframes }: TimelineItem) => Object.entries(keyframes) as [ParamKey, Keyframes][]

/** What of an item changes on its way. A keyframe holds all values, also those that stay as they are. */
export const movingKeys = (item: TimelineItem): ParamKey[] =>
  tracksOf(item).flatMap(([key, frames]) =>
    frames.every(({ value }) => isSameValue(value, ownValue(item, key))) ? [] : key,
  )

/** The shape of the way that begins at a keyframe, so many seconds after the item's start. */
export function easingAt(item: TimelineItem, seconds: number): KeyframeEasing {
  const frames = tracksOf(item).flatMap(([, track]) => track)
  return frames.find(({ time }) => Math.abs(time - seconds) <= oneFrame)?.easing ?? 'linear'
}

/** The item with these keyframes; values that have none left are still again. */
export function withTracks(
  item: TimelineItem,
  times: readonly number[],
  tracks: readonly (readonly [ParamKey, Keyframes])[],
): TimelineItem {
  const keyframes = Object.fromEntries(tracks.filter(([, frames]) => frames.length))
  return { ...item, keyframeTimes: [...new Set(times)].sort((a, b) => a - b), keyframes }
}

/** The item with each keyframe at another time; null drops it, as does a time outside of the item. */
export function withKeyframesMoved(item: TimelineItem, to: (seconds: number) => number | null): TimelineItem {
  if (!item.keyframeTimes.length && !tracksOf(item).length) return item
  const moved = (time: number): number[] => {
    const next = to(time)
    const isInside = next !== null && next >= -oneFrame && next <= item.durationSec + oneFrame
    return isInside ? [clamp(next, 0, item.durationSec)] : []
  }
  return withTracks(
    item,
    item.keyframeTimes.flatMap(moved),
    tracksOf(item).map(([key, frames]) => [
      key,
      frames
        .flatMap((frame) => moved(frame.time).map((time): Keyframe => ({ ...frame, time })))
        .reduce((put, frame) => putKeyframe(put, frame, oneFrame), [] as Keyframes),
    ]),
  )
}

/** The item with one value at a time. It joins a keyframe that is there already, and keeps that one's easing. */
export function withKeyframe(
  item: TimelineItem,
  key: ParamKey,
  seconds: number,
  value: number,
  { reach = oneFrame, easing }: { reach?: number; easing?: KeyframeEasing } = {},
): TimelineItem {
  const time = keyframeNear(item, seconds, reach) ?? seconds
  const frames = item.keyframes[key] ?? []
  const known = frames.find((frame) => Math.abs(frame.time - time) <= reach)
  const frame = { time, value, easing: easing ?? known?.easing ?? 'linear' }
  const keyframes = { ...item.keyframes, [key]: putKeyframe(frames, frame, reach) }
  return withTracks(item, [...item.keyframeTimes, time], tracksOf({ ...item, keyframes }))
}

/**
 * The keyframes of a part of an item, counted from where the part begins. Where a value was on its way to a keyframe that
 * is cut off, the way ends with a keyframe at the cut.
 */
export function withKeyframesBetween(item: TimelineItem, from: number, to: number): TimelineItem {
  let part = withKeyframesMoved({ ...item, durationSec: to - from }, (seconds) => seconds - from)
  for (const [key] of tracksOf(item))
    for (const time of [0, to - from]) {
      const value = valueAt(item, key, from + time)
      const shown = between(part.keyframes[key], time)
      if (shown === undefined || !isSameValue(shown, value)) part = withKeyframe(part, key, time, value)
    }
  return part
}
