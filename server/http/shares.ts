/** So much of the one thread an account may use at once, in milliseconds. Opening the app takes a tenth of it. */
const freeMs = 50
/** What comes back of it, as a share of the time that goes by. */
const refill = 0.1
/** After work that had to wait, everybody else has the thread for this many times as long. */
const rest = 4
const mostNoted = 10_000

interface Waiting {
  uid: string
  begin(): void
}

/**
 * One thread answers everybody. Whoever has used more than their share of it waits, and what waits is done piece by piece
 * with pauses between: first for the account that has used least.
 */
export class Shares {
  readonly #used = new Map<string, { ms: number; atMs: number }>()
  #waiting: Waiting[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  /** Does this work of an account when it is its turn, which for nearly everybody is at once. */
  async run<T>(uid: string, work: () => T): Promise<T> {
    const mustWait = this.#usedBy(uid) >= freeMs || this.#waiting.some((one) => one.uid === uid)
    if (mustWait) await new Promise<void>((begin) => this.#wait({ uid, begin }))
    const startedMs = performance.now()
    try {
      return work()
    } finally {
      const tookMs = performance.now() - startedMs
      if (this.#used.size > mostNoted)
        for (const one of this.#used.keys()) if (!this.#usedBy(one)) this.#used.delete(one)
      this.#used.set(uid, { ms: this.#usedBy(uid) + tookMs, atMs: performance.now() })
      if (mustWait) this.#rest(tookMs * rest)
    }
  }

  #wait(one: Waiting): void {
    this.#waiting.push(one)
    if (!this.#timer) this.#rest(0)
  }

  #rest(ms: number): void {
    this.#timer = setTimeout(() => this.#next(), ms)
  }

  #next(): void {
    this.#timer = undefined
    const used = new Map(this.#waiting.map(({ uid }) => [uid, this.#usedBy(uid)]))
    const least = Math.min(...used.values())
    const next = this.#waiting.findIndex(({ uid }) => used.get(uid) === least)
    if (next >= 0) this.#waiting.splice(next, 1)[0]!.begin()
  }

  #usedBy(uid: string): number {
    const { ms, atMs } = this.#used.get(uid) ?? { ms: 0, atMs: 0 }
    return Math.max(0, ms - (performance.now() - atMs) * refill)
  }
}
