/*
 * Turns the JSON of a content file into typed, read-only sections and items. Two entry functions
 * take the two forms of file, and both go on through the same section and item readers, down to
 * small helpers that give a value of the expected kind or undefined. Defaults for input are handed
 * down on the way and merged at each level. A broken list throws and is logged, while a plain
 * field of the wrong kind inside an item just counts as absent.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { logDebug, logError, logWarning } from '@/app/logging/log'
import { itemPathOf } from '@/content/itemPath'
import { type LocalizedText, parseLocalizedText } from '@/l10n/localizedText'
import type { DataValue } from '@/platform/cloud/documents'

/** One step of a generation flow. */
export type JobStep = { readonly [key: string]: DataValue }

/** A catalogue of templates: sections of items, in the order of their file. */
export interface ContentData {
  /** The folder that the items' keys are relative to, or the file of an older one. */
  readonly path: string
  /**
   * The time of reading when the file names none, so it then differs from one read to the next.
   */
  readonly updatedAt: Date
  readonly sections: readonly ContentSection[]
}

export interface ContentSection {
  readonly name: string
  readonly title?: LocalizedText
  readonly subtitle?: LocalizedText
  readonly mediaItems: readonly MediaItem[]
}

/** One thing to pick: a picture or clip, and what happens with it. */
export interface MediaItem {
  readonly filePath: string
  /** Width divided by height. */
  readonly aspectRatio: number
  readonly metadata: MediaMetadata
  /** The page that it opens. */
  readonly route?: { readonly path: string; readonly params: Readonly<Record<string, string>> }
  readonly icon?: string
  /**
   * Taken from the item's title when it has no prompt.
   */
  readonly prompt?: LocalizedText
  /** Further pictures, and how one follows the other. */
  readonly thumbnails?: { readonly transition: string; readonly names: readonly string[]; readonly sliderPos?: number }
  /**
   * Falls back to remoteExt, which also stays in the metadata as it was given.
   */
  readonly remoteKey?: string
  readonly styleConfig?: { readonly defaultStyle?: string; readonly camera?: string; readonly video?: string }
  /** How much room it takes among the others. */
  readonly multisize: number
  readonly model?: string
  /**
   * A whole number, cut from what the file says; creditPerSec keeps its fraction.
   */
  readonly credit?: number
  readonly creditPerSec?: number
  /** What a person has to write for it. */
  readonly textInputs?: readonly LocalizedText[]
  readonly refImage?: string
  readonly steps?: readonly JobStep[]
  readonly estimatedSec?: number
}

export interface MediaMetadata {
  readonly gender?: string
  readonly skintone?: number
  readonly remoteExt?: string
  readonly attachments?: readonly string[]
  readonly name?: LocalizedText
  readonly sliderPos?: number
  readonly facestyle?: string
  /**
   * Undefined when the file gives none, unlike the item's own aspectRatio, which is then 1. So a
   * stated 1 can be told from a missing one.
   */
  readonly aspectRatio?: number
  /** "face1", "face2" or "none": the faces that the photo needs. */
  readonly imageType?: string
  readonly inputType?: string
  readonly outputRatio?: string
  /** The name of the job kind that makes it. */
  readonly feature?: string
  readonly flowId?: string
  readonly flowVersion?: string
  readonly inputName?: string
  readonly animated: boolean
  /** So long it takes before a person changes that. */
  readonly defaultDurationSec?: number
  /** The values with which a shader begins. */
  readonly uniforms?: Readonly<Record<string, number | boolean | readonly number[]>>
  /** What to ask for first: the file's, the section's and the item's own, laid over each other. */
  readonly input?: JsonObject
}

/** Reads one of the lists of a content file. */
export function parseContentFile(json: JsonObject, listName: string): ContentData {
  return reported(`ContentLoader: Failed to parse list "${listName}" of a content file`, () => {
    const lists = asObject(json.lists, 'The content file has no `lists` object')
    // Listed in the error below, so that a misspelt list name shows what the file offers.
    const names = Object.keys(lists)
    const list = asObject(lists[listName], `The content file has no list "${listName}"; it has ${names}`)
    const { root } = list
    // Item paths are built from the root and the item's key, so a root without its closing slash
    // is refused here and does not lead to wrong paths later.
    if (typeof root !== 'string' || !root.endsWith('/'))
      throw new SyntaxError(
        `The \`root\` of list "${listName}" must be an asset key directory ending in \`/\`, got ${root}`,
      )
    const sections = Object.entries(asObject(list.sections, `List "${listName}" has no \`sections\` object`))
    const inputs = mergeInputs(undefined, json.input)
    const content: ContentData = {
      path: root,
      updatedAt: updateTime(json),
      sections: sections.map(([name, section]) =>
        readSection(name, asObject(section, `Section "${name}" of list "${listName}" is not an object`), root, inputs),
      ),
    }
    logDebug(`ContentLoader: Successfully parsed ${sections.length} sections of list "${listName}" under: ${root}`)
    return content
  })
}

