import { platform } from '@/app/environment'
import { logInfo, logWarning } from '@/app/logging/log'
import { withTimeout } from '@/app/logging/runner'
import { parseLibraryCached } from '@/remote_ui/format/parse'
import { readGateAppVersion } from '@/remote_ui/packages/appFacts'
import {
  type CopyFailureNote,
  type FlowPackage,
  isJsonMap,
  type JsonMap,
  noteFromError,
  PackageLoadError,
} from '@/remote_ui/packages/copies'
import { isFileName, readFlowManifest, singleLayoutPackage } from '@/remote_ui/packages/manifest'
import {
  bundledSource,
  isFresh,
  OfflineError,
  type PackageSource,
  PublishedSource,
  prefetchMedia,
  savedSource,
} from '@/remote_ui/packages/sources'
import { isOlderVersion } from '@/remote_ui/packages/version'

/** Reads a package with everything that its manifest names; nothing when the source does not have it. */
export async function loadPackage(source: PackageSource, key: string): Promise<FlowPackage | null> {
  if (!isFileName(key)) throw new PackageLoadError('download', 'id', `rfw flow "${key}": the key is not a file name`)
  const folder = source.folder(key)
  const copy = () => optionalMap(source, `${folder}${key}.copy.json`)
  const manifest = await source.read(`${folder}${key}.json`)
  if (manifest === null) {
    const layout = await source.read(`${folder}${key}.rfwtxt`)
    return layout === null ? null : singleLayoutPackage(key, layout, await copy())
  }
  const decoded: unknown = JSON.parse(manifest)
  if (!isJsonMap(decoded)) throw new Error(`rfw flow "${key}": the manifest is not an object`)
  return readFlowManifest(decoded, key, {
    async screen(name) {
      const path = `${folder}${name}.rfwtxt`
      return (await source.read(path)) ?? missing(key, path)
    },
    content: () => contentMap(source, key, `${folder}${key}.content.json`),
    copy: copy(),
  })
}

/** A manifest names a file that is not there: other files of the copy may still arrive, so it is not thrown away. */
class FileMissingError extends PackageLoadError {}

function missing(key: string, path: string): never {
  throw new FileMissingError('download', '', `rfw flow "${key}": no copy of ${path}`)
}

async function optionalMap(source: PackageSource, path: string): Promise<JsonMap | null> {
  try {
    const value: unknown = JSON.parse((await source.read(path)) ?? 'null')
    return isJsonMap(value) ? value : null
  } catch {
    return null
  }
}

/** Content is optional, but a file that holds something else is a defect. */
async function contentMap(source: PackageSource, key: string, path: string): Promise<JsonMap | null> {
  const text = await source.read(path)
  if (text === null) return null
  try {
    const value: unknown = JSON.parse(text)
    if (isJsonMap(value)) return value
    throw new Error('it is a list or a plain value')
  } catch (error) {
    const message = `rfw flow "${key}" content file is not a JSON object: ${error}`
    throw new PackageLoadError('download', 'content', message, error)
  }
}

export function requireScreens(copy: FlowPackage): FlowPackage {
  if (copy.screens.length) return copy
  throw new PackageLoadError('download', '', `rfw flow "${copy.key}" lists no screens`)
}

/** Every screen of the package must parse, also those that only show after a choice. */
export function checkPackageScreensParse({ key, screens, screenNames, branch }: FlowPackage): void {
  for (const [index, text] of [...screens, ...(branch?.screens ?? [])].entries()) {
    const name = screenNames[index] ?? key
    try {
      parseLibraryCached(text)
    } catch (error) {
      throw new PackageLoadError('parse', name, `rfw flow "${key}" screen "${name}" does not parse: ${error}`, error)
    }
  }
}

export async function loadBundledPackage(key: string): Promise<FlowPackage> {
  const copy = await loadPackage(bundledSource, key)
  if (copy) return requireScreens(copy)
  throw new PackageLoadError('download', '', `rfw flow "${key}" has no bundled copy`)
}

