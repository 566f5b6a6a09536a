import { engine, platform } from '@/app/environment'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { useLoaded } from '@/gui_widgets/useLoaded'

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
  return useLoaded(path === null ? null : () => sizeOf(path), [path]) ?? null
}
