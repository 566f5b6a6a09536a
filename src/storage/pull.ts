import { platform, service } from '@/app/environment'
import { FileDownloadException } from '@/app/errors'
import { logError, logWarning } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import { cdnUrlFor, hasOwnContentHost, isRemoteOnlyPath, storageRootOf } from '@/app/storage/storageRoot'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { PlatformError } from '@/platform/errors'
import { remoteDriverOf } from '@/storage/drivers'
import {
  clearSyncMissing,
  isSyncDue,
  isSyncMissing,
  markPathSynced,
  markSyncMissing,
  readValidator,
  storeValidator,
} from '@/storage/freshness'
import { downloadAddresses } from '@/storage/signedAddresses'
import { transfer } from '@/storage/transfer'

const pulls = service(() => new SharedRuns<string>())

/** Renews the device's copy of a file when that is due. Callers of the same file share one download. */
export function pullFileIfMirrored(path: string): Promise<void> {
  return isPullDue(path) ? pulls().run(path, () => pull(path)) : Promise.resolve()
}

function isPullDue(path: string): boolean {
  if (!storageRootOf(path) || isRemoteOnlyPath(path)) return false
  const { files } = platform()
  if (files.has(path)) return isSyncDue(path)
  // What came with the app counts as a copy, and only a content host of its own can have a newer one.
  return files.bundled(path) ? hasOwnContentHost && isSyncDue(path) : true
}

async function pull(path: string): Promise<void> {
  const { files } = platform()
  if (storageRootOf(path)!.backend !== 'customDomain') {
    const driver = remoteDriverOf(path)
    if (!(await driver.info(path))) return
    await files.write(path, await driver.read(path))
    return markPathSynced(path)
  }
  const validates = storageRootOf(path)!.validate === true
  if (validates && isSyncMissing(path) && !(await isThereNow(path))) return markSyncMissing(path)

  const validator = files.has(path) ? readValidator(path) : undefined
  const headers = validator ? { 'if-none-match': validator } : undefined
  const { status, body, headers: answer } = await transfer(cdnUrlFor(path), { headers })
  if (status === 404) {
    if (validates) await markSyncMissing(path)
    return
  }
  if (status !== 200 && status !== 304) throw new FileDownloadException(`The content host answered ${status}`, path)
  if (status === 200) {
    await files.write(path, body)
    if (validates) await storeValidator(path, answer.get('etag'))
  }
  if (validates) await clearSyncMissing(path)
  await markPathSynced(path)
}

async function isThereNow(path: string): Promise<boolean> {
  const { status } = await transfer(cdnUrlFor(path), { method: 'HEAD' })
  if (status !== 200 && status !== 404)
    logWarning(`CDN HEAD for ${path} failed (status ${status}); downloading instead`)
  return status !== 404
}

const isOnDevice = (path: string): boolean => platform().files.has(path) || platform().files.bundled(path)

/** Sees to a copy on the device: a newer one may come while the old one is read, only a first one is waited for. */
export async function bringToDevice(path: string): Promise<void> {
  const renewal = pullFileIfMirrored(path).catch((error) => {
    const isOffline = error instanceof PlatformError && error.code === 'network-request-failed'
    if (!isOffline) logWarning(`CDN pull failed for ${path}, falling back to local/bundle`, error)
  })
  if (!isOnDevice(path)) await renewal
}

/** Where a view finds a file: on the device, or at a signed address when only its host has it. */
export async function locateMedia(path: string): Promise<string> {
  if (isRemoteOnlyPath(path)) return (await downloadAddresses().of([path]))[0]!
  await bringToDevice(path)
  return path
}

/** Makes sure that a tile's file is on the device; says so when it cannot be had. */
export async function downloadTileFile(path: string): Promise<boolean> {
  await pullFileIfMirrored(path).catch((error) => logError(`downloadTileFile: failed to download ${path}`, error))
  if (isOnDevice(path)) return true
  logWarning(`downloadTileFile: ${path} is not on the device after its download`)
  void showMessageBar(generalErrorText())
  return false
}
