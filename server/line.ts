/**
 * Does a few things at once. Whoever waits takes turns with the others by name, however much one of them asks for.
 */
export class Line {
  readonly #atOnce: number
  #running = 0
  /** The first name has the next turn. */
  readonly #waiting = new Map<string, (() => void)[]>()

  constructor(atOnce: number) {
    this.#atOnce = atOnce
  }

  /** How much of this name waits. */
  lengthOf(name: string): number {
    return this.#waiting.get(name)?.length ?? 0
  }

  /** Whoever gives up leaves the line at once. */
  async run<T>(name: string, work: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    signal?.throwIfAborted()
    if (this.#running >= this.#atOnce) await this.#turn(name, signal)
    else this.#running++
    try {
      return await work()
    } finally {
      this.#next()
    }
  }

  #turn(name: string, signal?: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const leave = () => {
        this.#keep(
          name,
          this.#waiting.get(name)!.filter((one) => one !== begin),
        )
        reject(signal!.reason)
      }
      const begin = () => {
        signal?.removeEventListener('abort', leave)
        resolve()
      }
      signal?.addEventListener('abort', leave, { once: true })
      this.#waiting.set(name, [...(this.#waiting.get(name) ?? []), begin])
    })
  }

  #keep(name: string, line: (() => void)[]): void {
    if (line.length) this.#waiting.set(name, line)
    else this.#waiting.delete(name)
  }

  #next(): void {
    const [next] = this.#waiting
    if (!next) return void this.#running--
    const [name, [begin, ...others]] = next
    this.#waiting.delete(name)
    this.#keep(name, others)
    begin!()
  }
}
