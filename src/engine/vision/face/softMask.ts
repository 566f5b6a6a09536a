import { boundsOf, type Point, roomAround } from '@/engine/vision/face/geometry'
import { filledShapes } from '@/engine/vision/outlines'
import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** Where something lies on a face. */
export interface Shaped {
  /** Closed lines in pixels of the picture. */
  readonly shapes: readonly (readonly Point[])[]
  /** How far its edge fades, in pixels. */
  readonly soft: number
  /** Ends softly before this line, even where it is cut off: the outline of a face. */
  readonly within?: readonly Point[]
  /** Stays free up to its edge: an open eye. */
  readonly free?: readonly Point[]
}

/** A soft mask over a box: one value from 0 to 1 for each of its own pixels, which may be larger than the picture's. */
export interface Mask {
  readonly box: Box
  readonly width: number
  readonly height: number
  readonly data: Float32Array
}

/** Sharp shapes are drawn at most so large, which is as sharp as a lens. */
const longestMask = 1400

export function softMask(paint: Shaped, picture: Pixels): Mask | null {
  const { soft } = paint
  const room = Math.ceil(soft * 2 + 2)
  const bounds = boundsOf(paint.shapes.flat())
  const box = roomAround(bounds, { left: room, top: room, right: room, bottom: room }, picture)
  if (!(box.width > 0 && box.height > 0)) return null
  const scale = Math.min(1, 4 / Math.max(1, soft), longestMask / Math.max(box.width, box.height))
  const [width, height] = [Math.max(1, Math.ceil(box.width * scale)), Math.max(1, Math.ceil(box.height * scale))]
  let data = Float32Array.from(filledShapes(paint.shapes, box, width, height), (value) => value / 255)
  const reach = Math.round((soft * scale) / 1.7)
  for (let turn = 0; turn < 3 && reach > 0; turn++) data = blurred(data, width, height, reach)
  if (paint.within) {
    const inside = Float32Array.from(filledShapes([paint.within], box, width, height))
    const edge = blurred(inside, width, height, Math.max(1, reach))
    // A narrow shape has lost strength by its softness.
    const peak = data.reduce((most, value) => Math.max(most, value), 0.2)
    for (let at = 0; at < data.length; at++) data[at]! *= smoothStep(edge[at]!, 128, 235) / peak
  }
  if (paint.free) {
    const free = filledShapes([paint.free], box, width, height)
    for (let at = 0; at < data.length; at++) data[at]! *= 1 - free[at]! / 255
  }
  return { box, width, height, data }
}

/** The mean of each value and its neighbours, first along the rows, then along the columns. */
export function blurred(values: Float32Array, width: number, height: number, reach: number): Float32Array<ArrayBuffer> {
  const pass = (from: Float32Array, length: number, count: number, step: number, next: number) => {
    const to = new Float32Array(from.length)
    const whole = 2 * reach + 1
    for (let line = 0; line < count; line++) {
      const start = line * next
      const last = length - 1
      let sum = 0
      for (let at = -reach; at <= reach; at++) sum += from[start + Math.min(last, Math.max(0, at)) * step]!
      for (let at = 0; at < length; at++) {
        to[start + at * step] = sum / whole
        sum += from[start + Math.min(last, at + reach + 1) * step]! - from[start + Math.max(0, at - reach) * step]!
      }
    }
    return to
  }
  return pass(pass(values, width, height, 1, width), height, width, width, 1)
}

/** Calls `use` for each pixel that the mask touches, with its place in the data and its share. */
export function eachPixel(
  { box, width, height, data }: Mask,
  picture: Pixels,
  use: (at: number, share: number) => void,
): void {
  const row = new Float32Array(width + 1)
  for (let y = 0; y < box.height; y++) {
    blendRow(data, width, height, ((y + 0.5) * height) / box.height - 0.5, row)
    let at = ((box.y + y) * picture.width + box.x) * 4
    for (let x = 0; x < box.width; x++, at += 4) {
      const along = Math.min(width - 1, Math.max(0, ((x + 0.5) * width) / box.width - 0.5))
      const left = Math.floor(along)
      const share = row[left]! + (row[left + 1]! - row[left]!) * (along - left)
      if (share > 0.004 || share < -0.004) use(at, share)
    }
  }
}

/** What lies between two rows of a plane; its last value stands twice, so that every one has a right neighbour. */
export function blendRow(plane: Float32Array, width: number, height: number, place: number, row: Float32Array): void {
  const down = Math.min(height - 1, Math.max(0, place))
  const upper = Math.floor(down) * width
  const lower = Math.min(height - 1, Math.floor(down) + 1) * width
  const share = down % 1
  for (let x = 0; x < width; x++) row[x] = plane[upper + x]! * (1 - share) + plane[lower + x]! * share
  row[width] = row[width - 1]!
}
