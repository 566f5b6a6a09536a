/*
 * Builds the stickers, films and pictures that lie on the film, and swaps one sticker for another.
 * Sides are shares of the canvas, so a height follows from a width only by way of both canvas
 * sides. New items go through `addItem`; a swap changes the item where it is and keeps its time.
 */
import type { Sticker } from '@/editing/stickers/stickers'
import type { Placement, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import {
  addItem,
  type ClipSource,
  longestPicture,
  pictureRate,
  pictureSeconds,
  spanOfNew,
} from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

const corner = { posX: 0.25, posY: 0.25, rotation: 0 }
const stickerWidth = 0.25
const mediumWidth = 0.3
const [smallest, largest] = [0.05, 0.5]

type Sides = Pick<Placement, 'sizeW' | 'sizeH'>
const within = (sizeW: number, sizeH: number): Sides => {
  // One factor shrinks both sides until the larger fits, which keeps the shape. The clamp then
  // lifts a side under 0.05 on its own, so a very long sticker gets thicker: 0.25 by 0.007 becomes
  // 0.25 by 0.05.
  const scale = Math.min(1, largest / sizeW, largest / sizeH)
  return { sizeW: clamp(sizeW * scale, smallest, largest), sizeH: clamp(sizeH * scale, smallest, largest) }
}

/** Stickers of an outside service bear their number there in their name. */
export const gifStickerId = (path: string): string | undefined =>
  /^stickers\/giphy\/([A-Za-z0-9]+)\.gif$/.exec(path)?.[1]

/**
 * The id is set even when undefined: spread over an old sticker, it clears the id of the file that
 * was there.
 */
const shownBy = ({ path, label }: Sticker) => ({
  label,
  stickerAssetPath: path,
  stickerGiphyId: gifStickerId(path),
})

export const addSticker = (film: Film, sticker: Sticker, seconds: number): Film =>
  addItem(film, 'textClips', {
    ...spanOfNew(film, seconds),
    ...shownBy(sticker),
    fps: 0,
    contentDurationSec: longestPicture,
    place: {
      ...corner,
      ...within(stickerWidth, (stickerWidth * film.canvasWidth) / sticker.ratio / film.canvasHeight),
    },
  })

/** Another sticker in the same place, which takes as much room as the old one. */
export function replaceSticker(film: Film, id: string, sticker: Sticker): Film {
  const next = withItem(film, id, (item) => {
    if (!item.stickerAssetPath || item.stickerAssetPath === sticker.path) return item
    return { ...withRatio(film, item, sticker.ratio), ...shownBy(sticker) }
  })
  return edited(film, next, `sticker ${id}`)
}

function withRatio(film: Film, item: TimelineItem, ratio: number): TimelineItem {
  const { place, keyframes } = item
  const area = place.sizeW * place.sizeH
  // Solves width * height = area together with width * canvasWidth = ratio * height *
  // canvasHeight. Where `within` has to shrink the result, the area shrinks too.
  const wide = Math.sqrt((area * ratio * film.canvasHeight) / film.canvasWidth)
  const sides = within(wide, area / wide)
  // Keyframes carry sides of their own and are scaled by the same factor as the side in `place`:
  // when that goes from 0.2 to 0.15, a frame of 0.4 becomes 0.3.
  const scaled = (key: keyof Sides) =>
    keyframes[key] && {
      [key]: keyframes[key].map((frame) => ({ ...frame, value: (frame.value * sides[key]) / place[key] })),
    }
  return {
    ...item,
    place: { ...place, ...sides },
    keyframes: { ...keyframes, ...scaled('sizeW'), ...scaled('sizeH') },
  }
}

/** A film or picture that lies on the film. Its file is in the folder of its id already. */
export function addOnTop(
  film: Film,
  { clipId, label, source }: { clipId: string; label: string; source: ClipSource },
  seconds: number,
): Film {
  // Without a length of its own a source counts as `longestPicture` long, though a picture first
  // shows for `pictureSeconds`.
  const { picture, durationSec = longestPicture, fps = pictureRate, ...size } = source
  const isPicture = picture !== undefined
  const sizeH = (mediumWidth * film.canvasWidth * size.sourceHeight) / size.sourceWidth / film.canvasHeight
  return addItem(film, 'videoOverlayClips', {
    ...spanOfNew(film, seconds, isPicture ? pictureSeconds : durationSec),
    ...size,
    ...{ clipId, label, fps },
    contentDurationSec: durationSec,
    mediaOverlayPath: `clips/${clipId}/0/${isPicture ? `image${picture}` : 'video.mp4'}`,
    isVideoOverlay: !isPicture,
    place: { ...corner, sizeW: mediumWidth, sizeH },
  })
}
