/**
 * Runs calls of one kind so that none is dropped that matters: while one goes on only the newest waits, and it always
 * runs. Resolves when nothing waits any more.
 */
export function newestOnly<T>(run: (value: T) => Promise<void>): (value: T) => Promise<void> {
  let waiting: { value: T } | null = null
  let running: Promise<void> | null = null
  const work = async () => {
    while (waiting) {
      const { value } = waiting
      waiting = null
      await run(value)
    }
  }
  return (value) => {
    waiting = { value }
    running ??= work().finally(() => {
      running = null
    })
    return running
  }
}
