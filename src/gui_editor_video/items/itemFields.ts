/*
 * Translates items between the nested form used in memory and flat JSON records, both ways from a
 * single table of fields. Each entry ties a stored key to a path within the item, a reader that
 * checks and modernises the value, and the default that may be left out. writeItem walks the
 * entries of a list to collect values, and readItem walks the same ones to lay them over
 * plainItem. A value of the wrong type throws, but keyframes that make no sense are skipped.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import {
  type AnimationSettings,
  type CanvasTransform,
  type CaptionOverlayRef,
  type CaptionWord,
  type Crop,
  type CutOut,
  type ItemList,
  itemLists,
  type Keyframes,
  keyframeEasings,
  type ParamKey,
  paramKeys,
  plainItem,
  type SpeedSegment,
  type TextOverlayStyle,
  type TimelineItem,
  type TransitionConfig,
} from '@/engine/film/film'
import { putKeyframe } from '@/engine/film/keyframes'
import { catalogueFileOf, storedNameOf } from '@/gui_editor_video/items/catalogueFiles'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'

/** Where a stored value stands in the item. */
type Place =
  | keyof TimelineItem
  | `transform.${keyof CanvasTransform}`
  | `transform.crop.${keyof Crop}`
  | `animations.${keyof AnimationSettings}`
  | `cutOut.${keyof CutOut}`
  | `transition.${keyof TransitionConfig}`
  | `text.${keyof TextOverlayStyle}`

/**
 * One stored value. The same entry serves reading and writing, so what write produces has to be
 * something that read accepts.
 */
interface Field {
  readonly key: string
  /**
   * The path split at its dots: transform.crop.left becomes three names, which writeItem follows
   * down and put builds up.
   */
  readonly place: readonly string[]
  readonly read: (value: unknown, key: string) => unknown
  readonly write?: (value: never) => unknown
  /** What is left out when it is written, unless the field always is. */
  readonly otherwise?: unknown
  /** Always written; without a default nothing can be read that lacks it. */
  readonly always?: true
}

/**
 * It returns never, so it can stand as the other branch of a conditional in any reader without
 * changing its type.
 */
const wrong = (key: string): never => {
  throw new SyntaxError(`The film's "${key}" is damaged`)
}
export const readNumber = (value: unknown, key: string): number => (typeof value === 'number' ? value : wrong(key))
export const readText = (value: unknown, key: string): string => (typeof value === 'string' ? value : wrong(key))
/**
 * An empty list passes; a single entry that is no object spoils the whole list.
 */
export const readList = (value: unknown, key: string): readonly JsonObject[] =>
  Array.isArray(value) && value.every(isJsonObject) ? value : wrong(key)
/**
 * Fractions are cut off towards zero, not rounded: 2.9 becomes 2 and -2.9 becomes -2.
 */
const readWhole = (value: unknown, key: string): number => Math.trunc(readNumber(value, key))
const readFlag = (value: unknown, key: string): boolean => (typeof value === 'boolean' ? value : wrong(key))
const readRecord = (value: unknown, key: string): JsonObject => (isJsonObject(value) ? value : wrong(key))

