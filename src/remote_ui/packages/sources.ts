import { platform, service } from '@/app/environment'
import { addStorageRoots, cdnUrlFor, hasOwnContentHost } from '@/app/storage/storageRoot'

const hour = 3_600_000
/** Where published copies lie on the content host, and below the same path on the device. */
const publishedFolder = 'remote_ui/'
export const bundledFolder = 'assets/rfw/'

/** A place that holds copies of packages. The places differ only in how they find and read a file. */
export interface PackageSource {
  /** The folder of a package's files. */
  folder(key: string): string
  /** The text of a file; nothing when there is none. */
  read(path: string): Promise<string | null>
}

export class OfflineError extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'RfwOfflineException'
  }
}

const decode = (bytes: Uint8Array): string => new TextDecoder('utf-8', { fatal: true }).decode(bytes)

export const bundledSource: PackageSource = {
  folder: () => bundledFolder,
  async read(path) {
    const { files } = platform()
    return files.bundled(path) ? decode(await files.read(path)) : null
  },
}

/** The copies kept from earlier pulls. Reading them never asks the network. */
export const savedSource: PackageSource = {
  folder: (key) => `${publishedFolder}${key}/`,
  async read(path) {
    const { files } = platform()
    return files.has(path) ? decode(await files.read(path)) : null
  },
}

/** Whether a saved file was pulled so recently that the content host need not be asked. */
export function isFresh(path: string): boolean {
  const entry = platform().files.entry(path)
  return entry !== null && Date.now() - entry.modifiedMs < hour
}

/** Tells the storage layer who serves the published files, for the media that layouts name. */
export const registerPublishedFiles = (): void =>
  addStorageRoots([{ prefix: publishedFolder, syncDelay: hour, shared: true, backend: 'customDomain', validate: true }])

/** Whether anything can be published at all: not where the backend serves only what is bundled. */
export const publishing = service(() => ({ possible: hasOwnContentHost }))

/** A published file as the content host has it now; nothing when it is not there. */
async function download(path: string): Promise<Uint8Array | null> {
  if (!publishing().possible) return null
  const { status, body } = await platform().http(cdnUrlFor(path))
  if (status !== 200 && status !== 404) throw new Error(`The content host answered ${status} for ${path}`)
  return status === 200 ? body : null
}

/** When the texts of a package cannot be had just now, those of the last time still do. */
async function savedTexts(path: string, error: unknown): Promise<Uint8Array> {
  const { files } = platform()
  if (path.endsWith('.copy.json') && files.has(path)) return files.read(path)
  throw error
}

/** A published file that stands alone: from the device while that copy is recent or nothing newer can be had. */
export async function readPublishedText(path: string): Promise<string> {
  const { files } = platform()
  if (!isFresh(path)) {
    try {
      const bytes = await download(path)
      if (bytes) await files.write(path, bytes)
    } catch (error) {
      if (!files.has(path)) throw error
    }
  }
  if (!files.has(path)) throw new Error(`${path} is not published`)
  return decode(await files.read(path))
}

/**
 * The content host. What was read replaces the saved copy only when the caller has found it good and calls `keep`: a
 * broken or half-loaded copy never costs a person the last good one.
 */
export class PublishedSource implements PackageSource {
  readonly #read = new Map<string, Uint8Array>()

  folder(key: string): string {
    return savedSource.folder(key)
  }

  async read(path: string): Promise<string | null> {
    const bytes = await download(path).catch((error) => savedTexts(path, error))
    if (!bytes) return null
    const text = decode(bytes)
    this.#read.set(path, bytes)
    return text
  }

  async keep(key: string): Promise<void> {
    const { files } = platform()
    // Manifests last: they are what makes a copy count as fresh.
    const read = [...this.#read].sort(
      ([one], [other]) => Number(one.endsWith('.json')) - Number(other.endsWith('.json')),
    )
    for (const [path, body] of read) await files.write(path, body)
    for (const { path } of files.list(this.folder(key)))
      if (/\.(json|rfwtxt)$/.test(path) && !this.#read.has(path)) await files.remove(path)
  }
}
