import { logWarning } from '@/app/logging/log'
import { rootSyncDelay } from '@/app/storage/storageRoot'
import { runtimeStore, syncCache } from '@/app/storage/timedPrefsCache'

/** When the app was first opened: what came with it is as old as that. */
export function readAppInstallTime(): Date {
  const time = runtimeStore().readCachedTyped('appInstallTime', 'time')
  if (!time) logWarning('appInstallTime is not set, using current time as default')
  return time ?? new Date()
}

const isDue = (key: string, path: string): boolean => {
  const last = syncCache().readCachedTyped(key, 'time') ?? readAppInstallTime()
  return Date.now() - last.getTime() > rootSyncDelay(path)
}

const fileKey = (path: string) => `sync_path_${path}`
const folderKey = (folder: string, scope: 'files' | 'folders', deep: boolean) =>
  `sync_dir_${scope}_${deep ? 'recursive_' : ''}${folder}`
const missingKey = (path: string) => `sync_missing_${path}`
const validatorKey = (path: string) => `validator_path_${path}`

/** Whether a copy on the device is older than its root allows. */
export const isSyncDue = (path: string): boolean => isDue(fileKey(path), path)
export const markPathSynced = (path: string): Promise<void> => syncCache().writeStored(fileKey(path), new Date())

export const isFolderListingDue = (folder: string, scope: 'files' | 'folders', deep: boolean): boolean =>
  isDue(folderKey(folder, scope, deep), folder)
export const markFolderListed = (folder: string, scope: 'files' | 'folders', deep: boolean): Promise<void> =>
  syncCache().writeStored(folderKey(folder, scope, deep), new Date())

/** A file that the content host did not have is asked for in the cheapest way from then on. */
export const isSyncMissing = (path: string): boolean =>
  syncCache().readCachedTyped(missingKey(path), 'time') !== undefined
export const markSyncMissing = (path: string): Promise<void> => syncCache().writeStored(missingKey(path), new Date())
export const clearSyncMissing = async (path: string): Promise<void> => {
  if (isSyncMissing(path)) await syncCache().remove(missingKey(path))
}

/** What tells the content host which version the device has. */
export const readValidator = (path: string): string | undefined =>
  syncCache().readCachedTyped(validatorKey(path), 'text')
export const storeValidator = async (path: string, validator: string | null): Promise<void> => {
  if (validator) await syncCache().writeStored(validatorKey(path), validator)
  else if (readValidator(path) !== undefined) await syncCache().remove(validatorKey(path))
}
