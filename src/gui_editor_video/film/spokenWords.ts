import type { CaptionOverlayRef, ItemList, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import { endOf, fileSecond, isAt, laidOut, secondsUntil, speedStretches } from '@/engine/film/times'
import { isSame } from '@/gui_editor_video/film/isSame'
import { textOf, wordsOf } from '@/gui_editor_video/film/lineWords'
import { freeRow, isFree, sameMoment, withNextId } from '@/gui_editor_video/film/timeline'
import { isMusic } from '@/gui_editor_video/items/catalogueFiles'
import { withSpeeds } from '@/gui_editor_video/items/itemParts'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** All of a film in which somebody can speak. */
export type Heard = Pick<Film, 'videoClips' | 'videoOverlayClips' | 'audioClips' | 'isMuted'>

/** Films know what was spoken by this name. */
export const voiceLabel = 'Voice-over'

/** A word of which less is left is gone. */
const leastShare = 0.4
const shortestLine = 0.15
/** Between words of one line lies at most a pause of so many seconds, or as long as the slowest speed makes their own. */
const [longestPause, mostStretched] = [1, 4]

interface Speaker {
  readonly list: 'videoClips' | 'videoOverlayClips' | 'audioClips'
  readonly item: TimelineItem
}

/** Tells whom one hears at a second: somebody who talks over the film, else the clip, else whatever sounds beside it. */
function speakersIn({
  videoClips,
  videoOverlayClips,
  audioClips,
  isMuted,
}: Heard): (seconds: number) => Speaker | null {
  const sounds = audioClips.filter(({ originalAudioFilePath }) => !isMusic(originalAudioFilePath))
  const voices = sounds.filter(({ label }) => label === voiceLabel)
  const onTop = videoOverlayClips.filter(({ isVideoOverlay }) => isVideoOverlay)
  return (seconds) => {
    const isHeard = (item: TimelineItem) =>
      isAt(item, seconds) && valueAt(item, 'audioVolume', seconds - item.startSec) > 0
    const by = (list: Speaker['list'], item: TimelineItem | undefined): Speaker | null => (item ? { list, item } : null)
    return (
      by('audioClips', voices.find(isHeard)) ??
      by('videoClips', isMuted ? undefined : videoClips.findLast((clip) => isHeard(clip) && !clip.isImage)) ??
      by('videoOverlayClips', onTop.find(isHeard)) ??
      by('audioClips', sounds.find(isHeard)) ??
      by(
        'videoClips',
        videoClips.findLast((clip) => isAt(clip, seconds)),
      )
    )
  }
}

interface Span {
  readonly from: number
  readonly to: number
}

interface Word extends Span {
  readonly text: string
}

const fileOf = ({ originalAudioFilePath, mediaClipId, clipId }: TimelineItem): string =>
  originalAudioFilePath ?? mediaClipId ?? clipId

/** So long after its start an item comes to a second of its file, or would. */
const secondsTo = (item: TimelineItem, second: number): number =>
  secondsUntil(item, second - item.contentOffsetSec - item.trimStartSec)

/** When one begins and ends to hear what an item plays. One that was only cut in two goes on. */
function unbroken(items: readonly TimelineItem[], item: TimelineItem): Span {
  const goesOn = (one: TimelineItem, next: TimelineItem) =>
    next.startSec > one.startSec &&
    Math.abs(next.startSec - endOf(one)) < sameMoment &&
    fileOf(next) === fileOf(one) &&
    Math.abs(fileSecond(next, 0) - fileSecond(one, one.durationSec)) < sameMoment
  let [first, last] = [item, item]
  for (let next: TimelineItem | undefined = item; next; next = items.find((one) => goesOn(last, one))) last = next
  for (let next: TimelineItem | undefined = item; next; next = items.find((one) => goesOn(one, first))) first = next
  return { from: first.startSec, to: endOf(last) }
}

/** A place at which a word is heard. */
interface Place extends Word {
  /** How long the sound around it goes on. */
  readonly around: Span
  /** What plays there, and when in it the word is said. */
  readonly file?: string
  readonly source: Span
}

/** Tells where words are heard after an edit, however their clips were cut, moved, copied or made faster. */
function placesAfter(before: Heard, after: Heard): (word: Word) => Place[] {
  const known = new Set(speakingLists.flatMap((list) => before[list].map(({ clipId }) => clipId)))
  const heirs = new Map<TimelineItem, { readonly item: TimelineItem; readonly around: Span }[]>()
  const heirsOf = ({ list, item }: Speaker) => {
    const found =
      heirs.get(item) ??
      after[list]
        .filter(({ clipId }) => clipId === item.clipId || !known.has(clipId))
        .filter((one) => one.clipId === item.clipId || fileOf(one) === fileOf(item))
        .map((one) => ({ item: one, around: unbroken(after[list], one) }))
    heirs.set(item, found)
    return found
  }
  const speakerAt = speakersIn(before)
  return (word) => {
    const speaker = speakerAt((word.from + word.to) / 2)
    if (!speaker) return [{ ...word, around: { from: 0, to: Number.POSITIVE_INFINITY }, source: word }]
    const { item } = speaker
    const file = fileOf(item)
    const [first, last] = [Math.max(word.from, item.startSec), Math.min(word.to, endOf(item))].map((second) =>
      fileSecond(item, second - item.startSec),
    ) as [number, number]
    const parts = heirsOf(speaker).flatMap(({ item: one, around }) => {
      // It may reach into the other half of a clip that was cut in two.
      if (one === item) return { ...within(word, around), around, share: 1 }
      const [start, end] = [first, last].map((second) => secondsTo(one, second)) as [number, number]
      const shown = within({ from: start, to: end }, { from: 0, to: one.durationSec })
      const share = (shown.to - shown.from) / Math.max(end - start, sameMoment)
      return share > 0 ? { from: one.startSec + shown.from, to: one.startSec + shown.to, around, share } : []
    })
    const joined: typeof parts = []
    for (const part of parts.sort((one, other) => one.from - other.from)) {
      const last = joined.at(-1)
      const isCutInTwo = last && last.around.to === part.around.to && part.from - last.to < sameMoment
      if (isCutInTwo) joined[joined.length - 1] = { ...last, to: part.to, share: last.share + part.share }
      else joined.push(part)
    }
    return joined.flatMap(({ from, to, around, share }) =>
      share < leastShare ? [] : { text: word.text, from, to, around, file, source: { from: first, to: last } },
    )
  }
}

const within = ({ from, to }: Span, { from: first, to: last }: Span): Span => ({
  from: clamp(from, first, last),
  to: clamp(to, first, last),
})

/** What is still heard of a line, once for each time that one hears it. */
function linesAfter({ line, to, words }: ShownLine, placesOf: (word: Word) => Place[]): ShownLine[] {
  const places = words
    .flatMap((word, at) => placesOf(word).map((place) => ({ ...place, at })))
    .sort((one, other) => one.from - other.from)
  type Placed = (typeof places)[number]
  const follows = (last: Placed, next: Placed) => {
    const pause = next.source.from - last.source.to
    const isNear =
      next.from > last.to - sameMoment &&
      next.from - last.to < Math.max(longestPause, pause * mostStretched + shortestLine)
    // Whoever cuts out a breath still says one sentence, another clip begins a new one.
    return next.at > last.at && isNear && next.file === last.file && pause > -sameMoment
  }
  const lines: Placed[][] = []
  for (const place of places) {
    const open = lines.findLast((one) => follows(one.at(-1)!, place))
    if (open) open.push(place)
    else lines.push([place])
  }
  /** A line stays a moment after its last word. */
  const rest = to - (words.at(-1)?.to ?? to)
  return lines.flatMap((placed) => {
    const last = placed.at(-1)!
    const from = placed[0]!.from
    const end = clamp(last.to + rest, last.to, last.around.to)
    if (end - from < shortestLine) return []
    const text = placed.length === words.length ? line.text : textOf(placed).trim()
    return { line: { ...line, text }, from, to: end, words: placed }
  })
}

/** A line of captions in seconds of the film. */
export interface ShownLine extends Span {
  readonly line: CaptionOverlayRef
  readonly words: readonly Word[]
}

/** The lines that a caption shows; what was cut off at its ends is none. */
export const linesOf = (item: TimelineItem): ShownLine[] =>
  (item.captionCues ?? []).flatMap((line) => {
    const start = item.startSec - item.trimStartSec
    const shown = { from: item.startSec, to: endOf(item) }
    const { from, to } = within({ from: start + line.offsetStartSec, to: start + line.offsetEndSec }, shown)
    if (to <= from) return []
    const words = wordsOf(line).flatMap(({ text, startSec, endSec }) => {
      const spoken = { from: start + line.offsetStartSec + startSec, to: start + line.offsetStartSec + endSec }
      return spoken.to > from && spoken.from < to ? { text, ...within(spoken, shown) } : []
    })
    return { line, from, to, words }
  })

const inMilliseconds = (seconds: number) => Math.round(seconds * 1000) / 1000

/** The caption with lines at these times, one after the other; null without any. */
export function withLines(item: TimelineItem, lines: readonly ShownLine[]): TimelineItem | null {
  const sorted = lines.toSorted((one, other) => one.from - other.from)
  const [first] = sorted
  if (!first) return null
  const startSec = first.from
  const captionCues = sorted.flatMap(({ line, from, to, words }, at) => {
    // Two at once would lie on each other.
    const end = Math.min(to, sorted[at + 1]?.from ?? to)
    if (end <= from) return []
    const spoken = words.map((word, at) => ({
      // What parted the last word from one that is gone goes, too.
      text: at === words.length - 1 && line.text.endsWith(word.text.trimEnd()) ? word.text.trimEnd() : word.text,
      startSec: inMilliseconds(word.from - from),
      endSec: inMilliseconds(word.to - from),
    }))
    return { ...line, offsetStartSec: from - startSec, offsetEndSec: end - startSec, words: spoken }
  })
  return { ...item, startSec, durationSec: captionCues.at(-1)!.offsetEndSec, trimStartSec: 0, captionCues }
}

/** The film with its captions where their words are now: `before` is how its clips and sounds lay until then. */
export function withWordsFollowed(before: Heard, film: Film): Film {
  const placesOf = placesAfter(before, film)
  return withLinesAt(film, (line) => linesAfter(line, placesOf))
}

const isAlike = (one: TimelineItem, other: TimelineItem): boolean =>
  fileOf(one) === fileOf(other) &&
  (['activeVersion', 'speedFactor', 'speedSegments', 'audioVolume', 'keyframes'] as const).every((key) =>
    isSame(one[key], other[key]),
  )

/**
 * The film as it is understood best. Each clip has the speed at which its words were spoken: at twice that they are guessed.
 * Clips that say again what another one says are left out, as copies do: the same sentence twice confuses whoever listens.
 * The lines find their places in the film all the same. Where more than the clips is heard, all stays as it is.
 */
export function asSpoken(film: Film): Film {
  const { audioClips, videoOverlayClips } = film
  const isMore = audioClips.some((item) => !isMusic(item.originalAudioFilePath))
  if (isMore || videoOverlayClips.some((item) => item.isVideoOverlay)) return film
  const clips = film.videoClips.map(atOwnSpeed)
  const said = (clip: TimelineItem): Span => ({ from: fileSecond(clip, 0), to: fileSecond(clip, clip.durationSec) })
  const kept: TimelineItem[] = []
  for (const clip of clips.toSorted((one, other) => other.durationSec - one.durationSec)) {
    const { from, to } = said(clip)
    const isCopy = kept.some((one) => {
      const other = said(one)
      return isAlike(one, clip) && other.from < from + sameMoment && to < other.to + sameMoment
    })
    if (!isCopy) kept.push(clip)
  }
  const heard = clips.filter((clip) => kept.includes(clip))
  const isAsBefore = heard.length === clips.length && heard.every((clip, at) => clip === film.videoClips[at])
  return isAsBefore ? film : { ...film, videoClips: laidOut(heard) }
}

const atOwnSpeed = (clip: TimelineItem): TimelineItem =>
  speedStretches(clip).every(({ speed }) => speed === 1)
    ? clip
    : withSpeeds(clip, { speedFactor: 1, speedSegments: [] })

/** The film without the lines that one hears from this item. */
export function withoutWordsOf(film: Film, id: string): Film {
  const speakerAt = speakersIn(film)
  return withLinesAt(film, (line) => (speakerAt((line.from + line.to) / 2)?.item.clipId === id ? [] : [line]))
}

function withLinesAt(film: Film, changed: (line: ShownLine) => readonly ShownLine[]): Film {
  let next = film
  const items = film.textClips.flatMap((item) => {
    if (!item.captionCues) return item
    const lines = linesOf(item)
    const moved = lines.flatMap((line) =>
      changed(line).map((one, at) => {
        if (!at) return one
        const [overlayId, numbered] = withNextId(next, 'textClips')
        next = numbered
        return { ...one, line: { ...one.line, overlayId } }
      }),
    )
    const isAsBefore = (line: ShownLine, at: number) =>
      line.line.text === lines[at]!.line.text &&
      Math.abs(line.from - lines[at]!.from) < sameMoment / 10 &&
      Math.abs(line.to - lines[at]!.to) < sameMoment / 10
    if (moved.length === lines.length && moved.every(isAsBefore)) return item
    return withLines(item, moved) ?? []
  })
  if (items.length === film.textClips.length && items.every((item, at) => item === film.textClips[at])) return film
  const inRows = items.map((item) =>
    item.captionCues && !isFree(items, item) ? { ...item, rowIndex: freeRow(items, item) } : item,
  )
  return { ...next, textClips: inRows }
}

const speakingLists = ['videoClips', 'videoOverlayClips', 'audioClips'] as const

/** Whether somebody can speak in this list. */
export const speaks = (list: ItemList): boolean => speakingLists.some((one) => one === list)
