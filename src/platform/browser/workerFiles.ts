// The app's files for code that runs in a dedicated worker. The page does not see by itself what is written here: a
// reply names the written paths, and the page's client passes them to `files.refresh` before its promise resolves.

import {
  type DirectAccess,
  fileHandle,
  folderHandle,
  growing,
  holdPaths,
  type MovableFile,
  storageError,
  unfinished,
} from '@/platform/browser/storage'
import { folderOf, nameOf, storagePath, trimPath } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'

/** A file that takes its name only when it is finished; until then an older one of that name stays as it is. */
export interface FileWriter {
  /** Writes at `position`, else behind the last byte written. */
  write(data: Uint8Array, position?: number): void
  /** Fails when there is no room for so many bytes. Browsers tell the free space only roughly, but make no file longer. */
  checkRoom(bytes: number): void
  finish(): Promise<Entry>
  discard(): Promise<void>
}

/** The file at `path`, read when its bytes are asked for. Content that came with the app is not in here: fetch it. */
export async function readFile(path: string): Promise<File> {
  try {
    return await (await fileHandle(trimPath(path))).getFile()
  } catch (error) {
    throw storageError(error, path)
  }
}

export async function writeFile(path: string, data: string | Uint8Array | Blob): Promise<Entry> {
  const file = await createFile(path)
  try {
    if (data instanceof Blob) for await (const part of data.stream()) file.write(part)
    else file.write(typeof data === 'string' ? new TextEncoder().encode(data) : data)
  } catch (error) {
    await file.discard()
    throw storageError(error, path)
  }
  return file.finish()
}

/** Opens a file to write it bit by bit. `keep`: what was written survives the death of the page. */
export async function createFile(path: string, { keep = false } = {}): Promise<FileWriter> {
  const own = storagePath(path)
  const name = nameOf(own)
  const temporary = name + (keep ? growing : unfinished)
  const release = await holdPaths([own])
  let folder: FileSystemDirectoryHandle
  let handle: MovableFile
  let access: DirectAccess | undefined
  let end = 0

  const discard = async () => {
    access?.close()
    await folder?.removeEntry(temporary).catch(() => {})
    release()
  }
  try {
    folder = await folderHandle(folderOf(own), true)
    handle = (await folder.getFileHandle(temporary, { create: true })) as MovableFile
    access = await handle.createSyncAccessHandle()
    access.truncate(0)
  } catch (error) {
    await discard()
    throw storageError(error, own)
  }
  return {
    write(data, position = end) {
      try {
        for (let done = 0; done < data.length; ) {
          const rest = data.subarray(done)
          const written = access!.write(rest, { at: position + done })
          // Chromium answers a full disk with a number far above what it was given.
          if (!written || written > rest.length) throw new DOMException('Nothing more fits', 'QuotaExceededError')
          done += written
        }
      } catch (error) {
        throw storageError(error, own)
      }
      end = Math.max(end, position + data.length)
    },
    checkRoom(bytes) {
      try {
        access!.truncate(bytes)
        // Chromium refuses without a word.
        const fits = access!.getSize() >= bytes
        access!.truncate(end)
        if (!fits) throw new DOMException(`${bytes} bytes do not fit`, 'QuotaExceededError')
      } catch (error) {
        throw storageError(error, own)
      }
    },
    async finish() {
      try {
        access!.flush()
        access!.close()
        await handle.move(folder, name)
        const { size, lastModified } = await handle.getFile()
        release()
        return { path: own, folder: false, size, modifiedMs: lastModified }
      } catch (error) {
        await discard()
        throw storageError(error, own)
      }
    },
    discard,
  }
}
