import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'

export interface PictureSize {
  width: number
  height: number
}

/** The size of a picture in pixels; null while it is not known, and for a picture that cannot be read. */
export function usePictureSize(path: string | null): PictureSize | null {
  const [found, setFound] = useState<{ path: string; size: PictureSize } | null>(null)
  useEffect(() => {
    if (!path) return
    let current = true
    platform()
      .codec.size(path)
      .then(
        ({ width, height }) => current && setFound({ path, size: { width, height } }),
        (error) => logWarning(`The size of ${path} cannot be read`, error),
      )
    return () => {
      current = false
    }
  }, [path])
  return found && found.path === path ? found.size : null
}
