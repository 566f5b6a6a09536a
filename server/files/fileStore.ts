import { closeSync, fstatSync, fsync, mkdirSync, openSync, renameSync, statfsSync, writev } from 'node:fs'
import { mkdir, readdir, rm, stat, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import type { Database } from '@server/database'
import { flushFolder, sharedFlush } from '@server/dataFolder'
import { SharedRoom } from '@server/files/sharedRoom'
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
/** Even one without bytes costs a row, and all of them can be listed, copied or deleted at once. */
const mostFiles = 20_000
/** Without a setting, one account fills no more of the disk. */
const largestShare = 0.25
/** An upload looks at the disk again after so many bytes: others may come in beside it. */
const lookAgainBytes = 33_554_432
/** Small pieces cost more turns than their bytes. */
const writtenAtOnce = 524_288
/** So many new files come into one folder of the store before the next one has its turn. */
const filesInTurn = 500

// What moves bytes has threads of its own. A name is changed sooner than another thread is woken for it.
const flushFile = promisify(fsync)
const writePieces = promisify(writev)

/** A folder of the store. What comes into it at the same time shares the flush that keeps the names. */
interface Group {
  /** The first letters of its files. */
  name: string
  files: number
  made: Promise<unknown>
  flush(): Promise<void>
}

/**
 * The files of all users: a table of paths, and beside it the bytes in files that are written once. So a path never
 * reaches the disk, a copy costs a row, and bytes that a job reads stay as they are while the path gets new ones.
 */
export class FileStore {
  readonly #database: Database
  readonly #folder: string
  readonly #arriving: string
  readonly #largestStorage: number
  readonly #sharedRoom: SharedRoom
  readonly #keptFree: number
  #group: Group | undefined
  #removing: Promise<void> = Promise.resolve()

  constructor(
    database: Database,
    { dataFolder, largestStorage, keptFree }: Pick<Settings, 'dataFolder' | 'largestStorage' | 'keptFree'>,
  ) {
    this.#database = database
    const { blocks, bsize } = statfsSync(dataFolder)
    this.#largestStorage = largestStorage ?? blocks * bsize * largestShare
    this.#sharedRoom = new SharedRoom(database, this.#largestStorage)
    this.#keptFree = keptFree
    this.#folder = join(dataFolder, 'blobs')
    this.#arriving = join(dataFolder, 'arriving')
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    mkdirSync(this.#arriving, { recursive: true, mode: 0o700 })
  }

  get(path: string): StoredFile | undefined {
    return this.#database.get<StoredFile>('SELECT * FROM files WHERE path = ?', path)
  }

  /** Everything below a folder, which ends in a slash; by path. */
  below(folder: string): Pick<StoredFile, 'path' | 'size'>[] {
    return this.#database.all(
      'SELECT path, size FROM files WHERE path >= ? AND path < ? ORDER BY path',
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
      throw new PlatformError('server-full', 'The storage of this account is full: delete something first')
    if (!this.#sharedRoom.takes(uid, bytes))
      throw new PlatformError('server-full', 'The storage of this network is full: confirm your e-mail address')
  }

  /** The database and the results of running jobs need what uploads leave. */
  #requireDisk(bytes: number): void {
    const { bavail, bsize } = statfsSync(this.#folder)
    if (bavail * bsize - bytes < this.#keptFree)
      throw new PlatformError('server-full', 'This server has no room left for files')
  }

  diskPath(blob: string): string {
    return join(this.#folder, blob.slice(0, 2), blob)
  }

  /**
   * Takes the bytes in, of which so many are announced. They belong to nobody until `put` names them; unnamed ones go at
   * the next start.
   */
  async receive(stream: Readable, largest: number, announced = 0): Promise<Bytes> {
    this.#requireDisk(announced)
    const file = join(this.#arriving, randomId())
    try {
      const size = await withFile(file, 'wx', (handle) => this.#write(stream, handle, largest))
      return { blob: await this.#keep(file), size }
    } catch (error) {
      await rm(file, { force: true })
      throw error
    }
  }

  async #write(stream: Readable, handle: number, largest: number): Promise<number> {
    let [size, written, looked] = [0, 0, 0]
    let waiting: Buffer[] = []
    const write = async () => {
      await writeAll(handle, waiting)
      waiting = []
      written = size
    }
    // Whoever sends too much is still told so.
    for await (const chunk of stream.iterator({ destroyOnReturn: false })) {
      size += chunk.length
      if (size > largest) throw new PlatformError('resource-exhausted', 'This file is too large')
      if (size - looked > lookAgainBytes) {
        looked = size
        this.#requireDisk(0)
      }
      waiting.push(chunk)
      if (size - written > writtenAtOnce) await write()
    }
    await write()
    await flushFile(handle)
    return size
  }

  /** Moves a finished file into the store. */
  async adopt(file: string): Promise<Bytes> {
    const size = await withFile(file, 'r+', async (handle) => {
      await flushFile(handle)
      return fstatSync(handle).size
    })
    return { blob: await this.#keep(file), size }
  }

  async #keep(file: string): Promise<string> {
    if (!this.#group || this.#group.files >= filesInTurn) this.#group = this.#newGroup()
    const group = this.#group
    group.files++
    await group.made
    const blob = group.name + randomId(22)
    renameSync(file, this.diskPath(blob))
    await group.flush()
    return blob
  }

  #newGroup(): Group {
    const name = randomId(2)
    const folder = join(this.#folder, name)
    const make = async () => {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await flushFolder(this.#folder)
    }
    const group: Group = { name, files: 0, made: make(), flush: sharedFlush(() => flushFolder(folder)) }
    group.made.catch(() => {
      if (this.#group === group) this.#group = undefined
    })
    return group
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

  /** Everything below one folder comes to lie below another one, too. Answers how many files that are. */
  copyFolder(from: string, to: string): number {
    if (to.startsWith(from) || from.startsWith(to))
      throw new PlatformError('invalid-argument', 'A folder cannot be copied into itself')
    return this.#database.transact(() => {
      const replaced = this.#database.all<{ blob: string }>(
        `SELECT old.blob FROM files AS new JOIN files AS old ON old.path = ? || substr(new.path, ?)
         WHERE new.path >= ? AND new.path < ?`,
        to,
        from.length + 1,
        ...rangeOf(from),
      )
      const copied = this.#database.run(
        `INSERT OR REPLACE INTO files (path, blob, size, type, written_ms, local_ms)
         SELECT ? || substr(path, ?), blob, size, type, ?, local_ms FROM files WHERE path >= ? AND path < ?`,
        to,
        from.length + 1,
        Date.now(),
        ...rangeOf(from),
      )
      this.release(...replaced.map(({ blob }) => blob))
      return copied
    })
  }

  remove(path: string): void {
    this.#removeWhere('path = ?', path)
  }

  removeFolder(folder: string): number {
    return this.#removeWhere('path >= ? AND path < ?', ...rangeOf(folder))
  }

  removeExpired(): void {
    this.#removeWhere('expires_ms IS NOT NULL AND expires_ms < ?', Date.now())
  }

  #removeWhere(condition: string, ...parameters: (string | number)[]): number {
    return this.#database.transact(() => {
      const found = this.#database.all<{ blob: string }>(`SELECT blob FROM files WHERE ${condition}`, ...parameters)
      this.#database.run(`DELETE FROM files WHERE ${condition}`, ...parameters)
      this.release(...found.map(({ blob }) => blob))
      return found.length
    })
  }

  /** Deletes the bytes that nothing names any more, one after the other: others read files meanwhile. */
  release(...blobs: string[]): void {
    if (!blobs.length) return
    this.#database.afterCommit(() => {
      const unnamed = this.#database.all<{ blob: string }>(
        `SELECT value AS blob FROM json_each(?) WHERE NOT EXISTS (SELECT 1 FROM files WHERE blob = value)
         AND NOT EXISTS (SELECT 1 FROM job_inputs WHERE blob = value)`,
        JSON.stringify(blobs),
      )
      this.#removing = this.#removing.then(async () => {
        for (const { blob } of unnamed)
          await unlink(this.diskPath(blob)).catch((error) => {
            if (error.code !== 'ENOENT') console.error('Bytes that nobody needs could not be deleted', error)
          })
      })
    })
  }

  /**
   * Deletes what a killed process left: half uploads, and bytes that never got a name. Bytes that are older than every
   * account had their names in another database: whoever lost that one and brings it back finds them all.
   */
  async removeLeftovers(): Promise<void> {
    const isLeftover = async (file: string, sinceMs = 0) => {
      // An upload may have ended meanwhile, or a job.
      const { mtimeMs } = await stat(file).catch(() => ({ mtimeMs: Number.NaN }))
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

async function withFile<T>(file: string, flags: string, use: (handle: number) => Promise<T>): Promise<T> {
  const handle = openSync(file, flags, 0o600)
  try {
    return await use(handle)
  } finally {
    closeSync(handle)
  }
}

/** The system may take only a part of the pieces at once. */
async function writeAll(file: number, pieces: readonly Buffer[]): Promise<void> {
  if (!pieces.length) return
  let { bytesWritten: taken } = await writePieces(file, pieces)
  const left = pieces.flatMap((piece) => {
    const rest = piece.subarray(Math.min(taken, piece.length))
    taken -= piece.length - rest.length
    return rest.length ? rest : []
  })
  await writeAll(file, left)
}

/** The paths below a folder: up to the character after its slash. */
const rangeOf = (folder: string): [from: string, to: string] => [folder, `${folder.slice(0, -1)}0`]
