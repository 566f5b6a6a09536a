import { platform, service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import { isRemoteOnlyPath, storageRootOf } from '@/app/storage/storageRoot'
import { PlatformError } from '@/platform/errors'
import { localDriver, remoteDriverOf, type StorageDriver, signedDriver } from '@/storage/drivers'
import { isFolderListingDue, markFolderListed, markPathSynced, storeValidator } from '@/storage/freshness'
import { bringToDevice } from '@/storage/pull'

/**
 * Files by their storage path, wherever they lie. Some stay with their host, some have a copy there as well, and most
 * are the device's alone; the storage roots say which.
 */

const folderPath = (path: string): string => (path.endsWith('/') ? path : `${path}/`)

/** Whether the signed-in person's copy of a path is kept with its host too. */
export function shouldMirrorToCloud(path: string): boolean {
  const root = storageRootOf(path)
  return root !== null && !root.shared && platform().cloud.auth.user.value !== null
}

/** The places that a change of a path concerns. */
const placesOf = (path: string): StorageDriver[] =>
  isRemoteOnlyPath(path)
    ? [remoteDriverOf(path)]
    : shouldMirrorToCloud(path)
      ? [localDriver, remoteDriverOf(path)]
      : [localDriver]

const reads = service(() => new SharedRuns<string>())

export const readMediaBytes = (path: string): Promise<Uint8Array> =>
  reads().run(path, async () => new Uint8Array(await (await readMedia(path)).arrayBuffer()))

/** The file without its bytes in memory. */
export async function readMedia(path: string): Promise<Blob> {
  if (isRemoteOnlyPath(path)) return remoteDriverOf(path).read(path)
  await bringToDevice(path)
  return platform().files.blob(path)
}

export const readTextFile = async (path: string): Promise<string> =>
  new TextDecoder('utf-8', { fatal: true }).decode(await readMediaBytes(path))

export const readJsonFile = async (path: string): Promise<unknown> => JSON.parse(await readTextFile(path))

export async function writeMediaFile(path: string, data: Blob | Uint8Array | string): Promise<void> {
  const blob = data instanceof Blob ? data : new Blob([data as BlobPart])
  await storeValidator(path, null)
  await atAll(placesOf(path), (place) => place.write(path, blob), path)
}

export async function mediaFileExists(path: string): Promise<boolean> {
  const { files } = platform()
  if (!isRemoteOnlyPath(path)) return files.has(path) || files.bundled(path)
  try {
    return (await remoteDriverOf(path).info(path)) !== null
  } catch (error) {
    logWarning(`Error checking file existence: ${path}`, error)
    if (remoteDriverOf(path) === signedDriver) logAnalyticsEvent('s3_exists_fail', { reason: (error as Error).name })
    return false
  }
}

export const deleteMediaFile = (path: string): Promise<void> => atAll(placesOf(path), (place) => place.remove(path))

/** Copies a file between any two places. */
export async function copyMediaFile(from: string, to: string): Promise<void> {
  const [place, ...others] = placesOf(to)
  const isOneStep =
    !others.length && place === placesOf(from)[0] && (place !== localDriver || platform().files.has(from))
  if (isOneStep) await atAll([place!], () => place!.copy(from, to), to)
  else await writeMediaFile(to, await readMedia(from))
}

async function atAll(places: StorageDriver[], act: (place: StorageDriver) => Promise<void>, written?: string) {
  await Promise.all(places.map(act))
  if (written && places.some((place) => place !== localDriver)) await markPathSynced(written)
}

// Folders. Roots end in a slash, so a folder's path has to end so as well before it is looked up.

/** The files of a folder, or of all below it; with a suffix only those whose names end so. */
export async function listMediaInDirectory(folder: string, { recursive = false, suffix = '' } = {}): Promise<string[]> {
  const path = folderPath(folder)
  const paths = await listed(path, 'files', recursive, (place) => place.list(path, recursive))
  return paths.filter((one) => one.endsWith(suffix))
}

/** The folders in a folder, each with a slash at its end. */
export function listSubfolders(folder: string): Promise<string[]> {
  const path = folderPath(folder)
  return listed(path, 'folders', false, (place) => place.listFolders(path))
}

async function listed(
  folder: string,
  scope: 'files' | 'folders',
  deep: boolean,
  list: (place: StorageDriver) => Promise<string[]>,
): Promise<string[]> {
  const remote = async () => {
    const paths = await list(remoteDriverOf(folder))
    await markFolderListed(folder, scope, deep)
    return paths
  }
  if (isRemoteOnlyPath(folder)) return remote().catch((error) => unlisted(folder, error))
  if (shouldMirrorToCloud(folder) && isFolderListingDue(folder, scope, deep)) {
    try {
      return await remote()
    } catch (error) {
      logWarning(`Failed to list cloud ${scope} for ${folder}: ${error}, falling back to local`)
    }
  }
  return list(localDriver)
}

export async function directoryExists(folder: string): Promise<boolean> {
  const path = folderPath(folder)
  if (!isRemoteOnlyPath(path) && platform().files.has(path)) return true
  if (!shouldMirrorToCloud(path)) return false
  const files = await remoteDriverOf(path)
    .list(path, true)
    .catch((error) => unlisted(path, error))
  return files.length > 0
}

/** A folder that its host does not tell about shows as empty. */
function unlisted(folder: string, error: unknown): string[] {
  logError(`Error listing files in directory: ${folder}`, error)
  return []
}

export async function copyDirectoryTree(folder: string, target: string): Promise<void> {
  const [from, to] = [folderPath(folder), folderPath(target)]
  if (isRemoteOnlyPath(from) !== isRemoteOnlyPath(to))
    throw new PlatformError('unsupported', `${from} and ${to} lie in different places`)
  await atAll(placesOf(from), (place) => place.copyFolder(from, to))
}

export async function deleteDirectoryTree(folder: string): Promise<void> {
  const path = folderPath(folder)
  await atAll(placesOf(path), (place) => place.removeFolder(path))
}
