/*
 * Lets the app sign, copy, list and delete files by paths that it names itself. Each path is first
 * cleaned and held to the open folders, then put below the caller's uid, so one account cannot
 * name another's files. Single files and whole folders go through separate keys, and listings cut
 * the owner's part off again before they answer.
 */
import type { Body } from '@server/accounts/accounts'
import type { Caller } from '@server/accounts/tokens'
import type { SignedAddresses } from '@server/files/addresses'
import type { FileStore } from '@server/files/fileStore'
import { userFolder, userPath } from '@server/files/paths'
import { PlatformError } from '@/platform/errors'

const mostPaths = 1000
const longestSeconds = 604_800

/**
 * Joins without checking; key and folderKey clean the path before it gets here.
 */
export const blobPath = (uid: string, path: string) => `blobs/${uid}/${path}`

/** What the app may do with its own files; every path lies in the caller's folder. */
export function storageFunctions(
  files: Pick<FileStore, 'get' | 'below' | 'copy' | 'copyFolder' | 'remove' | 'removeFolder' | 'requireRoom'>,
  addresses: Pick<SignedAddresses, 'make'>,
): Record<string, (caller: Caller, body: Body) => unknown> {
  const key = ({ uid }: Caller, path: unknown) => blobPath(uid, userPath(path))
  // The closing slash that userFolder adds keeps "remote/a" from also meaning "remote/ab".
  const folderKey = ({ uid }: Caller, path: unknown) => blobPath(uid, userFolder(path))
  const listed = (caller: Caller, path: unknown) => {
    const owner = blobPath(caller.uid, '')
    const folder = folderKey(caller, path)
    return files
      .below(folder)
      .map((file) => ({ path: file.path.slice(owner.length), within: file.path.slice(folder.length) }))
  }
  const sizeOf = (found: { size: number }[]) => found.reduce((sum, { size }) => sum + size, 0)
  const sign = (op: 'put' | 'get') => (caller: Caller, body: Body) => {
    const seconds = typeof body.expiry_seconds === 'number' ? body.expiry_seconds : 0
    // Written as a negated range so that NaN is refused too; a missing or non-numeric value has
    // become 0 and fails as well.
    if (!(seconds > 0 && seconds <= longestSeconds))
      throw new PlatformError('invalid-argument', '"expiry_seconds" has to be between 1 and a week')
    return { urls: listOf(body.paths).map((path) => addresses.make(op, caller.uid, userPath(path), seconds)) }
  }

  return {
    s3_upload_url: sign('put'),
    s3_download_url: sign('get'),
    s3_copy(caller, body) {
      const pairs = listOf(body.path_pairs).map((pair) => {
        const { from_path, to_path } = (pair ?? {}) as Body
        return { from: key(caller, from_path), to: key(caller, to_path) }
      })
      // Missing sources drop out, so a shorter list means that at least one is absent, and then
      // nothing is copied.
      const found = pairs.flatMap(({ from }) => files.get(from) ?? [])
      if (found.length < pairs.length) return { success: false }
      // Room is asked for the whole set before the first copy; a source named in two pairs counts
      // twice.
      files.requireRoom(caller.uid, found.length, sizeOf(found))
      for (const { from, to } of pairs) files.copy(from, to)
      return { success: true }
    },
    s3_delete(caller, body) {
      // All paths are checked before the first file goes, so one bad path deletes nothing.
      for (const path of listOf(body.paths).map((one) => key(caller, one))) files.remove(path)
      return { success: true }
    },
    s3_exists: (caller, body) => ({
      exists: listOf(body.paths).map((path) => files.get(key(caller, path)) !== undefined),
    }),
    s3_metadata: (caller, body) => ({
      metadata: listOf(body.paths).map((path) => {
        const file = files.get(key(caller, path))
        // A null keeps the place of a missing file, so answers line up with the paths asked for.
        if (!file) return null
        return {
          size: file.size,
          local_modified_time: String(file.written_ms),
          last_modified: new Date(file.written_ms).toISOString(),
        }
      }),
    }),
    s3_list: (caller, { path, recursive }) => ({
      files: listed(caller, path)
        .filter(({ within }) => recursive === true || !within.includes('/'))
        .map((one) => one.path),
    }),
    s3_list_folders(caller, { path, recursive }) {
      // Folders are worked out from the files below them. For "remote/" and a file
      // "remote/a/b/c.png" the parts are "a" and "b": this gives "remote/a/", and with recursive
      // also "remote/a/b/". The set then drops those that several files share.
      const folders = listed(caller, path).flatMap((one) => {
        const parts = one.within.split('/').slice(0, -1)
        const root = one.path.slice(0, one.path.length - one.within.length)
        const depth = recursive === true ? parts.length : Math.min(1, parts.length)
        return Array.from({ length: depth }, (_, index) => `${root}${parts.slice(0, index + 1).join('/')}/`)
      })
      return { folders: [...new Set(folders)].sort() }
    },
    s3_copy_directory(caller, { from_path, to_path }) {
      const from = folderKey(caller, from_path)
      const to = folderKey(caller, to_path)
      const found = files.below(from)
      files.requireRoom(caller.uid, found.length, sizeOf(found))
      return { copied_count: files.copyFolder(from, to) }
    },
    s3_delete_directory: (caller, { path }) => ({ deleted_count: files.removeFolder(folderKey(caller, path)) }),
  }
}

/**
 * Checks only the list and its length; the entries are judged one by one as they become paths.
 */
function listOf(value: unknown): unknown[] {
  if (!Array.isArray(value) || value.length > mostPaths)
    throw new PlatformError('invalid-argument', `A list of at most ${mostPaths} entries is needed`)
  return value
}
