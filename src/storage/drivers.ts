/*
 * Offers files in four places through one interface: on the device, behind signed addresses, on a
 * read-only content host, and in an object store. `remoteDriverOf` chooses among the three remote
 * ones by the root of a path. Callers hand over storage paths, and each driver turns them into
 * what its place understands. Replies of the hosts are checked by status here, and the object
 * driver adds the person's folder on the way in and takes it off listed paths on the way out.
 */
import { callCloudFunction } from '@/app/cloudFunctions'
import { platform } from '@/app/environment'
import { FileDownloadException, FileOperationException, LoginRequiredException } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { cdnUrlFor, storageRootOf } from '@/app/storage/storageRoot'
import { PlatformError } from '@/platform/errors'
import { mediaTypeOf } from '@/platform/mediaType'
import type { HttpRequest } from '@/platform/platform'
import { downloadAddresses, uploadAddresses } from '@/storage/signedAddresses'
import { type Transferred, transfer } from '@/storage/transfer'

export interface FileInfo {
  size: number
  modified: Date
}

/**
 * A place where files can lie, below storage paths. An absent file has no info, removing it is fine, and an absent
 * folder is empty; everything else that does not work throws.
 */
export interface StorageDriver {
  /** Names the place in the log. */
  readonly name: string
  read(path: string): Promise<Blob>
  info(path: string): Promise<FileInfo | null>
  write(path: string, data: Blob): Promise<void>
  remove(path: string): Promise<void>
  copy(from: string, to: string): Promise<void>
  /** Paths of the files in a folder, or of all below it. */
  list(folder: string, deep: boolean): Promise<string[]>
  /** Paths of the folders in a folder, each with a slash at its end. */
  listFolders(folder: string): Promise<string[]>
  copyFolder(from: string, to: string): Promise<void>
  removeFolder(folder: string): Promise<void>
}

/** The device's own files. */
export const localDriver: StorageDriver = {
  name: 'local',
  read: (path) => platform().files.blob(path),
  async info(path) {
    // A folder counts as no file here, so it has no info either.
    const entry = platform().files.entry(path)
    return entry && !entry.folder ? { size: entry.size, modified: new Date(entry.modifiedMs) } : null
  },
  write: (path, data) => platform().files.write(path, data),
  remove: (path) => platform().files.remove(path),
  copy: (from, to) => platform().files.copy(from, to),
  async list(folder, deep) {
    const entries = platform().files.list(folder, deep)
    return entries.filter((entry) => !entry.folder).map((entry) => entry.path)
  },
  async listFolders(folder) {
    const entries = platform().files.list(folder)
    return entries.filter((entry) => entry.folder).map((entry) => `${entry.path}/`)
  },
  async copyFolder(from, to) {
    // An absent folder counts as empty, so there is nothing to copy and nothing fails.
    if (platform().files.has(from)) await platform().files.copy(from, to)
  },
  removeFolder: (folder) => platform().files.remove(folder),
}

/** Files of one person behind signed addresses. */
export const signedDriver: StorageDriver = {
  name: 'S3',
  async read(path) {
    const [url] = await downloadAddresses().of([path])
    const { status, body } = await counted('get', url!)
    // A refusal comes back as a reply with a status, not as an error. Without this check the
    // host's error text would be kept as the file.
    if (status !== 200) throw new FileDownloadException(`The host answered ${status}`, path)
    return new Blob([body as BlobPart], { type: mediaTypeOf(path) })
  },
  async info(path) {
    const { metadata } = await callCloudFunction('s3_metadata', { paths: [path] })
    const found = metadata[0]
    if (!found) return null
    // The time noted by the device goes first, in milliseconds as text: "1000" is one second after
    // the epoch. If it is no number, the host's own time is used, and if that is no date either,
    // the present moment.
    const own = Number.parseInt(found.local_modified_time, 10)
    const modified = new Date(Number.isNaN(own) ? found.last_modified : own)
    return { size: found.size ?? 0, modified: Number.isNaN(modified.getTime()) ? new Date() : modified }
  },
  write: (path, data) => sendFile(path, data),
  async remove(path) {
    const { success } = await callCloudFunction('s3_delete', { paths: [path] })
    if (!success) throw new FileOperationException('Failed to delete S3 file', path)
    // Both addresses are dropped once the file is gone. After a failed removal they stay, as the
    // file may still be there.
    uploadAddresses().forget(path)
    downloadAddresses().forget(path)
  },
  async copy(from, to) {
    // The cloud function gets both paths, so the content does not travel through the device.
    const { success } = await callCloudFunction('s3_copy', { path_pairs: [{ from_path: from, to_path: to }] })
    if (!success) throw new FileOperationException('Failed to copy S3 file', from)
  },
  list: async (path, recursive) => (await callCloudFunction('s3_list', { path, recursive })).files,
  listFolders: async (path) => (await callCloudFunction('s3_list_folders', { path, recursive: false })).folders,
  async copyFolder(from_path, to_path) {
    await callCloudFunction('s3_copy_directory', { from_path, to_path })
  },
  async removeFolder(path) {
    await callCloudFunction('s3_delete_directory', { path })
  },
}

