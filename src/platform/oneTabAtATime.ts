const lockName = (name: string): string => `tavimo-${name}`

/** Runs steps that tabs must not mix: another tab that asks under the same name waits until they have ended. */
export function oneTabAtATime<T>(name: string, steps: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks
  return locks ? (locks.request(lockName(name), steps) as Promise<T>) : steps()
}

/** Gives a name back; ends when others can take it. */
export type Release = () => Promise<void>

/**
 * Takes a name for as long as this window needs it; null while another one has it. A window that ends, however that
 * happens, gives up its names.
 */
export function claim(name: string): Promise<Release | null> {
  const locks = globalThis.navigator?.locks
  if (!locks) return Promise.resolve(async () => {})
  return new Promise((resolve, reject) => {
    const released: Promise<void> = locks
      .request(lockName(name), { ifAvailable: true }, (lock) => {
        if (!lock) return resolve(null)
        return new Promise<void>((release) =>
          resolve(() => {
            release()
            return released
          }),
        )
      })
      .catch(reject)
  })
}
