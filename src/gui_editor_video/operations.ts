import { answerUnlessGivenUp, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import type { Watch } from '@/platform/errors'

/** Long work of the engine on a film (sounds, frames, exports). It ends with the film's session. */
export class Operations {
  readonly #over = new AbortController()
  readonly #running = new Set<Promise<unknown>>()

  /** Aborted once the film is closed. */
  get over(): AbortSignal {
    return this.#over.signal
  }

  /** Null when the film was closed meanwhile. */
  async run<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    const { signal } = this.#over
    if (signal.aborted) return null
    const running = work(signal)
    this.#running.add(running)
    try {
      return await running
    } catch (error) {
      if (signal.aborted) return null
      throw error
    } finally {
      this.#running.delete(running)
    }
  }

  /**
   * The same for what a person waits for: they see how far it is and may give it up, and it answers null then, too. What goes
   * wrong is for the caller to tell.
   */
  async waitFor<T>(work: (watch: Watch) => Promise<T>, label = textsOf('io').workingOnYourVideo): Promise<T | null> {
    const wait = () =>
      answerUnlessGivenUp(
        (given, onProgress) => this.run((over) => work({ signal: AbortSignal.any([given, over]), onProgress })),
        label,
      )
    return (await runWithBusyIndicator(wait, { rethrow: true })) ?? null
  }

  /** Ends all that runs, and starts nothing more. */
  async close(): Promise<void> {
    this.#over.abort()
    await Promise.allSettled(this.#running)
  }
}