/** Puts a file behind its signed address. Somebody who waits for it can be told how far it is, and give up. */
export async function sendFile(
  path: string,
  data: Blob,
  watch: Pick<HttpRequest, 'signal' | 'onProgress'> = {},
): Promise<void> {
  const [url] = await uploadAddresses().of([path])
  const headers = { 'content-type': mediaTypeOf(path) || 'application/octet-stream' }
  // `watch` is spread first, so it cannot replace the method, the body or the headers.
  const { status } = await counted('put', url!, { ...watch, method: 'PUT', body: data, headers })
  // Checked before the general case, so that callers can tell a full host from other failures by
  // the code.
  if (status === 507) throw new PlatformError('server-full', `The host has no room for ${path}`)
  if (status < 200 || status > 299) throw new FileOperationException(`The host answered ${status}`, path)
}

/** Tells how transfers go that needed more than one try. */
async function counted(op: 'get' | 'put', url: string, request?: HttpRequest): Promise<Transferred> {
  try {
    const reply = await transfer(url, request)
    // Two retries and then a 200 are logged as recovered 1 with attempts 2; if the last answer is
    // a 503, recovered is 0. Without retries nothing is logged.
    const recovered = reply.status < 400 ? 1 : 0
    if (reply.retries) logAnalyticsEvent('s3_xfer_fail', { recovered, attempts: reply.retries, op })
    return reply
  } catch (error) {
    // An error brings no reply and so no count of retries, which is why the number here is fixed.
    // The error itself goes on to the caller.
    logAnalyticsEvent('s3_xfer_fail', { recovered: 0, attempts: 3, op })
    throw error
  }
}

/** Files that the content host has for everybody. Nobody but their makers changes them. */
export const contentDriver: StorageDriver = {
  name: 'content host',
  async read(path) {
    // Goes to `transfer` directly, so retries at the content host are not logged as those of the
    // signed addresses are.
    const { status, body } = await transfer(cdnUrlFor(path))
    if (status !== 200) throw new FileDownloadException(`The content host answered ${status}`, path)
    return new Blob([body as BlobPart], { type: mediaTypeOf(path) })
  },
  async info(path) {
    // HEAD brings size and time without the content.
    const { status, headers } = await transfer(cdnUrlFor(path), { method: 'HEAD' })
    // Has to precede the general check, since a missing file is an answer here and no failure.
    if (status === 404) return null
    if (status !== 200) throw new FileOperationException(`The content host answered ${status}`, path)
    const modified = new Date(headers.get('last-modified') ?? Date.now())
    // A missing or unreadable length becomes 0, because NaN is falsy.
    return { size: Number.parseInt(headers.get('content-length') ?? '0', 10) || 0, modified }
  },
  write: (path) => readOnly('Write', path),
  remove: (path) => readOnly('Delete', path),
  copy: (from) => readOnly('Copy', from),
  list: (folder) => readOnly('Directory', folder),
  listFolders: (folder) => readOnly('Directory', folder),
  copyFolder: (from) => readOnly('Directory', from),
  removeFolder: (folder) => readOnly('Directory', folder),
}

/**
 * Rejects instead of throwing, so that a caller's `catch` on the promise sees it. A promise of
 * `never` fits the result type of each method that uses it.
 */
