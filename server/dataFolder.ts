import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import Libsql from 'libsql'

/** A server that was told to stop may still be ending. */
const waitMs = 2000

/**
 * Takes the folder for this process: two servers would run the same jobs and delete each other's files. The system lets
 * go of the lock when the process ends, however it ends, so none is ever left behind. Answers what gives it back.
 */
export function lockFolder(folder: string): () => void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const lock = new Libsql(join(folder, 'lock.db'))
  try {
    lock.exec(`PRAGMA busy_timeout = ${waitMs}; PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE`)
  } catch (error) {
    lock.close()
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error
    throw new Error(`Another Tavimo uses the folder ${folder}: stop it first, or set TAVIMO_DATA to another folder`)
  }
  return () => lock.close()
}

/** Makes the names in a folder survive a power cut: flushing a file keeps its bytes, not its name. */
export async function flushFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return // it opens no folders
  const handle = await open(folder, 'r')
  await handle.sync().finally(() => handle.close())
}

/** Many callers share one flush: each waits for the first that begins after it has asked. */
export function sharedFlush(flush: () => Promise<void>): () => Promise<void> {
  let last: Promise<void> = Promise.resolve()
  let next: Promise<void> | null = null
  return () => {
    next ??= last = last
      .catch(() => {})
      .then(() => {
        next = null
        return flush()
      })
    return next
  }
}

/** The same for what is made at the start, before anything else goes on. */
export function flushFolderNow(folder: string): void {
  if (process.platform === 'win32') return
  const handle = openSync(folder, 'r')
  fsyncSync(handle)
  closeSync(handle)
}

/** The file is there whole or not at all, also after a power cut. */
export function writeWhole(file: string, content: Uint8Array): void {
  const unfinished = `${file}.new`
  const handle = openSync(unfinished, 'w', 0o600)
  writeFileSync(handle, content)
  fsyncSync(handle)
  closeSync(handle)
  renameSync(unfinished, file)
  flushFolderNow(dirname(file))
}
