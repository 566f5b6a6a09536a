import { PlatformError } from '@/platform/errors'
import { folderOf, nameOf } from '@/platform/filePaths'

/** A write in progress, thrown away when its page dies. */
export const unfinished = '.part'
/** A recording in progress: playable at any moment, so it is kept when its page dies. */
export const growing = '.live'

/** Longer than any write of ordinary size; only an export or a recording holds a path for more. */
const patienceMs = 20_000
const retryMs = 20

/** What a file in the private file system can do beyond the DOM types of a page. */
export interface MovableFile extends FileSystemFileHandle {
  /** Renames the file, replacing one that stands there. */
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>
  /** In dedicated workers only. */
  createSyncAccessHandle(): Promise<DirectAccess>
}

export interface DirectAccess {
  write(data: Uint8Array, options: { at: number }): number
  truncate(size: number): void
  getSize(): number
  flush(): void
  close(): void
}

export async function folderHandle(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory()
  for (const name of path.split('/')) if (name) folder = await folder.getDirectoryHandle(name, { create })
  return folder
}

export async function fileHandle(path: string): Promise<MovableFile> {
  const folder = await folderHandle(folderOf(path))
  return (await folder.getFileHandle(nameOf(path))) as MovableFile
}

/** The error of a storage call in terms that callers can act on. */
export function storageError(error: unknown, path: string): PlatformError {
  if (error instanceof PlatformError) return error
  const name = error instanceof Error || error instanceof DOMException ? error.name : ''
  const wrongKind = [
    'invalid-argument',
    `"${path}" is a file where a folder is needed, or the other way round`,
  ] as const
  const known = {
    QuotaExceededError: ['no-space', `There is no space left to store "${path}"`],
    NotFoundError: ['not-found', `There is no "${path}"`],
    TypeMismatchError: wrongKind,
    InvalidModificationError: wrongKind,
    TypeError: ['invalid-argument', `"${path}" is no name that can be stored`],
    NoModificationAllowedError: ['busy', `"${path}" is in use`],
  } as const
  const [code, message] = known[name as keyof typeof known] ?? ['failed', `The storage failed at "${path}"`]
  return new PlatformError(code, message, { cause: error })
}

/**
 * Waits until nobody, in any tab or worker, changes one of these paths or a folder above or below it, and keeps others
 * off until the answered function is called.
 */
export async function holdPaths(paths: string[], waitMs = patienceMs): Promise<() => void> {
  const modes = new Map<string, LockMode>()
  for (const path of paths) {
    for (let folder = folderOf(path); folder; folder = folderOf(folder))
      modes.set(folder, modes.get(folder) ?? 'shared')
    modes.set(path, 'exclusive')
  }
  const releases: (() => void)[] = []
  const release = () => {
    for (const one of releases.reverse()) one()
  }
  const end = Date.now() + waitMs
  // Always in the same order, or two holders could wait for each other.
  for (const name of [...modes.keys()].sort()) {
    let lock = await tryLock(name, modes.get(name)!)
    // Asked again instead of queued: Chromium lets nobody pass behind a queued request that was given up.
    while (!lock && Date.now() < end) {
      await new Promise((resolve) => setTimeout(resolve, retryMs))
      lock = await tryLock(name, modes.get(name)!)
    }
    if (!lock) {
      release()
      throw new PlatformError('busy', `"${name}" is in use`)
    }
    releases.push(lock)
  }
  return release
}

function tryLock(name: string, mode: LockMode): Promise<(() => void) | null> {
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(`files:${name}`, { mode, ifAvailable: true }, (lock) =>
        lock ? new Promise<void>((release) => resolve(release)) : resolve(null),
      )
      .catch(reject)
  })
}
