import { platform } from '@/app/environment'
import { ProcessingException } from '@/app/errors'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf, pathExtension } from '@/app/storage/mediaKind'
import { type PhotoFacts, readPhotoFacts, withPhotoFacts } from '@/media/pick/photoFacts'
import { encodeRgbaToPng } from '@/media/pick/png'
import { PlatformError } from '@/platform/errors'
import { nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { mediaTypeOf } from '@/platform/mediaType'
import { readMedia, writeMediaFile } from '@/storage/storedFiles'

/** What generations and editors take in: enough for their results, small enough to send. */
const mostPixels = 2_000_000

export interface ConvertedImage {
  path: string
  width: number
  height: number
}

/** The size that a picture is converted to: its own, or as many pixels as allowed in the same proportions. */
export function convertedSize({ width, height }: { width: number; height: number }): { width: number; height: number } {
  const scale = Math.sqrt(mostPixels / (width * height))
  if (scale >= 1) return { width, height }
  return { width: Math.max(2, Math.round(width * scale)), height: Math.max(2, Math.round(height * scale)) }
}

const withExtension = (path: string, extension: string): string =>
  path.slice(0, path.length - pathExtension(path).length) + extension

/** Writes any picture as an upright PNG of bounded size, named like `naming` with the ending ".png". */
export async function convertImageToPng(source: string, naming: string): Promise<ConvertedImage> {
  const { codec } = platform()
  const file = await readMedia(source)
  const path = withExtension(naming, '.png')
  try {
    const original = await codec.size(file)
    const size = convertedSize(original)
    if (original.type === 'image/png' && size.width === original.width && size.height === original.height) {
      if (path !== source) await writeMediaFile(path, file)
      return { path, ...size }
    }
    const image = await codec.decode(file, size)
    const { width, height } = image
    // A JPEG has no transparency to look for.
    const pixels = original.type === 'image/jpeg' ? null : codec.pixels(image)
    const png = !pixels || isOpaque(pixels.data) ? await codec.encode(image, 'png') : await encodeRgbaToPng(pixels)
    image.close()
    await writeMediaFile(path, await withPhotoFacts(png, await photoFactsOf(file)))
    return { path, width, height }
  } catch (error) {
    if (error instanceof PlatformError && error.code === 'no-space') throw error
    logWarning(`Could not decode image ${source}`, error)
    throw new ProcessingException('ImageProcessingException', `Could not decode image ${source}`, 'convertImageToPng')
  }
}

function isOpaque(data: Uint8ClampedArray, least = 255): boolean {
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! < least) return false
  return true
}

const photoFactsOf = async (photo: Blob): Promise<PhotoFacts | null> =>
  readPhotoFacts(new Uint8Array(await photo.arrayBuffer()))

/** Enough to find any part that is see-through. */
const checkedSide = 512
/** Making a picture smaller rounds. */
const nearlyOpaque = 250

/**
 * A picture as other apps want it: a photo of high quality, with the date and the camera of the photo that it was made
 * of. One that is see-through stays as it is. Answers the file to hand out, which lives for a day.
 */
export async function convertImageToPhoto(
  path: string,
  photo: string | null,
  onProgress?: (share: number) => void,
): Promise<string> {
  const { codec, files } = platform()
  const file = await readMedia(path)
  const { width, height } = await codec.size(file)
  const scale = Math.min(1, checkedSide / Math.max(width, height))
  const small = await codec.decode(file, { width: Math.ceil(width * scale), height: Math.ceil(height * scale) })
  const isWhole = isOpaque(codec.pixels(small).data, nearlyOpaque)
  small.close()
  if (!isWhole) return path
  const image = await codec.decode(file)
  onProgress?.(0.5)
  const jpeg = await codec.encode(image, 'jpeg', 0.95)
  onProgress?.(0.9)
  image.close()
  const facts = photo && (await photoFactsOf(await readMedia(photo)))
  const target = `picked/${nextTimeMs()}/${withExtension(nameOf(path), '.jpg')}`
  await files.write(target, await withPhotoFacts(jpeg, facts || null))
  return target
}

/**
 * The app and its browser tell what a file is by its ending. One that they do not know, such as an iPhone's HEIC, is
 * replaced by a copy in a common format. Whoever opens the picture at once and deals with a damaged one needs no `check`.
 */
export async function makeShowable(path: string, check = true): Promise<string> {
  const { codec, files } = platform()
  const kind = mediaKindOf(path)
  // Whatever calls itself a picture and is none, or only half of one, fails here: not as an empty place in a page, and not
  // after the upload.
  if (check && (kind === 'image' || kind === 'gif')) (await codec.decode(path)).close()
  if (kind !== 'unknown') return path
  const type = mediaTypeOf(path)
  if (type.startsWith('video/')) {
    const video = withExtension(path, '.mp4')
    await files.move(path, video)
    return video
  }
  const image = await codec.decode(path)
  const photo = /hei[cf]$/.test(type)
  const copy = withExtension(path, photo ? '.jpg' : '.png')
  const facts = await photoFactsOf(await files.blob(path))
  await files.write(copy, await withPhotoFacts(await codec.encode(image, photo ? 'jpeg' : 'png', 0.95), facts))
  image.close()
  await files.remove(path)
  return copy
}
