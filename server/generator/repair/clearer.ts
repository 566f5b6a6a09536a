/*
 * Doubles a picture by sending it through a network piece by piece. Opaque pictures go straight
 * there. Cut-out ones first get colours spread into their transparent parts, pass through the same
 * steps as if opaque, and then receive their own alpha, enlarged separately by plain stretching.
 * The caller's watch can stop the work, and hears of its progress, before each piece.
 */
import { sessions } from '@server/generator/models/sessions'
import { fromPixels, isOpaque, mapPlanes, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, stretchedValues } from '@server/generator/pixels/values'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import { mix } from '@/platform/numbers'

/** The network sees pieces of this size, and so much around each of them. */
const [tile, around] = [224, 16]

/**
 * Twice as large in each direction, without the squares and worms that compression leaves behind. It shows only what the
 * photo tells: eyes, teeth and letters keep their shape.
 */
export function twiceAsLarge(photo: Pixels, watch?: Watch): Promise<Pixels> {
  return isOpaque(photo.data) ? grown(photo, watch) : grownCutOut(photo, watch)
}

/** Behind what is cut out lies black, which would shine through at its edges: its own colours go on there. */
async function grownCutOut(photo: Pixels, watch?: Watch): Promise<Pixels> {
  const { width, height } = photo
  const { alpha, ...picture } = fromPixels(photo)
  const around = (values: Values) => {
    const [near, far] = [blurred(values, width, height, 2), blurred(values, width, height, 12)]
    // The wide blur counts for a hundredth, so it decides only where the narrow one finds next to
    // nothing.
    return combine(near, far, (one, other) => one + other * 0.01)
  }
  const share = around(alpha!)
  const whole = mapPlanes(picture, (plane) => {
    // Colours weighted by alpha and divided by the equally blurred alpha give a mean of visible
    // pixels only; the tiny addend avoids dividing by zero far from them.
    const colours = combine(around(product(plane, alpha!)), share, (sum, by) => sum / (by + 1e-6))
    return plane.map((value, at) => mix(colours[at]!, value, alpha![at]!))
  })
  const result = await grown(toPixels(whole), watch)
  const edge = stretchedValues(alpha!, width, height, result.width, result.height)
  for (let at = 0; at < edge.length; at++) result.data[at * 4 + 3] = edge[at]! * 255
  return result
}

async function grown(photo: Pixels, { signal, onProgress }: Watch = {}): Promise<Pixels> {
  const { width, height, data: from } = photo
  const network = await sessions('clearer-2x')
  // Four times the bytes for twice each side. The fill makes alpha opaque, because only three
  // channels are written below.
  const result: Pixels = {
    width: width * 2,
    height: height * 2,
    data: new Uint8ClampedArray(from.length * 4).fill(255),
  }
  const count = Math.ceil(width / tile) * Math.ceil(height / tile)
  let done = 0
  for (let y = 0; y < height; y += tile) {
    for (let x = 0; x < width; x += tile) {
      // Gives the event loop a turn, so that an abort can arrive between pieces.
      await new Promise((resolve) => setTimeout(resolve))
      signal?.throwIfAborted()
      onProgress?.(done++ / count)
      // With a width of 500 the second piece starts at 224 and is read from 208 up to 464, 256
      // pixels wide; at the borders the margin is cut off.
      const [left, top] = [Math.max(0, x - around), Math.max(0, y - around)]
      const wide = Math.min(width, x + tile + around) - left
      const high = Math.min(height, y + tile + around) - top
      const data = new Float32Array(3 * wide * high)
      for (let channel = 0, to = 0; channel < 3; channel++)
        for (let row = 0; row < high; row++)
          for (let column = 0; column < wide; column++, to++)
            data[to] = from[((top + row) * width + left + column) * 4 + channel]!
      const [answer] = await network({ x: { data, shape: [1, 3, high, wide] } })
      const [endX, endY] = [Math.min(width, x + tile) * 2, Math.min(height, y + tile) * 2]
      for (let row = y * 2; row < endY; row++) {
        for (let column = x * 2; column < endX; column++) {
          // The answer is twice as wide as the piece and includes its margin. For that second
          // piece column 448 is read from 448 - 416 = 32, so the margin is dropped and neighbours
          // meet without overlap.
          const at = (row - top * 2) * wide * 2 + column - left * 2
          const to = (row * result.width + column) * 4
          for (let channel = 0; channel < 3; channel++)
            result.data[to + channel] = answer![channel * wide * high * 4 + at]!
        }
      }
    }
  }
  return result
}
