import { FutureStreamer } from '@/app/logging/serialQueue'
import { ValueNotifier } from '@/platform/notifier'

/**
 * Work on whole pictures and stored steps, one after the other. Where something fails, all that was asked for before that
 * is left out: it has nothing to stand on.
 */
export class StepQueue {
  /** Whether something is still being written: closing the window now would lose the last step. */
  readonly storing = new ValueNotifier(false)
  readonly #queue = new FutureStreamer()
  #failures = 0

  constructor(
    /** Goes back to what is stored. */
    readonly recover: (error: unknown) => Promise<void>,
  ) {}

  /** Answers whether it worked. */
  async run(work: () => Promise<void>): Promise<boolean> {
    const failures = this.#failures
    this.storing.value = true
    try {
      await this.#queue.enqueue(async () => {
        if (failures !== this.#failures) return
        try {
          await work()
        } catch (error) {
          this.#failures++
          await this.recover(error)
        }
      })
      return failures === this.#failures
    } finally {
      this.storing.value = this.#queue.pending > 0
    }
  }

  idle(): Promise<void> {
    return this.#queue.idle()
  }
}
