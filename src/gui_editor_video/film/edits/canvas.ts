import type { CaptionCue, Crop, ParamKey, Placement, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { setValues } from '@/gui_editor_video/film/edits/values'
import { tracksOf } from '@/gui_editor_video/items/itemKeyframes'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

interface Size {
  readonly width: number
  readonly height: number
}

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

/** A clip that was moved keeps its distance from the middle in pixels. */
function clipOn(item: TimelineItem, across: number, down: number): TimelineItem {
  const { dx, dy } = item.transform
  const moved = withKeyedValues(item, (key, value) =>
    key === 'canvasPosX' ? value * across : key === 'canvasPosY' ? value * down : undefined,
  )
  return dx || dy || moved !== item
    ? { ...moved, transform: { ...item.transform, dx: dx * across, dy: dy * down } }
    : item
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
  const cueOn = (cue: CaptionCue): CaptionCue => (cue.place ? { ...cue, place: boxOn(cue.place, wider) } : cue)
  return {
    ...keyed,
    place: boxOn(item.place, wider),
    ...(item.captionCues && { captionCues: item.captionCues.map(cueOn) }),
  }
}

/** Gives the film another shape. Clips fit into it anew, and what lies on them keeps its own. */
export function setCanvas(film: Film, { width, height }: Size): Film {
  const { canvasWidth, canvasHeight } = film
  if (width === canvasWidth && height === canvasHeight) return film
  const wider = width / height / (canvasWidth / canvasHeight)
  const things = (items: readonly TimelineItem[]) =>
    Math.abs(wider - 1) < 1e-6 ? items : items.map((item) => thingOn(item, wider))
  const next: Film = {
    ...film,
    canvasWidth: width,
    canvasHeight: height,
    videoClips: film.videoClips.map((clip) => clipOn(clip, canvasWidth / width, canvasHeight / height)),
    textClips: things(film.textClips),
    videoOverlayClips: things(film.videoOverlayClips),
  }
  return edited(film, next, 'aspect ratio')
}

/** Shows only a part of a clip's picture. A film or picture on top keeps its width. */
export function setCrop(film: Film, id: string, crop: Crop): Film {
  const next = withItem(film, id, (item) => {
    const cropped = { ...item, transform: { ...item.transform, crop } }
    if (!item.overlayId) return cropped
    const shapeOf = ({ left, top, right, bottom }: Crop) => (right - left) / (bottom - top)
    const taller = shapeOf(item.transform.crop) / shapeOf(crop)
    const { place } = item
    const sizeH = place.sizeH * taller
    return {
      ...withKeyedValues(cropped, (key, value) => (key === 'sizeH' ? value * taller : undefined)),
      place: { ...place, sizeH, posY: place.posY + (place.sizeH - sizeH) / 2 },
    }
  })
  return edited(film, next, `crop ${id}`)
}

/** How large a clip is at most, beside one that fits upright, to stay within the canvas when it is turned so far. */
function fitTurned(
  film: Film,
  { sourceWidth, sourceHeight, transform: { crop } }: TimelineItem,
  angle: number,
): number {
  const { canvasWidth, canvasHeight } = film
  const [width, height] = [sourceWidth * (crop.right - crop.left), sourceHeight * (crop.bottom - crop.top)]
  if (!width || !height) return 1
  const fit = Math.min(canvasWidth / width, canvasHeight / height)
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [across, down] = [fit * (width * cos + height * sin), fit * (width * sin + height * cos)]
  return Math.min(canvasWidth / across, canvasHeight / down)
}

/** Turns a clip clockwise by quarters of a circle, as large as it fits. Parts of a quarter are on the way there. */
export function turn(film: Film, id: string, quarters: number, seconds: number): Film {
  const item = film.videoClips.find(({ clipId }) => clipId === id)
  if (!item || quarters % 4 === 0) return film
  const at = (key: ParamKey) => valueAt(item, key, seconds - item.startSec)
  const angleAfter = (count: number) => at('canvasRotation') + (count * Math.PI) / 2
  const scaleAfter = (count: number) => (count % 4 ? fitTurned(film, item, angleAfter(count)) : at('canvasScale'))
  const [from, to] = [Math.floor(quarters), Math.ceil(quarters)]
  const canvasScale = scaleAfter(from) + (scaleAfter(to) - scaleAfter(from)) * (quarters - from)
  return setValues(film, id, { canvasRotation: angleAfter(quarters), canvasScale }, seconds)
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