/** Older films name their own files from the root on, where a renamed project lost them. */
const readPath = (value: unknown, key: string): string =>
  readText(value, key).replace(/^\/?projects\/[^/]+\/proc\//, '')

/** The moving texts came with the app at another place once. */
export const readPreset = (value: unknown, key: string): string =>
  readText(value, key).replace(/^.*lottie_texts\//, 'packages/gui_editor_video/assets/lottie_texts/')

const readCatalogueFile = (value: unknown, key: string): string => catalogueFileOf(readText(value, key))
/**
 * The project's folder has to go first, then the rest is looked up among the catalogues.
 */
const readSound = (value: unknown, key: string): string => catalogueFileOf(readPath(value, key))

/**
 * Only the file's name counts, whatever folder or shader ending was stored: old/fade.metal and
 * fade.wgsl both lead to fade.glsl in the app's folder.
 */
const readTransition = (value: unknown, key: string): string => {
  const name = readText(value, key).replace(/^.*\//, '')
  return `packages/gui_editor_video/assets/video_transitions/glsl/${name.replace(/\.(glsl|metal|wgsl)$/, '')}.glsl`
}

const readNumbers = (value: unknown, key: string) =>
  Object.fromEntries(Object.entries(readRecord(value, key)).map(([name, one]) => [name, readWhole(one, key)]))

/**
 * Just the nulls go; the remaining values are taken over unchecked.
 */
const withoutNulls = (value: unknown, key: string) =>
  Object.fromEntries(Object.entries(readRecord(value, key)).filter(([, one]) => one !== null))

/**
 * The defaults stand in for missing numbers only. A stored null is not replaced by them and
 * throws.
 */
const readSpeeds = (value: unknown, key: string): readonly SpeedSegment[] =>
  readList(value, key).map(({ sourceEndSec = 0, speed = 1 }) => ({
    sourceEndSec: readNumber(sourceEndSec, key),
    speed: readNumber(speed, key),
  }))

/**
 * Cues without stored words get no words key at all, so writing them again adds none.
 */
const readCues = (value: unknown, key: string): readonly CaptionOverlayRef[] =>
  readList(value, key).map(({ overlayId, offsetStartSec, offsetEndSec, text, words }) => ({
    overlayId: readText(overlayId, key),
    offsetStartSec: readNumber(offsetStartSec, key),
    offsetEndSec: readNumber(offsetEndSec, key),
    text: readText(text, key),
    ...(words !== undefined && { words: readWords(words, readText(text, key), key) }),
  }))

/** Three numbers tell a word: its letters in the line, its start and its end in milliseconds. */
function readWords(value: unknown, line: string, key: string): readonly CaptionWord[] {
  // Letters are counted on from word to word, so the order of the triples matters. For the line
  // "Hi you", the numbers 3, 0, 400, 3, 400, 900 give "Hi " from 0 to 0.4 s and "you" from 0.4 to
  // 0.9 s.
  const numbers = Array.isArray(value) ? value.map((one) => readNumber(one, key)) : wrong(key)
  const words: CaptionWord[] = []
  // The condition needs a full triple, so one or two numbers left over at the end are ignored.
  for (let [at, from] = [0, 0]; at + 2 < numbers.length; at += 3) {
    const [length, start, end] = numbers.slice(at, at + 3) as [number, number, number]
    words.push({ text: line.slice(from, from + length), startSec: start / 1000, endSec: end / 1000 })
    from += length
  }
  return words
}

/**
 * The text itself is not stored, only its length. The words must therefore join up to the line
 * from its first letter on, spaces included, or readWords cuts them at other places.
 */
const writeWords = (words: readonly CaptionWord[]) =>
  words.flatMap(({ text, startSec, endSec }) => [text.length, Math.round(startSec * 1000), Math.round(endSec * 1000)])

const writeCues = (cues: readonly CaptionOverlayRef[]) =>
  cues.map(({ overlayId, offsetStartSec, offsetEndSec, text, words }) => ({
    ...{ overlayId, offsetStartSec, offsetEndSec, text },
    ...(words && { words: writeWords(words) }),
  }))

/**
 * The times come out ascending however they were stored; map has made a new array, so sorting
 * leaves the parsed JSON alone.
 */
const readTimes = (value: unknown, key: string): readonly number[] =>
  Array.isArray(value) ? value.map((time) => readNumber(time, key)).sort((a, b) => a - b) : wrong(key)

/** Keyframes that nobody can place are left out; one without a known easing changes evenly. */
function readKeyframes(value: unknown, key: string): Keyframes {
  let frames: Keyframes = []
  for (const one of Array.isArray(value) ? value : wrong(key)) {
    // Number.isFinite is false for anything but a number, so a time stored as "1" is skipped as
    // well, while a track that is no list throws above.
    if (!isJsonObject(one) || !Number.isFinite(one.t) || !Number.isFinite(one.v)) continue
    const easing = keyframeEasings.find((name) => name === one.e) ?? 'linear'
    frames = putKeyframe(frames, { time: one.t as number, value: one.v as number, easing })
  }
  return frames
}

/**
 * Tracks of unknown parameters and tracks without a usable frame disappear, so a parameter that is
 * present has at least one keyframe.
 */
const readTracks = (value: unknown, key: string): TimelineItem['keyframes'] =>
  Object.fromEntries(
    Object.entries(readRecord(value, key)).flatMap(([name, track]) => {
      const frames = paramKeys.includes(name as ParamKey) ? readKeyframes(track, key) : []
      return frames.length ? [[name, frames]] : []
    }),
  )

/**
 * An even change is the default on reading, so its easing becomes undefined, which JSON.stringify
 * leaves out.
 */
const writeTracks = (tracks: TimelineItem['keyframes']) =>
  Object.fromEntries(
    Object.entries(tracks).map(([name, frames]) => [
      name,
      frames.map(({ time, value, easing }) => ({ t: time, v: value, e: easing === 'linear' ? undefined : easing })),
    ]),
  )

/**
 * The default is used for writing only, as readItem puts nothing in for a missing key of this
 * kind. It has to agree with what plainItem or groups holds there: if they differed, an opacity
 * left out at 100 would come back as another value. The cast of key is not checked, so a key that
 * is no property of the item needs its own place.
 */
const field = (
  key: string,
  read: Field['read'],
  otherwise?: unknown,
  place: Place = key as Place,
  more: Partial<Field> = {},
): Field => ({ key, read, otherwise, place: place.split('.'), ...more })
/**
 * For these the default does count on reading: a record without a label gets an empty one, but one
 * without fps throws.
 */
const always = (key: Place, read: Field['read'], otherwise?: unknown): Field =>
  field(key, read, otherwise, key, { always: true })

/** Everything that is stored of an item, in the order in which it is written. */
const fields: readonly Field[] = [
  always('clipId', readText),
  always('startSec', readNumber),
  always('durationSec', readNumber),
  always('trimStartSec', readNumber),
  always('label', readText, ''),
  always('contentDurationSec', readNumber),
  always('fps', readNumber),
  always('contentOffsetSec', readNumber),
  field('isImage', readFlag, false),
  field('imageSourcePath', readPath),
  always('activeVersion', readWhole, 0),
  field('thumbnailVersion', readWhole, 0),
  field('mediaClipId', readText),
  field('overlayId', readText),
  field('effectFilePath', readCatalogueFile, undefined, 'effectFilePath', { write: storedNameOf }),
  field('audioFilePath', readSound, undefined, 'audioFilePath', { write: storedNameOf }),
  field('originalAudioFilePath', readSound, undefined, 'originalAudioFilePath', { write: storedNameOf }),
  field('audioFilter', readText),
  field('stickerAssetPath', readText),
  field('stickerGiphyId', readText),
  field('lottieAssetPath', readPreset, undefined, 'text.assetPath'),
  field('mediaOverlayPath', readPath),
  field('isVideoOverlay', readFlag),
  field('chromaKeyTransparent', readFlag),
  field('chromaKeyColor', readWhole),
  field('cutMattePath', readPath, undefined, 'cutOut.mattePath'),
  field('cutReplaceKind', readText, undefined, 'cutOut.replaceKind'),
  field('cutReplaceColor', readWhole, undefined, 'cutOut.replaceColor'),
  field('cutReplaceImagePath', readPath, undefined, 'cutOut.replaceImagePath'),
  field('cutRangeStartPos', readNumber, undefined, 'cutOut.rangeStartPos'),
  field('cutRangeEndPos', readNumber, undefined, 'cutOut.rangeEndPos'),
  field('tuneValues', readNumbers),
  field('opacity', readWhole, 100),
  field('filterIntensity', readWhole, 100),
  field('audioVolume', readWhole, 100),
  field('audioFadeInSec', readNumber, 0),
  field('audioFadeOutSec', readNumber, 0),
  field('peakAmplitude', readNumber),
  always('minStartSec', readNumber, 0),
  always('rowIndex', readWhole, 0),
  field('sourceWidth', readWhole, 0),
  field('sourceHeight', readWhole, 0),
  field('canvasTransformDx', readNumber, 0, 'transform.dx'),
  field('canvasTransformDy', readNumber, 0, 'transform.dy'),
  field('canvasTransformScale', readNumber, 1, 'transform.scale'),
  field('canvasTransformRotation', readNumber, 0, 'transform.rotation'),
  field('canvasTransformMirrored', readFlag, false, 'transform.mirrored'),
  field('cropLeft', readNumber, 0, 'transform.crop.left'),
  field('cropTop', readNumber, 0, 'transform.crop.top'),
  field('cropRight', readNumber, 1, 'transform.crop.right'),
  field('cropBottom', readNumber, 1, 'transform.crop.bottom'),
  field('captionCues', readCues, undefined, 'captionCues', { write: writeCues }),
  field('speedFactor', readNumber, 1),
  field('speedSegments', readSpeeds, plainItem.speedSegments),
  field('faceBlurConfig', readRecord),
  field('animationStartFilePath', readCatalogueFile, undefined, 'animations.startFilePath', { write: storedNameOf }),
  field('animationEndFilePath', readCatalogueFile, undefined, 'animations.endFilePath', { write: storedNameOf }),
  field('animationComboFilePath', readCatalogueFile, undefined, 'animations.comboFilePath', { write: storedNameOf }),
  field('animationStartDurationSec', readNumber, 0, 'animations.startDurationSec'),
  field('animationEndDurationSec', readNumber, 0, 'animations.endDurationSec'),
  field('animationComboStartSec', readNumber, 0, 'animations.comboStartSec'),
  field('animationComboEndSec', readNumber, 0, 'animations.comboEndSec'),
  field('keyframeTimes', readTimes, plainItem.keyframeTimes),
  field('keyframes', readTracks, plainItem.keyframes, 'keyframes', { write: writeTracks }),
  field('transitionShaderPath', readTransition, undefined, 'transition.shaderPath'),
  field('transitionDurationSec', readNumber, undefined, 'transition.durationSec'),
  field('transitionUniforms', withoutNulls, undefined, 'transition.uniforms'),
  field('lastAiEditPrompt', readText),
  field('lastAiEditModel', readText),
]

/**
 * These belong to the items of every list, whatever itemKinds names for it.
 */
const shared: readonly string[] = ['keyframeTimes', 'keyframes']
const fieldsOf = new Map(
  itemLists.map((list) => {
    // Only the first part of a path is compared, so naming transform lets in all its parts, the
    // crop among them. A stored key that is not in the result is ignored on reading and so is gone
    // with the next writing.
    const names = [...shared, ...itemKinds[list].stored]
    return [list, fields.filter(({ place: [name = ''], always }) => always || names.includes(name))]
  }),
)

/**
 * Fits lists and objects alike, as both have no keys when there is nothing in them.
 */
const isEmpty = (value: unknown): boolean =>
  typeof value === 'object' && value !== null && Object.keys(value).length === 0

/**
 * The order of the table becomes the order of the keys. The result can still hold undefined deep
 * inside, which goes once it is turned into text.
 */
export function writeItem(list: ItemList, item: TimelineItem): JsonObject {
  const json: Record<string, unknown> = {}
  for (const { key, place, write, otherwise, always } of fieldsOf.get(list)!) {
    let value: unknown = item
    // A group that the item lacks, such as cutOut, ends the walk with undefined instead of an
    // error.
    for (const name of place) value = (value as JsonObject | undefined)?.[name]
    // A default that is an object is equal by identity only, so empty lists and records are
    // recognised by having no keys: a fresh [] for speedSegments is left out, too.
    const isLeftOut = value === otherwise || (typeof otherwise === 'object' && isEmpty(value))
    // Even a field that is always written is skipped if the item has no value for it.
    if (value !== undefined && (always || !isLeftOut)) json[key] = write ? write(value as never) : value
  }
  return json
}

/** What a group of values holds beside those that were written. */
const noAnimations: AnimationSettings = { startDurationSec: 0, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 }
/**
 * Starting values for a group of which only some values were stored. An item with nothing but
 * animationEndDurationSec gets zeros for the other three times, and a transition without uniforms
 * gets an empty record.
 */
const groups: JsonObject = { ...plainItem, animations: noAnimations, transition: { uniforms: {} } }

/**
 * Copies each level on the way down instead of writing into it, because the first values are the
 * shared plainItem. With cropLeft 0.2, transform and crop are new objects that keep their other
 * values. A level that is missing starts from the same level of plain, or from an empty object
 * where that has none.
 */
function put(values: JsonObject, [name = '', ...rest]: readonly string[], value: unknown, plain: unknown): JsonObject {
  const own = (plain as JsonObject | undefined)?.[name]
  return { ...values, [name]: rest.length ? put((values[name] ?? own ?? {}) as JsonObject, rest, value, own) : value }
}

/**
 * Each put hands on a new item, so later fields of a group add to what earlier ones have laid
 * down.
 */
export function readItem(list: ItemList, json: JsonObject): TimelineItem {
  let item: JsonObject = plainItem
  for (const { key, place, read, otherwise, always } of fieldsOf.get(list)!) {
    // A stored null counts as missing, so it brings the default, or the error, instead of reaching
    // the reader.
    const value = json[key] ?? undefined
    if (value !== undefined) item = put(item, place, read(value, key), groups)
    else if (always) item = put(item, place, otherwise ?? wrong(key), groups)
  }
  const { transition } = item as { transition?: Partial<TransitionConfig> }
  // A transition needs both its shader and its duration. With one of them missing it is dropped as
  // a whole and the item stays; a duration of 0 still counts as given.
  const isWhole = transition?.shaderPath && transition.durationSec !== undefined
  return (transition && !isWhole ? { ...item, transition: undefined } : item) as unknown as TimelineItem
}
