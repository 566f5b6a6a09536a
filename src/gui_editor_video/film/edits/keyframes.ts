import type { KeyframeEasing, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { withKeyframeAt } from '@/gui_editor_video/film/edits/values'
import {
  keyframeNear,
  oneFrame,
  tracksOf,
  withKeyframesMoved,
  withTracks,
} from '@/gui_editor_video/items/itemKeyframes'

type Film = VideoProjectDocument

/** Fixes all values of an item as they are at this second of the film. */
export function addKeyframe(film: Film, id: string, seconds: number): Film {
  const next = withItem(film, id, (item, found) => withKeyframeAt(found, seconds - item.startSec))
  return edited(film, next, `keyframe add ${id}`)
}

/** Changes the item at its keyframe that is nearest to a second of the film. */
function withKeyframeNear(
  film: Film,
  id: string,
  seconds: number,
  reach: number,
  change: (item: TimelineItem, time: number) => TimelineItem,
): Film {
  return withItem(film, id, (item) => {
    const time = keyframeNear(item, seconds - item.startSec, reach)
    return time === null ? item : change(item, time)
  })
}

export function removeKeyframe(film: Film, id: string, seconds: number, reach = oneFrame): Film {
  const next = withKeyframeNear(film, id, seconds, reach, (item, time) =>
    withKeyframesMoved(item, (other) => (Math.abs(other - time) <= oneFrame ? null : other)),
  )
  return edited(film, next, `keyframe delete ${id}`)
}

/** Shapes the way from a keyframe to the next one, for all values. */
export function setEasing(film: Film, id: string, seconds: number, easing: KeyframeEasing, reach = oneFrame): Film {
  const next = withKeyframeNear(film, id, seconds, reach, (item, time) => {
    const isMeant = (other: number) => Math.abs(other - time) <= oneFrame
    const frames = tracksOf(item).flatMap(([, track]) => track.filter((frame) => isMeant(frame.time)))
    if (frames.every((frame) => frame.easing === easing)) return item
    const tracks = tracksOf(item).map(
      ([key, track]) => [key, track.map((frame) => (isMeant(frame.time) ? { ...frame, easing } : frame))] as const,
    )
    return withTracks(item, item.keyframeTimes, tracks)
  })
  return edited(film, next, `keyframe easing ${id}`)
}
