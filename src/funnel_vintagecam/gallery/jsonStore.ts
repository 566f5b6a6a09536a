import { platform } from '@/app/environment'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { Notifier } from '@/platform/notifier'
import { readJsonFile } from '@/storage/storedFiles'

interface JsonFormat<T> {
  /** The value while the file does not exist yet. */
  empty: T
  /** Throws for a file that is not what it should be: nothing is then written over it. */
  read(json: unknown): T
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
    return this.#updates.enqueue(async () => {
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
    })
  }

  async #read(): Promise<T> {
    if (!platform().files.has(this.path)) return this.format.empty
    return this.format.read(await readJsonFile(this.path))
  }
}
