/** Runs steps that tabs must not mix: another tab that asks under the same name waits until they have ended. */
export function oneTabAtATime<T>(name: string, steps: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks
  return locks ? (locks.request(`tavimo-${name}`, steps) as Promise<T>) : steps()
}
