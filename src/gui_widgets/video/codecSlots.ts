import { logWarning } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { ended, isLivePlayer, type PooledPlayerEntry } from '@/gui_widgets/video/pooledEntry'

/** Phones decode about this many videos at once before opening a further one fails. */
const maxSlots = 8
const maxConcurrentCreations = 3
const maxAttempts = 10

/** How little it costs to lose a player: 0 nobody holds it, 1 nobody sees it, 2 it is on the screen. */
function rank(entry: PooledPlayerEntry): number {
  if (entry.idleTimer !== undefined) return 0
  return Math.max(...entry.visibility.values()) === 0 ? 1 : 2
}

/** What it has to know of the pool. */
interface Pool {
  readonly entries: readonly PooledPlayerEntry[]
  readonly pendingAbandoned: ReadonlySet<Promise<unknown>>
  evictPooledController(key: string): Promise<unknown>
}

/** Keeps the number of open players within what the device can decode. */
export class CodecSlotManager {
  #inFlight = 0
  #lastAttempt: Promise<unknown> = Promise.resolve()

  constructor(private readonly pool: Pool) {}

  async beginCreation(): Promise<void> {
    while (this.#inFlight >= maxConcurrentCreations) await wait(50)
    this.#inFlight++
  }

  endCreation(): void {
    this.#inFlight--
  }

  /** The player whose loss costs least, the oldest among equals; those on the screen come last. */
  pickEvictionCandidate(): PooledPlayerEntry | undefined {
    return this.pool.entries.filter(isLivePlayer).toSorted((a, b) => rank(a) - rank(b) || a.createdAt - b.createdAt)[0]
  }

  /** Whether a player for `key` may be opened now. Evicts one that nobody sees, or waits for one that is closing. */
  async reserveSlot(key: string): Promise<boolean> {
    await Promise.all(this.pool.entries.flatMap(({ disposer }) => (disposer ? [ended(disposer)] : [])))
    for (let attempt = 1; ; attempt++) {
      const outcome = await this.#oneByOne(() => this.#tryReserve(key, attempt))
      if (outcome === 'granted') return true
      if (outcome === 'exhausted') return false
      if (outcome === 'retry') continue
      const running = [
        ...this.pool.pendingAbandoned,
        ...this.pool.entries.flatMap(({ disposer, creator, key: other }) => [
          ...(disposer ? [ended(disposer)] : []),
          ...(creator && other !== key ? [ended(creator)] : []),
        ]),
      ]
      await Promise.race([...running, wait(2000)])
    }
  }

  async #tryReserve(key: string, attempt: number): Promise<'granted' | 'exhausted' | 'wait' | 'retry'> {
    const { entries, pendingAbandoned } = this.pool
    const live = entries.filter(isLivePlayer).length
    const creating = entries.filter((entry) => entry.creator && entry.key !== key && !entry.player).length
    const closing = entries.filter((entry) => entry.player && !isLivePlayer(entry)).length + pendingAbandoned.size
    if (live + creating + closing < maxSlots) return 'granted'
    if (attempt > maxAttempts) {
      logWarning(`CodecSlotManager: Failed to reserve 1 slots after ${maxAttempts} attempts`)
      return 'exhausted'
    }
    const candidate = this.pickEvictionCandidate()
    if (candidate && rank(candidate) < 2) {
      await this.pool.evictPooledController(candidate.key)
      return 'retry'
    }
    if (live + creating < maxSlots) return 'wait'
    logWarning(`CodecSlotManager: ${maxSlots} slots full and no off-screen victim available; rejecting ${key}`)
    return 'exhausted'
  }

  /** Attempts are decided in the order in which they were asked for, never two at a time. */
  #oneByOne<T>(attempt: () => Promise<T>): Promise<T> {
    const run = this.#lastAttempt.then(attempt)
    this.#lastAttempt = run.catch(() => {})
    return run
  }
}
