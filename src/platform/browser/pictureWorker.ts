import { paintCorrected, type Size } from '@/platform/browser/correctedFrame'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import type { FrameCorrection } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import { isHeic, readImageHeader } from '@/platform/imageHeader'

const canvas = new OffscreenCanvas(1, 1)

const handlers = {
  /** The picture in a file, upright. */
  async decode(file: Blob, options: ImageBitmapOptions): Promise<Moved<ImageBitmap>> {
    const bitmap = await createImageBitmap(file, options).catch((cause) => decodeOther(file, options, cause))
    return new Moved(bitmap, [bitmap])
  },

  /** A frame of a camera as it is to be seen, in this size. Whoever encodes it must hear sounds meanwhile. */
  async frame(frame: VideoFrame, correction: FrameCorrection, size: Size): Promise<Moved<VideoFrame>> {
    paintCorrected(canvas, frame, correction, size)
    const corrected = new VideoFrame(canvas, { timestamp: frame.timestamp })
    frame.close()
    return new Moved(corrected, [corrected])
  },

  /** The same as a JPEG, in its own size. */
  async photo(frame: VideoFrame | ImageBitmap, correction: FrameCorrection, quality: number): Promise<Blob> {
    const canvas = paintCorrected(new OffscreenCanvas(1, 1), frame, correction)
    frame.close()
    return canvas.convertToBlob({ type: 'image/jpeg', quality })
  },
}

async function decodeOther(file: Blob, options: ImageBitmapOptions, cause: unknown): Promise<ImageBitmap> {
  const start = new Uint8Array(await file.slice(0, 4096).arrayBuffer())
  if (isHeic(start)) return createImageBitmap(await decodeHeic(file), options)
  throw readImageHeader(start) || file.type
    ? new PlatformError('bad-media', 'The picture is damaged and cannot be opened', { cause })
    : new PlatformError('unsupported', 'The file is no picture that this browser can open', { cause })
}

/** Few browsers read these photos; the decoder for them is loaded with the first one. */
async function decodeHeic(file: Blob): Promise<ImageData> {
  const { default: libheif } = await import('libheif-js/wasm-bundle')
  const [image] = new libheif.HeifDecoder().decode(new Uint8Array(await file.arrayBuffer()))
  if (!image) throw new PlatformError('bad-media', 'The HEIC photo is damaged')
  try {
    const pixels = new ImageData(image.get_width(), image.get_height())
    return await new Promise((resolve, reject) =>
      image.display(pixels, (drawn) =>
        drawn ? resolve(pixels) : reject(new PlatformError('bad-media', 'The HEIC photo cannot be decoded')),
      ),
    )
  } finally {
    image.free()
  }
}

export type PictureWorker = typeof handlers

serveCalls(handlers)