/** Reads an older file, whose sections stand at its top. */
export function parseContentSections(path: string, json: JsonObject): ContentData {
  return reported(`ContentLoader: Failed to parse JSON from path: ${path}`, () => {
    // "packages/p/config.json" gives "packages/p/". Without a slash, −1 + 1 = 0 characters are
    // taken, so there is no folder.
    const root = path.slice(0, path.lastIndexOf('/') + 1)
    // Only updatedAt is left out by name; any other object counts as a section. Values such as a
    // version number are passed over without an error, whereas parseContentFile refuses a section
    // that is no object. No input for the whole file is read here.
    const sections = Object.entries(json).flatMap(([name, section]) =>
      name !== 'updatedAt' && isJsonObject(section) ? [readSection(name, section, root)] : [],
    )
    logDebug(`ContentLoader: Successfully parsed ${sections.length} sections from: ${path}`)
    return { path, updatedAt: updateTime(json), sections }
  })
}

/** What identifies an item within its file. */
export const itemKey = (section: Pick<ContentSection, 'name'>, item: Pick<MediaItem, 'filePath'>): string =>
  `${section.name}|${item.filePath}`

/**
 * Metadata or data that is missing or no object counts as empty, so the section itself stays.
 * Entries of data that are no objects are dropped one by one.
 */
function readSection(name: string, section: JsonObject, root: string, inputs?: JsonObject): ContentSection {
  const metadata = isJsonObject(section.metadata) ? section.metadata : {}
  const sectionInputs = mergeInputs(inputs, section.input)
  const items = Object.entries(isJsonObject(section.data) ? section.data : {})
  return {
    name,
    title: localized(metadata.title),
    subtitle: localized(metadata.subtitle),
    mediaItems: items.flatMap(([key, item]) =>
      isJsonObject(item) ? [readItem(itemPathOf(root, key), item, sectionInputs)] : [],
    ),
  }
}

/**
 * A route needs a path and thumbnails need a transition, or the whole group is left out.
 * aspectRatio and multisize fall back to 1, so that sizes can be worked out for an item that
 * states neither.
 */
function readItem(filePath: string, item: JsonObject, inputs?: JsonObject): MediaItem {
  const { route, thumbnails, style, steps } = item
  return {
    filePath,
    aspectRatio: number(item.aspectRatio) ?? 1,
    metadata: readMetadata(item, inputs),
    route:
      isJsonObject(route) && text(route.path) ? { path: text(route.path)!, params: textMap(route.params) } : undefined,
    icon: text(item.icon),
    prompt: localized(item.prompt ?? item.title),
    thumbnails:
      isJsonObject(thumbnails) && text(thumbnails.transition)
        ? {
            transition: text(thumbnails.transition)!,
            names: texts(thumbnails.names) ?? [],
            sliderPos: number(thumbnails.sliderPos),
          }
        : undefined,
    remoteKey: text(item.remoteKey) ?? text(item.remoteExt),
    styleConfig: isJsonObject(style)
      ? { defaultStyle: text(style.default), camera: text(style.camera), video: text(style.video) }
      : undefined,
    multisize: number(item.multisize) ?? 1,
    model: text(item.model),
    credit: whole(item.credit),
    creditPerSec: number(item.creditPerSec),
    textInputs: readTextInputs(item.textInput),
    refImage: text(item.refImage),
    steps: Array.isArray(steps) ? steps : undefined,
    estimatedSec: whole(item.estimatedSec),
  }
}

/**
 * Reads the same object as readItem and not a nested block: in the file these fields stand beside
 * the others.
 */
