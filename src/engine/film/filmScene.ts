/*
 * Turns a film document into a scene: its size and length, the voices to be heard, and a function
 * that tells what is drawn at a second. `sceneOf` cuts the film to its end and finds shared
 * decoders once; each moment is then worked out from that, and the document is left as it was.
 * Three clocks run through the code: seconds of the film, seconds since an item's start, and
 * seconds in its file, which `fileSecond` gives. Voices take a path of their own, from one for
 * each speed of an item to joined ones where a cut is not heard.
 */
import { facesFile } from '@/engine/film/faces/covers'
import {
  type AnimationSettings,
  itemsIn,
  mediaItems,
  noItems,
  perList,
  plainTransform,
  type CutOut as StoredCutOut,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { valueAt } from '@/engine/film/keyframes'
import { boxAt, clipPlaceAt } from '@/engine/film/place'
import type {
  Animation,
  CutOut,
  Drawn,
  HiddenFaces,
  Loudness,
  Medium,
  Moment,
  Scene,
  Shown,
  Voice,
} from '@/engine/film/scene'
import {
  animationsWithin,
  endOf,
  fadeAtCut,
  fadesOf,
  fileSecond,
  filmEnd,
  isAt,
  speedStretches,
  spokenAt,
} from '@/engine/film/times'
import type { FilmView } from '@/engine/film/types'
import type { Looks, Tune } from '@/engine/looks/looks'
import { clamp } from '@/platform/numbers'

/** So early the next decoder opens: it may have to work through ten seconds up to its first frame. */
const soonSec = 3
/** Files that go on within a tenth of a frame. */
const nearSec = 0.003

/**
 * An item without an overlay path counts as a film, as `mediumOf` then names a video; one with
 * such a path has to be marked as a video.
 */
const isFilm = (item: TimelineItem): boolean =>
  !item.isImage && (item.isVideoOverlay === true || !item.mediaOverlayPath)

/** What a film shows and sounds like. */
export function sceneOf(
  film: VideoProjectDocument,
  { folder, only, showsCutOuts }: Pick<FilmView, 'folder' | 'only' | 'showsCutOuts'>,
): Scene {
  // The inner call leaves the flag out, which ends the recursion.
  if (showsCutOuts) return withVeils(sceneOf(film, { folder, only }))
  // An id that is not found gives a film without items, not an error.
  if (only !== undefined) {
    const item = mediaItems(film).find(({ clipId }) => clipId === only)
    const scene = sceneOf(item ? alone(film, item) : { ...film, ...noItems }, { folder })
    return { ...scene, at: (seconds) => ({ ...scene.at(seconds), isClear: true }) }
  }
  // The map is keyed by the item objects themselves, so the moments must be asked with these very
  // objects.
  const ids = sharedIds(film.videoClips)
  const whole = withEnds(film)
  return {
    width: film.canvasWidth,
    height: film.canvasHeight,
    seconds: filmEnd(film),
    voices: voicesOf(whole, folder),
    at: (seconds) => momentOf(whole, seconds, folder, ids),
  }
}

/** What lies on or beside the clips ends with the last one, faded and animated as it would have been at its own end. */
function withEnds(film: VideoProjectDocument): VideoProjectDocument {
  const end = filmEnd(film)
  const until = (item: TimelineItem) => {
    if (endOf(item) <= end) return item
    const durationSec = end - item.startSec
    // A fade of 0 is replaced as well. In a film of 4 s, a song from 2 to 11 keeps 2 s and fades
    // at the end of those.
    return { ...item, durationSec, audioFadeOutSec: item.audioFadeOutSec || fadeAtCut(durationSec) }
  }
  const lists = perList((list) => film[list].filter(({ startSec }) => startSec < end).map(until))
  // The clips stay the same objects: `momentOf` knows a clip by finding it in the map of ids, and
  // a copy would be placed like something lying on the film.
  return { ...film, ...lists, videoClips: film.videoClips }
}

/** The same with a text that does not move: it shows as it is once it has come. */
export function withStanding(scene: Scene, id: string): Scene {
  // A text's time is set to its full length, so it is drawn as at its end. What comes next passes
  // through unchanged.
  const still = (one: Shown): Shown =>
    one.id === id && one.medium.kind === 'text' ? { ...one, medium: { ...one.medium, second: one.medium.of } } : one
  return {
    ...scene,
    at(seconds) {
      const moment = scene.at(seconds)
      return { ...moment, above: moment.above.map(still) }
    },
  }
}

/**
 * Things without a cut-out stay as they are.
 */
function withVeils(scene: Scene): Scene {
  const veiled = (one: Shown): Shown => (one.cutOut ? { ...one, cutOut: { ...one.cutOut, behind: 'veiled' } } : one)
  return {
    ...scene,
    at(seconds) {
      const moment = scene.at(seconds)
      return { ...moment, clips: moment.clips.map(veiled), above: moment.above.map(veiled) }
    },
  }
}

/** A film of this item only, in the shape that it was filmed in. */
function alone(film: VideoProjectDocument, item: TimelineItem): VideoProjectDocument {
  // Of the keyframes just the volume stays; the others could move or fade an item that should be
  // seen plainly.
  const { audioVolume } = item.keyframes
  const { transition: _, animations: __, ...own } = item
  const clip = {
    ...own,
    startSec: 0,
    opacity: 100,
    transform: plainTransform,
    keyframes: audioVolume ? { audioVolume } : {},
  }
  // An item whose size is not known keeps the film's canvas.
  const isSized = item.sourceWidth > 0 && item.sourceHeight > 0
  const shape = isSized ? { canvasWidth: item.sourceWidth, canvasHeight: item.sourceHeight } : {}
  return { ...film, ...noItems, ...shape, videoClips: [clip] }
}

/** Parts of one clip that still follow each other go on with one decoder: their cut costs nothing. */
function sharedIds(clips: readonly TimelineItem[]): ReadonlyMap<TimelineItem, string> {
  const ids = new Map<TimelineItem, string>()
  for (const [at, clip] of clips.entries()) {
    const before = clips[at - 1]
    // The id is handed on from part to part, so three parts in a row all carry the first one's.
    // Going in list order means the part before already has its id.
    ids.set(clip, before && goesOn(before, clip) ? ids.get(before)! : clip.clipId)
  }
  return ids
}

/**
 * The times must touch, the file must be the same, and it must go on where it stopped. A part that
 * ends at file second 2 goes on with a trim of 2, not 2.5. Clips that overlap fail the first test,
 * so each side of a transition keeps its own decoder.
 */
const goesOn = (one: TimelineItem, next: TimelineItem): boolean =>
  Math.abs(endOf(one) - next.startSec) < nearSec &&
  mediumOf(one) === mediumOf(next) &&
  Math.abs(fileSecond(one, one.durationSec) - fileSecond(next, 0)) < nearSec

/** What is drawn at a second of a film. */
function momentOf(
  film: VideoProjectDocument,
  seconds: number,
  folder: string,
  ids: ReadonlyMap<TimelineItem, string>,
): Moment {
  const texts = itemsIn(film, 'texts')
  // Clips and other things are told apart by the map. The time can be given, because what comes
  // next is asked for at its own start.
  const shown = (item: TimelineItem, at = seconds) =>
    ids.has(item) ? clipAt(item, ids.get(item)!, at, folder) : thingAt(item, at, folder)
  const now = (items: readonly TimelineItem[]) => items.filter((item) => isAt(item, seconds))
  // Two clips at most are drawn, the later ones in the list if more lie here.
  const clips = now(film.videoClips).slice(-2)
  const [leaving, coming] = clips
  // An item that starts right now is not counted as coming; one that starts exactly three seconds
  // later is.
  const soon = itemsIn(film, 'clips', 'media', 'texts')
    .filter(({ startSec }) => startSec > seconds && startSec <= seconds + soonSec)
    .sort((a, b) => a.startSec - b.startSec)
  // Progress is the time since the coming clip's start, divided by the overlap: with one clip
  // ending at 3 and the next starting at 2, second 2.25 gives 0.25.
  return {
    clips: clips.map((clip) => shown(clip)),
    transition:
      leaving?.transition && coming
        ? {
            path: leaving.transition.shaderPath,
            uniforms: leaving.transition.uniforms,
            progress: (seconds - coming.startSec) / (endOf(leaving) - coming.startSec),
          }
        : null,
    looks: now(itemsIn(film, 'colors', 'effects')).map((item) => {
      // The running time is passed on for effects alone; the values of filters and tunes are
      // already those of this second.
      const looks = looksAt(item, seconds - item.startSec)
      return { looks, seconds: looks.effect ? seconds - item.startSec : 0 }
    }),
    above: [...inRows(now(itemsIn(film, 'media'))).map((item) => shown(item)), ...textsAt(now(texts), seconds, folder)],
    next: soon.flatMap((item) =>
      texts.includes(item) ? textsAt([item], item.startSec, folder) : shown(item, item.startSec),
    ),
  }
}

/**
 * Sorts a copy, as `sort` would reorder the given list. Items in the same row keep their order.
 */
const inRows = (items: readonly TimelineItem[]): TimelineItem[] => [...items].sort((a, b) => a.rowIndex - b.rowIndex)

/**
 * Differs from `thingAt` in its id, which may be that of an earlier part, and in how its place is
 * found.
 */
function clipAt(item: TimelineItem, id: string, second: number, folder: string): Shown {
  const seconds = second - item.startSec
  return { ...sharedAt(item, id, seconds, folder), place: clipPlaceAt(item, seconds) }
}

function thingAt(item: TimelineItem, second: number, folder: string): Shown {
  const seconds = second - item.startSec
  return { ...sharedAt(item, item.clipId, seconds, folder), place: boxAt(item, seconds) }
}

/**
 * Opacity and animations follow the seconds since the item's start; the medium and its cut-out
 * follow the second in the file, so trim and speed count for them. Parts that an item lacks are
 * left out of the result.
 */
function sharedAt(item: TimelineItem, id: string, seconds: number, folder: string): Omit<Shown, 'place'> {
  const path = filmFilePath(folder, mediumOf(item))
  const second = fileSecond(item, seconds)
  const medium: Medium = { kind: isFilm(item) ? 'film' : 'picture', path, second }
  const cutOut = cutOutAt(item, second, folder)
  return {
    id,
    medium,
    opacity: opacityAt(item, seconds),
    ...(cutOut && { cutOut }),
    ...hiddenPart(item, folder),
    ...(item.animations && { animations: animationsAt(item.animations, item.durationSec, seconds) }),
  }
}

function hiddenPart(item: TimelineItem, folder: string): Pick<Shown, 'hidden'> {
  const hidden = hiddenIn(item, folder)
  return hidden ? { hidden } : {}
}

/** The faces of an item that nobody may recognise; null while there are none. */
export function hiddenIn(item: TimelineItem, folder: string): HiddenFaces | null {
  const { blurRadius = 0, targetFaces: faces = [], startTime = 0, endTime } = item.faceBlurConfig ?? {}
  // Written so that a radius that is not a number hides nothing, just like 0.
  if (!(blurRadius > 0) || !faces.length) return null
  const known = filmFilePath(folder, facesFile(item))
  // A radius of 50 gives a strength of 0.5. Without an end time the faces stay hidden to the end.
  return { faces, known, strength: clamp(blurRadius / 100), from: startTime, to: endTime ?? Number.POSITIVE_INFINITY }
}

/**
 * Stored in percent, keyframes included; 20 becomes 0.2.
 */
const opacityAt = (item: TimelineItem, seconds: number): number => clamp(valueAt(item, 'opacity', seconds) / 100)

/** What of an item is cut away at a second of its file; null where all of it shows. */
export function cutOutAt({ cutOut = {}, ...item }: TimelineItem, second: number, folder: string): CutOut | null {
  // The range counts in seconds of the file, and both of its ends belong to it. Without one, the
  // cut-out holds throughout.
  const { mattePath, rangeStartPos = 0, rangeEndPos = Number.POSITIVE_INFINITY } = cutOut
  const isCutOut = mattePath !== undefined || item.chromaKeyTransparent === true
  if (!isCutOut || second < rangeStartPos || second > rangeEndPos) return null
  return {
    // Whatever has a matte needs no screen.
    ...(mattePath ? { mattePath: filmFilePath(folder, mattePath) } : { green: item.chromaKeyColor ?? 0x00ff00 }),
    behind: behindOf(cutOut, folder),
  }
}

/**
 * Blur goes before a picture and a picture before a colour; null means that nothing was chosen to
 * go behind.
 */
function behindOf({ replaceKind, replaceColor, replaceImagePath }: StoredCutOut, folder: string): CutOut['behind'] {
  if (replaceKind === 'blurred') return 'blurred'
  if (replaceImagePath !== undefined) return { path: filmFilePath(folder, replaceImagePath) }
  return replaceColor === undefined ? null : { color: replaceColor }
}

function animationsAt(settings: AnimationSettings, durationSec: number, seconds: number): Animation[] {
  const { startFilePath, endFilePath, comboFilePath, ...times } = animationsWithin(settings, durationSec)
  // The closing animation counts back from the end: 1 s of it on an item of 4 s runs from 3 to 4.
  // The start of a span belongs to it and its end does not, so a span without length is never
  // shown.
  const spans = [
    { path: startFilePath, from: 0, to: times.startDurationSec, repeats: false },
    { path: endFilePath, from: durationSec - times.endDurationSec, to: durationSec, repeats: false },
    { path: comboFilePath, from: times.comboStartSec, to: times.comboEndSec, repeats: true },
  ]
  return spans.flatMap(({ path, from, to, repeats }) =>
    path && from <= seconds && seconds < to ? [{ path, seconds: seconds - from, of: to - from, repeats }] : [],
  )
}

function textsAt(items: readonly TimelineItem[], second: number, folder: string): Shown[] {
  const rows = inRows(items)
  const captions = rows.filter(({ captionCues }) => captionCues?.length)
  // Captions come after the other texts whatever their row, and so lie above them.
  return [...rows.filter((item) => !captions.includes(item)).flatMap(textAt), ...captions.flatMap(captionAt)]

  // An item with a text shows that and not its sticker. Blank text draws nothing.
  function textAt(item: TimelineItem): Shown[] {
    const seconds = second - item.startSec
    const medium: Drawn | null = item.text
      ? { kind: 'text', text: item.text.customText, style: item.text, second: seconds, of: item.durationSec }
      : item.stickerAssetPath
        ? { kind: 'sticker', path: filmFilePath(folder, item.stickerAssetPath), second: seconds }
        : null
    if (!medium || (medium.kind === 'text' && !medium.text.trim())) return []
    return [{ id: item.clipId, medium, place: boxAt(item, seconds), opacity: opacityAt(item, seconds) }]
  }

  /** The words that are spoken now. */
  function captionAt(item: TimelineItem): Shown[] {
    // The words belong to the cue and the style to the item, so both are needed.
    const seconds = second - item.startSec
    const cue = spokenAt(item, second)
    if (!cue?.text.trim() || !item.text) return []
    // Cues count from before the trim. For an item that starts at 10 with 2 s trimmed off and a
    // cue from 3 to 5, second 11.5 is 1.5 + 2 - 3 = 0.5 s into a cue of 2 s.
    const times = {
      second: seconds + item.trimStartSec - cue.offsetStartSec,
      of: cue.offsetEndSec - cue.offsetStartSec,
    }
    return [
      {
        id: cue.overlayId,
        medium: { kind: 'text', text: cue.text, style: item.text, ...times },
        place: boxAt(item, seconds),
        opacity: opacityAt(item, seconds),
      },
    ]
  }
}

/**
 * The values read through keyframes; `vignette` is handled apart. The type check catches a wrong
 * name here but not a missing one, so a new value has to be added by hand to have an effect.
 */
const tuneKeys = [
  'brightness',
  'contrast',
  'hue',
  'saturation',
  'warmth',
  'colorRed',
  'colorGreen',
  'colorBlue',
  'blur',
  'sharpness',
] as const satisfies readonly (keyof Tune)[]

/** What a filter, a tune or an effect makes of the picture so many seconds after its start. */
function looksAt(item: TimelineItem, seconds: number): Looks {
  // The intensity weakens each value: a contrast of 40 at an intensity of 50 becomes 20.
  const strength = clamp(valueAt(item, 'intensity', seconds) / 100)
  const path = item.effectFilePath
  // Tune values go before a file, so an item that has both is a tune.
  if (item.tuneValues) {
    const values = tuneKeys.map((key) => [key, valueAt(item, key, seconds) * strength] as const)
    const { vignette } = item.tuneValues
    return { tune: { ...Object.fromEntries(values), ...(vignette && { vignette: vignette * strength }) } }
  }
  if (!path) return {}
  // The ending of the path alone decides between a colour table and an effect.
  return path.endsWith('.cube') ? { table: { path, strength } } : { effect: { path, strength } }
}

/** Everything that is heard. */
function voicesOf(film: VideoProjectDocument, folder: string): Voice[] {
  const { videoClips, isMuted } = film
  const clips = videoClips.flatMap((clip, at) => {
    // Pictures have no voice, but they still count as neighbours of the clips beside them.
    if (isMuted || !isFilm(clip)) return []
    // Where two clips overlap, one fades into the other.
    const [before, next] = [videoClips[at - 1], videoClips[at + 1]]
    // The longer of the clip's own fade and the overlap counts. A clip that ends at 3 and one that
    // starts at 2 fade for at least 1 s; a gap gives a negative number, and the own fade stays.
    const fadeInSec = Math.max(clip.audioFadeInSec, before ? endOf(before) - clip.startSec : 0)
    const fadeOutSec = Math.max(clip.audioFadeOutSec, next ? endOf(clip) - next.startSec : 0)
    return voicesFor(
      { ...clip, audioFadeInSec: fadeInSec, audioFadeOutSec: fadeOutSec },
      filmFilePath(folder, mediumOf(clip)),
    )
  })
  const above = itemsIn(film, 'media').flatMap((item) =>
    isFilm(item) ? voicesFor(item, filmFilePath(folder, mediumOf(item))) : [],
  )
  // Sorted by start, because `joined` can only add a part to a voice that it has already met.
  const sounds = itemsIn(film, 'sounds')
    .toSorted((one, other) => one.startSec - other.startSec)
    .flatMap((item) => (item.audioFilePath ? voicesFor(item, filmFilePath(folder, item.audioFilePath)) : []))
  return [...joined(clips), ...above, ...joined(sounds)]
}

/** One for each speed that an item has. */
function voicesFor(item: TimelineItem, path: string): Voice[] {
  const { startSec, durationSec, audioVolume: volume } = item
  const { in: fadeInSec, out: fadeOutSec } = fadesOf(item)
  const keyframes = item.keyframes.audioVolume
  // A volume of 0 still needs a voice if keyframes may raise it.
  if (volume === 0 && !keyframes?.length) return []
  // One object for all speeds of the item, with its fades over the whole length. `joined` relies
  // on its identity.
  const loudness = [{ startSec, endSec: startSec + durationSec, volume, keyframes, fadeInSec, fadeOutSec }]
  return speedStretches(item).map(({ from, to, speed }) => ({
    path,
    startSec: startSec + from,
    endSec: startSec + to,
    fromSec: fileSecond(item, from),
    speed,
    loudness,
  }))
}

/** Sound that was cut and still goes on is one: nobody hears the place. */
function joined(voices: readonly Voice[]): Voice[] {
  // Looks through all voices so far and not just the last, as another sound may lie between two
  // parts in the list.
  const result: Voice[] = []
  for (const voice of voices) {
    const before = result.findIndex((one) => soundsOn(one, voice))
    const one = result[before]
    if (!one) result.push(voice)
    else {
      // Stretches of one item share their loudness object, which must not be added twice; that of
      // another item is added, so each part keeps its own volume.
      const loudness: Loudness[] = [...one.loudness, ...voice.loudness.filter((span) => !one.loudness.includes(span))]
      result[before] = { ...one, endSec: voice.endSec, loudness }
    }
  }
  return result
}

/**
 * The speed has to match because a voice has just one. Where the file stands at the end is worked
 * out from it: from second 1, one second at speed 2 ends at 3, and the next voice must begin
 * there.
 */
const soundsOn = (one: Voice, next: Voice): boolean =>
  one.path === next.path &&
  one.speed === next.speed &&
  Math.abs(one.endSec - next.startSec) < nearSec &&
  Math.abs(one.fromSec + (one.endSec - one.startSec) * one.speed - next.fromSec) < nearSec
