import type { SpeedSegment, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { secondsUntil, sourceAfter, sourceLength, speedsBetween } from '@/engine/film/times'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import { withSpeeds } from '@/gui_editor_video/items/itemParts'
import { clamp } from '@/platform/numbers'

/** A part of an item, in shares of its length. */
export interface Part {
  readonly from: number
  readonly to: number
}
const whole: Part = { from: 0, to: 1 }

/** The speeds of an item up to the end of what shows. */
function speedsOf(item: TimelineItem): SpeedSegment[] {
  const sourceEndSec = sourceLength(item)
  const segments = speedsBetween(item.speedSegments, 0, sourceEndSec)
  return [...segments.slice(0, -1), { sourceEndSec, speed: segments.at(-1)?.speed ?? item.speedFactor }]
}

/** Speeds without those that last no time, and without a step between two that are the same. */
function joined(segments: readonly SpeedSegment[]): SpeedSegment[] {
  const kept: SpeedSegment[] = []
  for (const segment of segments) {
    const last = kept.at(-1)
    if (segment.sourceEndSec - (last?.sourceEndSec ?? 0) < 0.001) continue
    if (last && Math.abs(last.speed - segment.speed) < 1e-4) kept.pop()
    kept.push(segment)
  }
  return kept
}

const sourceOf = (item: TimelineItem, { from, to }: Part) =>
  [sourceAfter(item, from * item.durationSec), sourceAfter(item, to * item.durationSec)] as const

/** The speed that a part of an item has; null where it changes on the way. */
export function speedOf(item: TimelineItem, part: Part = whole): number | null {
  const [speed, ...others] = joined(speedsBetween(speedsOf(item), ...sourceOf(item, part)))
  return speed && !others.length ? speed.speed : null
}

/** Lets a part of an item run at a speed; its length follows. */
export function setSpeed(film: VideoProjectDocument, id: string, speed: number, part = whole): VideoProjectDocument {
  const next = withItem(film, id, (item, { list }) => {
    const { plays, stored } = itemKinds[list]
    const hasSpeed = plays(item) && stored.includes('speedSegments')
    if (!hasSpeed || !(speed > 0) || part.from >= part.to || speedOf(item, part) === speed) return item
    const before = speedsOf(item)
    const [from, to] = sourceOf(item, part)
    const behind = speedsBetween(before, to).map((one) => ({ ...one, sourceEndSec: one.sourceEndSec + to }))
    const speedSegments = joined([...speedsBetween(before, 0, from), { sourceEndSec: to, speed }, ...behind])
    return withSpeeds(item, { speedFactor: 1, speedSegments }, sourceLength(item))
  })
  return edited(film, next, `motion ${id} segments`)
}

/** The same part of the source after an item got other speeds. */
export function partAfter(before: TimelineItem, after: TimelineItem, part: Part): Part {
  const [from, to] = sourceOf(before, part).map((source) => clamp(secondsUntil(after, source) / after.durationSec))
  return { from: from!, to: to! }
}
