/** What the first bytes of a picture tell, upright and without decoding it. */
export interface ImageHeader {
  width: number
  height: number
  type: string
  /**
   * 1 for a still picture, never 0.
   */
  frames: number
}

/** Reads PNG, JPEG, GIF and plain WebP; `null` for anything else and for damaged headers. */
export function readImageHeader(bytes: Uint8Array): ImageHeader | null {
  // The offset matters when `bytes` is a window into a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const tag = (at: number, length = 4) => String.fromCharCode(...bytes.subarray(at, at + length))
  try {
    if (tag(1, 3) === 'PNG') return still('image/png', view.getUint32(16), view.getUint32(20))
    if (tag(0, 3) === 'GIF')
      return {
        type: 'image/gif',
        width: view.getUint16(6, true),
        height: view.getUint16(8, true),
        frames: gifFrames(bytes),
      }
    if (view.getUint16(0) === 0xffd8) return jpeg(view, tag)
    if (tag(0) === 'RIFF' && tag(8) === 'WEBP') return webp(view, tag)
  } catch (error) {
    // Reading past the end of a `DataView` throws this, so a header that was cut off ends as null.
    if (!(error instanceof RangeError)) throw error
  }
  return null
}

/** Whether this is a photo in the format of Apple's cameras, which few browsers read. */
export function isHeic(bytes: Uint8Array): boolean {
  return /^ftyp(hei|hev|mif1|msf1)/.test(String.fromCharCode(...bytes.subarray(4, 12)))
}

const still = (type: string, width: number, height: number): ImageHeader => ({ type, width, height, frames: 1 })

function jpeg(view: DataView, tag: (at: number, length?: number) => string): ImageHeader {
  let turned = false
  // A segment's length counts its own two bytes but not the marker's: at 2 with length 16, the
  // next one starts at 20. Without a frame the loop runs off the end, and the caller catches that
  // error.
  for (let at = 2; ; at += 2 + view.getUint16(at + 2)) {
    while (view.getUint8(at) === 0xff && view.getUint8(at + 1) === 0xff) at++
    const marker = view.getUint8(at + 1)
    // Orientations above 4 lie on their side, so 4000 by 3000 is reported as 3000 by 4000.
    if (marker === 0xe1 && tag(at + 4) === 'Exif') turned = exifOrientation(view, at + 10) > 4
    // Every start of a frame, but not the tables that stand between their numbers.
    if (marker < 0xc0 || marker > 0xcf || [0xc4, 0xc8, 0xcc].includes(marker)) continue
    const [height, width] = [view.getUint16(at + 5), view.getUint16(at + 7)]
    return turned ? still('image/jpeg', height, width) : still('image/jpeg', width, height)
  }
}

function exifOrientation(view: DataView, start: number): number {
  // 'II' stands for little-endian; the numbers that follow are read accordingly.
  const little = view.getUint16(start) === 0x4949
  const directory = start + view.getUint32(start + 4, little)
  for (let index = 0; index < view.getUint16(directory, little); index++) {
    const field = directory + 2 + index * 12
    if (view.getUint16(field, little) === 0x0112) return view.getUint16(field + 8, little)
  }
  return 1
}

function gifFrames(bytes: Uint8Array): number {
  const tableSize = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  const skipBlocks = (at: number) => {
    // Each block starts with its length and a zero ends the row; so does the end of the bytes.
    while (bytes[at]) at += bytes[at]! + 1
    return at + 1
  }
  let frames = 0
  let at = 13 + tableSize(bytes[10]!)
  while (at < bytes.length) {
    if (bytes[at] === 0x21) at = skipBlocks(at + 2)
    else if (bytes[at] === 0x2c) {
      frames++
      // Ten bytes of descriptor and one for the code size, then the optional colour table, then
      // the blocks.
      at = skipBlocks(at + 11 + tableSize(bytes[at + 9]!))
    } else break
  }
  return Math.max(1, frames)
}

function webp(view: DataView, tag: (at: number) => string): ImageHeader | null {
  const kind = tag(12)
  if (kind === 'VP8 ') return still('image/webp', view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff)
  if (kind === 'VP8L') {
    const bits = view.getUint32(21, true)
    // Stored less one, in 14 bits each: 99 means 100 pixels.
    return still('image/webp', (bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1)
  }
  const [animated, hasExif] = [view.getUint8(20) & 0x02, view.getUint8(20) & 0x08]
  // Its orientation may turn the picture: let a decoder say.
  if (hasExif) return null
  // Three bytes hold the size less one; the mask drops the fourth that was read along.
  const size = (at: number) => (view.getUint32(at, true) & 0xffffff) + 1
  let frames = 0
  // Chunks are padded to an even length: one of 5 bytes takes 6, plus 8 for its head.
  for (let at = 12; animated && at + 8 <= view.byteLength; at += 8 + ((view.getUint32(at + 4, true) + 1) & ~1))
    if (tag(at) === 'ANMF') frames++
  return { type: 'image/webp', width: size(24), height: size(27), frames: Math.max(1, frames) }
}
