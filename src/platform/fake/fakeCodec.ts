/*
 * Reads and writes pictures with sharp, so that code using a Codec runs in Node. Input becomes
 * bytes, the inner decode() turns one page into upright RGBA pixels, and the bitmap is a plain
 * object that carries them for pixels() and encode() to read back. A browser's own ImageBitmap has
 * no such data and does not work here.
 */
import type { Codec, ImageSource, Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'
import { readImageHeader } from '@/platform/imageHeader'

/** What stands for an `ImageBitmap` in Node. */
type MemoryBitmap = ImageBitmap & { data: Uint8ClampedArray }

const bitmap = ({ width, height, data }: Pixels): MemoryBitmap => ({ width, height, data, close() {} })

/** Real pictures without a browser, decoded and written by the backend's image library. */
export function fakeCodec(files: Pick<Files, 'blob'>): Codec {
  const bytesOf = async (image: ImageSource) =>
    new Uint8Array(await (typeof image === 'string' ? await files.blob(image) : image).arrayBuffer())
  // Named at run time, so that no browser test looks for it.
  const library = async () =>
    (await import(/* @vite-ignore */ ['sharp'].join())).default as typeof import('sharp').default

  const decode = async (bytes: Uint8Array, size?: { width: number; height: number }, page = 0) => {
    const sharp = await library()
    // rotate() without an angle applies the orientation in the file; it comes before the resize,
    // so `size` means the upright picture.
    let image = sharp(bytes, { page }).rotate()
    if (size) image = image.resize(Math.round(size.width), Math.round(size.height), { fit: 'fill' })
    const { data, info } = await image
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
      .catch((cause: unknown) => {
        // sharp decodes only when the output is asked for, so a damaged file shows up here.
        throw new PlatformError('bad-media', 'The picture is damaged and cannot be opened', { cause })
      })
    return bitmap({ width: info.width, height: info.height, data: new Uint8ClampedArray(data) })
  }
  return {
    async size(image) {
      const bytes = await bytesOf(image)
      const header = readImageHeader(bytes)
      if (header) return header
      // Without a readable header the whole picture is decoded for its measures, and it counts as
      // one frame.
      const { width, height } = await decode(bytes)
      return { width, height, type: typeof image === 'string' ? (await files.blob(image)).type : image.type, frames: 1 }
    },
    decode: async (image, size) => decode(await bytesOf(image), size),
    async *frames(image) {
      const bytes = await bytesOf(image)
      const frames = readImageHeader(bytes)?.frames ?? 1
      // Each page is decoded only when the consumer asks for it. Every frame of an animation lasts
      // 0.1 seconds here, whatever the file says.
      for (let page = 0; page < frames; page++)
        yield { image: await decode(bytes, undefined, page), seconds: frames > 1 ? 0.1 : 0 }
    },
    pixels: (image) => image as MemoryBitmap,
    async encode(image, type, quality = 0.92) {
      const { width, height, data } = image as Pixels
      const sharp = await library()
      const drawn = sharp(new Uint8Array(data), { raw: { width, height, channels: 4 } })
      const written = await drawn.toFormat(type, { quality: Math.round(quality * 100) }).toBuffer()
      return new Blob([new Uint8Array(written)], { type: `image/${type}` })
    },
  }
}