export interface SavedPackage {
  readonly copy: FlowPackage
  /** Pulled so recently that the content host need not be asked. */
  readonly fresh: boolean
}

/** The copy that an earlier pull left on the device. One that can never be read again is deleted. */
export async function readSavedPackage(key: string): Promise<SavedPackage | null> {
  try {
    const copy = await loadPackage(savedSource, key)
    if (!copy) return null
    checkPackageScreensParse(requireScreens(copy))
    const folder = savedSource.folder(key)
    return { copy, fresh: isFresh(`${folder}${key}.json`) || isFresh(`${folder}${key}.rfwtxt`) }
  } catch (error) {
    if (!(error instanceof FileMissingError)) await discardSavedPackage(key)
    throw error
  }
}

/** The copy on the content host. It replaces the saved one once all of it is here and parses. */
export async function fetchPublishedPackage(key: string): Promise<FlowPackage> {
  if (!platform().device.online.value) throw new OfflineError(`rfw flow "${key}": offline, the CDN is not tried`)
  const source = new PublishedSource()
  const copy = await loadPackage(source, key)
  if (!copy) throw new PackageLoadError('download', '', `rfw flow "${key}" is not published`)
  checkPackageScreensParse(requireScreens(copy))
  await source.keep(key)
  return copy
}

export async function discardSavedPackage(key: string): Promise<void> {
  if (!isFileName(key)) return
  const { files } = platform()
  for (const { path } of files.list(savedSource.folder(key))) {
    if (!/\.(json|rfwtxt)$/.test(path)) continue
    try {
      await files.remove(path)
    } catch (error) {
      logWarning(`rfw: could not discard the saved copy of ${path}`, error)
    }
  }
}

/** The published copy if it comes in time and fits this version of the app, else the bundled one. */
export async function loadWithBundledFallback(
  key: string,
  options: { seconds: number; fallbackKey?: string; onFailure(note: CopyFailureNote): void },
): Promise<FlowPackage> {
  const { seconds, fallbackKey = key, onFailure } = options
  try {
    const { late, value: copy } = await withTimeout(fetchPublishedPackage(key), seconds)
    if (late || !copy) throw new PackageLoadError('timeout', '', `rfw flow "${key}" took longer than ${seconds} s`)
    const version = readGateAppVersion()
    if (!isOlderVersion(version, copy.minAppVersion)) return copy
    logWarning(`rfw flow "${key}" needs app >= ${copy.minAppVersion} (have ${version}); using bundled fallback`)
    onFailure({ copy: 'remote', reason: 'version', detail: copy.minAppVersion ?? '' })
  } catch (error) {
    logWarning(`rfw flow "${key}" primary source failed; using bundled fallback`, error)
    onFailure(noteFromError('remote', error))
  }
  return loadBundledPackage(fallbackKey)
}

/** Pulls a package before it is needed, if asked together with the media that its layouts name. */
export async function refreshPublishedInBackground(key: string, withMedia = false): Promise<void> {
  try {
    const copy = await fetchPublishedPackage(key)
    if (!withMedia) return
    for (const path of mediaPathsOf(copy)) {
      try {
        await prefetchMedia(path)
      } catch (error) {
        logInfo(`rfw flow "${key}" media prefetch skipped for "${path}": ${error}`)
      }
    }
  } catch (error) {
    logInfo(`rfw flow "${key}" background CDN refresh skipped: ${error}`)
  }
}

/** The published media that a package's layouts name. A path that leaves the folder is none of them. */
export function mediaPathsOf({ screens, branch }: FlowPackage): string[] {
  const paths = [...screens, ...(branch?.screens ?? [])].flatMap((text) => text.match(/remote_ui\/[\w./-]+/g) ?? [])
  return [...new Set(paths)].filter((path) => !path.split('/').some((part) => part === '..' || part === '.'))
}
