// libheif-js brings its own decoder as wasm; a photo takes a second, so it has a thread of its own.
import libheif from 'libheif-js/wasm-bundle'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'

const handlers = {
  /** The first picture of the file, upright. */
  async decode(file: Blob): Promise<Moved<ImageBitmap>> {
    const [image] = new libheif.HeifDecoder().decode(new Uint8Array(await file.arrayBuffer()))
    if (!image) throw new PlatformError('bad-media', 'The HEIC photo is damaged')
    try {
      const pixels = new ImageData(image.get_width(), image.get_height())
      await new Promise<void>((resolve, reject) =>
        image.display(pixels, (drawn) =>
          drawn ? resolve() : reject(new PlatformError('bad-media', 'The HEIC photo cannot be decoded')),
        ),
      )
      const bitmap = await createImageBitmap(pixels, { premultiplyAlpha: 'none' })
      return new Moved(bitmap, [bitmap])
    } finally {
      image.free()
    }
  },
}

export type HeicWorker = typeof handlers

serveCalls(handlers)
