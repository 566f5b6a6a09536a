import { softMeans } from '@/engine/vision/trained/colourFit'
import type { Session, Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { PlatformError, type Watch } from '@/platform/errors'

/** Both models see pieces of this size; the pieces share a seam in which one fades into the next. */
const tile = 256
const seam = 32
/** Larger pictures would keep a person waiting for minutes. */
export const mostDetailPixels = 2_000_000
/** Of the noisy picture this much stays, or skin looks like wax. */
const keptNoise = 0.25

/** Takes away light shake and softness. The picture must not have more than `mostDetailPixels`. */
export async function deblurred(picture: Pixels, sessions: Sessions, watch: Watch = {}): Promise<Pixels> {
  const model = await sessions('deblurring-256')
  return tiled(picture, model, stepsOf(tileCount(picture), watch))
}

/**
 * Takes away noise. That of phones is coarse, several pixels wide, which the model takes for detail: it first sees every
 * second pixel only, four times, and then the whole.
 */
export async function denoised(picture: Pixels, sessions: Sessions, watch: Watch = {}): Promise<Pixels> {
  const model = await sessions('denoising-256')
  const parts = [0, 1, 2, 3].map((part) => everySecond(picture, part & 1, part >> 1))
  const step = stepsOf(
    parts.reduce((sum, part) => sum + tileCount(part), tileCount(picture)),
    watch,
  )
  const together: Pixels = { ...picture, data: new Uint8ClampedArray(picture.data) }
  for (const [index, part] of parts.entries()) layBack(await tiled(part, model, step), together, index & 1, index >> 1)
  const clean = await tiled(together, model, step)
  for (let at = 0; at < clean.data.length; at++)
    clean.data[at] = clean.data[at]! + (picture.data[at]! - clean.data[at]!) * keptNoise
  return clean
}

/** Called before each tile: ends the work when it is no longer wanted, and lets other messages of the thread in. */
function stepsOf(count: number, { signal, onProgress }: Watch): () => Promise<void> {
  let done = 0
  return async () => {
    await new Promise((resolve) => setTimeout(resolve))
    if (signal?.aborted) throw new PlatformError('cancelled', 'Stopped early')
    onProgress?.(done++ / count)
  }
}

const tileCount = ({ width, height }: Pixels): number => startsOf(width).length * startsOf(height).length

/** Where tiles begin along a side. They lie evenly, so no sliver is left for the last one. */
function startsOf(length: number): number[] {
  if (length <= tile) return [0]
  const count = Math.ceil((length - seam) / (tile - seam))
  return Array.from({ length: count }, (_, index) => Math.round((index * (length - tile)) / (count - 1)))
}

async function tiled(picture: Pixels, model: Session, step: () => Promise<void>): Promise<Pixels> {
  const { width, height, data } = picture
  const sums = new Float32Array(width * height * 3)
  const weights = new Float32Array(width * height)
  const input = new Float32Array(tile * tile * 3)
  for (const top of startsOf(height)) {
    for (const left of startsOf(width)) {
      await step()
      for (let y = 0, to = 0; y < tile; y++) {
        const row = mirrored(top + y, height) * width
        for (let x = 0; x < tile; x++) {
          const from = (row + mirrored(left + x, width)) * 4
          for (let channel = 0; channel < 3; channel++) input[to++] = data[from + channel]! / 255
        }
      }
      const [answer] = await model({ x: { data: input, shape: [1, tile, tile, 3] } })
      for (let y = 0; y < tile && top + y < height; y++) {
        for (let x = 0; x < tile && left + x < width; x++) {
          const weight = fade(x) * fade(y)
          const at = (top + y) * width + left + x
          weights[at]! += weight
          for (let channel = 0; channel < 3; channel++)
            sums[at * 3 + channel]! += answer![(y * tile + x) * 3 + channel]! * weight
        }
      }
    }
  }
  const result = new Uint8ClampedArray(data)
  for (let channel = 0; channel < 3; channel++) {
    // The models shift tones a little, each tile in its own way: over wider areas the old ones stay.
    const change = new Float32Array(width * height)
    for (let at = 0; at < change.length; at++)
      change[at] = sums[at * 3 + channel]! / weights[at]! - data[at * 4 + channel]! / 255
    const shift = softMeans(change, width, height, seam / 2)
    for (let at = 0; at < change.length; at++) result[at * 4 + channel]! += (change[at]! - shift[at]!) * 255
  }
  return { width, height, data: result }
}

/** Never 0, so that the picture's own border is covered too. */
const fade = (place: number): number => Math.min(1, (Math.min(place, tile - 1 - place) + 0.5) / seam)

/** Beyond its border a picture goes on backwards. */
function mirrored(place: number, length: number): number {
  const turn = place % (2 * length)
  return turn < length ? turn : 2 * length - 1 - turn
}

function everySecond({ width, height, data }: Pixels, left: number, top: number): Pixels {
  const part = { width: Math.ceil((width - left) / 2), height: Math.ceil((height - top) / 2) }
  const result = new Uint8ClampedArray(part.width * part.height * 4)
  for (let y = 0, to = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++, to += 4) {
      const from = ((top + 2 * y) * width + left + 2 * x) * 4
      for (let channel = 0; channel < 4; channel++) result[to + channel] = data[from + channel]!
    }
  return { ...part, data: result }
}

function layBack(part: Pixels, whole: Pixels, left: number, top: number): void {
  for (let y = 0, from = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++, from += 4) {
      const to = ((top + 2 * y) * whole.width + left + 2 * x) * 4
      for (let channel = 0; channel < 4; channel++) whole.data[to + channel] = part.data[from + channel]!
    }
}
