import type { Frame, Frames } from '@/engine/film/pictures/frame'
import { frameSeconds } from '@/engine/film/pictures/frame'

interface Chunk {
  readonly name: string
  readonly start: number
  readonly length: number
}

const headLength = 8

/** Chunks have a name, a length and an even number of bytes. One that is cut off ends the picture. */
function chunksIn(view: DataView, from: number, to: number): Chunk[] {
  const chunks: Chunk[] = []
  for (let at = from; at + headLength <= to; ) {
    const name = String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)))
    const length = view.getUint32(at + 4, true)
    if (at + headLength + length > to) break
    chunks.push({ name, start: at + headLength, length })
    at += headLength + length + (length % 2)
  }
  return chunks
}

const three = (view: DataView, at: number): number => view.getUint16(at, true) + view.getUint8(at + 2) * 65536

/** Where the frames begin in the chunk of one, behind its place and time. */
const frameHead = 16

export function webpFrames(view: DataView<ArrayBuffer>): Frames {
  const chunks = chunksIn(view, 12, view.byteLength)
  const head = chunks.find(({ name }) => name === 'VP8X')
  if (!head) return { width: 0, height: 0, frames: [] }
  const frames = chunks.flatMap(({ name, start, length }): Frame[] => {
    if (name !== 'ANMF' || length < frameHead) return []
    const [width, height] = [three(view, start + 6) + 1, three(view, start + 9) + 1]
    const flags = view.getUint8(start + 15)
    return [
      {
        file: stillWebp(view, chunksIn(view, start + frameHead, start + length), width, height),
        ...{ x: three(view, start) * 2, y: three(view, start + 3) * 2, width, height },
        seconds: frameSeconds(three(view, start + 12) / 1000),
        replaces: (flags & 2) !== 0,
        leaves: flags & 1 ? 'nothing' : 'itself',
      },
    ]
  })
  return { width: three(view, head.start + 4) + 1, height: three(view, head.start + 7) + 1, frames }
}

/** The same picture data in a file of their own. */
function stillWebp(view: DataView<ArrayBuffer>, chunks: readonly Chunk[], width: number, height: number): Blob {
  const data = chunks.filter(({ name }) => /^(ALPH|VP8[ L])$/.test(name))
  const parts = data.map(({ start, length }) => view.buffer.slice(start - headLength, start + length + (length % 2)))
  const hasAlpha = data.some(({ name }) => name === 'ALPH')
  const extended = hasAlpha ? [extendedHead(width, height)] : []
  const length = [...extended, ...parts].reduce((sum, { byteLength }) => sum + byteLength, 4)
  const start = new DataView(new ArrayBuffer(12))
  writeText(start, 0, 'RIFF')
  start.setUint32(4, length, true)
  writeText(start, 8, 'WEBP')
  return new Blob([start, ...extended, ...parts], { type: 'image/webp' })
}

/** Says that transparency is told apart from the colours. */
function extendedHead(width: number, height: number): ArrayBuffer {
  const head = new DataView(new ArrayBuffer(headLength + 10))
  writeText(head, 0, 'VP8X')
  head.setUint32(4, 10, true)
  head.setUint8(8, 0x10)
  for (const [at, side] of [
    [12, width],
    [15, height],
  ] as const) {
    head.setUint16(at, (side - 1) & 0xffff, true)
    head.setUint8(at + 2, (side - 1) >> 16)
  }
  return head.buffer
}

function writeText(view: DataView, at: number, text: string): void {
  for (let index = 0; index < text.length; index++) view.setUint8(at + index, text.charCodeAt(index))
}
