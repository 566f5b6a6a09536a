import { useSyncExternalStore } from 'react'

export type Stop = () => void

/** Something that can be read now and listened to. */
export interface Value<T> {
  readonly value: T
  listen(listener: (value: T) => void): Stop
}

/** Tells its listeners about events. One listener that throws is reported and does not stop the others. */
export class Notifier<E = void> {
  readonly #listeners = new Set<{ call: (event: E) => void }>()

  listen(listener: (event: E) => void): Stop {
    // Its own record for each call: the same function may listen twice and stop once.
    const entry = { call: listener }
    this.#listeners.add(entry)
    return () => {
      this.#listeners.delete(entry)
    }
  }

  notify(event: E): void {
    for (const entry of [...this.#listeners]) {
      if (!this.#listeners.has(entry)) continue
      try {
        entry.call(event)
      } catch (error) {
        reportError(error)
      }
    }
  }
}

/** A value that tells its listeners when it changes. */
export class ValueNotifier<T> extends Notifier<T> implements Value<T> {
  #value: T

  constructor(value: T) {
    super()
    this.#value = value
  }

  get value(): T {
    return this.#value
  }

  set value(next: T) {
    if (Object.is(next, this.#value)) return
    this.#value = next
    this.notify(next)
  }
}

/** The current value of `source`; the component renders again when it changes. */
export function useValue<T>(source: Value<T>): T {
  return useSyncExternalStore(
    (changed) => source.listen(changed),
    () => source.value,
  )
}

// Node has no reportError; there the error surfaces as an uncaught one of its own task.
function reportError(error: unknown): void {
  if (typeof globalThis.reportError === 'function') globalThis.reportError(error)
  else
    queueMicrotask(() => {
      throw error
    })
}
