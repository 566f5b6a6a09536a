import {
  type CaptionWord,
  newItem,
  type Placement,
  type TextOverlayStyle,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { longestPicture } from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { rewritten, wordsOf } from '@/gui_editor_video/film/lineWords'
import { type Heard, withLines, withWordsFollowed } from '@/gui_editor_video/film/spokenWords'
import { freeRow, withNextId, withoutEmptyRows } from '@/gui_editor_video/film/timeline'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** Something that is said, in seconds of the film. */
export interface CaptionLine {
  readonly startSec: number
  readonly endSec: number
  readonly text: string
  /** Its words with the spaces behind them, where their times are known. */
  readonly words?: readonly CaptionWord[]
}

/** What captions look like: a text without words of its own. */
export type CaptionLook = Omit<TextOverlayStyle, 'customText'>

/** Films know captions by this name. */
export const captionsLabel = 'Captions'

const [width, lowest, highest, below] = [0.8, 0.08, 0.25, 0.05]

/** Two lines near the lower edge, in a preset's shape. */
function placeOfCaptions({ canvasWidth, canvasHeight }: Film, ratio: number): Placement {
  const sizeH = clamp((canvasWidth * width) / ratio / canvasHeight, lowest, highest)
  return { posX: (1 - width) / 2, posY: 1 - sizeH - below, sizeW: width, sizeH, rotation: 0 }
}

/**
 * Writes what is said over the film, in place of earlier captions. `heard` is the film that was listened to: what was done to
 * its clips since then, the lines go along with.
 */
export function addCaptions(
  film: Film,
  heard: Heard,
  lines: readonly CaptionLine[],
  look: CaptionLook,
  ratio: number,
): Film {
  const old = film.textClips.find(({ captionCues }) => captionCues)
  const end = filmEnd(heard)
  let next: Film = { ...film, textClips: film.textClips.filter(({ captionCues }) => !captionCues) }
  const shown = lines.flatMap(({ startSec, endSec, text, words }) => {
    const [from, to] = [Math.max(0, startSec), Math.min(endSec, end)]
    if (from >= to || !text.trim()) return []
    const [overlayId, numbered] = withNextId(next, 'textClips')
    next = numbered
    const line = { overlayId, offsetStartSec: 0, offsetEndSec: to - from, text, words }
    return {
      line,
      from,
      to,
      words: wordsOf(line).map((word) => ({ text: word.text, from: from + word.startSec, to: from + word.endSec })),
    }
  })
  const [clipId, numbered] = withNextId(next, 'textClips')
  const plain = newItem({
    ...{ clipId, label: captionsLabel, startSec: 0, durationSec: 0, fps: 0, contentDurationSec: longestPicture },
    // Whoever had moved them wants them there.
    place: old?.place ?? placeOfCaptions(film, ratio),
    text: { ...look, customText: captionsLabel },
  })
  const item = withLines(plain, shown)
  if (!item) return film
  const followed = withWordsFollowed(heard, { ...numbered, textClips: [...numbered.textClips, item] })
  const textClips = followed.textClips.map((one) =>
    one.clipId === clipId ? { ...one, rowIndex: freeRow(numbered.textClips, one) } : one,
  )
  // Everything that was said may be gone by now.
  if (!textClips.some((one) => one.clipId === clipId)) return film
  return edited(film, { ...followed, textClips: withoutEmptyRows(textClips) }, `captions ${clipId}`)
}

/** Changes the look of all lines. */
export function setCaptionLook(film: Film, id: string, { customText: _, ...look }: Partial<TextOverlayStyle>): Film {
  const next = withItem(film, id, (item) => {
    const { text } = item
    const isSame = (Object.keys(look) as (keyof typeof look)[]).every((key) => look[key] === text?.[key])
    return !text || isSame ? item : { ...item, text: { ...text, ...look } }
  })
  return edited(film, next, `captions ${id}`)
}

/** Changes the words of one line, and the look of all. A line without words goes, and captions without lines. */
export function setCaption(film: Film, id: string, lineId: string, changes: Partial<TextOverlayStyle>): Film {
  const { customText: words } = changes
  const next = withItem(setCaptionLook(film, id, changes), id, (item) => {
    const line = item.captionCues?.find(({ overlayId }) => overlayId === lineId)
    if (!line || words === undefined || words === line.text) return item
    const spoken = line.words && { words: rewritten(line.words, words) }
    const said = words.trim() ? [{ ...line, text: words, ...spoken }] : []
    return { ...item, captionCues: item.captionCues!.flatMap((one) => (one === line ? said : one)) }
  })
  const isEmpty = next.textClips.some(({ clipId, captionCues }) => clipId === id && captionCues?.length === 0)
  return isEmpty ? remove(film, id) : edited(film, next, `captions ${id}`)
}
