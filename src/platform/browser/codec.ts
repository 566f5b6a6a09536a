import type { Size } from '@/platform/browser/correctedFrame'
import type { PictureWorker } from '@/platform/browser/pictureWorker'
import { callsToLasting } from '@/platform/browser/workerCalls'
import type { FrameCorrection } from '@/platform/camera'
import type { Codec, ImageSource, Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'
import { readImageHeader } from '@/platform/imageHeader'

/** The browser's decoders, with HEIC added. */
export function openCodec(files: Pick<Files, 'blob'>): Codec {
  const open = async (image: ImageSource) => (typeof image === 'string' ? files.blob(image) : image)
  return {
    async size(image) {
      const blob = await open(image)
      const header = readImageHeader(new Uint8Array(await blob.arrayBuffer()))
      if (header) return header
      const bitmap = await decodeImage(blob)
      const { width, height } = bitmap
      bitmap.close()
      return { width, height, type: blob.type, frames: 1 }
    },
    decode: async (image, size) => decodeImage(await open(image), size),
    async *frames(image) {
      yield* decodeFrames(await open(image))
    },
    pixels: readPixels,
    encode: encodeImage,
  }
}

const worker = callsToLasting<PictureWorker>(
  () => new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' }),
)

/** Has what makes photos loaded, before somebody waits for the first one. */
export const loadPhotos = (): Promise<void> => worker.load()

/** A frame of a camera as it is to be seen, in this size. So many pixels would hold up the page. */
export async function correctedFrame(frame: VideoFrame, correction: FrameCorrection, size: Size): Promise<VideoFrame> {
  const corrected = worker.frame(frame, correction, size)
  frame.close()
  return corrected
}

/** The same as a JPEG file, in its own size. */
export async function photoOf(
  frame: VideoFrame | ImageBitmap,
  correction: FrameCorrection,
  quality: number,
): Promise<Blob> {
  const photo = worker.photo(frame, correction, quality)
  frame.close()
  return photo
}

/** The picture, upright, with straight colours. Only an SVG needs the page; the others would hold it up for a moment. */
async function decodeImage(blob: Blob, size?: Size): Promise<ImageBitmap> {
  const options: ImageBitmapOptions = {
    premultiplyAlpha: 'none',
    ...(size && {
      resizeWidth: Math.max(1, Math.round(size.width)),
      resizeHeight: Math.max(1, Math.round(size.height)),
      resizeQuality: 'high',
    }),
  }
  if (blob.type === 'image/svg+xml') return decodeSvg(blob, options)
  return worker.decode(blob, options)
}

async function decodeSvg(blob: Blob, options: ImageBitmapOptions): Promise<ImageBitmap> {
  const url = URL.createObjectURL(blob)
  try {
    const image = new Image()
    image.src = url
    await image.decode()
    // Drawn at the size asked for, not enlarged afterwards; one without a size of its own gets a square.
    const width = options.resizeWidth ?? (image.naturalWidth || 512)
    const height = options.resizeHeight ?? (image.naturalHeight || 512)
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
    return await createImageBitmap(canvas, { premultiplyAlpha: 'none' })
  } catch (cause) {
    throw new PlatformError('bad-media', 'The drawing is damaged and cannot be opened', { cause })
  } finally {
    URL.revokeObjectURL(url)
  }
}

async function* decodeFrames(blob: Blob): AsyncGenerator<{ image: ImageBitmap; seconds: number }> {
  const header = readImageHeader(new Uint8Array(await blob.arrayBuffer()))
  if (!header || header.frames < 2 || typeof ImageDecoder === 'undefined') {
    yield { image: await decodeImage(blob), seconds: 0 }
    return
  }
  const decoder = new ImageDecoder({ data: blob.stream(), type: header.type, preferAnimation: true })
  try {
    for (let frameIndex = 0; frameIndex < header.frames; frameIndex++) {
      const { image: frame } = await decoder.decode({ frameIndex })
      const seconds = (frame.duration ?? 0) / 1e6
      const image = await createImageBitmap(frame, { premultiplyAlpha: 'none' })
      frame.close()
      yield { image, seconds }
    }
  } catch (cause) {
    throw new PlatformError('bad-media', 'The animation is damaged', { cause })
  } finally {
    decoder.close()
  }
}

/** The colours of a picture. An opaque one takes the short way; a 2D canvas loses colour under low alpha. */
function readPixels(image: ImageBitmap): Pixels {
  const { width, height } = image
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, width, height)
  const pixels = { width, height, data: data as Uint8ClampedArray }
  const words = new Uint32Array(data.buffer)
  const clear = words.findIndex((word) => word >>> 24 !== 255)
  return clear < 0 ? pixels : (readThroughGpu(image, data) ?? pixels)
}

let reader: WebGL2RenderingContext | null = null

function readThroughGpu(image: ImageBitmap, drawn: Uint8ClampedArray): Pixels | null {
  const { width, height } = image
  if (!reader || reader.isContextLost()) reader = new OffscreenCanvas(1, 1).getContext('webgl2')
  const gl = reader
  if (!gl || Math.max(width, height) > gl.getParameter(gl.MAX_TEXTURE_SIZE)) return null
  const [texture, buffer] = [gl.createTexture(), gl.createFramebuffer()]
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, image)
  gl.bindFramebuffer(gl.FRAMEBUFFER, buffer)
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
  const data = new Uint8ClampedArray(width * height * 4)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(data.buffer))
  gl.deleteFramebuffer(buffer)
  gl.deleteTexture(texture)
  // A bitmap taken from a canvas holds premultiplied colours and does not say so. Then the canvas is right.
  return isStraight(data, drawn) ? { width, height, data } : null
}

/** Compares the first half-transparent pixels of some colour with what a 2D canvas made of them. */
function isStraight(read: Uint8ClampedArray, drawn: Uint8ClampedArray): boolean {
  for (let at = 0; at < read.length; at += 4) {
    const alpha = read[at + 3]!
    if (alpha < 32 || alpha > 200) continue
    for (let channel = at; channel < at + 3; channel++)
      if (drawn[channel]! > 48) return Math.abs(read[channel]! - drawn[channel]!) < 8
  }
  return true
}

export async function encodeImage(
  image: ImageBitmap | Pixels,
  type: 'png' | 'jpeg' | 'webp',
  quality = 0.92,
): Promise<Blob> {
  const canvas = new OffscreenCanvas(image.width, image.height)
  const context = canvas.getContext('2d', { alpha: type !== 'jpeg' })!
  if ('data' in image) context.putImageData(new ImageData(image.data as ImageDataArray, image.width), 0, 0)
  else context.drawImage(image, 0, 0)
  const blob = await canvas.convertToBlob({ type: `image/${type}`, quality })
  if (blob.type !== `image/${type}`) throw new PlatformError('unsupported', `This browser writes no ${type} pictures`)
  return blob
}
