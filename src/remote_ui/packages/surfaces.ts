import { service } from '@/app/environment'
import type { JsonObject } from '@/app/json'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { type RouteEntry, routeEntryOf } from '@/app/routing/routeTable'
import type { CopyFailureNote, CopyKind, FlowPackage } from '@/remote_ui/packages/copies'
import { type ChosenCopies, PackageLoader } from '@/remote_ui/packages/packageLoader'

/** What loading the package of some pages came to. */
export type ScreenFlowResult = ChosenCopies

/** Loads and their results by package key, for the life of the app. */
export class SurfaceRegistry {
  readonly loads = new Map<string, Promise<ScreenFlowResult>>()
  /** Finished loads that found a copy: a page that opens again shows at once. */
  readonly results = new Map<string, ScreenFlowResult>()
  /** Loaders whose pull has ended; the next load takes them, so that the pulled copy shows. */
  readonly refreshed = new Map<string, PackageLoader>()
  /** "package/page" of what was reported as shown. */
  readonly shown = new Set<string>()
  /** Failures that were reported in this run. */
  readonly failures = new Set<string>()

  forget(key: string): void {
    this.loads.delete(key)
    this.results.delete(key)
    for (const name of this.shown) if (name.startsWith(`${key}/`)) this.shown.delete(name)
  }
}

export const surfaceRegistry = service(() => new SurfaceRegistry())

/** The entry of a page that is shown by its package and name, not by a page of the app itself. */
export function checkPageRequest(key: string, page: string): RouteEntry {
  const entry = routeEntryOf(key, page)
  if (entry.builtIn) throw new Error(`rfw package "${key}": a page shown on demand cannot have a built-in page`)
  return entry
}

/** The page's name where a package has only one, else the package's. */
const surfaceDisplayName = ({ key, pages }: RouteEntry): string => (pages.length === 1 ? pages[0]! : key)

/** The package of these pages, loaded once. Never fails: without any copy the result has none. */
export function loadSurfaceCached(entry: RouteEntry): Promise<ScreenFlowResult> {
  const { loads, results } = surfaceRegistry()
  const running = loads.get(entry.key)
  if (running) return running
  const load = loadPackageResult(entry).catch((error: unknown) => surfaceFallback(entry, error))
  loads.set(entry.key, load)
  void load.then((result) => {
    if (loads.get(entry.key) === load && hasCopy(result)) results.set(entry.key, result)
  })
  return load
}

export const hasCopy = ({ published, bundled }: ScreenFlowResult): boolean => published !== null || bundled !== null

/** Asks the content host first, then loads again: what it sends shows at once. */
export async function reloadSurface(entry: RouteEntry): Promise<ScreenFlowResult> {
  const registry = surfaceRegistry()
  const loader = new PackageLoader(entry.key, entry.pages)
  await loader.refreshed
  registry.forget(entry.key)
  registry.refreshed.set(entry.key, loader)
  return loadSurfaceCached(entry)
}

async function loadPackageResult(entry: RouteEntry): Promise<ScreenFlowResult> {
  const start = performance.now()
  const { refreshed } = surfaceRegistry()
  const loader = refreshed.get(entry.key) ?? new PackageLoader(entry.key, entry.pages)
  refreshed.delete(entry.key)
  const result = await loader.choose()
  const name = surfaceDisplayName(entry)
  if (result.bundledError !== undefined) {
    const instead = result.published ? 'published layout' : insteadOf(entry)
    logWarning(`rfw ${name} layout failed to load; showing the ${instead}`, result.bundledError)
  }
  if (hasCopy(result)) {
    const shown = result.published ? 'published' : 'bundled'
    logInfo(`rfw ${name} layout chosen in ${Math.round(performance.now() - start)} ms: ${shown}`)
  }
  return result
}

const insteadOf = (entry: RouteEntry): string =>
  entry.builtIn ? `built-in ${surfaceDisplayName(entry)}` : 'error page'

function surfaceFallback(entry: RouteEntry, error: unknown): ScreenFlowResult {
  const name = surfaceDisplayName(entry)
  logError(`rfw ${name} layout could not be chosen; showing the ${insteadOf(entry)}`, error)
  const detail = error instanceof Error ? error.name : typeof error
  const notes: CopyFailureNote[] = [{ copy: 'bundled', reason: 'load', detail }]
  return { published: null, kind: 'bundled', bundled: null, bundledError: error, notes, appVersion: null }
}

/** One layout that may show a page, with the copy that it came from. */
export interface PageLayout {
  readonly text: string
  readonly copy: CopyKind
}

/** The layouts of a page, the preferred one first. */
export function resolvePageLayouts(result: ScreenFlowResult, page: string, landscape: boolean): PageLayout[] {
  const copies: [CopyKind, FlowPackage | null][] = [
    [result.kind, result.published],
    ['bundled', result.bundled],
  ]
  const layouts = copies.flatMap(([copy, flow]): PageLayout[] => {
    if (!flow) return []
    const text = screenSourceFor(flow, page, landscape)
    if (text === undefined) throw new Error(`rfw package "${flow.key}": the ${copy} copy has no screen for "${page}"`)
    return [{ text, copy }]
  })
  if (!layouts.length) throw new Error(`rfw page "${page}" has no copy to lay out`)
  return layouts
}

function screenSourceFor(flow: FlowPackage, page: string, landscape: boolean): string | undefined {
  if (!flow.pages.size) return flow.screens[0]
  const screens = flow.pages.get(page)
  return screens && flow.screens[flow.screenNames.indexOf(landscape ? screens.landscape : screens.portrait)]
}

/** The texts of both copies; the published one wins. */
export function mergedSurfaceTexts({ published, bundled }: ScreenFlowResult): JsonObject | null {
  return published?.copy || bundled?.copy ? { ...bundled?.copy, ...published?.copy } : null
}

/** The content map of a package that the route table declares. */
export async function readPackageContent(key: string): Promise<JsonObject> {
  const { published, bundled } = await loadSurfaceCached(routeEntryOf(key))
  const content = (published ?? bundled)?.content
  if (!content) throw new Error(`rfw package "${key}" has no content file (${key}.content.json)`)
  return content
}
