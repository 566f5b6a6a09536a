import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Adds to `shift` how far what lies at a place moves, in pixels. */
export type Move = (x: number, y: number, shift: { x: number; y: number }) => void

/** So many cells along the longer side of the moved part: enough for an iris. */
const cells = 224
/** Less than this cannot be seen. */
const still = 0.02

/** The picture with what lies in the box moved; nothing moves at the edge of the box. */
export async function warped(
  picture: Pixels,
  box: Box,
  moves: readonly Move[],
  breathe: () => Promise<void>,
): Promise<Pixels> {
  const { width, data } = picture
  const result = { width, height: picture.height, data: data.slice() }
  const cell = Math.max(1, Math.max(box.width, box.height) / cells)
  const [columns, rows] = [Math.ceil(box.width / cell) + 1, Math.ceil(box.height / cell) + 1]
  const shifts = new Float32Array(columns * rows * 2)
  const shift = { x: 0, y: 0 }
  for (let row = 0; row < rows; row++) {
    if (row % 16 === 0) await breathe()
    for (let column = 0; column < columns; column++) {
      const [x, y] = [box.x + column * cell, box.y + row * cell]
      let [fromX, fromY] = [x, y]
      // Moves say where something goes, pixels need to know where they come from.
      for (let turn = 0; turn < 5; turn++) {
        shift.x = shift.y = 0
        for (const move of moves) move(fromX, fromY, shift)
        if (shift.x === 0 && shift.y === 0) break
        fromX = x - shift.x
        fromY = y - shift.y
      }
      const edge = Math.min(column, row, columns - 1 - column, rows - 1 - row)
      const share = edge < 4 ? edge / 4 : 1
      shifts[(row * columns + column) * 2] = (fromX - x) * share
      shifts[(row * columns + column) * 2 + 1] = (fromY - y) * share
    }
  }
  const [right, bottom] = [width - 1, picture.height - 1]
  for (let y = box.y; y < box.y + box.height; y++) {
    if (y % 64 === 0) await breathe()
    const down = (y - box.y) / cell
    const row = Math.min(rows - 2, Math.floor(down))
    const ty = down - row
    for (let x = box.x; x < box.x + box.width; x++) {
      const along = (x - box.x) / cell
      const column = Math.min(columns - 2, Math.floor(along))
      const tx = along - column
      const at = (row * columns + column) * 2
      const under = at + columns * 2
      const shiftX =
        (shifts[at]! * (1 - tx) + shifts[at + 2]! * tx) * (1 - ty) +
        (shifts[under]! * (1 - tx) + shifts[under + 2]! * tx) * ty
      const shiftY =
        (shifts[at + 1]! * (1 - tx) + shifts[at + 3]! * tx) * (1 - ty) +
        (shifts[under + 1]! * (1 - tx) + shifts[under + 3]! * tx) * ty
      if (Math.abs(shiftX) + Math.abs(shiftY) < still) continue
      sample(data, width, clamp(x + shiftX, 0, right), clamp(y + shiftY, 0, bottom), right, bottom, result.data, x, y)
    }
  }
  return result
}

/** Curves through the four pixels on each side keep what they pass through as sharp as it was. */
function sample(
  data: Uint8ClampedArray,
  width: number,
  fromX: number,
  fromY: number,
  right: number,
  bottom: number,
  to: Uint8ClampedArray,
  x: number,
  y: number,
): void {
  const left = Math.floor(fromX)
  const top = Math.floor(fromY)
  const tx = fromX - left
  const ty = fromY - top
  // Written out: this runs for every pixel.
  const ax = tx * (-0.5 + tx * (1 - 0.5 * tx))
  const bx = 1 + tx * tx * (1.5 * tx - 2.5)
  const cx = tx * (0.5 + tx * (2 - 1.5 * tx))
  const dx = tx * tx * (0.5 * tx - 0.5)
  const ay = ty * (-0.5 + ty * (1 - 0.5 * ty))
  const by = 1 + ty * ty * (1.5 * ty - 2.5)
  const cy = ty * (0.5 + ty * (2 - 1.5 * ty))
  const dy = ty * ty * (0.5 * ty - 0.5)
  const x0 = Math.max(0, left - 1) * 4
  const x1 = left * 4
  const x2 = Math.min(right, left + 1) * 4
  const x3 = Math.min(right, left + 2) * 4
  let red = 0
  let green = 0
  let blue = 0
  let alpha = 0
  for (let line = -1; line <= 2; line++) {
    const start = Math.min(bottom, Math.max(0, top + line)) * width * 4
    const weight = line === -1 ? ay : line === 0 ? by : line === 1 ? cy : dy
    const p0 = start + x0
    const p1 = start + x1
    const p2 = start + x2
    const p3 = start + x3
    red += weight * (ax * data[p0]! + bx * data[p1]! + cx * data[p2]! + dx * data[p3]!)
    green += weight * (ax * data[p0 + 1]! + bx * data[p1 + 1]! + cx * data[p2 + 1]! + dx * data[p3 + 1]!)
    blue += weight * (ax * data[p0 + 2]! + bx * data[p1 + 2]! + cx * data[p2 + 2]! + dx * data[p3 + 2]!)
    alpha += weight * (ax * data[p0 + 3]! + bx * data[p1 + 3]! + cx * data[p2 + 3]! + dx * data[p3 + 3]!)
  }
  const at = (y * width + x) * 4
  to[at] = red
  to[at + 1] = green
  to[at + 2] = blue
  to[at + 3] = alpha
}
