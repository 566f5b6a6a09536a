/*
 * Builds films from a few numbers and reads spans back out of them. Clips are numbered from the
 * film's own counter and go in through placeClip, other items through addItem, while withChange
 * writes fields straight into an item that is already there.
 */
import type { SpeedSegment, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { addItem, type ClipSource, newClip, placeClip } from '@/gui_editor_video/film/edits/add'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { find } from '@/gui_editor_video/film/timeline'

/** A film with more clips, behind the one that is named or at the end. */
export function withClips(
  film: VideoProjectDocument,
  sources: readonly ClipSource[],
  behind?: string,
): VideoProjectDocument {
  // The ids are settled before anything is placed: with nextClipId 4 and two sources they are
  // clip_4 and clip_5, and the counter stands at 6 from the first placement on.
  const ids = sources.map((_, at) => `clip_${film.nextClipId + at}`)
  const numbered = { ...film, nextClipId: film.nextClipId + sources.length }
  return sources.reduce((next, source, at) => placeClip(next, newClip(ids[at]!, source), { ids, behind }), numbered)
}

export type Film = VideoProjectDocument
export type AttachedList = Parameters<typeof addItem>[1]

export const source = { sourceWidth: 1920, sourceHeight: 1080, fps: 30 }
export const filmOf = (...seconds: number[]): Film =>
  withClips(
    emptyFilm(),
    seconds.map((durationSec) => ({ ...source, durationSec })),
  )
export const item = (film: Film, id: string): TimelineItem => find(film, id)!.item
/**
 * Nothing that depends on the changed fields is worked out again, and an unknown id throws.
 */
export const withChange = (film: Film, id: string, change: Partial<TimelineItem>): Film => {
  const { list } = find(film, id)!
  return { ...film, [list]: film[list].map((one) => (one.clipId === id ? { ...one, ...change } : one)) }
}
/**
 * Rounding to six decimals hides floating point noise: 0.1 + 0.2 gives 0.3.
 */
export const spanOf = ({ startSec, durationSec }: TimelineItem) =>
  [startSec, startSec + durationSec].map((at) => +at.toFixed(6))
export const clipSpans = (film: Film) => film.videoClips.map(spanOf)
export const lying = (
  film: Film,
  list: AttachedList,
  from: number,
  to: number,
  more: Partial<TimelineItem> = {},
): Film => addItem(film, list, { label: '', startSec: from, durationSec: to - from, fps: 0, ...more })
export const speeds = (...segments: [number, number][]): SpeedSegment[] =>
  segments.map(([sourceEndSec, speed]) => ({ sourceEndSec, speed }))
