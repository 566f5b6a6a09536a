import { engine, platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { levelsFile, readLevels, type SoundLevels } from '@/engine/audio/soundLevels'
import type { Operations } from '@/gui_editor_video/operations'
import { Notifier, type Stop } from '@/platform/notifier'

/** How loud a sound is all along stands in a file beside it: nothing is decoded twice for that. */
const levelsPath = (sound: string): string => `${sound}.levels`

/** The levels of a film's sounds, read when they are first asked for. */
export class LevelStore {
  /** Tells that more is known of a sound. */
  readonly changes = new Notifier()
  /** Null for a sound that is being read, or that cannot be. */
  readonly #known = new Map<string, SoundLevels | null>()
  /** Those that were read to their end. */
  readonly #whole = new Set<string>()

  readonly close: Stop

  constructor(readonly operations: Operations) {
    // What could not be read may have come at last.
    this.close = platform().files.changes.listen((changes) => {
      const written = changes.filter(({ path, kind }) => kind === 'written' && this.#known.get(path) === null)
      for (const { path } of written) this.#known.delete(path)
      if (written.length) this.changes.notify()
    })
  }

  /** What is known so far; null for nothing yet. */
  of(path: string): SoundLevels | null {
    const known = this.#known.get(path)
    if (known !== undefined) return known
    this.#known.set(path, null)
    void this.#read(path)
    return null
  }

  /** The largest sample of a sound; null until all of it was read. */
  peakOf(path: string): number | null {
    const levels = this.of(path)
    return levels && this.#whole.has(path) ? levels.peak : null
  }

  /** More is known of a sound, such as one that is being recorded. */
  put(path: string, levels: SoundLevels): void {
    this.#known.set(path, levels)
    this.changes.notify()
  }

  /** What was known of a sound was only its beginning: it is read anew. */
  forget(path: string): void {
    this.#known.delete(path)
    this.#whole.delete(path)
  }

  #putWhole(path: string, levels: SoundLevels): void {
    this.#whole.add(path)
    this.put(path, levels)
  }

  async #read(path: string): Promise<void> {
    const { files } = platform()
    const beside = levelsPath(path)
    try {
      if (files.has(beside)) return this.#putWhole(path, readLevels(await files.read(beside)))
      await this.operations.run(async (signal) => {
        const levels = await engine().readSoundLevels(path, (rough) => this.put(path, rough), { signal })
        this.#putWhole(path, levels)
        await files.write(beside, levelsFile(levels))
      })
    } catch (error) {
      logWarning(`The levels of ${path} cannot be read`, error)
    }
  }
}
