import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { Notifier } from '@/platform/notifier'
import { oneTabAtATime } from '@/platform/oneTabAtATime'
import { readJsonFile } from '@/storage/storedFiles'

interface JsonFormat<T> {
  /** The value while the file does not exist yet. */
  empty: T
  /** Throws for a file that is not what it should be. */
  read(json: unknown): T
  /** What holds in place of a damaged file, which is kept beside the new one. */
  recover(): T
  print(value: T): string
}

/**
 * One JSON file as a value in memory: read once, rewritten whole at every change. A change that cannot be written never
 * happened, and one that another tab made is read before the next.
 */
export class JsonStore<T> {
  /** Tells that the value is another one now. */
  readonly changes = new Notifier()
  #loading: Promise<T> | null = null
  #writing = false
  readonly #updates = new FutureStreamer()

  constructor(
    readonly path: string,
    private readonly format: JsonFormat<T>,
  ) {
    platform().files.changes.listen((changes) => {
      if (this.#writing || !changes.some((change) => change.path === path)) return
      this.#loading = null
      this.changes.notify()
    })
  }

  /** Callers share one read. After a failed one the next caller tries again. */
  load(): Promise<T> {
    if (!this.#loading) {
      const loading = this.#read()
      this.#loading = loading
      loading.catch(() => {
        if (this.#loading === loading) this.#loading = null
      })
    }
    return this.#loading
  }

  /** Changes the value; the same value from `change` writes nothing and answers false. */
  update(change: (value: T) => T): Promise<boolean> {
    return this.#updates.enqueue(() => oneTabAtATime(this.path, () => this.#update(change)))
  }

  async #update(change: (value: T) => T): Promise<boolean> {
    // Word of what another tab has just written may still be on its way.
    this.#loading = null
    const old = await this.load()
    const next = change(old)
    if (next === old) return false
    this.#writing = true
    try {
      await platform().files.write(this.path, this.format.print(next))
      this.#loading = Promise.resolve(next)
    } finally {
      this.#writing = false
    }
    this.changes.notify()
    return true
  }

  async #read(): Promise<T> {
    const { files } = platform()
    if (!files.has(this.path)) return this.format.empty
    try {
      return this.format.read(await readJsonFile(this.path))
    } catch (error) {
      // Only what was read and makes no sense is damaged; a disk that fails may work the next time.
      if (error instanceof PlatformError) throw error
      const aside = this.path.replace('.json', `_damaged_${nextTimeMs()}.json`)
      logError(`${this.path} is damaged: it is kept as ${aside}`, error)
      await files.copy(this.path, aside)
      const value = this.format.recover()
      await files.write(this.path, this.format.print(value))
      return value
    }
  }
}
