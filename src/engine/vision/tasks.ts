import { pause } from '@/engine/pause'
import { PlatformError } from '@/platform/errors'

/** The running and waiting work of one session. */
export class Tasks {
  readonly #open = new Set<Promise<unknown>>()
  #last: Promise<unknown> = Promise.resolve()
  #stopping: Promise<void> | null = null

  /** Runs work once all that came before it has ended. */
  inTurn<T>(work: () => Promise<T> | T): Promise<T> {
    const before = this.#last
    const result = this.atOnce(async () => {
      await before
      this.#goOn()
      return work()
    })
    this.#last = result.catch(() => {})
    return result
  }

  /** Runs work beside everything else. */
  async atOnce<T>(work: () => Promise<T> | T): Promise<T> {
    const task = this.#begin(work)
    this.#open.add(task)
    try {
      return await task
    } finally {
      this.#open.delete(task)
    }
  }

  /** Ends early what has arrived until now; resolves when nothing of it runs any more. */
  stop(): Promise<void> {
    const stopping = Promise.allSettled(this.#open).then(() => {
      if (this.#stopping === stopping) this.#stopping = null
    })
    this.#stopping = stopping
    return stopping
  }

  /** To be awaited by long work every few milliseconds. */
  readonly breathe = async (): Promise<void> => {
    await pause()
    this.#goOn()
  }

  async #begin<T>(work: () => Promise<T> | T): Promise<T> {
    // What arrives while older work is being stopped is not meant by that: it begins afterwards.
    await this.#stopping
    this.#goOn()
    return work()
  }

  #goOn(): void {
    if (this.#stopping) throw new PlatformError('cancelled', 'Stopped before it was finished')
  }
}
