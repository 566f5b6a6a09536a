import { isIn } from '@/editing/canvas/boxes'
import { type ItemList, listsIn, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { boxAt, clipPlaceAt, laid } from '@/engine/film/place'
import type { Place } from '@/engine/film/scene'
import { filmEnd, isAt, spokenAt } from '@/engine/film/times'
import type { Placement } from '@/engine/vision/visionEngine'
import { clipAt, type Found, sameMoment } from '@/gui_editor_video/film/timeline'
import type { Point } from '@/gui_widgets/images/panZoom'

type Film = VideoProjectDocument

/** Something on the film's picture that can be taken hold of. */
export interface Thing extends Found {
  readonly box: Placement
}

/** At its very end the film shows its last picture. */
export const secondSeen = (film: Film, playhead: number): number =>
  Math.max(0, Math.min(playhead, filmEnd(film) - sameMoment))

export const shapeOf = ({ canvasWidth, canvasHeight }: Film): number => canvasWidth / canvasHeight

/** What lies on the picture at a second of the film, the uppermost first, and the clip behind all of it. */
export function thingsAt(film: Film, playhead: number): Thing[] {
  const second = secondSeen(film, playhead)
  const now = (list: ItemList) =>
    film[list]
      // Captions can be taken hold of while one of their lines shows.
      .filter((item) => isAt(item, second) && (!item.captionCues || spokenAt(item, second)))
      .sort((a, b) => a.rowIndex - b.rowIndex)
      .map((item) => ({ item, list, box: boxOf(film, item, boxAt(item, second - item.startSec)) }))
  const clip = clipAt(film, second)
  const ground = clip && {
    item: clip,
    list: 'videoClips' as const,
    box: boxOf(film, clip, clipPlaceAt(clip, second - clip.startSec)),
  }
  return [...(ground ? [ground] : []), ...listsIn('media', 'texts').flatMap(now)].reverse()
}

/** One of them. */
export const thingAt = (film: Film, playhead: number, id: string | null): Thing | undefined =>
  thingsAt(film, playhead).find(({ item }) => item.clipId === id)

function boxOf({ canvasWidth: width, canvasHeight: height }: Film, item: TimelineItem, place: Place): Placement {
  const source = { width: item.sourceWidth || width, height: item.sourceHeight || height }
  const { width: wide, height: high, rotation } = laid(place, source, { width, height })
  const longer = Math.max(width, height)
  return { x: place.x, y: place.y, width: wide / longer, height: high / longer, angle: rotation }
}

/** What lies under a finger, the uppermost first. */
export const thingsUnder = (film: Film, playhead: number, at: Point): Thing[] =>
  thingsAt(film, playhead).filter(({ box }) => isIn(box, at, shapeOf(film)))

/** What a tap chooses: the uppermost thing there, or the one below what was chosen before. Null for nothing. */
export function tapped(film: Film, playhead: number, at: Point, chosen: string | null): string | null {
  const ids = thingsUnder(film, playhead, at).map(({ item }) => item.clipId)
  const next = ids.indexOf(chosen ?? '') + 1
  // Below the last one it begins anew; a clip alone is let go of.
  return ids[next] ?? (ids.length > 1 ? ids[0]! : null)
}

/** What a finger takes hold of: the chosen thing where it lies there, else the uppermost. Clips only move once chosen. */
export function grasped(film: Film, playhead: number, at: Point, chosen: string | null): Thing | undefined {
  const met = thingsUnder(film, playhead, at)
  const above = met.filter(({ list }) => list !== 'videoClips')
  const isChosen = ({ item }: Thing) => item.clipId === chosen
  return above.find(isChosen) ?? above[0] ?? met.find(isChosen)
}

/** The shortest and the longest that the longer side of a thing can become, in shares of the picture's. */
export function limitsOf(film: Film, { item, list }: Thing): { least: number; most: number } {
  if (list !== 'videoClips') return { least: 0.05, most: 4 }
  const fitted = boxOf(film, item, { ...clipPlaceAt(item, 0), size: 1 })
  const longer = Math.max(fitted.width, fitted.height)
  return { least: longer / 4, most: longer * 10 }
}
