import { type Crop, mediaItems, type TimelineItem, type VideoProjectDocument, wholeCrop } from '@/engine/film/film'
import { versionFolder } from '@/engine/film/filmFiles'
import { endOf, fileSecond, filmEnd, sourceLength } from '@/engine/film/times'
import { withAudioFilter } from '@/gui_editor_video/clipPaths'
import { type ClipSource, longestPicture } from '@/gui_editor_video/film/edits/add'
import { inShapeOfOnly, refitted } from '@/gui_editor_video/film/edits/canvas'
import { type Carrying, carriedTo, isInPlace, type NewMattes } from '@/gui_editor_video/film/edits/carried'
import { asFilmed, isCutOut } from '@/gui_editor_video/film/edits/cutOut'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { settled } from '@/gui_editor_video/film/edits/move'
import { isSame } from '@/gui_editor_video/film/isSame'
import { withMainClips } from '@/gui_editor_video/film/mainClips'
import { withoutWordsOf } from '@/gui_editor_video/film/spokenWords'
import { find } from '@/gui_editor_video/film/timeline'
import { withKeyframesMoved } from '@/gui_editor_video/items/itemKeyframes'
import { withSpeeds } from '@/gui_editor_video/items/itemParts'

type Film = VideoProjectDocument

/**
 * The number of an item's next version, which nothing had before: `taken` are those whose folders are there, also of
 * versions that are still being made.
 */
export function nextVersion(steps: readonly Film[], item: TimelineItem, taken: readonly number[] = []): number {
  const medium = item.mediaClipId ?? item.clipId
  const versions = steps.flatMap((film) =>
    mediaItems(film).flatMap(({ clipId, mediaClipId = clipId, activeVersion }) =>
      mediaClipId === medium ? activeVersion : [],
    ),
  )
  return Math.max(item.activeVersion, ...versions, ...taken) + 1
}

type SizedSource = Partial<Pick<ClipSource, 'sourceWidth' | 'sourceHeight'>>

/** A picture of another size shows this part of it; one that lies on the film keeps its width there. */
function withSize(
  film: Film,
  item: TimelineItem,
  { sourceWidth, sourceHeight }: SizedSource,
  crop: Crop = wholeCrop,
): TimelineItem {
  if (!sourceWidth || !sourceHeight) return item
  if (sourceWidth === item.sourceWidth && sourceHeight === item.sourceHeight) return item
  const sized = { ...item, sourceWidth, sourceHeight, transform: { ...item.transform, crop } }
  if (!item.overlayId) return refitted(sized, item, film)
  if (!film.canvasHeight) return sized
  const { place, keyframes } = item
  const sizeH = (place.sizeW * film.canvasWidth * sourceHeight) / sourceWidth / film.canvasHeight
  const heights = keyframes.sizeH?.map((frame) => ({ ...frame, value: (frame.value * sizeH) / place.sizeH }))
  return { ...sized, place: { ...place, sizeH }, keyframes: heights ? { ...keyframes, sizeH: heights } : keyframes }
}

/** Puts another medium in place. What lies on a clip keeps its distance from the start when the file begins elsewhere. */
function withMedium(film: Film, id: string, change: (item: TimelineItem) => TimelineItem): Film {
  const found = find(film, id)
  if (!found) return film
  if (found.list !== 'videoClips') return settled(withItem(film, id, change), id)
  const changed = change(found.item)
  const { trimStartSec, contentOffsetSec } = changed
  const withClip = (clip: TimelineItem) => film.videoClips.map((one) => (one === found.item ? clip : one))
  return withMainClips(film, withClip(changed), withClip({ ...found.item, trimStartSec, contentOffsetSec }))
}

interface NewMedium extends ClipSource {
  /** Where its file lies in the folder of the item's medium. */
  readonly version: number
  readonly label?: string
}

/**
 * Shows another film or picture in an item's place. A film brings its own length, a picture takes the one that is there.
 * Faces, outlines, wishes and captions that belong to the old one go.
 */
export function replaceMedium(film: Film, id: string, { version, label, picture, ...source }: NewMedium): Film {
  const next = withMedium(withoutWordsOf(film, id), id, (item) => {
    const isPicture = picture !== undefined
    const path = versionFolder(item, version) + (isPicture ? `image${picture}` : 'video.mp4')
    const changed: TimelineItem = {
      ...withSize(film, item, source),
      activeVersion: version,
      thumbnailVersion: version,
      label: label ?? item.label,
      fps: source.fps ?? item.fps,
      trimStartSec: 0,
      contentOffsetSec: 0,
      contentDurationSec: isPicture ? longestPicture : (source.durationSec ?? item.contentDurationSec),
      faceBlurConfig: undefined,
      cutOut: undefined,
      lastAiEditPrompt: undefined,
      lastAiEditModel: undefined,
      ...(item.overlayId
        ? { mediaOverlayPath: path, isVideoOverlay: !isPicture }
        : { isImage: isPicture || undefined, imageSourcePath: isPicture ? path : undefined }),
    }
    return isPicture
      ? { ...changed, speedFactor: 1, speedSegments: [] }
      : withSpeeds(changed, changed, changed.contentDurationSec)
  })
  return edited(film, inShapeOfOnly(film, next), `replace video ${id}`)
}

