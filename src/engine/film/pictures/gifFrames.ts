import type { Frame, Frames } from '@/engine/film/pictures/frame'
import { frameSeconds } from '@/engine/film/pictures/frame'

const block = { extension: 0x21, control: 0xf9, image: 0x2c }
const headLength = 13
const imageLength = 10

/** How many bytes the colours take that a field of flags announces. */
const coloursIn = (flags: number): number => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)

/** Behind the data that begins here: pieces with their lengths, until an empty one. */
function behindData(view: DataView, from: number): number {
  let at = from
  while (view.getUint8(at)) at += view.getUint8(at) + 1
  return at + 1
}

/** A file that is cut off has the frames that are whole. */
export function gifFrames(view: DataView<ArrayBuffer>): Frames {
  const frames: Frame[] = []
  const head = headLength + coloursIn(view.getUint8(10))
  try {
    let control: { start: number; end: number } | undefined
    for (let at = head; ; ) {
      const kind = view.getUint8(at)
      if (kind === block.extension) {
        const end = behindData(view, at + 2)
        if (view.getUint8(at + 1) === block.control) control = { start: at, end }
        at = end
      } else if (kind === block.image) {
        const end = behindData(view, at + imageLength + coloursIn(view.getUint8(at + 9)) + 1)
        frames.push(frameOf(view, { head, control, start: at, end }))
        control = undefined
        at = end
      } else break
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return { width: view.getUint16(6, true), height: view.getUint16(8, true), frames }
}

interface Places {
  readonly head: number
  readonly control?: { readonly start: number; readonly end: number }
  readonly start: number
  readonly end: number
}

function frameOf(view: DataView<ArrayBuffer>, { head, control, start, end }: Places): Frame {
  const [x, y, width, height] = [1, 3, 5, 7].map((at) => view.getUint16(start + at, true)) as [
    number,
    number,
    number,
    number,
  ]
  // The frame alone, in the upper left corner of a picture of its size.
  const own = new DataView(view.buffer.slice(0, head))
  own.setUint16(6, width, true)
  own.setUint16(8, height, true)
  const image = new DataView(view.buffer.slice(start, end))
  image.setUint32(1, 0)
  const transparency = control ? view.buffer.slice(control.start, control.end) : new ArrayBuffer(0)
  const leaving = control ? (view.getUint8(control.start + 3) >> 2) & 7 : 0
  return {
    file: new Blob([own, transparency, image, new Uint8Array([0x3b])], { type: 'image/gif' }),
    ...{ x, y, width, height },
    seconds: frameSeconds(control ? view.getUint16(control.start + 4, true) / 100 : 0),
    replaces: false,
    leaves: leaving === 2 ? 'nothing' : leaving === 3 ? 'what was before' : 'itself',
  }
}
