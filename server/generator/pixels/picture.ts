import { readFile, stat } from 'node:fs/promises'
import { GenerationError } from '@server/jobs/generator'
import { largestPicture } from '@server/settings'
import sharp from 'sharp'
import type { Pixels } from '@/platform/codec'

/** One number per pixel, mostly from 0 to 1. */
export type Values = Float32Array

/** A picture while it is worked on: colour planes from 0 to 1, so that steps in between lose nothing. */
export interface Picture {
  width: number
  height: number
  red: Values
  green: Values
  blue: Values
  /** Only pictures with transparency have it. */
  alpha?: Values
}

export type Colour = readonly [red: number, green: number, blue: number]

/** What phones take. Larger pictures are reduced while they are decoded: each step of the work takes several copies. */
const mostPixels = 12_582_912

export function emptyPicture(width: number, height: number, colour: Colour = [0, 0, 0]): Picture {
  const plane = (value: number) => new Float32Array(width * height).fill(value)
  return { width, height, red: plane(colour[0]), green: plane(colour[1]), blue: plane(colour[2]) }
}

export const planesOf = (picture: Picture): [Values, Values, Values] => [picture.red, picture.green, picture.blue]

export const copyOf = (picture: Picture): Picture => mapPlanes(picture, (plane) => plane.slice())

/** The same work on each colour plane; transparency goes along unchanged. */
export function mapPlanes(picture: Picture, work: (plane: Values) => Values): Picture {
  return { ...picture, red: work(picture.red), green: work(picture.green), blue: work(picture.blue) }
}

export const openPicture = async (file: string | Uint8Array): Promise<Picture> => fromPixels(await openPixels(file))

export async function openPixels(file: string | Uint8Array): Promise<Pixels> {
  try {
    const bytes = typeof file === 'string' ? await bytesOf(file) : file
    const source = sharp(bytes, { limitInputPixels: 268_402_689 }).rotate().toColourspace('srgb')
    const { width = 0, height = 0, orientation = 1 } = await sharp(bytes, { limitInputPixels: 268_402_689 }).metadata()
    if (width * height > mostPixels) {
      const share = Math.sqrt(mostPixels / (width * height))
      const side = orientation > 4 ? height : width
      source.resize({ width: Math.floor(side * share) })
    }
    const { data, info } = await source.ensureAlpha().raw().toBuffer({ resolveWithObject: true })
    return {
      width: info.width,
      height: info.height,
      data: new Uint8ClampedArray(data.buffer, data.byteOffset, data.length),
    }
  } catch (error) {
    throw new GenerationError(415, 'bad_media', 'The picture cannot be read; send a PNG, JPEG or WebP file.', error)
  }
}

/** A drawing that is opened by its path may show the files beside it, which can be anybody's. */
async function bytesOf(file: string): Promise<Uint8Array> {
  if ((await stat(file)).size > largestPicture) throw new Error('too large for a picture')
  return readFile(file)
}

/** Written with light compression: the file lives on this server, and a person waits for it. */
export async function savePng(picture: Picture, file: string): Promise<void> {
  await encoded(picture).png({ compressionLevel: 4 }).toFile(file)
}

/** The same for a photo that is too large to be worked on as planes. */
export async function savePixels({ width, height, data }: Pixels, file: string): Promise<void> {
  const image = sharp(data, { raw: { width, height, channels: 4 } })
  await (isOpaque(data) ? image.removeAlpha() : image).png({ compressionLevel: 4 }).toFile(file)
}

export function isOpaque(data: Uint8ClampedArray): boolean {
  for (let at = 3; at < data.length; at += 4) if (data[at]! < 255) return false
  return true
}

export async function pngBytes(picture: Picture): Promise<Uint8Array> {
  return encoded(picture).png({ compressionLevel: 4 }).toBuffer()
}

function encoded(picture: Picture) {
  const channels = picture.alpha ? 4 : 3
  const bytes = interleaved(picture, channels)
  return sharp(bytes, { raw: { width: picture.width, height: picture.height, channels } })
}

export function fromPixels(pixels: Pixels): Picture {
  const { width, height, data } = pixels
  const picture = emptyPicture(width, height)
  const { red, green, blue } = picture
  let lowest = 255
  for (let at = 0, from = 0; at < red.length; at++, from += 4) {
    red[at] = data[from]! / 255
    green[at] = data[from + 1]! / 255
    blue[at] = data[from + 2]! / 255
    if (data[from + 3]! < lowest) lowest = data[from + 3]!
  }
  if (lowest === 255) return picture
  const alpha = new Float32Array(width * height)
  for (let at = 0; at < alpha.length; at++) alpha[at] = data[at * 4 + 3]! / 255
  return { ...picture, alpha }
}

