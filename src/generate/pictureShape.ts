import { useEffect, useState } from 'react'
import { engine, platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'

export interface PictureSize {
  width: number
  height: number
}

async function sizeOf(path: string): Promise<PictureSize> {
  if (mediaKindOf(path) !== 'video') return platform().codec.size(path)
  const found = await engine().probe(path)
  if (!found?.width || !found.height) throw new Error('It has no picture')
  return { width: found.width, height: found.height }
}

/** The size of a picture or video in pixels; null while it is not known, and for one that cannot be read. */
export function usePictureSize(path: string | null): PictureSize | null {
  const [found, setFound] = useState<{ path: string; size: PictureSize } | null>(null)
  useEffect(() => {
    if (!path) return
    let current = true
    sizeOf(path).then(
      ({ width, height }) => current && setFound({ path, size: { width, height } }),
      (error) => logWarning(`The size of ${path} cannot be read`, error),
    )
    return () => {
      current = false
    }
  }, [path])
  return found && found.path === path ? found.size : null
}
