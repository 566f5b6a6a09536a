import type { Pixels } from '@/platform/codec'

const signature = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]

/**
 * Writes a PNG with exactly these colours. A canvas would round those of nearly transparent pixels away. Compression runs
 * outside the interface thread.
 */
export async function encodeRgbaToPng({ width, height, data }: Pixels): Promise<Blob> {
  // Each row begins with its filter: 0 for none.
  const stride = width * 4
  const rows = new Uint8Array(height * (stride + 1))
  for (let row = 0; row < height; row++)
    rows.set(data.subarray(row * stride, (row + 1) * stride), row * (stride + 1) + 1)

  const size = new DataView(new ArrayBuffer(13))
  size.setUint32(0, width)
  size.setUint32(4, height)
  size.setUint16(8, 0x0806) // 8 bits a channel, with alpha
  const packed = new Blob([rows]).stream().pipeThrough(new CompressionStream('deflate'))
  return new Blob(
    [
      new Uint8Array(signature),
      pngChunk('IHDR', new Uint8Array(size.buffer)),
      pngChunk('IDAT', new Uint8Array(await new Response(packed).arrayBuffer())),
      pngChunk('IEND', new Uint8Array()),
    ],
    { type: 'image/png' },
  )
}

export function pngChunk(name: string, content: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(12 + content.length)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, content.length)
  bytes.set(new TextEncoder().encode(name), 4)
  bytes.set(content, 8)
  view.setUint32(8 + content.length, crc32(bytes.subarray(4, 8 + content.length)))
  return bytes
}

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value
})

function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff
  for (const byte of bytes) crc = crcTable[(crc ^ byte) & 0xff]! ^ (crc >>> 8)
  return (crc ^ 0xffffffff) >>> 0
}
