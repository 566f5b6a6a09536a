import { fromPixels, type Picture } from '@server/generator/pixels/picture'
import sharp from 'sharp'

/** Drawn shapes as a picture with transparency; the drawing's own units are given by its view box. */
export async function drawn(width: number, height: number, viewBox: string, shapes: string): Promise<Picture> {
  const text = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}" preserveAspectRatio="none">${shapes}</svg>`
  const { data, info } = await sharp(Buffer.from(text))
    .resize(width, height, { fit: 'fill' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const picture = fromPixels({
    width: info.width,
    height: info.height,
    data: new Uint8ClampedArray(data.buffer, data.byteOffset, data.length),
  })
  return { ...picture, alpha: picture.alpha ?? new Float32Array(width * height).fill(1) }
}