const readOnly = (operation: string, path: string): Promise<never> =>
  Promise.reject(new PlatformError('unsupported', `${operation} operations: the content host is read-only (${path})`))

/** Paths below no root, and below roots that say so: an object store with a folder for each person. */
export const objectDriver: StorageDriver = {
  name: 'Firebase',
  read: async (path) => objects().get(ownObjectPath(path)),
  async info(path) {
    const found = await orNull(objects().info(ownObjectPath(path)))
    // For an absent object this gives NaN, and the next line then returns the null from `found`.
    const own = Number.parseInt(found?.custom.localModifiedTime ?? '', 10)
    return found && { size: found.size, modified: Number.isNaN(own) ? found.updatedAt : new Date(own) }
  },
  // The time is stored beside the data because `info` prefers it to the time the store keeps.
  write: async (path, data) => objects().put(ownObjectPath(path), data, { localModifiedTime: String(Date.now()) }),
  async remove(path) {
    // A file that is already gone counts as removed; other errors still reach the caller.
    await orNull(objects().remove(ownObjectPath(path)))
  },
  async copy(from, to) {
    // The content travels through the device here. The custom fields go along, so the copy keeps
    // the local time of its source.
    const [data, info] = await Promise.all([objects().get(ownObjectPath(from)), objects().info(ownObjectPath(from))])
    await objects().put(ownObjectPath(to), data, info.custom)
  },
  async list(folder, deep) {
    const { items, folders } = await objects().list(ownObjectPath(folder))
    // The store names folders by their full object path. That can be passed on as it is, since
    // `ownObjectPath` does not add the person's folder twice.
    const below = deep ? await Promise.all(folders.map((one) => objectDriver.list(one, true))) : []
    return [...items.map(storagePathOf), ...below.flat()]
  },
  async listFolders(folder) {
    const { folders } = await objects().list(ownObjectPath(folder))
    return folders.map((one) => `${storagePathOf(one)}/`)
  },
  // From "a/" to "b/", the file "a/x/y.png" goes to "b/x/y.png". Both folders need the same
  // ending, with or without a slash, and `from` must not contain the person's folder, which listed
  // paths lack.
  copyFolder: (from, to) => forEachBelow(from, (path) => objectDriver.copy(path, to + path.slice(from.length))),
  removeFolder: (folder) => forEachBelow(folder, (path) => objectDriver.remove(path)),
}

/** One file that cannot be dealt with does not keep the others from it. */
async function forEachBelow(folder: string, act: (path: string) => Promise<void>): Promise<void> {
  // The whole list is there before the first file is touched, and the files are handled one after
  // the other. A failure of the listing itself is not caught and ends the work.
  for (const path of await objectDriver.list(folder, true))
    await act(path).catch((error) => logError(`Error in folder ${folder} at ${path}`, error))
}

const objects = () => platform().cloud.objects

/**
 * Asks for the person at each call, so a change of account changes the folder at once. With nobody
 * signed in it throws before the store is asked.
 */
const ownFolder = (): string => {
  const uid = platform().cloud.auth.user.value?.uid
  if (!uid) throw new LoginRequiredException()
  return `users/${uid}/`
}
/**
 * For the person u1, both "a/b/" and "users/u1/a/b" become "users/u1/a/b".
 */
const ownObjectPath = (path: string): string =>
  (path.startsWith(ownFolder()) ? path : ownFolder() + path).replace(/\/$/, '')
/**
 * The way back: "users/u1/a/b" becomes "a/b", and a name outside the person's folder stays as it
 * is.
 */
const storagePathOf = (object: string): string =>
  object.startsWith(ownFolder()) ? object.slice(ownFolder().length) : object

const orNull = <T>(work: Promise<T>): Promise<T | null> =>
  work.catch((error) => {
    // Nothing but a missing object turns into null. A lost connection must not look like an absent
    // file.
    if (error instanceof PlatformError && error.code === 'not-found') return null
    throw error
  })

/** Where the copy of a path lies that is not the device's. */
export function remoteDriverOf(path: string): StorageDriver {
  const backend = storageRootOf(path)?.backend
  // A path without a root has no backend and so falls to the object store, as does a backend other
  // than the two named here.
  return backend === 'customDomain' ? contentDriver : backend === 's3' ? signedDriver : objectDriver
}
