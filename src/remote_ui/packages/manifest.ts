/*
 * Turns an already parsed manifest into a `FlowPackage`, or throws an error that carries the
 * package key. `readFlowManifest` checks the screen names, pages and branch before it asks for
 * layouts, then awaits all texts together and reads the remaining settings. Pages, branch and dots
 * refer to screens by name or index, so each is checked against the `screens` list. The popup
 * parser and the color parser also stand alone and take the key only for their messages.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import type { Argb } from '@/gui_widgets/theme/color'
import type { FlowPackage, PopupPresentation, PopupStyle } from './copies'

/** How a manifest's files are read. All of them belong to one copy. */
export interface ManifestFiles {
  screen(name: string): Promise<string>
  content(): Promise<JsonObject | null>
  copy: Promise<JsonObject | null>
}

/** A package without a manifest: one layout that answers every page. */
export const singleLayoutPackage = (key: string, layout: string, copy: JsonObject | null): FlowPackage => ({
  key,
  screens: [layout],
  screenNames: [key],
  pages: new Map(),
  content: null,
  copy,
  minAppVersion: null,
  popup: null,
  progressHeader: true,
  bundle: false,
  skipToLastInfoScreen: false,
  pageBackdrop: null,
  pageTransition: null,
  dots: null,
  branch: null,
})

/** Reads a manifest with everything that it names. Any defect refuses the whole copy; nothing is repaired. */
export async function readFlowManifest(manifest: JsonObject, key: string, files: ManifestFiles): Promise<FlowPackage> {
  // Returns `never`, so `readScreenNames(...) ?? fail(...)` has the type of a plain list
  // afterwards.
  const fail = (message: string): never => {
    throw new Error(`rfw flow "${key}": ${message}`)
  }
  // A missing key and an explicit null both take the fallback, but a wrong type does not:
  // `"bundle": null` reads as false, while `"bundle": 0` throws.
  const optional = <T>(name: string, isRight: (value: unknown) => value is T, fallback: T): T => {
    const value = manifest[name] ?? fallback
    return isRight(value) ? value : fail(`"${name}" is malformed`)
  }
  const screenNames = readScreenNames(manifest.screens) ?? fail('"screens" must be a list of file names')
  const pages = parsePageScreens(key, manifest.pages, screenNames)
  const branch = isJsonObject(manifest.branch) ? manifest.branch : null
  // A missing `after` becomes an empty string, which `isFileName` keeps out of `screenNames`, so
  // it ends at -1 like an unknown name.
  const after = branch ? screenNames.indexOf(String(branch.after ?? '')) : -1
  if (branch && after < 0) fail('branch.after must name a screen in "screens"')
  const branchNames = branch
    ? (readScreenNames(branch.screens) ?? fail('"branch.screens" must be a list of file names'))
    : []

  // Content is asked for only when the manifest maps pages; otherwise the package carries null.
  const content = pages.size ? files.content() : Promise.resolve(null)
  // `Promise.all` keeps the order of its input, and the slices below depend on that: with two
  // screens and one branch screen, `texts` holds three layouts, cut at index 2. One rejected read
  // rejects the whole manifest.
  const [copy, ownContent, ...texts] = await Promise.all([
    files.copy,
    content,
    ...[...screenNames, ...branchNames].map(files.screen),
  ])

  const dots = isJsonObject(manifest.dots) ? readDots(manifest.dots, screenNames.length, fail) : null
  // This tests for undefined, so a `popup` key holding null still counts as a popup manifest.
  if (manifest.popup !== undefined) checkPopupManifestKeys(key, manifest, screenNames.length)
  const { pageBackdrop } = manifest
  // Makes the cast to `string | undefined` below true. Unlike the fields read by `optional`, an
  // explicit null is refused here.
  if (pageBackdrop !== undefined && typeof pageBackdrop !== 'string') fail('"pageBackdrop" is malformed')
  return {
    key,
    screens: texts.slice(0, screenNames.length),
    screenNames,
    pages,
    content: ownContent,
    copy,
    minAppVersion: optional('minAppVersion', isTextOrNull, null),
    popup: manifest.popup === undefined ? null : parsePopupStyle(key, manifest.popup),
    progressHeader: optional('progressHeader', isTruth, true),
    bundle: optional('bundle', isTruth, false),
    skipToLastInfoScreen: optional('skipToLastInfoScreen', isTruth, false),
    pageBackdrop: parseArgbLiteral(key, 'pageBackdrop', pageBackdrop as string | undefined),
    pageTransition: optional('pageTransition', isTextOrNull, null),
    dots,
    branch: branch && { after, screens: texts.slice(screenNames.length) },
  }
}

/**
 * Tests the type and not the value: false passes too.
 */
const isTruth = (value: unknown): value is boolean => typeof value === 'boolean'
const isTextOrNull = (value: unknown): value is string | null => value === null || typeof value === 'string'

