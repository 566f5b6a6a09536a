import type { ItemList, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf, fileSecond, filmEnd, laidOut, secondsUntil } from '@/engine/film/times'
import { withWordsFollowed } from '@/gui_editor_video/film/spokenWords'
import { clipHolding, sameMoment, withRoom } from '@/gui_editor_video/film/timeline'
import { isMusic } from '@/gui_editor_video/items/catalogueFiles'
import { oneFrame, withKeyframesMoved } from '@/gui_editor_video/items/itemKeyframes'
import { followers, itemKinds } from '@/gui_editor_video/items/itemKinds'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument
type Clips = readonly TimelineItem[]

/** Less of a sound is no use: it stays as it is. */
const shortestSound = 0.2

/**
 * The film with other clips, one after the other. In link mode texts, looks and effects stay over the moment that they lie
 * on. Otherwise they keep their time, and whatever would lie behind the last clip ends with it. Captions always stay with their
 * words. `before` are the clips as they lay, where the moments of one of them are others now.
 */
export function withMainClips(film: Film, clips: Clips, before: Clips = film.videoClips): Film {
  const next = { ...film, videoClips: laidOut(clips) }
  const follow = film.linkMode ? followerOf(before, next.videoClips) : null
  const changed = (list: ItemList): Clips => {
    const items = film[list].flatMap((item) => {
      if (item.captionCues) return item
      if (follow) return follow(item) ?? []
      const end = filmEnd(next)
      return itemKinds[list].endsWithClips ? (endingAt(end, item) ?? []) : movedBefore(end, item)
    })
    const isAsBefore = items.length === film[list].length && items.every((item, at) => item === film[list][at])
    return isAsBefore ? film[list] : withRoom(items)
  }
  const following = Object.fromEntries(followers.map((list) => [list, changed(list)]))
  const whole = { ...next, ...following, audioClips: soundsEndingWith(film, filmEnd(next)) }
  return withWordsFollowed({ ...film, videoClips: before }, whole)
}

/**
 * Music of the catalogue that ended with the clips still does, as far as it goes. Any other sound stays as the person has cut
 * it.
 */
function soundsEndingWith(film: Film, end: number): Clips {
  const before = filmEnd(film)
  if (Math.abs(end - before) < sameMoment) return film.audioClips
  return film.audioClips.map((item) => {
    const ended = isMusic(item.originalAudioFilePath) && Math.abs(endOf(item) - before) < sameMoment
    if (!ended || item.startSec > end - shortestSound) return item
    const longest = secondsUntil(item, item.contentDurationSec - item.trimStartSec)
    const durationSec = Math.min(end - item.startSec, Math.max(longest, item.durationSec))
    return withKeyframesMoved({ ...item, durationSec }, (seconds) => seconds)
  })
}

/** Null for an item of which nothing is left before the end. */
function endingAt(end: number, item: TimelineItem): TimelineItem | null {
  if (item.startSec > end - oneFrame) return null
  if (endOf(item) <= end + sameMoment) return item
  const durationSec = end - item.startSec
  return withKeyframesMoved({ ...item, durationSec }, (seconds) => seconds)
}

/** Nobody would see a text behind the last clip, nor find it: it moves back. */
function movedBefore(end: number, item: TimelineItem): TimelineItem {
  if (item.startSec < end - sameMoment || end === 0) return item
  const durationSec = Math.min(item.durationSec, end)
  return withKeyframesMoved({ ...item, startSec: end - durationSec, durationSec }, (seconds) => seconds)
}

/** Where a moment has gone: to another second, away with its clip, or nowhere, since no clip lay there. */
type Moved = number | 'removed' | 'behind'

function followerOf(before: Clips, after: Clips): (item: TimelineItem) => TimelineItem | null {
  const byId = new Map(after.map((clip) => [clip.clipId, clip]))
  const kept = before.flatMap(({ clipId }) => byId.get(clipId) ?? [])
  const isReordered = kept.some((clip, at) => at > 0 && clip.startSec < kept[at - 1]!.startSec)

  /** An end belongs to the clip before it, a start to the one behind it. */
  const clipOf = (seconds: number, isEnd: boolean) =>
    isEnd
      ? before.find((clip) => clip.startSec < seconds - sameMoment && seconds - sameMoment <= endOf(clip))
      : clipHolding(before, seconds)

  const moved = (seconds: number, isEnd = false): Moved => {
    const old = clipOf(seconds, isEnd)
    if (!old) return 'behind'
    const clip = byId.get(old.clipId)
    if (!clip) return 'removed'
    const within = seconds - old.startSec
    const isAsBefore = ['trimStartSec', 'contentOffsetSec', 'speedFactor', 'speedSegments'].every(
      (key) => old[key as keyof TimelineItem] === clip[key as keyof TimelineItem],
    )
    if (isAsBefore) return clip.startSec + within
    return clip.startSec + secondsUntil(clip, fileSecond(old, within) - clip.contentOffsetSec - clip.trimStartSec)
  }
  /** Of what was cut off, the nearest that is left. */
  const within = (seconds: number, old: TimelineItem | undefined) => {
    const clip = old && byId.get(old.clipId)
    return clip ? clamp(seconds, clip.startSec, endOf(clip)) : seconds
  }

  return (item) => {
    const [start, end] = [item.startSec, endOf(item)]
    const [first, last] = [clipOf(start, false), clipOf(end, true)]
    // What lies over several clips that change places belongs to none of them.
    if (isReordered && first !== last) return item
    const from = moved(start)
    if (from === 'removed') return null
    const to = moved(end, true)
    const startSec = from === 'behind' ? start : within(from, first)
    const endSec = to === 'behind' ? startSec + item.durationSec : to === 'removed' ? end : within(to, last)
    if (startSec > endSec - oneFrame) return item
    const durationSec = endSec - startSec
    const isMoved = Math.abs(startSec - start) > 1e-9
    if (Math.abs(durationSec - item.durationSec) < 1e-9) return isMoved ? { ...item, startSec } : item
    return withKeyframesMoved({ ...item, startSec, durationSec }, (seconds) => {
      const time = moved(start + seconds)
      if (time === 'behind') return seconds
      const isShown = time !== 'removed' && Math.abs(time - within(time, clipOf(start + seconds, false))) < sameMoment
      return isShown ? time - startSec : null
    })
  }
}
