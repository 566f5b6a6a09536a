import type {
  AnimationSettings,
  CaptionOverlayRef,
  SpeedSegment,
  TimelineItem,
  VideoProjectDocument,
} from '@/engine/film/film'

type Timed = Pick<TimelineItem, 'durationSec' | 'speedFactor' | 'speedSegments'>

/** Shorter ones would be no more than a flicker. */
export const shortestTransition = 0.1

const speedOf = (speed: number): number => (speed > 0 ? speed : 1)

/** Runs through the speeds of an item: each up to a second of its source, the last one without an end. */
function* stretches({ speedFactor, speedSegments }: Timed): Generator<{ from: number; to: number; speed: number }> {
  let from = 0
  for (const { sourceEndSec, speed } of speedSegments) {
    if (sourceEndSec <= from) continue
    yield { from, to: sourceEndSec, speed: speedOf(speed) }
    from = sourceEndSec
  }
  yield { from, to: Number.POSITIVE_INFINITY, speed: speedOf(speedSegments.at(-1)?.speed ?? speedFactor) }
}

/** How far into its source an item is after so many seconds of the film, counted from its in-point. */
export function sourceAfter(item: Timed, seconds: number): number {
  let left = seconds
  for (const { from, to, speed } of stretches(item)) {
    const lasts = (to - from) / speed
    if (left <= lasts) return from + left * speed
    left -= lasts
  }
  return 0
}

/** After how many seconds of the film an item is so far into its source. */
export function secondsUntil(item: Timed, source: number): number {
  let seconds = 0
  for (const { from, to, speed } of stretches(item)) {
    if (source <= to) return seconds + (source - from) / speed
    seconds += (to - from) / speed
  }
  return seconds
}

/** The stretches of an item that run at one speed, in seconds from its start. */
export function speedStretches(item: Timed): { from: number; to: number; speed: number }[] {
  const result: { from: number; to: number; speed: number }[] = []
  let seconds = 0
  for (const { from, to, speed } of stretches(item)) {
    if (seconds >= item.durationSec) break
    const end = Math.min(item.durationSec, seconds + (to - from) / speed)
    result.push({ from: seconds, to: end, speed })
    seconds = end
  }
  return result
}

/** How much of its source an item shows. */
export const sourceLength = (item: Timed): number => sourceAfter(item, item.durationSec)

/** The second of its file that an item shows so many seconds after its start. */
export const fileSecond = (item: TimelineItem, seconds: number): number =>
  item.contentOffsetSec + item.trimStartSec + sourceAfter(item, seconds)

export const endOf = ({ startSec, durationSec }: Pick<TimelineItem, 'startSec' | 'durationSec'>): number =>
  startSec + durationSec

/** How long a sound falls whose rest is left out: it does not break off. */
export const fadeAtCut = (durationSec: number): number => Math.min(1.5, durationSec / 2)

/** How long an item's sound grows and falls. Both find room in it, also after it was cut. */
export function fadesOf({ durationSec, audioFadeInSec, audioFadeOutSec }: TimelineItem): { in: number; out: number } {
  const share = Math.min(1, durationSec / (audioFadeInSec + audioFadeOutSec || 1))
  return { in: audioFadeInSec * share, out: audioFadeOutSec * share }
}

/** The animations of an item of this length. Those at its start and at its end find room beside each other. */
export function animationsWithin(animations: AnimationSettings, durationSec: number): AnimationSettings {
  const { startDurationSec, endDurationSec, comboStartSec, comboEndSec } = animations
  const share = Math.min(1, durationSec / (startDurationSec + endDurationSec || 1))
  return {
    ...animations,
    startDurationSec: startDurationSec * share,
    endDurationSec: endDurationSec * share,
    comboStartSec: Math.min(comboStartSec, durationSec),
    comboEndSec: Math.min(comboEndSec, durationSec),
  }
}

/** A film ends with its last clip: whatever lies on or beside the clips would go on over black. */
export const filmEnd = ({ videoClips }: Pick<VideoProjectDocument, 'videoClips'>): number =>
  videoClips.length ? endOf(videoClips.at(-1)!) : 0

/** An item is there from its start on, and no longer at its end. */
export const isAt = (item: TimelineItem, seconds: number): boolean => item.startSec <= seconds && seconds < endOf(item)

/** The line of captions that shows at a second of the film. */
export function spokenAt(item: TimelineItem, seconds: number): CaptionOverlayRef | undefined {
  const spoken = seconds - item.startSec + item.trimStartSec
  return item.captionCues?.find(({ offsetStartSec, offsetEndSec }) => offsetStartSec <= spoken && spoken < offsetEndSec)
}

/**
 * How long each clip overlaps with the next one: as long as its transition, but never longer than either of them, and the
 * two of a clip never overlap.
 */
export function overlapsOf(clips: readonly TimelineItem[]): number[] {
  let before = 0
  return clips.map(({ durationSec, transition }, at) => {
    const next = clips[at + 1]
    const most = next ? Math.min(durationSec - before, next.durationSec) : 0
    const seconds = Math.min(transition?.durationSec ?? 0, most)
    before = seconds < shortestTransition ? 0 : seconds
    return before
  })
}

/** The same clips, each where the one before it ends. */
export function laidOut(clips: readonly TimelineItem[]): TimelineItem[] {
  const overlaps = overlapsOf(clips)
  let startSec = 0
  return clips.map((clip, at) => {
    const placed = clip.startSec === startSec ? clip : { ...clip, startSec }
    startSec += clip.durationSec - overlaps[at]!
    return placed
  })
}

/** The speeds of a part of the source, counted from where it begins. Outside of them the first and the last one go on. */
export function speedsBetween(
  segments: readonly SpeedSegment[],
  from: number,
  to = Number.POSITIVE_INFINITY,
): readonly SpeedSegment[] {
  const last = segments.at(-1)
  if (!last || (from === 0 && last.sourceEndSec <= to)) return segments
  const until = segments.findIndex(({ sourceEndSec }) => sourceEndSec >= to)
  const part = (until < 0 ? segments : segments.slice(0, until + 1)).flatMap(({ sourceEndSec, speed }) =>
    sourceEndSec > from ? [{ sourceEndSec: Math.min(sourceEndSec, to) - from, speed }] : [],
  )
  return part.length ? part : [{ sourceEndSec: 0, speed: last.speed }]
}
