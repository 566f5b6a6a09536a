import {
  type Crop,
  isOnPicture,
  type ParamKey,
  type Placement,
  perList,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import type { Size } from '@/engine/media/frameSize'
import { shownSize, straightened } from '@/gui_editor_video/film/canvasShapes'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { setValues } from '@/gui_editor_video/film/edits/values'
import { tracksOf } from '@/gui_editor_video/items/itemKeyframes'
import { clamp, mix } from '@/platform/numbers'

type Film = VideoProjectDocument
type Canvas = Pick<Film, 'canvasWidth' | 'canvasHeight'>

/** The item with other keyframes, where `change` answers a value for them. */
function withKeyedValues(
  item: TimelineItem,
  change: (key: ParamKey, value: number, seconds: number) => number | undefined,
): TimelineItem {
  const tracks = tracksOf(item)
  if (!tracks.length) return item
  const changed = tracks.map(([key, frames]) => [
    key,
    frames.map((frame) => ({ ...frame, value: change(key, frame.value, frame.time) ?? frame.value })),
  ])
  return { ...item, keyframes: Object.fromEntries(changed) }
}

/** A clip that lies on its side fits anew after its canvas or its own shape has changed. */
export function refitted(item: TimelineItem, was: TimelineItem, canvas: Canvas, before = canvas): TimelineItem {
  const fitted = (scale: number, rotation: number) => {
    const { angle, isOnSide } = straightened(rotation)
    if (!isOnSide) return scale
    return (scale * scalesTurned(canvas, item, angle).whole) / scalesTurned(before, was, angle).whole
  }
  const keyed = withKeyedValues(item, (key, value, seconds) =>
    key === 'canvasScale' ? fitted(value, valueAt(item, 'canvasRotation', seconds)) : undefined,
  )
  const { scale, rotation } = item.transform
  const next = fitted(scale, rotation)
  return next === scale ? keyed : { ...keyed, transform: { ...item.transform, scale: next } }
}

/** A clip that was moved keeps its distance from the middle in pixels. */
function clipOn(item: TimelineItem, before: Canvas, after: Canvas): TimelineItem {
  const [across, down] = [before.canvasWidth / after.canvasWidth, before.canvasHeight / after.canvasHeight]
  const { dx, dy } = item.transform
  const moved = withKeyedValues(item, (key, value) =>
    key === 'canvasPosX' ? value * across : key === 'canvasPosY' ? value * down : undefined,
  )
  const next =
    dx || dy || moved !== item ? { ...moved, transform: { ...item.transform, dx: dx * across, dy: dy * down } } : item
  return refitted(next, item, after, before)
}

/**
 * Where something lies on a picture that is so many times wider for its height: in its own shape, about the same middle. It
 * does not outgrow the picture, and what lay within its edges stays there.
 */
function boxOn(box: Placement, wider: number): Placement {
  const { posX, posY, sizeW, sizeH } = box
  const scale = Math.min(1, Math.max(1, sizeH) / (sizeH * wider))
  const [width, height] = [sizeW * scale, sizeH * wider * scale]
  const place = (before: number, size: number, next: number) => {
    const from = before + (size - next) / 2
    return before >= 0 && before + size <= 1 ? clamp(from, 0, 1 - next) : from
  }
  return { ...box, posX: place(posX, sizeW, width), posY: place(posY, sizeH, height), sizeW: width, sizeH: height }
}

function thingOn(item: TimelineItem, wider: number): TimelineItem {
  const at = (seconds: number): Placement => {
    const value = (key: keyof Placement) => valueAt(item, key, seconds)
    return {
      posX: value('posX'),
      posY: value('posY'),
      sizeW: value('sizeW'),
      sizeH: value('sizeH'),
      rotation: value('rotation'),
    }
  }
  const keyed = withKeyedValues(item, (key, _, seconds) =>
    key in item.place ? boxOn(at(seconds), wider)[key as keyof Placement] : undefined,
  )
  return { ...keyed, place: boxOn(item.place, wider) }
}

/** Gives the film another shape. Clips fit into it anew, and what lies on them keeps its own. */
export function setCanvas(film: Film, { width, height }: Size): Film {
  const { canvasWidth, canvasHeight } = film
  if (width === canvasWidth && height === canvasHeight) return film
  const wider = width / height / (canvasWidth / canvasHeight)
  const isReshaped = Math.abs(wider - 1) >= 1e-6
  const next: Film = {
    ...film,
    canvasWidth: width,
    canvasHeight: height,
    ...perList((list) =>
      isReshaped && isOnPicture(list) ? film[list].map((item) => thingOn(item, wider)) : film[list],
    ),
    videoClips: film.videoClips.map((clip) => clipOn(clip, film, { canvasWidth: width, canvasHeight: height })),
  }
  return edited(film, next, 'aspect ratio')
}

const isNear = (one: number, other: number): boolean => Math.abs(one / other - 1) < 0.01

/** Whether a film has the shape in which a clip stands. */
function isInShapeOf({ canvasWidth, canvasHeight }: Film, clip: TimelineItem): boolean {
  const { width, height } = shownSize(clip)
  return isNear(width / height, canvasWidth / canvasHeight)
}

/** A film of one clip has its shape, also after that got another one: else black bars would come beside it. */
export function inShapeOfOnly(before: Film, film: Film): Film {
  const [[was], [clip, second]] = [before.videoClips, film.videoClips]
  if (!was || !clip || second || !isInShapeOf(before, was) || isInShapeOf(film, clip)) return film
  return setCanvas(film, shownSize(clip))
}

/** Shows only a part of a clip's picture. A film or picture on top keeps its width. */
export function setCrop(film: Film, id: string, crop: Crop): Film {
  const next = withItem(film, id, (item) => {
    const cropped = { ...item, transform: { ...item.transform, crop } }
    if (!item.overlayId) return refitted(cropped, item, film)
    const shapeOf = ({ left, top, right, bottom }: Crop) => (right - left) / (bottom - top)
    const taller = shapeOf(item.transform.crop) / shapeOf(crop)
    const { place } = item
    const sizeH = place.sizeH * taller
    return {
      ...withKeyedValues(cropped, (key, value) => (key === 'sizeH' ? value * taller : undefined)),
      place: { ...place, sizeH, posY: place.posY + (place.sizeH - sizeH) / 2 },
    }
  })
  return edited(film, inShapeOfOnly(film, next), `crop ${id}`)
}

/** How large a clip that is turned so far shows whole, and how large it fills the canvas, beside one that fits upright. */
export function scalesTurned(
  { canvasWidth, canvasHeight }: Canvas,
  { sourceWidth, sourceHeight, transform: { crop } }: TimelineItem,
  angle: number,
): { readonly whole: number; readonly fill: number } {
  const [width, height] = [sourceWidth * (crop.right - crop.left), sourceHeight * (crop.bottom - crop.top)]
  if (!width || !height) return { whole: 1, fill: 1 }
  const fit = Math.min(canvasWidth / width, canvasHeight / height)
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const across = canvasWidth / (fit * (width * cos + height * sin))
  const down = canvasHeight / (fit * (width * sin + height * cos))
  return { whole: Math.min(across, down), fill: Math.max(across, down) }
}

/** Whether a clip is all of the film, and shows whole. */
function isWholeFilm(film: Film, item: TimelineItem): boolean {
  const { dx, dy, scale, rotation } = item.transform
  const isMoved = dx || dy || tracksOf(item).some(([key]) => key.startsWith('canvas'))
  const { whole } = scalesTurned(film, item, straightened(rotation).angle)
  return film.videoClips.length === 1 && isInShapeOf(film, item) && !isMoved && isNear(scale, whole)
}

/**
 * Turns a clip clockwise by quarters of a circle, as large as it fits. Parts of a quarter are on the way there. One that is
 * the whole film takes the canvas along.
 */
export function turn(film: Film, id: string, quarters: number, seconds: number): Film {
  const item = film.videoClips.find(({ clipId }) => clipId === id)
  if (!item || quarters % 4 === 0) return film
  const at = (key: ParamKey) => valueAt(item, key, seconds - item.startSec)
  const angleAfter = (count: number) => at('canvasRotation') + (count * Math.PI) / 2
  const canvasRotation = angleAfter(quarters)
  if (isWholeFilm(film, item)) {
    const { canvasWidth, canvasHeight } = film
    const onSide = 1 - Math.abs((Math.abs(quarters) % 2) - 1)
    const width = Math.round(mix(canvasWidth, canvasHeight, onSide))
    const next = setCanvas(film, { width, height: Math.round(mix(canvasHeight, canvasWidth, onSide)) })
    return setValues(next, id, { canvasRotation, canvasScale: scalesTurned(next, item, canvasRotation).whole }, seconds)
  }
  const scaleAfter = (count: number) =>
    count % 4 ? scalesTurned(film, item, angleAfter(count)).whole : at('canvasScale')
  const [from, to] = [Math.floor(quarters), Math.ceil(quarters)]
  const canvasScale = mix(scaleAfter(from), scaleAfter(to), quarters - from)
  return setValues(film, id, { canvasRotation, canvasScale }, seconds)
}

/** Left becomes right as it shows, however the clip is turned. */
export function mirror(film: Film, id: string): Film {
  const next = withItem(film, id, (item) => {
    const { mirrored, rotation } = item.transform
    const turned = withKeyedValues(item, (key, value) => (key === 'canvasRotation' ? 0 - value : undefined))
    return { ...turned, transform: { ...item.transform, mirrored: !mirrored, rotation: 0 - rotation } }
  })
  return edited(film, next, `mirror ${id}`)
}
