import type { Layer } from '@/engine/gpu/gpu'
import type { Frame, Passes } from '@/engine/gpu/passes'
import type { Pixels } from '@/platform/codec'

/** Draws a layer out of `source`; the same layer when there is nothing to change. */
export type Draw = (source: Layer, frame: Frame) => Layer

/** A part of a picture that is turned: where its upper left corner lies there, and where one pixel to the right and down leads. */
export interface TurnedPart {
  readonly width: number
  readonly height: number
  readonly start: readonly [x: number, y: number]
  readonly across: readonly [x: number, y: number]
  readonly down: readonly [x: number, y: number]
}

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

/** Draws a turned part of a picture of any size. */
export async function turnedPicture(
  passes: Passes,
  picture: Pixels,
  { width, height, start, across, down }: TurnedPart,
  breathe: () => Promise<void>,
  longest = passes.gpu.longestSide,
): Promise<Pixels> {
  const { gpu } = passes
  const image = new ImageData(picture.data as Uint8ClampedArray<ArrayBuffer>, picture.width, picture.height)
  const result = { width, height, data: new Uint8ClampedArray(width * height * 4) }
  // What a tile shows is longer than the tile where the picture is turned.
  const tile = Math.floor((longest - 2 * around) / Math.SQRT2)
  try {
    for (const row of spansOf(height, tile, 0)) {
      for (const column of spansOf(width, tile, 0)) {
        await breathe()
        const size = { width: column.to - column.from, height: row.to - row.from }
        const corner = (axis: 0 | 1, x: number, y: number) => start[axis] + x * across[axis] + y * down[axis]
        const shown = ([0, 1] as const).map((axis) => {
          const ends = [column.from, column.to].flatMap((x) => [row.from, row.to].map((y) => corner(axis, x, y)))
          const side = axis ? picture.height : picture.width
          const from = Math.min(side - 1, Math.max(0, Math.floor(Math.min(...ends)) - around))
          return { from, length: Math.max(1, Math.min(side, Math.ceil(Math.max(...ends)) + around) - from) }
        }) as [{ from: number; length: number }, { from: number; length: number }]
        const bitmap = await createImageBitmap(image, shown[0].from, shown[1].from, shown[0].length, shown[1].length, {
          premultiplyAlpha: 'premultiply',
        })
        const source = gpu.upload(bitmap)
        bitmap.close()
        const first = [
          corner(0, column.from, row.from) - shown[0].from,
          corner(1, column.from, row.from) - shown[1].from,
        ]
        const drawn = passes.turned(source, { start: first, across, down }, size)
        keep(result, column, row, { data: gpu.read(drawn), width: size.width, x: 0, y: 0 })
        gpu.release(drawn)
        gpu.release(source)
      }
    }
  } finally {
    gpu.clear()
  }
  return result
}
/** Reading between pixels needs those beside them. */
const around = 3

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
