import { JobCancelledException } from '@/app/errors'
import { logError } from '@/app/logging/log'
import { PlatformError } from '@/platform/errors'

/** Runs asynchronous operations one after the other, in the order in which they came. */
export class FutureStreamer {
  #last: Promise<unknown> = Promise.resolve()
  /** Operations that wait or run. */
  pending = 0

  enqueue<T>(operation: () => Promise<T> | T): Promise<T> {
    this.pending++
    const result = this.#last.then(operation)
    this.#last = result.then(
      () => {
        this.pending--
      },
      (error) => {
        this.pending--
        // What a person gives up has not failed.
        const isGivenUp =
          error instanceof JobCancelledException || (error instanceof PlatformError && error.code === 'cancelled')
        if (!isGivenUp) logError('FutureStreamer operation failed', error)
      },
    )
    return result
  }

  /** Ends when everything that is queued now has ended. */
  async idle(): Promise<void> {
    await this.#last
  }
}

/** Joins callers of the same key: while one run of a key goes on, further callers get its result. */
export class SharedRuns<K> {
  readonly #running = new Map<K, Promise<unknown>>()

  /** A run that is `given` up is nothing to join any more: whoever comes then begins anew. */
  run<T>(key: K, work: () => Promise<T>, given?: AbortSignal): Promise<T> {
    const running = this.#running.get(key)
    if (running) return running as Promise<T>
    const started = work()
    this.#running.set(key, started)
    const forget = () => this.#running.get(key) === started && this.#running.delete(key)
    given?.addEventListener('abort', forget, { once: true })
    started.then(forget, forget)
    return started
  }

  /** Ends once nothing runs any more. */
  async idle(): Promise<void> {
    while (this.#running.size) await Promise.allSettled(this.#running.values())
  }
}

/**
 * Runs calls of one kind so that none is dropped that matters: while one goes on only the newest waits, and it always
 * runs. Resolves when nothing waits any more; a failure is that of the last run, the others are logged.
 */
export function newestOnly<T>(run: (value: T) => Promise<void>): (value: T) => Promise<void> {
  let waiting: { value: T } | null = null
  let running: Promise<void> | null = null
  const work = async () => {
    try {
      while (waiting) {
        const { value } = waiting
        waiting = null
        await run(value).catch((error) => {
          if (!waiting) throw error
          logError('A newer call takes the place of one that failed', error)
        })
      }
    } finally {
      // In the same moment in which nothing waited: a call that comes now has to begin anew.
      running = null
    }
  }
  return (value) => {
    waiting = { value }
    running ??= work()
    return running
  }
}
