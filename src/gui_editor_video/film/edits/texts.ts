import type { Placement, TextOverlayStyle, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { addItem, longestPicture, spanOfNew } from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** On an upright film half the width would be too small to read. */
const newWidth = { wide: 0.5, upright: 0.8 }
const [lowest, highest, highestOfMany] = [0.05, 0.5, 0.9]
const mostLines = 6
/** Boxes that share less of the picture's height lie beside each other. */
const touching = 0.001

type Span = Pick<TimelineItem, 'startSec' | 'durationSec'>

/** The lines that a person has typed. An empty one at the end is none yet. */
function countLines(text: string): number {
  const lines = text.replace(/\r\n?/g, '\n').replace(/\n$/, '').split('\n').length
  return Math.min(lines, mostLines)
}

/** A box in the middle of the canvas, in the shape of a preset, with as many times its height as the text has lines. */
export function placeOfText({ canvasWidth, canvasHeight }: Film, ratio: number, text: string): Placement {
  const width = canvasWidth < canvasHeight ? newWidth.upright : newWidth.wide
  const high = (width * canvasWidth) / ratio / canvasHeight
  const fits = Math.min(1, highest / high)
  const [sizeW, line] = [Math.max(lowest, width * fits), clamp(high * fits, lowest, highest)]
  const lines = countLines(text)
  const sizeH = lines > 1 ? clamp(line * lines, lowest, highestOfMany) : line
  return { posX: (1 - sizeW) / 2, posY: (1 - sizeH) / 2, sizeW, sizeH, rotation: 0 }
}

/** Below what shows there at the same time, as long as the picture has room for it. */
function besideOthers({ textClips }: Film, place: Placement, span: Span): Placement {
  const others = textClips.filter(
    (item) => item.startSec < span.startSec + span.durationSec && span.startSec < endOf(item),
  )
  const meets = (posY: number) =>
    others.find(({ place: other }) => {
      const [x, y] = [place.posX - other.posX, posY - other.posY]
      return x < other.sizeW && -x < place.sizeW && y < other.sizeH - touching && -y < place.sizeH - touching
    })
  let { posY } = place
  for (let met = meets(posY); met; met = meets(posY)) posY = met.place.posY + met.place.sizeH
  return posY + place.sizeH > 1 ? place : { ...place, posY }
}

/** A text from this second on, in a box of the preset's shape. Without words there is none. */
export function addText(film: Film, text: TextOverlayStyle, ratio: number, seconds: number): Film {
  const label = text.customText.trim()
  if (!label) return film
  const span = spanOfNew(film, seconds)
  return addItem(film, 'textClips', {
    ...span,
    ...{ label, text, fps: 0, contentDurationSec: longestPicture },
    place: besideOthers(film, placeOfText(film, ratio, text.customText), span),
  })
}

/** The box of a text whose letters keep their size when it gets more lines, or fewer. */
function withLines({ place, keyframes, text }: TimelineItem, words: string): Placement {
  const share = countLines(words) / countLines(text!.customText)
  if (share === 1 || keyframes.sizeH || keyframes.posY) return place
  const sizeH = Math.min(highestOfMany, place.sizeH * share)
  return { ...place, sizeH, posY: place.posY + (place.sizeH - sizeH) / 2 }
}

/** Changes the words of a text or how they look. One without words goes. */
export function setText(film: Film, id: string, changes: Partial<TextOverlayStyle>): Film {
  const next = withItem(film, id, (item) => {
    if (!item.text) return item
    const text = { ...item.text, ...changes }
    const isSame = (Object.keys(text) as (keyof typeof text)[]).every((key) => text[key] === item.text![key])
    if (isSame) return item
    const { customText } = text
    return { ...item, text, label: customText.trim() || item.label, place: withLines(item, customText) }
  })
  const isEmpty = next.textClips.some(({ clipId, text }) => clipId === id && text && !text.customText.trim())
  return isEmpty ? remove(film, id) : edited(film, next, `text ${id}`)
}
