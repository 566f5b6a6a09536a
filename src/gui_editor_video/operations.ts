import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { Stop } from '@/platform/notifier'

/** Long engine jobs (exports, sounds, frames) that must not outlive the editor session they belong to. */
export class OperationLifecycle {
  readonly #running = new Set<() => unknown>()
  #stopping: Promise<void> = Promise.resolve()
  #closed = false
  /** Raised by every stop: a job that notes it at its start knows later whether it was stopped meanwhile. */
  epoch = 0

  get isBusy(): boolean {
    return this.#running.size > 0
  }

  /** Enters the way to end a job; the answer takes it out again. */
  enrol(abort: () => unknown): Stop {
    this.#running.add(abort)
    return () => {
      this.#running.delete(abort)
    }
  }

  /** Runs a job with a signal that ends it together with the session. Null when the session is closing already. */
  async run<T>(job: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    if (!(await this.awaitEngineIdle())) return null
    const abort = new AbortController()
    const withdraw = this.enrol(() => abort.abort())
    try {
      return await job(abort.signal)
    } finally {
      withdraw()
    }
  }

  /** Waits for a stop that is under way, then answers whether jobs may start. */
  async awaitEngineIdle(): Promise<boolean> {
    for (let seen: Promise<void> | null = null; seen !== this.#stopping; ) {
      seen = this.#stopping
      await seen
    }
    return !this.#closed
  }

  /** Ends every job, after an earlier stop has ended. With `close`, none starts until the next session opens. */
  stopAll({ close = false } = {}): Promise<void> {
    this.epoch++
    this.#closed ||= close
    const before = this.#stopping
    this.#stopping = before.then(async () => {
      const aborts = [...this.#running].map(async (abort) => abort())
      for (const { reason, status } of (await Promise.allSettled(aborts)) as PromiseRejectedResult[])
        if (status === 'rejected')
          logWarning('OperationLifecycle: an enrolled operation failed to abort; continuing the stop', reason)
    })
    return this.#stopping
  }

  /** A new session begins. */
  async reopen(): Promise<void> {
    await this.awaitEngineIdle()
    this.#closed = false
  }
}

export const operations = service(() => new OperationLifecycle())