/** What a job has made of an item's medium. */
export interface NewVersion extends SizedSource {
  readonly version: number
  readonly durationSec?: number
  readonly fps?: number
  /** The second of the old file that it begins with. Without it, a shorter one holds what showed. */
  readonly from?: number
  /** Where the old picture lies in the new one, which goes on beyond its edges. */
  readonly box?: Crop
  /** Outlines that were made anew for it. */
  readonly mattes?: NewMattes
  /** The same pictures, as after a change of the sound or of the frame rate. */
  readonly keepsPictures?: boolean
  /** What was drawn into it: hidden faces, and what stood behind somebody. */
  readonly drawn?: DrawnIn
  readonly prompt?: string
  readonly model?: string
}

/** Whether a version is as long as another one: then both show the same moments. Others hold only what showed of it. */
export const isAsLong = (one: number, other: number): boolean => Math.abs(one - other) <= 0.05

/** What an item's pictures were drawn with before something new was made of them. */
export type DrawnIn = Partial<
  Pick<TimelineItem, 'faceBlurConfig' | 'cutOut' | 'chromaKeyTransparent' | 'chromaKeyColor'>
>

/** Where an item's pictures lie in a version that was made of it. */
export function carryingInto(
  item: TimelineItem,
  { durationSec, from, box = wholeCrop }: Pick<NewVersion, 'durationSec' | 'from' | 'box'>,
): Carrying {
  const isWhole = durationSec === undefined || isAsLong(durationSec, item.contentDurationSec)
  return { from: isWhole ? 0 : (from ?? fileSecond(item, 0)), box }
}

/**
 * What is drawn into pictures that become others: whatever moves or copies people has to get them as they show, and what is
 * drawn around somebody must not be cut away again. Only under a film on top something shows that has to stay.
 */
export function drawnInto(item: TimelineItem): DrawnIn {
  const { overlayId, faceBlurConfig, cutOut, chromaKeyTransparent, chromaKeyColor } = item
  const hasBehind = isCutOut(item) && (!overlayId || (cutOut?.replaceKind ?? 'transparent') !== 'transparent')
  return {
    ...(faceBlurConfig && { faceBlurConfig }),
    ...(hasBehind && { cutOut, chromaKeyTransparent, chromaKeyColor }),
  }
}

/** What was drawn into the pictures needs no drawing again, unless it has become something else since. */
export function withoutDrawn(item: TimelineItem, drawn: DrawnIn = {}): TimelineItem {
  const isSameCut = item.cutOut?.mattePath === drawn.cutOut?.mattePath
  return {
    ...item,
    ...(drawn.faceBlurConfig && isSame(item.faceBlurConfig, drawn.faceBlurConfig) && { faceBlurConfig: undefined }),
    ...((drawn.cutOut || drawn.chromaKeyTransparent) && isSameCut && asFilmed),
  }
}

export function withVersion(film: Film, id: string, made: NewVersion): Film {
  const { version, durationSec, fps, keepsPictures, prompt, model, box, drawn, mattes = new Map() } = made
  const next = withMedium(film, id, (before) => {
    const carrying = carryingInto(before, made)
    const undrawn = withoutDrawn(before, drawn)
    const item = isInPlace(carrying) ? undrawn : carriedTo(undrawn, carrying, mattes)
    const changed: TimelineItem = {
      ...withSize(film, item, made, box ? wholeCrop : item.transform.crop),
      activeVersion: version,
      fps: fps ?? item.fps,
      thumbnailVersion: keepsPictures ? item.thumbnailVersion : version,
      ...(prompt !== undefined && { lastAiEditPrompt: prompt, lastAiEditModel: model }),
      ...(item.overlayId
        ? { mediaOverlayPath: `${versionFolder(item, version)}video.mp4`, isVideoOverlay: true }
        : { isImage: undefined, imageSourcePath: undefined }),
    }
    if (durationSec === undefined || isAsLong(durationSec, item.contentDurationSec)) return changed
    const trimStartSec = Math.max(0, fileSecond(item, 0) - carrying.from)
    const shorter = { ...changed, trimStartSec, contentOffsetSec: 0, contentDurationSec: durationSec }
    const rest = durationSec - trimStartSec
    const source = made.from === undefined ? rest : Math.min(rest, sourceLength(item))
    return withSpeeds(shorter, shorter, source)
  })
  return edited(film, next, `process ${id} v${version}`)
}

/** Plays another file in a sound's place, with the same voice filter. The film gets no longer by that. */
export function replaceSound(
  film: Film,
  id: string,
  { path, durationSec, label }: { path: string; durationSec: number; label: string },
): Film {
  const next = withItem(withoutWordsOf(film, id), id, (item) => {
    const source = { ...item, label, originalAudioFilePath: path, trimStartSec: 0, contentOffsetSec: 0 }
    const room = Math.max(filmEnd(film), endOf(item)) - item.startSec
    const length = Math.min(durationSec, room)
    const sound = { ...source, durationSec: length, contentDurationSec: durationSec, peakAmplitude: undefined }
    return withAudioFilter(
      withKeyframesMoved(sound, (seconds) => seconds),
      item.audioFilter,
    )
  })
  return edited(film, settled(next, id), `replace ${id}`)
}

/** Another look or effect for the same time. */
export const replaceLook = (film: Film, id: string, effectFilePath: string, label: string): Film =>
  edited(
    film,
    withItem(film, id, (item) => ({ ...item, effectFilePath, label })),
    `replace ${id}`,
  )
