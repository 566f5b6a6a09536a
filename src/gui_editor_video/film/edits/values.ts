import type { CanvasTransform, ItemList, ParamKey, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { ownValue, valueAt, withOwnValue } from '@/engine/film/keyframes'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { type Found, find } from '@/gui_editor_video/film/timeline'
import { isSameValue, keyframeNear, oneFrame, withKeyframe } from '@/gui_editor_video/items/itemKeyframes'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'

type Film = VideoProjectDocument
export type Values = { readonly [key in ParamKey]?: number }

/** Changes the item's own value, and with it the keyframes that hold the old one. */
function withStillValue(item: TimelineItem, key: ParamKey, value: number): TimelineItem {
  const before = ownValue(item, key)
  const next = withOwnValue(item, key, value)
  const frames = item.keyframes[key]
  if (next === item || !frames) return next
  const moved = frames.map((frame) => (isSameValue(frame.value, before) ? { ...frame, value } : frame))
  return { ...next, keyframes: { ...item.keyframes, [key]: moved } }
}

/** A value that begins to change at one keyframe keeps the item's own at all others. */
function withKeyedValue(item: TimelineItem, key: ParamKey, seconds: number, value: number, reach: number) {
  const mark = keyframeNear(item, seconds, reach) ?? seconds
  const others = item.keyframes[key]?.length ? [] : item.keyframeTimes.filter((time) => Math.abs(time - mark) > reach)
  const still = ownValue(item, key)
  return others.reduce(
    (next, time) => withKeyframe(next, key, time, still, { reach }),
    withKeyframe(item, key, mark, value, { reach }),
  )
}

/** A keyframe with all that the item can change, as it is at this moment. */
export function withKeyframeAt({ item, list }: Found, seconds: number): TimelineItem {
  if (seconds < 0 || seconds >= item.durationSec) return item
  return itemKinds[list]
    .animated(item)
    .reduce((next, key) => withKeyframe(next, key, seconds, valueAt(item, key, seconds)), item)
}

/**
 * Changes values at a second of the film, by the one rule that all controls share: on a keyframe the change belongs to that
 * keyframe; beside one, a value that has keyframes gets a new one there; any other changes for the whole item.
 */
export function setValues(film: Film, id: string, values: Values, seconds: number, reach = oneFrame): Film {
  const changes = Object.entries(values) as [ParamKey, number][]
  const next = withItem(film, id, (item, found) => {
    const at = seconds - item.startSec
    const changed = changes.filter(([key, value]) => !isSameValue(valueAt(item, key, at), value))
    if (!changed.length) return item
    const isOn = keyframeNear(item, at, reach) !== null
    const isBeside = !isOn && changes.some(([key]) => item.keyframes[key]?.length)
    const keyed = isBeside ? withKeyframeAt(found, at) : item
    // A tune that is set for the first time can be animated from then on.
    const tuned = changed.reduce((one, [key, value]) => withOwnValue(one, key, value), item)
    const keys = isOn || keyed !== item ? itemKinds[found.list].animated(tuned) : []
    return changed.reduce(
      (one, [key, value]) =>
        keys.includes(key) ? withKeyedValue(one, key, at, value, reach) : withStillValue(one, key, value),
      keyed,
    )
  })
  if (next === film) return film
  const [before, after] = [find(film, id)!, find(next, id)!]
  const isKeyed = before.item.keyframes !== after.item.keyframes
  const keys = Object.keys(values)
  return edited(film, next, `${isKeyed ? `keyframe ${keys.join(' ')}` : nameOf(keys[0]!, before.list)} ${id}`)
}

/** What a change of a value is called in the history. */
function nameOf(key: string, list: ItemList): string {
  if (key === 'intensity') return 'filter intensity'
  if (key === 'audioVolume') return list === 'audioClips' ? 'audio volume' : 'video clip volume'
  if (list === 'filterClips') return key.startsWith('color') ? 'colors clip' : 'tune clip'
  return key.startsWith('canvas') ? 'canvas transform' : key
}

/** Places a clip anew as a whole, as after a change of the canvas. Keyframes that held the old place come along. */
export function setTransform(film: Film, id: string, transform: CanvasTransform): Film {
  const { dx, dy, scale, rotation } = transform
  const values = { canvasPosX: dx, canvasPosY: dy, canvasScale: scale, canvasRotation: rotation }
  const next = withItem(film, id, (item) => ({
    ...(Object.entries(values) as [ParamKey, number][]).reduce(
      (one, [key, value]) => withStillValue(one, key, value),
      item,
    ),
    transform,
  }))
  return edited(film, next, `canvas transform ${id}`)
}

export const setLinkMode = (film: Film, linkMode: boolean): Film =>
  linkMode === film.linkMode ? film : edited(film, { ...film, linkMode }, `link mode ${linkMode ? 'on' : 'off'}`)

/** Silences the clips' own sound, or lets it be heard again. */
export const setMuted = (film: Film, isMuted: boolean): Film =>
  isMuted === film.isMuted ? film : edited(film, { ...film, isMuted }, isMuted ? 'mute' : 'unmute')
