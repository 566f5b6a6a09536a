import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** A turned square of a picture. */
export interface Region {
  x: number // its centre
  y: number
  size: number
  angle: number // radians, clockwise
}

/** The picture with at most `side` pixels on its longer side; each new pixel is the mean of those it covers. */
export function reduced(picture: Pixels, side: number): Pixels {
  const longer = Math.max(picture.width, picture.height)
  if (longer <= side) return picture
  const width = Math.max(1, Math.round((picture.width * side) / longer))
  const height = Math.max(1, Math.round((picture.height * side) / longer))
  return resized(picture, width, height)
}

/** The picture, or a part of it in whole pixels, in a smaller size, which may have other proportions. */
export function resized(
  picture: Pixels,
  width: number,
  height: number,
  part: Box = { x: 0, y: 0, width: picture.width, height: picture.height },
): Pixels {
  const { data: from, width: across } = picture
  const data = new Uint8ClampedArray(width * height * 4)
  const columns = Array.from({ length: width + 1 }, (_, x) => Math.floor((x * part.width) / width))
  for (let y = 0; y < height; y++) {
    const top = Math.floor((y * part.height) / height)
    const bottom = Math.max(top + 1, Math.floor(((y + 1) * part.height) / height))
    for (let x = 0; x < width; x++) {
      const left = columns[x]!
      const right = Math.max(left + 1, columns[x + 1]!)
      let red = 0
      let green = 0
      let blue = 0
      let alpha = 0
      for (let row = top; row < bottom; row++) {
        const start = (part.y + row) * across + part.x
        for (let at = (start + left) * 4; at < (start + right) * 4; at += 4) {
          red += from[at]!
          green += from[at + 1]!
          blue += from[at + 2]!
          alpha += from[at + 3]!
        }
      }
      const count = (right - left) * (bottom - top)
      const to = (y * width + x) * 4
      data[to] = red / count
      data[to + 1] = green / count
      data[to + 2] = blue / count
      data[to + 3] = alpha / count
    }
  }
  return { width, height, data }
}

/**
 * A region as the input of a model: `side` × `side` pixels of three numbers from `low` to `high`. What lies outside the
 * picture is black.
 */
export function modelInput(picture: Pixels, region: Region, side: number, low: number, high: number): Float32Array {
  const input = new Float32Array(side * side * 3)
  const step = region.size / side
  // Each read covers two pixels; a larger region is read at several places per value, or fine detail would turn to noise.
  const reads = clamp(Math.ceil(step / 2), 1, 4)
  const along = { x: Math.cos(region.angle) * step, y: Math.sin(region.angle) * step }
  const scale = (high - low) / 255 / (reads * reads)
  const { width, height, data } = picture
  for (let row = 0; row < side; row++) {
    for (let column = 0; column < side; column++) {
      let red = 0
      let green = 0
      let blue = 0
      for (let part = 0; part < reads * reads; part++) {
        const u = column + ((part % reads) + 0.5) / reads - side / 2
        const v = row + (Math.floor(part / reads) + 0.5) / reads - side / 2
        const x = region.x + u * along.x - v * along.y - 0.5
        const y = region.y + u * along.y + v * along.x - 0.5
        if (x < -0.5 || y < -0.5 || x > width - 0.5 || y > height - 0.5) continue
        const left = Math.max(0, Math.floor(x))
        const top = Math.max(0, Math.floor(y))
        const tx = Math.max(0, x - left)
        const ty = Math.max(0, y - top)
        const a = (top * width + left) * 4
        const b = left + 1 < width ? a + 4 : a
        const c = top + 1 < height ? a + width * 4 : a
        const d = c + b - a
        const wa = (1 - tx) * (1 - ty)
        const wb = tx * (1 - ty)
        const wc = (1 - tx) * ty
        const wd = tx * ty
        red += data[a]! * wa + data[b]! * wb + data[c]! * wc + data[d]! * wd
        green += data[a + 1]! * wa + data[b + 1]! * wb + data[c + 1]! * wc + data[d + 1]! * wd
        blue += data[a + 2]! * wa + data[b + 2]! * wb + data[c + 2]! * wc + data[d + 2]! * wd
      }
      const to = (row * side + column) * 3
      input[to] = low + red * scale
      input[to + 1] = low + green * scale
      input[to + 2] = low + blue * scale
    }
  }
  return input
}
