import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

type Size = { width: number; height: number }

const readSide = 4096

/** The upright picture in a file, made smaller when it has more than `most` pixels. */
export async function decodedPixels(file: Blob, most: number): Promise<{ pixels: Pixels; reduced: boolean }> {
  const bitmap = await decoded(file)
  const scale = Math.sqrt(most / (bitmap.width * bitmap.height))
  if (scale >= 1) return { pixels: pixelsOf(bitmap), reduced: false }
  const [width, height] = [Math.floor(bitmap.width * scale), Math.floor(bitmap.height * scale)]
  return { pixels: await resizedPixels(bitmap, { width, height }), reduced: true }
}

/** The upright picture in a file, brought to this size. */
export async function fittedPixels(file: Blob, size: Size): Promise<Pixels> {
  const bitmap = await decoded(file)
  if (bitmap.width === size.width && bitmap.height === size.height) return pixelsOf(bitmap)
  return resizedPixels(bitmap, size)
}

/** A painted mask as greys: white is marked, and in a picture with see-through parts whatever was painted. */
export async function maskPixels(file: Blob, size?: Size): Promise<Pixels> {
  const mask = size ? await fittedPixels(file, size) : pixelsOf(await decoded(file))
  const { data } = mask
  const painted = seesThrough(data)
  for (let at = 0; at < data.length; at += 4) data.fill(painted ? data[at + 3]! : data[at]!, at, at + 3)
  for (let at = 3; at < data.length; at += 4) data[at] = 255
  return mask
}

async function decoded(file: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file, { imageOrientation: 'from-image', premultiplyAlpha: 'none' })
  } catch (error) {
    throw new PlatformError('bad-media', 'This file holds no picture that the browser can read', { cause: error })
  }
}

/** Pixels brought to another size, also a larger one. */
export const scaledPixels = async (pixels: Pixels, size: Size): Promise<Pixels> =>
  pixels.width === size.width && pixels.height === size.height ? pixels : resizedPixels(await bitmapOf(pixels), size)

/** Closes the bitmap. */
async function resizedPixels(bitmap: ImageBitmap, { width, height }: Size): Promise<Pixels> {
  const resized = await createImageBitmap(bitmap, {
    resizeWidth: Math.max(1, width),
    resizeHeight: Math.max(1, height),
    resizeQuality: 'high',
    premultiplyAlpha: 'none',
  })
  bitmap.close()
  return pixelsOf(resized)
}

/** Reads the bitmap and closes it. */
export function pixelsOf(bitmap: ImageBitmap): Pixels {
  const { width, height } = bitmap
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new PlatformError('unsupported', `The browser cannot hold a picture of ${width} × ${height}`)
  context.drawImage(bitmap, 0, 0)
  const { data } = context.getImageData(0, 0, width, height)
  // The canvas keeps colours only as exactly as their alpha: see-through pictures are read in another way.
  if (seesThrough(data)) readStraight(bitmap, data)
  bitmap.close()
  return { width, height, data }
}

function seesThrough(data: Uint8ClampedArray): boolean {
  for (let at = 3; at < data.length; at += 4) if (data[at]! < 255) return true
  return false
}

function readStraight(bitmap: ImageBitmap, data: Uint8ClampedArray): void {
  const { width, height } = bitmap
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')
  if (!gl) return
  const texture = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer())
  gl.pixelStorei(gl.PACK_ROW_LENGTH, width)
  const bytes = new Uint8Array(data.buffer)
  for (let y = 0; y < height; y += readSide) {
    for (let x = 0; x < width; x += readSide) {
      const [w, h] = [Math.min(readSide, width - x), Math.min(readSide, height - y)]
      for (const [skip, at] of [
        [gl.UNPACK_SKIP_PIXELS, x],
        [gl.UNPACK_SKIP_ROWS, y],
        [gl.PACK_SKIP_PIXELS, x],
        [gl.PACK_SKIP_ROWS, y],
      ] as const)
        gl.pixelStorei(skip, at)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, w, h, 0, gl.RGBA, gl.UNSIGNED_BYTE, bitmap)
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
      gl.readPixels(0, 0, w, h, gl.RGBA, gl.UNSIGNED_BYTE, bytes)
    }
  }
  gl.getExtension('WEBGL_lose_context')?.loseContext()
}

/** A bitmap with exactly these colours, also where they are nearly invisible. */
export const bitmapOf = (pixels: Pixels): Promise<ImageBitmap> =>
  createImageBitmap(new ImageData(pixels.data as Uint8ClampedArray<ArrayBuffer>, pixels.width, pixels.height), {
    premultiplyAlpha: 'none',
  })

export async function encodedPixels(
  pixels: Pixels,
  type: 'image/png' | 'image/jpeg' | 'image/webp',
  quality?: number,
): Promise<Blob> {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  // Unlike a drawing context, this one hands the colours to the encoder as they are.
  canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(await bitmapOf(pixels))
  return canvas.convertToBlob({ type, quality })
}
