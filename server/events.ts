import { appendFile, rename, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { maskSecrets } from '@/app/logging/secrets'

const largestLog = 67_108_864
const mostEvents = 500

/** One log for what every analytics sink and the crash reports say, one JSON line each; the file before it is kept. */
export class EventLog {
  readonly #file: string
  #writing: Promise<void> = Promise.resolve()

  constructor(dataFolder: string) {
    this.#file = join(dataFolder, 'events.log')
  }

  write(uid: string, events: unknown): void {
    if (!Array.isArray(events)) return
    const at = new Date().toISOString()
    const lines = events
      .slice(0, mostEvents)
      .map((event) => `${JSON.stringify({ at, uid, event }, (key, value) => masked(key, value))}\n`)
      .join('')
    this.#writing = this.#writing
      .then(async () => {
        const size = await stat(this.#file).then(
          (found) => found.size,
          () => 0,
        )
        if (size > largestLog) await rename(this.#file, `${this.#file}.1`)
        await appendFile(this.#file, lines, { mode: 0o600 })
      })
      .catch((error) => console.error('The event log cannot be written', error))
  }
}

/** Codes and tokens let people in: whatever sends them here, they are not kept. */
function masked(key: string, value: unknown): unknown {
  return typeof value === 'string' ? maskSecrets(value, key) : value
}
