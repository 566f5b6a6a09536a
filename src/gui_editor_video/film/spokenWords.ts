import type { CaptionOverlayRef, ItemList, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import { endOf, fileSecond, isAt, secondsUntil } from '@/engine/film/times'
import { freeRow, isFree, sameMoment } from '@/gui_editor_video/film/timeline'
import { isMusic } from '@/gui_editor_video/items/catalogueFiles'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** All of a film in which somebody can speak. */
export type Heard = Pick<Film, 'videoClips' | 'videoOverlayClips' | 'audioClips' | 'isMuted'>

/** Films know what was spoken by this name. */
export const voiceLabel = 'Voice-over'

/** A line of which less is left goes with the words that were cut off. */
const leastShare = 0.4
const shortestLine = 0.15

interface Speaker {
  readonly list: 'videoClips' | 'videoOverlayClips' | 'audioClips'
  readonly item: TimelineItem
}

/** Whom one hears speaking: somebody who talks over the film, else the clip, else whatever sounds beside it. */
function speakerAt(film: Heard, seconds: number): Speaker | undefined {
  const there = (list: Speaker['list']): Speaker[] =>
    film[list].flatMap((item) => (isAt(item, seconds) ? { list, item } : []))
  const isAudible = ({ item }: Speaker) => valueAt(item, 'audioVolume', seconds - item.startSec) > 0
  const sounds = there('audioClips').filter((one) => isAudible(one) && !isMusic(one.item.originalAudioFilePath))
  const clips = there('videoClips').reverse()
  return (
    sounds.find(({ item }) => item.label === voiceLabel) ??
    clips.find((one) => !film.isMuted && !one.item.isImage && isAudible(one)) ??
    there('videoOverlayClips').find((one) => one.item.isVideoOverlay && isAudible(one)) ??
    sounds[0] ??
    clips[0]
  )
}

interface Span {
  readonly from: number
  readonly to: number
}

const fileOf = ({ originalAudioFilePath, mediaClipId, clipId }: TimelineItem): string =>
  originalAudioFilePath ?? mediaClipId ?? clipId

/** So long after its start an item comes to a second of its file, or would. */
const secondsTo = (item: TimelineItem, second: number): number =>
  secondsUntil(item, second - item.contentOffsetSec - item.trimStartSec)

/**
 * Where the words of a line are heard after an edit, however their clip was cut, moved or made faster; null for words that
 * are gone.
 */
function spanAfter(before: Heard, after: Heard, line: Span): Span | null {
  const speaker = speakerAt(before, (line.from + line.to) / 2)
  if (!speaker) return line
  const { list, item } = speaker
  const [from, to] = [Math.max(line.from, item.startSec), Math.min(line.to, endOf(item))]
  const [first, last] = [from, to].map((second) => fileSecond(item, second - item.startSec)) as [number, number]
  const known = new Set(before[list].map(({ clipId }) => clipId))
  const parts = after[list].flatMap((one) => {
    const isSame = one.clipId === item.clipId || (!known.has(one.clipId) && fileOf(one) === fileOf(item))
    if (!isSame) return []
    const [start, end] = [first, last].map((second) => secondsTo(one, second)) as [number, number]
    const shown = { from: clamp(start, 0, one.durationSec), to: clamp(end, 0, one.durationSec) }
    const share = (shown.to - shown.from) / Math.max(end - start, sameMoment)
    return share > 0 ? { from: one.startSec + shown.from, to: one.startSec + shown.to, share } : []
  })
  // A clip that was only cut in two still says all of it.
  const joined: (typeof parts)[number][] = []
  for (const part of parts.sort((one, other) => one.from - other.from)) {
    const before = joined.at(-1)
    if (before && part.from - before.to < sameMoment)
      joined[joined.length - 1] = { from: before.from, to: part.to, share: before.share + part.share }
    else joined.push(part)
  }
  const [best] = joined.sort((one, other) => other.share - one.share)
  if (!best || best.share < leastShare || best.to - best.from < shortestLine) return null
  // Where it reached into a neighbour that is still there, it still does.
  const isBeside = (seconds: number, was: number, edge: 'start' | 'end') => {
    const edgeOf = (one: TimelineItem) => (edge === 'start' ? one.startSec : endOf(one))
    const neighbour = before[list].find((one) => one !== item && Math.abs(edgeOf(one) - was) < sameMoment)
    const now = after[list].find(({ clipId }) => clipId === neighbour?.clipId)
    return now !== undefined && Math.abs(edgeOf(now) - seconds) < sameMoment
  }
  return {
    from: from > line.from && isBeside(best.from, from, 'end') ? best.from - (from - line.from) : best.from,
    to: to < line.to && isBeside(best.to, to, 'start') ? best.to + (line.to - to) : best.to,
  }
}

/** A line of captions in seconds of the film. */
export interface ShownLine extends Span {
  readonly line: CaptionOverlayRef
}

/** The lines that a caption shows; what was cut off at its ends is none. */
export const linesOf = (item: TimelineItem): ShownLine[] =>
  (item.captionCues ?? []).flatMap((line) => {
    const [from, to] = [line.offsetStartSec, line.offsetEndSec].map((offset) => {
      const seconds = item.startSec - item.trimStartSec + offset
      return clamp(seconds, item.startSec, endOf(item))
    }) as [number, number]
    return to > from ? { line, from, to } : []
  })

/** The caption with lines at these times, one after the other; null without any. */
export function withLines(item: TimelineItem, lines: readonly ShownLine[]): TimelineItem | null {
  const sorted = lines.toSorted((one, other) => one.from - other.from)
  const [first] = sorted
  if (!first) return null
  const startSec = first.from
  const captionCues = sorted.flatMap(({ line, from, to }, at) => {
    // Two at once would lie on each other.
    const end = Math.min(to, sorted[at + 1]?.from ?? to)
    return end > from ? { ...line, offsetStartSec: from - startSec, offsetEndSec: end - startSec } : []
  })
  return { ...item, startSec, durationSec: captionCues.at(-1)!.offsetEndSec, trimStartSec: 0, captionCues }
}

/** The film with its captions where their words are now: `before` is how its clips and sounds lay until then. */
export const withWordsFollowed = (before: Heard, film: Film): Film =>
  withLinesAt(film, (line) => spanAfter(before, film, line))

/** The film without the lines that one hears from this item. */
export const withoutWordsOf = (film: Film, id: string): Film =>
  withLinesAt(film, (line) => (speakerAt(film, (line.from + line.to) / 2)?.item.clipId === id ? null : line))

function withLinesAt(film: Film, spanOf: (line: Span) => Span | null): Film {
  if (!film.textClips.some(({ captionCues }) => captionCues)) return film
  const items = film.textClips.flatMap((item) => {
    if (!item.captionCues) return item
    const lines = linesOf(item)
    const moved = lines.flatMap((line) => {
      const span = spanOf(line)
      return span ? { ...line, from: span.from, to: span.to } : []
    })
    const isAsBefore = (line: ShownLine, at: number) =>
      Math.abs(line.from - lines[at]!.from) < sameMoment / 10 && Math.abs(line.to - lines[at]!.to) < sameMoment / 10
    if (moved.length === lines.length && moved.every(isAsBefore)) return item
    return withLines(item, moved) ?? []
  })
  if (items.length === film.textClips.length && items.every((item, at) => item === film.textClips[at])) return film
  const inRows = items.map((item) =>
    item.captionCues && !isFree(items, item) ? { ...item, rowIndex: freeRow(items, item) } : item,
  )
  return { ...film, textClips: inRows }
}

/** Whether somebody can speak in this list. */
export const speaks = (list: ItemList): boolean => ['videoClips', 'videoOverlayClips', 'audioClips'].includes(list)
