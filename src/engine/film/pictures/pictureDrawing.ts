/*
 * Brings a picture file onto the card as it looks at a given second. The first call of `at` reads
 * the file; a still picture is uploaded once, while a moving one asks its Reel for a frame and
 * uploads it when the index changes. `shown` is the one layer held at a time, and calls queue up
 * behind `last` so that they take turns with it.
 */
import type { Drawing } from '@/engine/film/drawing'
import type { Picture } from '@/engine/film/picture'
import { framesOf } from '@/engine/film/pictures/frames'
import { Reel } from '@/engine/film/pictures/reel'
import type { Drawn } from '@/engine/film/scene'
import type { Passes } from '@/engine/gpu/passes'
import { uploadedPicture } from '@/engine/looks/lookFiles'
import { sourceFile } from '@/engine/sourceFile'
import { PlatformError } from '@/platform/errors'

/** As sharp as a frame of the largest film that is written. */
const mostPixels = 3840 * 2160

type PictureAt = (second: number) => Promise<Picture>

/** Photos, stickers and pictures that move: those begin with their item and go on again and again. */
export function openPicture(passes: Passes): Drawing<Extract<Drawn, { kind: 'picture' | 'sticker' }>> {
  let shown: Picture | null = null
  const release = () => {
    if (shown && 'texture' in shown.source) passes.gpu.release(shown.source)
    shown = null
  }
  const show = async (image: ImageBitmap): Promise<Picture> => {
    const { width, height } = image
    const source = await uploadedPicture(passes, image, mostPixels)
    // Frees the layer of the frame before, so whoever got that one must be done with it. It
    // happens after the upload, so a failed upload leaves the old picture in place.
    release()
    shown = { source, width, height, rotation: 0 }
    return shown
  }

  async function read(path: string): Promise<PictureAt> {
    const file = await sourceFile(path)
    try {
      const frames = await framesOf(file)
      if (frames) return moving(new Reel(frames))
      const still = await show(await createImageBitmap(file))
      return async () => still
    } catch (error) {
      throw new PlatformError('bad-media', `"${path}" is no picture that can be read`, { cause: error })
    }
  }
  function moving(reel: Reel): PictureAt {
    let at = -1
    return async (second) => {
      const index = reel.indexAt(second)
      if (index !== at || !shown) {
        await show(await createImageBitmap(await reel.show(index)))
        at = index
      }
      return shown!
    }
  }

  let reading: Promise<PictureAt> | undefined
  /** One frame after the other: they lie on the same canvas. */
  let last: Promise<unknown> = Promise.resolve()
  return {
    at({ path, second }) {
      reading ??= read(path)
      const next = last.then(async () => (await reading!)(second))
      // A failed call rejects for its caller, but the queue goes on.
      last = next.catch(() => {})
      return next
    },
    close() {
      // Waits for the queued calls, as one of them could still upload a layer.
      void last.then(release)
    },
  }
}
