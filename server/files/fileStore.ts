import { createWriteStream, mkdirSync } from 'node:fs'
import { open, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Database } from '@server/database'
import { flushFolder } from '@server/dataFolder'
import { randomId } from '@server/ids'
import type { Settings } from '@server/settings'
import { PlatformError } from '@/platform/errors'

export interface StoredFile {
  path: string
  /** Names the bytes. They never change; new content gets a new name. */
  blob: string
  size: number
  type: string
  written_ms: number
  /** When the app changed its own copy, in milliseconds, as the app told it. */
  local_ms: string | null
  expires_ms: number | null
}

export interface Bytes {
  blob: string
  size: number
}

const leftoverMs = 3_600_000
/** Even one without bytes costs a row, and a list of them an answer. */
const mostFiles = 100_000

/**
 * The files of all users: a table of paths, and beside it the bytes in files that are written once. So a path never
 * reaches the disk, a copy costs a row, and bytes that a job reads stay as they are while the path gets new ones.
 */
export class FileStore {
  readonly #database: Database
  readonly #folder: string
  readonly #arriving: string
  readonly #largestStorage: number

  constructor(database: Database, { dataFolder, largestStorage }: Pick<Settings, 'dataFolder' | 'largestStorage'>) {
    this.#database = database
    this.#largestStorage = largestStorage
    this.#folder = join(dataFolder, 'blobs')
    this.#arriving = join(dataFolder, 'arriving')
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    mkdirSync(this.#arriving, { recursive: true, mode: 0o700 })
  }

  get(path: string): StoredFile | undefined {
    return this.#database.get<StoredFile>('SELECT * FROM files WHERE path = ?', path)
  }

  /** Everything below a folder, which ends in a slash; by path. */
  below(folder: string): StoredFile[] {
    return this.#database.all<StoredFile>(
      'SELECT * FROM files WHERE path >= ? AND path < ? ORDER BY path',
      ...rangeOf(folder),
    )
  }

  /** Throws when an account has no room for this much more. */
  requireRoom(uid: string, files: number, bytes: number): void {
    const held = { files, bytes }
    for (const folder of [`blobs/${uid}/`, `objects/users/${uid}/`]) {
      const found = this.#database.get<{ files: number; bytes: number }>(
        'SELECT count(*) AS files, total(size) AS bytes FROM files WHERE path >= ? AND path < ?',
        ...rangeOf(folder),
      )!
      held.files += found.files
      held.bytes += found.bytes
    }
    if (held.files > mostFiles || held.bytes > this.#largestStorage)
      throw new PlatformError('resource-exhausted', 'The storage of this account is full: delete something first')
  }

  diskPath(blob: string): string {
    return join(this.#folder, blob.slice(0, 2), blob)
  }

  /** Takes the bytes in. They belong to nobody until `put` names them; unnamed ones go at the next start. */
  async receive(stream: Readable, largest: number): Promise<Bytes> {
    const file = join(this.#arriving, randomId())
    let size = 0
    stream.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size > largest) stream.destroy(new PlatformError('resource-exhausted', 'This file is too large'))
    })
    try {
      await pipeline(stream, createWriteStream(file, { flags: 'wx', mode: 0o600 }))
      return await this.adopt(file)
    } catch (error) {
      await rm(file, { force: true })
      throw error
    }
  }

  /** Moves a finished file into the store. */
  async adopt(file: string): Promise<Bytes> {
    const handle = await open(file, 'r+')
    await handle.sync()
    const { size } = await handle.stat()
    await handle.close()
    const blob = randomId(24)
    const group = join(this.#folder, blob.slice(0, 2))
    mkdirSync(group, { recursive: true, mode: 0o700 })
    await rename(file, this.diskPath(blob))
    await flushFolder(group)
    await flushFolder(this.#folder)
    return { blob, size }
  }

  put(
    path: string,
    { blob, size }: Bytes,
    about: { type: string; localMs?: string | null; expiresMs?: number | null },
  ): void {
    this.#database.transact(() => {
      const before = this.get(path)
      this.#database.run(
        `INSERT OR REPLACE INTO files (path, blob, size, type, written_ms, local_ms, expires_ms)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        path,
        blob,
        size,
        about.type,
        Date.now(),
        about.localMs ?? null,
        about.expiresMs ?? null,
      )
      if (before) this.release(before.blob)
    })
  }

  /** False when there is nothing to copy. */
  copy(from: string, to: string): boolean {
    const file = this.get(from)
    if (file) this.put(to, file, { type: file.type, localMs: file.local_ms })
    return file !== undefined
  }

  remove(path: string): void {
    this.#database.transact(() => {
      const file = this.get(path)
      this.#database.run('DELETE FROM files WHERE path = ?', path)
      if (file) this.release(file.blob)
    })
  }

  /** Deletes the bytes once nothing names them any more. */
  release(blob: string): void {
    if (this.#isNamed(blob)) return
    this.#database.afterCommit(() => {
      if (!this.#isNamed(blob)) void rm(this.diskPath(blob), { force: true })
    })
  }

  removeExpired(): void {
    for (const { path } of this.#database.all<StoredFile>(
      'SELECT path FROM files WHERE expires_ms IS NOT NULL AND expires_ms < ?',
      Date.now(),
    ))
      this.remove(path)
  }

  /**
   * Deletes what a killed process left: half uploads, and bytes that never got a name. Bytes that are older than every
   * account had their names in another database: whoever lost that one and brings it back finds them all.
   */
  async removeLeftovers(): Promise<void> {
    const isLeftover = async (file: string, sinceMs = 0) => {
      const { mtimeMs } = await stat(file)
      return mtimeMs >= sinceMs && mtimeMs < Date.now() - leftoverMs
    }
    for (const name of await readdir(this.#arriving)) {
      const file = join(this.#arriving, name)
      if (await isLeftover(file)) await rm(file, { force: true })
    }
    const first = this.#database.get<{ ms: number | null }>('SELECT min(created_ms) AS ms FROM accounts')
    const sinceMs = first?.ms ?? Number.POSITIVE_INFINITY
    for (const group of await readdir(this.#folder)) {
      for (const blob of await readdir(join(this.#folder, group))) {
        const file = this.diskPath(blob)
        if (!this.#isNamed(blob) && (await isLeftover(file, sinceMs))) await rm(file, { force: true })
      }
    }
  }

  #isNamed(blob: string): boolean {
    return (
      this.#database.get(
        'SELECT 1 FROM files WHERE blob = ? UNION ALL SELECT 1 FROM job_inputs WHERE blob = ?',
        blob,
        blob,
      ) !== undefined
    )
  }
}

/** The paths below a folder: up to the character after its slash. */
const rangeOf = (folder: string): [from: string, to: string] => [folder, `${folder.slice(0, -1)}0`]