/** A name out of a downloaded file becomes part of a path: it must not lead out of its folder. */
export const isFileName = (name: unknown): name is string =>
  typeof name === 'string' && name !== '' && !/[/\\]|\.\./.test(name)

/**
 * An empty list passes, because `every` holds for no elements. Only popups demand at least one
 * screen, in `checkPopupManifestKeys`.
 */
const readScreenNames = (value: unknown): string[] | null =>
  Array.isArray(value) && value.every(isFileName) ? value : null

/**
 * Reads a window of consecutive screens: `first` 1 and `count` 3 end at index 3, so at least four
 * screens are needed. A missing `count` becomes 0 and is refused.
 */
function readDots(dots: JsonObject, screens: number, fail: (message: string) => never) {
  const { first = 0, count = 0 } = dots
  if (!Number.isInteger(first) || !Number.isInteger(count)) fail('"dots" holds numbers that are not whole')
  const window = { first: first as number, count: count as number }
  const last = window.first + window.count - 1
  if (window.count < 1 || window.first < 0 || last >= screens)
    fail(`dots window ${window.first}..${last} is outside "screens"`)
  return window
}

/**
 * An empty map is a valid result: the first screen then answers every page.
 */
export function parsePageScreens(key: string, pages: unknown, screenNames: readonly string[]): FlowPackage['pages'] {
  if (pages === undefined || pages === null) return new Map()
  if (!isJsonObject(pages)) throw new Error(`rfw flow "${key}": "pages" must be an object`)
  // Membership is required because the layout is later found by the position of its name in
  // `screenNames`.
  const isScreen = (name: unknown): name is string => typeof name === 'string' && screenNames.includes(name)
  return new Map(
    Object.entries(pages).map(([page, screens]) => {
      // An entry that is no object yields two undefined names, so the check below reports it with
      // the same message.
      const { portrait, landscape } = isJsonObject(screens) ? screens : {}
      if (!isScreen(portrait) || !isScreen(landscape))
        throw new Error(`rfw flow "${key}": page "${page}" must name a portrait and a landscape screen in "screens"`)
      return [page, { portrait, landscape }]
    }),
  )
}

/** Keys of flows that mean nothing in a popup. */
const flowKeys = ['bundle', 'variant', 'branch', 'dots']

/**
 * Presence alone is refused: even `"bundle": false` is an error in a popup manifest.
 */
function checkPopupManifestKeys(key: string, manifest: JsonObject, screens: number): void {
  if (screens < 1) throw new Error(`rfw popup "${key}": a popup manifest must list at least one screen`)
  const wrong = flowKeys.find((name) => Object.hasOwn(manifest, name))
  if (wrong) throw new Error(`rfw popup "${key}": "${wrong}" is invalid in a popup manifest`)
}

const presentations: readonly PopupPresentation[] = ['dialog', 'sheet', 'fullscreen']

/**
 * Missing or null fields become null, except `dismissible`, which becomes true. A wrong type
 * throws, but an unknown `style` falls back to `dialog`.
 */
export function parsePopupStyle(key: string, value: unknown): PopupStyle {
  if (!isJsonObject(value)) throw new Error(`rfw popup "${key}": "popup" must be an object`)
  const read = <T>(field: string, isRight: (value: unknown) => value is T): T | null => {
    const given = value[field] ?? null
    if (given === null || isRight(given)) return given
    throw new Error(`rfw popup "${key}": popup.${field} is malformed: ${JSON.stringify(given)}`)
  }
  const color = (field: string) => parseArgbLiteral(key, `popup.${field}`, read(field, isText))
  const insets = read('insets', isNumberPair)
  return {
    style: presentations.find((one) => one === value.style) ?? 'dialog',
    dismissible: read('dismissible', isTruth) ?? true,
    barrierColor: color('barrierColor'),
    insets: insets && { horizontal: insets[0], vertical: insets[1] },
    landscapeWidth: read('landscapeWidth', isNumber),
    radius: read('radius', isNumber),
    elevation: read('elevation', isNumber),
    background: color('background'),
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'
const isNumber = (value: unknown): value is number => typeof value === 'number'
const isNumberPair = (value: unknown): value is [number, number] =>
  Array.isArray(value) && value.length === 2 && value.every(isNumber)

/**
 * Takes decimal or hex text and returns an unsigned 32-bit number. Signed decimals wrap:
 * "-16777216" becomes 4278190080, the same as "0xFF000000". Digits beyond 32 bits are cut off, and
 * a minus before hex is refused.
 */
export function parseArgbLiteral(key: string, field: string, text: string | null | undefined): Argb | null {
  if (text === null || text === undefined) return null
  if (!/^(-?\d+|0x[0-9a-f]+)$/i.test(text))
    throw new Error(`rfw flow "${key}": ${field} must be an 0xAARRGGBB literal, got "${text}"`)
  return Number(BigInt.asUintN(32, BigInt(text)))
}
