import type { Picture } from '@/engine/film/picture'
import type { Drawn } from '@/engine/film/scene'
import { openText } from '@/engine/film/texts/textDrawing'
import type { Passes } from '@/engine/gpu/passes'
import { uploadedPicture } from '@/engine/looks/lookFiles'
import type { Size } from '@/engine/media/frameSize'
import { sourceFile } from '@/engine/sourceFile'
import { PlatformError } from '@/platform/errors'

/** One thing that is no film, drawn anew as often as it changes. */
export interface Drawing<D extends Drawn = Drawn> {
  /** Its picture for a place of so many pixels; good until the next one. */
  at(thing: D, size: Size): Promise<Picture>
  close(): void
}

/** Who draws which kind. What nobody draws is left out. */
const drawers: { readonly [K in Drawn['kind']]?: (passes: Passes) => Drawing<Extract<Drawn, { kind: K }>> } = {
  picture: openStill,
  sticker: openStill,
  text: openText,
}

export const openDrawing = (kind: Drawn['kind'], passes: Passes): Drawing | null =>
  (drawers[kind]?.(passes) as Drawing | undefined) ?? null

/** As sharp as a frame of the largest film that is written. */
const mostPixels = 3840 * 2160

function openStill(passes: Passes): Drawing<Extract<Drawn, { kind: 'picture' | 'sticker' }>> {
  let picture: Promise<Picture> | undefined
  async function read(path: string): Promise<Picture> {
    const bitmap = await createImageBitmap(await sourceFile(path)).catch((error) => {
      throw error instanceof PlatformError
        ? error
        : new PlatformError('bad-media', `"${path}" is no picture that can be read`, { cause: error })
    })
    const { width, height } = bitmap
    return { source: await uploadedPicture(passes, bitmap, mostPixels), width, height, rotation: 0 }
  }
  return {
    at({ path }) {
      picture ??= read(path)
      return picture
    },
    close() {
      picture?.then(
        ({ source }) => 'texture' in source && passes.gpu.release(source),
        () => {},
      )
    },
  }
}
