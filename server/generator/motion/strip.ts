import type { Square } from '@server/generator/motion/glances'
import { type Lights, lightsIn } from '@server/generator/motion/lights'
import type { Film } from '@server/generator/video/film'
import { reduced } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

/** One frame's coarse mask, above 0 inside, in the size of the small frames. */
export type Coarse = Float32Array

/** How sure a mask can be at most. */
export const sureness = 10

/** The longer side of the small frames, on which movement is followed and masks are kept. */
export const smallSide = 384

/** A frame on the way from a mark: small for its movement, and in full where it is looked at. */
export interface StripFrame {
  seconds: number
  small: Pixels
  lights: Lights
  full: Pixels | null
}

/** The model looks at every so many frames, of which four share one run of its encoder. */
const every = 5
const together = 4
const longestStrip = every * together

/**
 * The frames from a moment on, or back from it, in the order in which they are followed; each piece ends with one that is
 * looked at. Only one piece is kept at a time, so a long film needs no more memory than a short one.
 */
export async function* stripsFrom(
  film: Film,
  size: { width: number; height: number },
  from: number,
  to: number,
): AsyncGenerator<StripFrame[]> {
  const frameOf = (seconds: number, pixels: Pixels, isLook: boolean): StripFrame => {
    const small = reduced(pixels, smallSide)
    return { seconds, small, lights: lightsIn(small), full: isLook ? pixels : null }
  }
  if (to >= from) {
    let strip: { seconds: number; pixels: Pixels }[] = []
    const looked = () => strip.map(({ seconds, pixels }, at) => frameOf(seconds, pixels, isLook(at, strip.length)))
    for await (const { seconds, pixels } of film.frames(size.width, size.height, from, to + 1e-3)) {
      if (seconds <= from + 1e-3) continue
      strip.push({ seconds, pixels })
      if (strip.length < longestStrip) continue
      yield looked()
      strip = []
    }
    if (strip.length) yield looked()
    return
  }
  const step = longestStrip / film.fps
  for (let end = from; end > to + 1e-3; ) {
    const found: { seconds: number; pixels: Pixels }[] = []
    const start = Math.max(to, end - step)
    for await (const { seconds, pixels } of film.frames(size.width, size.height, start, end)) {
      if (seconds < start - 1e-3 || seconds >= end - 1e-3) continue
      found.push({ seconds, pixels })
      // Phones film at changing rates: those that are too many belong to the next piece.
      if (found.length > longestStrip) found.shift()
    }
    end = found.length === longestStrip ? found[0]!.seconds : start
    found.reverse()
    if (found.length) yield found.map(({ seconds, pixels }, at) => frameOf(seconds, pixels, isLook(at, found.length)))
  }
}

const isLook = (at: number, count: number): boolean => (at + 1) % every === 0 || at === count - 1

export interface Extent {
  left: number
  top: number
  right: number
  bottom: number
  area: number
}

export function extentOf(values: Coarse, width: number): Extent {
  const extent = { left: Infinity, top: Infinity, right: -1, bottom: -1, area: 0 }
  for (let at = 0; at < values.length; at++) {
    if (values[at]! <= 0) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    extent.area++
    extent.left = Math.min(extent.left, x)
    extent.right = Math.max(extent.right, x + 1)
    extent.top = Math.min(extent.top, y)
    extent.bottom = Math.max(extent.bottom, y + 1)
  }
  return extent
}

/** The square of a full frame that is worth a look, with room for what moves. */
export function squareAround(expected: Coarse, small: Pixels, full: Pixels, frames: number): Square {
  const scale = full.width / small.width
  const { left, top, right, bottom, area } = extentOf(expected, small.width)
  const longest = Math.max(full.width, full.height)
  if (!area) return { x: 0, y: 0, size: longest }
  const reach = Math.max(right - left, bottom - top) * scale
  const size = Math.min(longest, Math.max(longest / 5, reach * (1.35 + 0.03 * frames) + 30))
  // The network was taught with pictures in the upper left corner of its view.
  const placed = (middle: number, side: number) =>
    size >= side ? 0 : Math.min(side - size, Math.max(0, middle * scale - size / 2))
  return { x: placed((left + right) / 2, full.width), y: placed((top + bottom) / 2, full.height), size }
}