export function toPixels(picture: Picture): Pixels {
  const bytes = interleaved(picture, 4)
  return { width: picture.width, height: picture.height, data: bytes }
}

/** A mask as models answer it, from 0 to 255. Typed arrays' own `from` takes seconds for some megapixels. */
export function fromMask(mask: Uint8ClampedArray): Values {
  const values = new Float32Array(mask.length)
  for (let at = 0; at < values.length; at++) values[at] = mask[at]! / 255
  return values
}

export function toMask(values: Values): Uint8ClampedArray {
  const mask = new Uint8ClampedArray(values.length)
  for (let at = 0; at < mask.length; at++) mask[at] = values[at]! * 255
  return mask
}

/** Four numbers a pixel, as wide as those of its planes: for work that reads all of a pixel at once. */
export function woven(picture: Picture): Float32Array {
  const pixels = new Float32Array(picture.red.length * 4).fill(1)
  for (const [index, plane] of [...planesOf(picture), ...(picture.alpha ? [picture.alpha] : [])].entries())
    for (let at = 0, to = index; at < plane.length; at++, to += 4) pixels[to] = plane[at]!
  return pixels
}

export function interleaved(picture: Picture, channels: 3 | 4): Uint8ClampedArray {
  const { red, green, blue, alpha } = picture
  const bytes = new Uint8ClampedArray(red.length * channels)
  for (let at = 0, to = 0; at < red.length; at++, to += channels) {
    bytes[to] = red[at]! * 255
    bytes[to + 1] = green[at]! * 255
    bytes[to + 2] = blue[at]! * 255
    if (channels === 4) bytes[to + 3] = alpha ? alpha[at]! * 255 : 255
  }
  return bytes
}

/** Any size, with the sharpest filter for the direction. */
export async function resized(picture: Picture, width: number, height: number): Promise<Picture> {
  if (width === picture.width && height === picture.height) return picture
  const { data, info } = await sharp(interleaved(picture, picture.alpha ? 4 : 3), {
    raw: { width: picture.width, height: picture.height, channels: picture.alpha ? 4 : 3 },
  })
    .resize(width, height, { fit: 'fill', kernel: 'lanczos3' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return fromPixels({
    width: info.width,
    height: info.height,
    data: new Uint8ClampedArray(data.buffer, data.byteOffset, data.length),
  })
}

/** At most this many pixels on the longer side. */
export function within(picture: Picture, side: number): Promise<Picture> {
  const share = Math.min(1, side / Math.max(picture.width, picture.height))
  return resized(
    picture,
    Math.max(1, Math.round(picture.width * share)),
    Math.max(1, Math.round(picture.height * share)),
  )
}

/** The part from (x, y), which may reach over the edges: there the nearest pixels go on. */
export function cropped(picture: Picture, x: number, y: number, width: number, height: number): Picture {
  const cut = (plane: Values) => cutValues(plane, picture.width, picture.height, x, y, width, height)
  const part = { width, height, red: cut(picture.red), green: cut(picture.green), blue: cut(picture.blue) }
  return picture.alpha ? { ...part, alpha: cut(picture.alpha) } : part
}

export function cutValues(
  plane: Values,
  fullWidth: number,
  fullHeight: number,
  x: number,
  y: number,
  width: number,
  height: number,
): Values {
  const part = new Float32Array(width * height)
  for (let row = 0; row < height; row++) {
    const from = Math.min(fullHeight - 1, Math.max(0, y + row)) * fullWidth
    if (x >= 0 && x + width <= fullWidth) {
      part.set(plane.subarray(from + x, from + x + width), row * width)
      continue
    }
    for (let column = 0; column < width; column++) {
      part[row * width + column] = plane[from + Math.min(fullWidth - 1, Math.max(0, x + column))]!
    }
  }
  return part
}

/** Fills the size and cuts what stands over, around the given point (in shares of the picture). */
export async function covering(
  picture: Picture,
  width: number,
  height: number,
  centreX = 0.5,
  centreY = 0.5,
): Promise<Picture> {
  const scale = Math.max(width / picture.width, height / picture.height)
  const whole = await resized(
    picture,
    Math.max(width, Math.round(picture.width * scale)),
    Math.max(height, Math.round(picture.height * scale)),
  )
  const shift = (full: number, part: number, centre: number) =>
    Math.round(Math.min(full - part, Math.max(0, full * centre - part / 2)))
  return cropped(whole, shift(whole.width, width, centreX), shift(whole.height, height, centreY), width, height)
}
