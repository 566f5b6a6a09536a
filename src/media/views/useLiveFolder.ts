import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { isWithin, trimPath } from '@/platform/filePaths'

/** A job writes several files at once. */
const settleMs = 100

/**
 * What `read` answers about a folder, and again after everything that happens in it, in other tabs too. Null until the
 * first answer.
 */
export function useLiveFolder<T>(folder: string, read: () => T | Promise<T>): T | null {
  const latest = useLatest(read)
  const [found, setFound] = useState<{ folder: string; value: T } | null>(null)
  useEffect(() => {
    let newest = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = async () => {
      const own = ++newest
      try {
        const value = await latest.current()
        // A slower look from before must not take the place of this one.
        if (own === newest) setFound({ folder, value })
      } catch (error) {
        logError(`${folder} could not be listed`, error)
      }
    }
    void look()
    const own = trimPath(folder)
    const stop = platform().files.changes.listen((changes) => {
      if (!changes.some(({ path }) => isWithin(path, own))) return
      clearTimeout(timer)
      timer = setTimeout(look, settleMs)
    })
    return () => {
      stop()
      clearTimeout(timer)
      newest = Number.POSITIVE_INFINITY
    }
  }, [folder, latest])
  return found?.folder === folder ? found.value : null
}
