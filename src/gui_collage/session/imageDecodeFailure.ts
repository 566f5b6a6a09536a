/*
 * Reports photos that cannot be decoded, to the log and to analytics, with a guess at the format
 * and at whether the file was cut short. Both guesses come from the bytes alone and not from the
 * file name. The set of reported keys is shared by all callers in the environment, so repeated
 * attempts at the same file stay quiet.
 */
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'

const reported = service(() => new Set<string>())

/** Notes that a photo cannot be opened, once for each state of its file. */
export function reportImageDecodeFailure(bytes: Uint8Array | null, error: unknown, path: string, source: string): void {
  // The length stands for the state of the file: one that grows from 2048 to 4096 bytes is
  // reported again, one rewritten at the same length is not.
  const key = `${source}|${path}|${bytes?.length ?? null}`
  if (reported().has(key)) return
  reported().add(key)
  const type = bytes ? sniffImageFormat(bytes) : 'unknown'
  const reason = bytes && looksTruncated(bytes) ? 'truncated' : 'undecodable'
  // -1 marks bytes that were not there at all, as against 0 for an empty file.
  const count = bytes?.length ?? -1
  logWarning(`Image could not be decoded (${source}, ${type}, ${reason}): ${path} (${count} bytes)`, error)
  logAnalyticsEvent('media_image_fail', { bytes: count, type, reason, source })
}

const codes = (text: string): number[] => [...text].map((letter) => letter.charCodeAt(0))

const bytesMatchAt = (bytes: Uint8Array, offset: number, pattern: readonly number[]): boolean =>
  bytes.length >= offset + pattern.length && pattern.every((byte, index) => bytes[offset + index] === byte)

const heifBrands = ['heic', 'heix', 'hevc', 'hevx', 'heim', 'heis', 'mif1', 'msf1']

export function sniffImageFormat(bytes: Uint8Array): string {
  if (bytesMatchAt(bytes, 0, [0xff, 0xd8, 0xff])) return 'jpeg'
  if (bytesMatchAt(bytes, 0, [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])) return 'png'
  // RIFF also begins WAVE sounds, so the name at byte 8 decides.
  if (bytesMatchAt(bytes, 0, codes('RIFF')) && bytesMatchAt(bytes, 8, codes('WEBP'))) return 'webp'
  if (bytesMatchAt(bytes, 0, codes('GIF8'))) return 'gif'
  // The first four bytes hold the size of the box, so "ftyp" starts at 4 and the brand fills bytes
  // 8 to 11.
  if (!bytesMatchAt(bytes, 4, codes('ftyp')) || bytes.length < 12) return 'unknown'
  const brand = String.fromCharCode(...bytes.subarray(8, 12))
  if (brand === 'avif' || brand === 'avis') return 'avif'
  return heifBrands.includes(brand) ? 'heif' : 'unknown'
}

const pngEnd = [...codes('IEND'), 0xae, 0x42, 0x60, 0x82]

/** Whether the end of the file is missing, as after a download that was cut short. */
export function looksTruncated(bytes: Uint8Array): boolean {
  const { length } = bytes
  switch (sniffImageFormat(bytes)) {
    case 'jpeg':
      return !hasJpegEnd(bytes)
    case 'png':
      // Searching backwards from the end allows for extra bytes after the last chunk; it stops at
      // 8, where the signature ends.
      for (let at = length - pngEnd.length; at >= 8; at--) if (bytesMatchAt(bytes, at, pngEnd)) return false
      return true
    case 'webp':
      // The stored size leaves out the first 8 bytes: with 100 stored, the file needs 108. The
      // byteOffset matters when the array is a view into a larger buffer.
      return length < new DataView(bytes.buffer, bytes.byteOffset).getUint32(4, true) + 8
    case 'gif':
      return bytes[length - 1] !== 0x3b
    default:
      return false
  }
}

function hasJpegEnd(bytes: Uint8Array): boolean {
  // Walks from segment to segment by their lengths, starting after the two bytes of the start
  // marker. That way the end marker of a thumbnail inside a segment is not taken for the end of
  // the photo.
  let at = 2
  while (at + 1 < bytes.length && bytes[at] === 0xff) {
    const marker = bytes[at + 1]!
    if (marker === 0xd9) return true
    if (marker === 0xff) at += 1
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2
    else {
      if (at + 3 >= bytes.length) return false
      // The stored length counts its own two bytes but not the marker: a segment at 2 with length
      // 2 ends at 6.
      at += 2 + bytes[at + 2]! * 256 + bytes[at + 3]!
      if (marker === 0xda) {
        // Picture data follows the scan header without a length, so from here the end marker is
        // searched byte by byte.
        while (at + 1 < bytes.length) if (bytesMatchAt(bytes, at++, [0xff, 0xd9])) return true
        return false
      }
    }
  }
  return false
}
