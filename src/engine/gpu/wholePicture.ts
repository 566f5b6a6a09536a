import type { Layer } from '@/engine/gpu/gpu'
import type { Frame, Passes } from '@/engine/gpu/passes'
import type { Pixels } from '@/platform/codec'

/** Draws a layer out of `source`; the same layer when there is nothing to change. */
export type Draw = (source: Layer, frame: Frame) => Layer

/** One row or column of tiles: what is kept of it, and what is drawn so that the edges are right. */
interface Span {
  from: number
  to: number
  drawnFrom: number
  drawnTo: number
}

/** Parts of a length, each with `margin` around it, that are no longer than `longest`. */
function spansOf(length: number, longest: number, margin: number): Span[] {
  if (length <= longest) return [{ from: 0, to: length, drawnFrom: 0, drawnTo: length }]
  const step = longest - 2 * margin
  return Array.from({ length: Math.ceil(length / step) }, (_, at) => {
    const [from, to] = [at * step, Math.min(length, (at + 1) * step)]
    return { from, to, drawnFrom: Math.max(0, from - margin), drawnTo: Math.min(length, to + margin) }
  })
}

/**
 * Draws a picture of any size, in tiles where it is larger than the card takes. `reach` says how far around a pixel the
 * passes look, in pixels. When `draw` changes nothing, the picture is answered as it came.
 */
export async function drawnPicture(
  { gpu }: Passes,
  picture: Pixels,
  reach: number,
  draw: Draw,
  breathe: () => Promise<void>,
  longest = gpu.longestSide,
): Promise<Pixels> {
  const { width, height } = picture
  // Only a very long panorama under a strong blur would look further than this.
  const margin = Math.min(Math.ceil(reach), Math.floor(longest / 4))
  const image = new ImageData(picture.data as Uint8ClampedArray<ArrayBuffer>, width, height)
  const result = { width, height, data: new Uint8ClampedArray(picture.data.length) }
  try {
    for (const row of spansOf(height, longest, margin)) {
      for (const column of spansOf(width, longest, margin)) {
        await breathe()
        const [x, y] = [column.drawnFrom, row.drawnFrom]
        const bitmap = await createImageBitmap(image, x, y, column.drawnTo - x, row.drawnTo - y, {
          premultiplyAlpha: 'premultiply',
        })
        const source = gpu.upload(bitmap)
        bitmap.close()
        try {
          const drawn = draw(source, { x, y, width, height })
          if (drawn === source) return picture
          const from = { data: gpu.read(drawn), width: drawn.width, x: column.from - x, y: row.from - y }
          gpu.release(drawn)
          keep(result, column, row, from)
        } finally {
          gpu.release(source)
        }
      }
    }
  } finally {
    // Layers of this size are too large to lie around until the next edit.
    gpu.clear()
  }
  return result
}

function keep(
  picture: Pixels,
  column: Span,
  row: Span,
  from: { data: Uint8ClampedArray; width: number; x: number; y: number },
): void {
  const length = (column.to - column.from) * 4
  for (let y = row.from; y < row.to; y++) {
    const start = ((y - row.from + from.y) * from.width + from.x) * 4
    const line = from.data.subarray(start, start + length)
    for (let at = 0; at < length; at += 4) {
      const alpha = line[at + 3]!
      if (alpha === 255 || alpha === 0) continue
      for (let channel = at; channel < at + 3; channel++) line[channel] = (line[channel]! * 255) / alpha
    }
    picture.data.set(line, (y * picture.width + column.from) * 4)
  }
}
