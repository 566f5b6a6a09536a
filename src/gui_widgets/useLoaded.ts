import { type DependencyList, useEffect, useState } from 'react'
import { logWarning } from '@/app/logging/log'

interface LoadOptions {
  /** Another value here loads anew as well, but the old answer stays until the new one is there. */
  again?: unknown
  /** Called when it fails while it is still wanted; without it the failure is logged. */
  failed?: (error: unknown) => void
}

/**
 * What `load` answers for these `deps`; undefined until it is there and after a failure. Nothing is loaded while `load` is
 * null. Never shows what was loaded for earlier `deps`, and drops an answer that comes too late.
 */
export function useLoaded<T>(
  load: (() => Promise<T>) | null,
  deps: DependencyList,
  { again, failed }: LoadOptions = {},
): T | undefined {
  const [loaded, setLoaded] = useState<{ deps: DependencyList; value: T }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says on what its load depends
  useEffect(() => {
    if (!load) return
    let current = true
    load().then(
      (value) => current && setLoaded({ deps, value }),
      (error) => {
        if (!current) return
        if (failed) failed(error)
        else logWarning('Something that a page shows could not be loaded', error)
      },
    )
    return () => {
      current = false
    }
  }, [...deps, load === null, again])
  const isOfNow = load && loaded?.deps.every((one, index) => Object.is(one, deps[index]))
  return isOfNow ? loaded?.value : undefined
}