function readMetadata(item: JsonObject, inputs?: JsonObject): MediaMetadata {
  return {
    gender: text(item.gender),
    skintone: whole(item.skintone),
    remoteExt: text(item.remoteExt),
    attachments: texts(item.attachments),
    name: localized(item.name),
    sliderPos: number(item.sliderPos),
    facestyle: text(item.facestyle),
    aspectRatio: number(item.aspectRatio),
    imageType: text(item.imageType),
    inputType: text(item.inputType),
    outputRatio: text(item.outputRatio),
    feature: text(item.feature),
    flowId: text(item.flowId),
    flowVersion: text(item.flowVersion),
    inputName: text(item.inputName),
    animated: item.animated === true,
    defaultDurationSec: number(item.defaultDurationSec),
    uniforms: isJsonObject(item.uniforms) ? defaultsOf(item.uniforms) : undefined,
    input: mergeInputs(inputs, item.input),
  }
}

/**
 * Keeps the defaults that are a number, a boolean or a list of numbers. { glow: { default: 0.5 },
 * mode: { default: 'x' } } gives { glow: 0.5 }: one unusable uniform does not cost the others.
 */
function defaultsOf(uniforms: JsonObject): NonNullable<MediaMetadata['uniforms']> {
  const isNumbers = (value: unknown): value is number[] =>
    Array.isArray(value) && value.every((one) => typeof one === 'number')
  return Object.fromEntries(
    Object.entries(uniforms).flatMap(([name, uniform]) => {
      const value = isJsonObject(uniform) ? uniform.default : undefined
      return typeof value === 'number' || typeof value === 'boolean' || isNumbers(value) ? [[name, value]] : []
    }),
  )
}

/** One field for each text that a person writes: a text, a map of languages, or a list of them. */
function readTextInputs(value: unknown): LocalizedText[] | undefined {
  // A lone value becomes a list of one, so all forms take the same path. From ['Name', 3] only
  // 'Name' is kept.
  const list = Array.isArray(value) ? value : [value]
  const inputs = list.filter((one) => typeof one === 'string' || isJsonObject(one)).map(parseLocalizedText)
  const named = inputs.filter((one) => Object.keys(one).length > 0)
  // Having no fields is always undefined and never an empty list, so one check is enough for a
  // reader.
  return named.length ? named : undefined
}

/**
 * The block's keys win, one level deep: { type: 'photo', trim: true } with { trim: false } gives {
 * type: 'photo', trim: false }, but a nested object is replaced as a whole. Without a usable block
 * the very same defaults object is returned, so several items may share it and it must not be
 * changed.
 */
function mergeInputs(defaults: JsonObject | undefined, block: unknown): JsonObject | undefined {
  if (block === undefined || block === null) return defaults
  if (isJsonObject(block)) return { ...defaults, ...block }
  logWarning(`Content input block ${JSON.stringify(block)} is not an object; it is ignored`)
  return defaults
}

function updateTime({ updatedAt }: JsonObject): Date {
  // A missing time is allowed, and so is one that is no text; only a text that cannot be read is
  // refused.
  if (typeof updatedAt !== 'string') return new Date()
  const time = new Date(updatedAt)
  // Date does not throw on such a text but holds NaN, which would otherwise show only where the
  // time is used.
  if (Number.isNaN(time.getTime())) throw new SyntaxError(`"updatedAt" is no time: ${updatedAt}`)
  return time
}

/**
 * Logs a failure with its context and throws it again, so the caller still has to handle it. read
 * has to work synchronously: a promise that fails later would slip past the catch.
 */
function reported<T>(message: string, read: () => T): T {
  try {
    return read()
  } catch (error) {
    logError(message, error)
    throw error
  }
}

function asObject(value: unknown, otherwise: string): JsonObject {
  if (!isJsonObject(value)) throw new SyntaxError(otherwise)
  return value
}

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
/**
 * Nothing is converted: the text "3" is no number here and counts as absent.
 */
const number = (value: unknown) => (typeof value === 'number' ? value : undefined)
/**
 * Cuts towards zero and does not round: 2.7 gives 2, and −2.7 gives −2.
 */
const whole = (value: unknown) => (typeof value === 'number' ? Math.trunc(value) : undefined)
/**
 * Entries are turned into text and not dropped, so [1, 'a'] gives ['1', 'a'].
 */
const texts = (value: unknown) => (Array.isArray(value) ? value.map(String) : undefined)
/**
 * null counts as absent, like a key that is not there.
 */
const localized = (value: unknown) => (value === undefined || value === null ? undefined : parseLocalizedText(value))
/**
 * Anything but an object gives an empty map, and { id: 7 } becomes { id: '7' }.
 */
const textMap = (value: unknown): Record<string, string> =>
  Object.fromEntries(Object.entries(isJsonObject(value) ? value : {}).map(([key, one]) => [key, String(one)]))
