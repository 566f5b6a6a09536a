import type { Borders } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Changes this small are noise of the way there and back. */
const leastChange = 3
/** The side of the squares in which a result is asked whether it shows something new. */
const cell = 4
/** How much a change may vary within a square and still be light or colour on the old things. */
const [evenChange, newThing] = [4, 12]

/**
 * Brings what a job has made of a smaller copy into the whole photo: where nothing changed the photo stays as it is, where
 * only light and colours did it keeps its fine detail, and new things take its place. `sent` and `result` have one size.
 * An enhanced picture `grows`: all its changes count, and nothing in it is new.
 */
export async function intoPhoto(
  photo: Pixels,
  sent: Pixels,
  result: Pixels,
  grows: boolean,
  breathe: () => Promise<void>,
): Promise<Pixels> {
  const { width, height } = photo
  const news = grows ? null : newThings(sent, result)
  const data = photo.data.slice()
  const columns = steps(width, result.width)
  const rows = steps(height, result.height)
  for (let y = 0; y < height; y++) {
    if (y % 128 === 0) await breathe()
    const { from: top, next: bottom, share: ty } = rows(y)
    for (let x = 0; x < width; x++) {
      const { from: left, next: right, share: tx } = columns(x)
      const [a, b] = [(top * result.width + left) * 4, (top * result.width + right) * 4]
      const [c, d] = [(bottom * result.width + left) * 4, (bottom * result.width + right) * 4]
      const [wa, wb, wc, wd] = [(1 - tx) * (1 - ty), tx * (1 - ty), (1 - tx) * ty, tx * ty]
      const mean = (from: Uint8ClampedArray, channel: number) =>
        from[a + channel]! * wa + from[b + channel]! * wb + from[c + channel]! * wc + from[d + channel]! * wd
      const [red, green, blue] = [mean(sent.data, 0), mean(sent.data, 1), mean(sent.data, 2)]
      const [newRed, newGreen, newBlue] = [mean(result.data, 0), mean(result.data, 1), mean(result.data, 2)]
      const change = Math.max(Math.abs(newRed - red), Math.abs(newGreen - green), Math.abs(newBlue - blue))
      if (!grows && change < leastChange) continue
      const detail = news ? 1 - news(left, top) : 1
      const at = (y * width + x) * 4
      data[at] = newRed + (photo.data[at]! - red) * detail
      data[at + 1] = newGreen + (photo.data[at + 1]! - green) * detail
      data[at + 2] = newBlue + (photo.data[at + 2]! - blue) * detail
    }
  }
  return { width, height, data }
}

/** Between which two pixels of a smaller row each pixel lies. */
function steps(length: number, smaller: number) {
  const [from, next] = [new Uint32Array(length), new Uint32Array(length)]
  const share = new Float32Array(length)
  for (let at = 0; at < length; at++) {
    const place = clamp(((at + 0.5) * smaller) / length - 0.5, 0, smaller - 1)
    from[at] = Math.floor(place)
    next[at] = Math.min(smaller - 1, from[at]! + 1)
    share[at] = place - from[at]!
  }
  return (at: number) => ({ from: from[at]!, next: next[at]!, share: share[at]! })
}

/** How far a place shows something that was not there: 0 to 1. New light is even, new things have edges. */
function newThings(sent: Pixels, result: Pixels): (x: number, y: number) => number {
  const { width, height } = result
  const [across, down] = [Math.ceil(width / cell), Math.ceil(height / cell)]
  const uneven = new Float32Array(across * down)
  for (let row = 0; row < down; row++)
    for (let column = 0; column < across; column++) {
      let [count, sum, squares] = [0, 0, 0]
      for (let y = row * cell; y < Math.min(height, (row + 1) * cell); y++)
        for (let x = column * cell; x < Math.min(width, (column + 1) * cell); x++) {
          const at = (y * width + x) * 4
          const change =
            (result.data[at]! - sent.data[at]!) * 0.3 +
            (result.data[at + 1]! - sent.data[at + 1]!) * 0.6 +
            (result.data[at + 2]! - sent.data[at + 2]!) * 0.1
          count++
          sum += change
          squares += change * change
        }
      uneven[row * across + column] = Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2))
    }
  const around = (column: number, row: number): number => {
    let most = 0
    for (let y = Math.max(0, row - 1); y <= Math.min(down - 1, row + 1); y++)
      for (let x = Math.max(0, column - 1); x <= Math.min(across - 1, column + 1); x++)
        most = Math.max(most, uneven[y * across + x]!)
    return most
  }
  const news = new Float32Array(across * down)
  for (let row = 0; row < down; row++)
    for (let column = 0; column < across; column++)
      news[row * across + column] = clamp((around(column, row) - evenChange) / (newThing - evenChange), 0, 1)
  return (x, y) => news[Math.floor(y / cell) * across + Math.floor(x / cell)]!
}

/** How wide the photo fades into what was painted around it, as a share of its longer side. */
const seam = 0.006

/**
 * The photo with what a job has painted around it. `canvas` is the photo with its empty borders, `painted` has the same
 * size.
 */
export function surrounded(canvas: Pixels, painted: Pixels, borders: Borders): Pixels {
  const { width, height } = canvas
  const { top = 0, right = 0, bottom = 0, left = 0 } = borders
  const [photoWidth, photoHeight] = [width / (1 + left + right), height / (1 + top + bottom)]
  const soft = Math.max(1, Math.max(photoWidth, photoHeight) * seam)
  const inside = (at: number, start: number, end: number, before: number, after: number): number =>
    Math.min(before > 0 ? (at - start) / soft : 1, after > 0 ? (end - at) / soft : 1)
  const data = painted.data.slice()
  for (let y = 0; y < height; y++) {
    const down = inside(y, top * photoHeight, (1 + top) * photoHeight, top, bottom)
    if (down <= 0) continue
    for (let x = 0; x < width; x++) {
      const share = clamp(Math.min(down, inside(x, left * photoWidth, (1 + left) * photoWidth, left, right)), 0, 1)
      const at = (y * width + x) * 4
      const own = (share * canvas.data[at + 3]!) / 255
      for (let channel = at; own > 0 && channel < at + 4; channel++)
        data[channel] = canvas.data[channel]! * own + painted.data[channel]! * (1 - own)
    }
  }
  return { width, height, data }
}
