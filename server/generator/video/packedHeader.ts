import { open } from 'node:fs/promises'
import { inflateSync } from 'node:zlib'

/** Boxes with which films of this family begin. */
const first = /^(ftyp|moov|mdat|free|skip|wide|pnot|udta|junk|pict|uuid|moof|styp|sidx)$/
/** Hours of film have a header of some megabytes. */
const largestHeader = 64 * 2 ** 20

/** What the library never unpacks. */
const skipped = /^(mdat|free|skip|wide|uuid)$/
/** So a packed header begins. A box of its bytes follows, whose first number says how long it is unpacked. */
const packed = Buffer.from('dcomzlib')
const headOfBytes = 12

/**
 * Whether a small film would fill the memory: old ones may have a packed header, and the codecs' library unpacks whatever that
 * makes, also once more within it.
 */
export async function hasEndlessHeader(file: string): Promise<boolean> {
  const source = await open(file)
  try {
    const { size: whole } = await source.stat()
    const read = async (from: number, length: number) => {
      const bytes = Buffer.alloc(Math.max(0, Math.min(length, whole - from)))
      return bytes.subarray(0, (await source.read(bytes, 0, bytes.length, from)).bytesRead)
    }
    for (let at = 0; at < whole; ) {
      const head = await read(at, 16)
      if (head.length < 8) return false
      const kind = head.toString('latin1', 4, 8)
      if (!at && !first.test(kind)) return false
      const [short, long] = [head.readUInt32BE(0), head.length < 16 ? 0 : Number(head.readBigUInt64BE(8))]
      const length = short === 1 ? long : short
      const end = length < 8 ? whole : Math.min(whole, at + length)
      if (!skipped.test(kind) && (end - at > largestHeader || isEndless(await read(at, end - at)))) return true
      at = end
    }
    return false
  } finally {
    await source.close()
  }
}

function isEndless(box: Buffer): boolean {
  for (let at = box.indexOf(packed); at >= 0; at = box.indexOf(packed, at + 1)) {
    const start = at + packed.length + headOfBytes
    if (start > box.length) continue
    if (box.readUInt32BE(start - 4) > largestHeader) return true
    try {
      if (inflateSync(box.subarray(start), { maxOutputLength: largestHeader }).includes(packed)) return true
    } catch (error) {
      // What is damaged the library refuses by itself.
      if ((error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE') return true
    }
  }
  return false
}
