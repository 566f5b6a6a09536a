import { readFile, writeFile } from '@/platform/browser/workerFiles'

/** Lines are gathered for this long: a file can only be written whole. */
const gatherMs = 1000

/** The engine's own log file, in which problem reports look for the reason of a failure. */
export class EngineLog {
  path = ''
  #lines: string[] = []
  readonly #written: (path: string) => void

  constructor(written: (path: string) => void) {
    this.#written = written
  }

  add(text: string): void {
    if (!this.path) return
    if (this.#lines.length === 0) setTimeout(() => void this.#write(), gatherMs)
    this.#lines.push(`${new Date().toISOString()} ${text}\n`)
  }

  async #write(): Promise<void> {
    const lines = this.#lines.join('')
    this.#lines = []
    try {
      const before = await readFile(this.path).catch(() => new Blob())
      await writeFile(this.path, new Blob([before, lines]))
      this.#written(this.path)
    } catch (error) {
      console.warn('The engine log cannot be written', error)
    }
  }
}
