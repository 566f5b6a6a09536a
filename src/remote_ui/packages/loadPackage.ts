import { platform } from '@/app/environment'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { parseLibraryCached } from '@/remote_ui/format/parse'
import { type FlowPackage, PackageLoadError } from '@/remote_ui/packages/copies'
import { isFileName, readFlowManifest, singleLayoutPackage } from '@/remote_ui/packages/manifest'
import {
  bundledSource,
  isFresh,
  OfflineError,
  type PackageSource,
  PublishedSource,
  savedSource,
} from '@/remote_ui/packages/sources'

/** Reads a package with everything that its manifest names; nothing when the source does not have it. */
async function loadPackage(source: PackageSource, key: string): Promise<FlowPackage | null> {
  if (!isFileName(key)) throw new PackageLoadError('download', 'id', `rfw flow "${key}": the key is not a file name`)
  const folder = source.folder(key)
  const copy = () => optionalMap(source, `${folder}${key}.copy.json`)
  const manifest = await source.read(`${folder}${key}.json`)
  if (manifest === null) {
    const layout = await source.read(`${folder}${key}.rfwtxt`)
    return layout === null ? null : singleLayoutPackage(key, layout, await copy())
  }
  const decoded: unknown = JSON.parse(manifest)
  if (!isJsonObject(decoded)) throw new Error(`rfw flow "${key}": the manifest is not an object`)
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

async function optionalMap(source: PackageSource, path: string): Promise<JsonObject | null> {
  try {
    const value: unknown = JSON.parse((await source.read(path)) ?? 'null')
    return isJsonObject(value) ? value : null
  } catch {
    return null
  }
}

/** Content is optional, but a file that holds something else is a defect. */
async function contentMap(source: PackageSource, key: string, path: string): Promise<JsonObject | null> {
  const text = await source.read(path)
  if (text === null) return null
  try {
    const value: unknown = JSON.parse(text)
    if (isJsonObject(value)) return value
    throw new Error('it is a list or a plain value')
  } catch (error) {
    const message = `rfw flow "${key}" content file is not a JSON object: ${error}`
    throw new PackageLoadError('download', 'content', message, error)
  }
}

function requireScreens(copy: FlowPackage): FlowPackage {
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
