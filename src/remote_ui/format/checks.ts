/*
 * Checks a parsed layout against what the app offers, without drawing it: its imports and widget
 * calls, its slots, and the data that it reads. The checks walk the nodes of the layout's widgets
 * and keep no state between calls. Faults are returned and not thrown, and a check reports just
 * the first that it finds. Data takes two steps: `collectDataPaths` gathers the paths, then
 * `checkDataPaths` follows them through the given data.
 */
import { findWidget, type Libraries } from '@/remote_ui/format/libraries'
import { type LayoutLibrary, type LayoutNode, nodesOfWidget } from '@/remote_ui/format/tree'

/** Why a layout cannot be shown by this build: a sentence about the layout, and the name at fault. */
export interface LibraryProblem {
  readonly message: string
  readonly subject: string
}

/**
 * Imports come first, so an unknown library is reported before the widgets that are missing
 * because of it. Null means that both checks passed.
 */
export function checkImportsAndWidgets(library: LayoutLibrary, libraries: Libraries): LibraryProblem | null {
  for (const name of library.imports)
    if (!Object.hasOwn(libraries, name))
      return { message: `imports "${name}", which this app does not register`, subject: name }
  // Declared widgets are checked even when nothing calls them.
  for (const widget of library.widgets)
    for (const node of nodesOfWidget(widget))
      if (node.kind === 'call' && !findWidget(node.name, library, libraries))
        return {
          message: `widget "${widget.name}" uses "${node.name}", which no imported library defines`,
          subject: node.name,
        }
  return null
}

export interface SlotUsage {
  /** The slots that a layout places, with the names of the arguments that it passes, in the order of the text. */
  readonly slots: ReadonlyMap<string, ReadonlySet<string>>
  /** The first misuse. */
  readonly error: string | null
}

export function collectSlotUsage(library: LayoutLibrary): SlotUsage {
  const slots = new Map<string, Set<string>>()
  let error: string | null = null
  for (const widget of library.widgets)
    for (const node of nodesOfWidget(widget)) {
      if (node.kind !== 'call' || node.name !== 'AppSlot') continue
      const name = node.args.entries.get('name')
      if (name?.kind !== 'literal' || typeof name.value !== 'string') {
        error ??= `widget "${widget.name}" places an AppSlot whose name is not a string literal`
        continue
      }
      // A slot placed twice keeps one entry with the arguments of both: `{x: 1}` and `{y: 2}` give
      // x and y. It is entered before its args are examined, so one without args is listed too,
      // with an empty set.
      const names = slots.get(name.value) ?? new Set<string>()
      slots.set(name.value, names)
      const args = node.args.entries.get('args')
      if (args?.kind === 'map') {
        for (const key of args.entries.keys()) names.add(key)
        if ([...args.entries.values()].some(holdsMap))
          error ??= `widget "${widget.name}" passes the slot "${name.value}" a map nested in its args; slot args are flat`
      } else if (args) {
        error ??= `widget "${widget.name}" passes the slot "${name.value}" args that are not a map literal`
      }
    }
  return { slots, error }
}

/**
 * A map counts as the value itself or as a direct item of a list: `{x: [{y: 1}]}` is nested, `{x:
 * [1, 2]}` is flat.
 */
const holdsMap = (node: LayoutNode): boolean =>
  node.kind === 'map' || (node.kind === 'list' && node.items.some((item) => item.kind === 'map'))

/** The distinct paths below `data` that a layout reads, without the indexes in them. */
export function collectDataPaths(library: LayoutLibrary): string[][] {
  const paths = new Map<string, string[]>()
  for (const widget of library.widgets)
    for (const node of nodesOfWidget(widget)) {
      if (node.kind !== 'reference' || node.root !== 'data') continue
      // Indexes are numbers in a path, so `data.items.0.title` leaves "items" and "title". A bare
      // `data` leaves nothing and is not collected.
      const path = node.path.filter((part) => typeof part === 'string')
      const key = path.join('\0')
      if (path.length && !paths.has(key)) paths.set(key, path)
    }
  return [...paths.values()]
}

export function checkDataPaths(
  paths: readonly (readonly string[])[],
  data: Readonly<Record<string, unknown>>,
): LibraryProblem | null {
  for (const path of paths) {
    let value: unknown = data
    for (const part of path) {
      // Own keys alone count, so an inherited `toString` is missing. A path may end at a list or a
      // text, but going on below one fails here.
      if (!isMap(value) || !Object.hasOwn(value, part)) {
        const subject = `data.${path.join('.')}`
        return { message: `reads "${subject}", which this app does not provide`, subject }
      }
      value = value[part]
    }
  }
  return null
}

const isMap = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
