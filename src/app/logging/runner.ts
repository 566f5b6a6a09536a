import { logInfo, logWarning } from '@/app/logging/log'

/** Something that happens once and that others wait for. */
export class Deferred<T = void> {
  readonly promise: Promise<T>
  #settle!: { resolve: (value: T | PromiseLike<T>) => void; reject: (error: unknown) => void }
  done = false

  constructor() {
    this.promise = new Promise((resolve, reject) => {
      this.#settle = { resolve, reject }
    })
    // Somebody may wait later or never: an unread failure is no uncaught error.
    this.promise.catch(() => {})
  }

  complete(value: T): void {
    this.done = true
    this.#settle.resolve(value)
  }

  fail(error: unknown): void {
    this.done = true
    this.#settle.reject(error)
  }
}

/**
 * A named step that others wait for. Each run starts a new wait; a step that fails or takes too long is logged under its
 * name and does not throw where it runs, only where somebody waits for it.
 */
export class TimeoutRunner<T = void> {
  #current = new Deferred<T | undefined>()

  constructor(
    readonly name?: string,
    readonly timeoutSeconds?: number,
  ) {}

  get isDone(): boolean {
    return this.#current.done
  }

  get finished(): Promise<T | undefined> {
    return this.#current.promise
  }

  complete(value?: T): void {
    if (!this.isDone) this.#current.complete(value)
  }

  fail(error: unknown): void {
    if (!this.isDone) this.#current.fail(error)
  }

  async run(step: () => Promise<T> | T, fallback?: () => Promise<T> | T): Promise<T | undefined> {
    // Who waits already, waits for this run.
    const current = this.isDone ? new Deferred<T | undefined>() : this.#current
    this.#current = current
    logInfo(`Running function ${this.name}...`)
    try {
      const { late, value } = await withTimeout(Promise.resolve().then(step), this.timeoutSeconds)
      if (late) {
        logWarning(
          `Function ${this.name} timed out after ${this.timeoutSeconds} seconds. ${fallback ? 'Using fallback.' : 'No fallback provided.'}`,
        )
        const instead = await fallback?.()
        if (!current.done) current.complete(instead)
        return instead
      }
      logInfo(`Function ${this.name} completed!`)
      if (!current.done) current.complete(value)
      return value
    } catch (error) {
      logWarning(`Error while running function ${this.name}: ${error}`, error)
      if (!current.done) current.fail(error)
      return undefined
    }
  }

  /** Waits for the step, but not longer than its time-out or `seconds`. Answers whether it ended in time. */
  async settled(seconds = this.timeoutSeconds): Promise<boolean> {
    const end = this.finished.then(
      () => undefined,
      () => undefined,
    )
    return !(await withTimeout(end, seconds)).late
  }
}

/** The value of `work`, or `late` when it takes longer. */
export async function withTimeout<T>(work: Promise<T>, seconds?: number): Promise<{ late: boolean; value?: T }> {
  if (seconds === undefined) return { late: false, value: await work }
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<{ late: true }>((resolve) => {
    timer = setTimeout(() => resolve({ late: true }), seconds * 1000)
  })
  try {
    return await Promise.race([work.then((value) => ({ late: false, value })), limit])
  } finally {
    clearTimeout(timer)
  }
}
