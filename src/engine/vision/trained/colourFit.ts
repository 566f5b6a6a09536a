import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Colours from 0 to 1, one plane each. */
export interface Planes {
  width: number
  height: number
  red: Float32Array
  green: Float32Array
  blue: Float32Array
}

/** For every place the factors of a linear function of its colour: red, green, blue and what is added. */
export interface ColourFit {
  width: number
  height: number
  factors: [red: Float32Array, green: Float32Array, blue: Float32Array, base: Float32Array]
}

export function planesOf({ width, height, data }: Pixels): Planes {
  const plane = (channel: number) => {
    const values = new Float32Array(width * height)
    for (let at = 0, from = channel; at < values.length; at++, from += 4) values[at] = data[from]! / 255
    return values
  }
  return { width, height, red: plane(0), green: plane(1), blue: plane(2) }
}

/**
 * Answers a function that writes any values as linear functions of the picture's colours, each fitted within a small
 * window. So coarse values take on the edges of the picture, down to strands of hair.
 *
 * `smoothness` is the variance of colours that still count as one surface. There the factors are 0, or what `flat` says
 * for the given channel.
 */
export function colourWindows({ width, height, red, green, blue }: Planes, reach: number, smoothness: number) {
  const count = width * height
  const means = (values: Float32Array) => windowMeans(values, width, height, reach)
  const scratch = new Float32Array(count)
  const meanOfProduct = (one: Float32Array, other: Float32Array) => {
    for (let at = 0; at < count; at++) scratch[at] = one[at]! * other[at]!
    return means(scratch)
  }
  const [mr, mg, mb] = [means(red), means(green), means(blue)]
  const rr = meanOfProduct(red, red)
  const rg = meanOfProduct(red, green)
  const rb = meanOfProduct(red, blue)
  const gg = meanOfProduct(green, green)
  const gb = meanOfProduct(green, blue)
  const bb = meanOfProduct(blue, blue)
  // Each window's covariances are replaced by their inverse.
  for (let at = 0; at < count; at++) {
    const [r, g, b] = [mr[at]!, mg[at]!, mb[at]!]
    const a = rr[at]! - r * r + smoothness
    const d = gg[at]! - g * g + smoothness
    const f = bb[at]! - b * b + smoothness
    const e = rg[at]! - r * g
    const h = rb[at]! - r * b
    const k = gb[at]! - g * b
    const first = d * f - k * k
    const second = h * k - e * f
    const third = e * k - d * h
    const scale = 1 / (a * first + e * second + h * third)
    rr[at] = first * scale
    rg[at] = second * scale
    rb[at] = third * scale
    gg[at] = (a * f - h * h) * scale
    gb[at] = (e * h - a * k) * scale
    bb[at] = (a * d - e * e) * scale
  }

  return (values: Float32Array, flat?: { channel: 0 | 1 | 2; factor: Float32Array }): ColourFit => {
    const mv = means(values)
    const rv = meanOfProduct(red, values)
    const gv = meanOfProduct(green, values)
    const bv = meanOfProduct(blue, values)
    for (let at = 0; at < count; at++) {
      const mean = mv[at]!
      let x = rv[at]! - mr[at]! * mean
      let y = gv[at]! - mg[at]! * mean
      let z = bv[at]! - mb[at]! * mean
      if (flat) {
        const pull = smoothness * flat.factor[at]!
        if (flat.channel === 0) x += pull
        else if (flat.channel === 1) y += pull
        else z += pull
      }
      const r = rr[at]! * x + rg[at]! * y + rb[at]! * z
      const g = rg[at]! * x + gg[at]! * y + gb[at]! * z
      const b = rb[at]! * x + gb[at]! * y + bb[at]! * z
      rv[at] = r
      gv[at] = g
      bv[at] = b
      mv[at] = mean - r * mr[at]! - g * mg[at]! - b * mb[at]!
    }
    return { width, height, factors: [means(rv), means(gv), means(bv), means(mv)] }
  }
}

/** Means around every value in which what is close counts more. */
export const softMeans = (values: Float32Array, width: number, height: number, reach: number): Float32Array =>
  windowMeans(windowMeans(values, width, height, reach), width, height, reach)

/** The mean around every value, `reach` to each side; windows end at the border. */
export function windowMeans(values: Float32Array, width: number, height: number, reach: number): Float32Array {
  // Cutting out hair does little else than this, so the inner loops test nothing.
  const rows = new Float32Array(values.length)
  const shares = windowShares(width, reach)
  const [grows, shrinks] = [Math.max(0, width - reach), Math.min(width, reach + 1)]
  for (let y = 0; y < height; y++) {
    const start = y * width
    let sum = 0
    for (let x = 0; x < Math.min(reach, width); x++) sum += values[start + x]!
    let x = 0
    for (; x < Math.min(grows, shrinks); x++) {
      sum += values[start + x + reach]!
      rows[start + x] = sum * shares[x]!
    }
    for (; x < shrinks; x++) rows[start + x] = sum * shares[x]!
    for (; x < grows; x++) {
      sum += values[start + x + reach]! - values[start + x - reach - 1]!
      rows[start + x] = sum * shares[x]!
    }
    for (; x < width; x++) {
      sum -= values[start + x - reach - 1]!
      rows[start + x] = sum * shares[x]!
    }
  }
  const means = new Float32Array(values.length)
  const sums = new Float64Array(width)
  const downwards = windowShares(height, reach)
  for (let y = 0; y < Math.min(reach, height); y++) for (let x = 0; x < width; x++) sums[x]! += rows[y * width + x]!
  for (let y = 0; y < height; y++) {
    const [share, start] = [downwards[y]!, y * width]
    const entering = y + reach < height ? (y + reach) * width : -1
    const leaving = y > reach ? (y - reach - 1) * width : -1
    if (entering >= 0) for (let x = 0; x < width; x++) sums[x]! += rows[entering + x]!
    if (leaving >= 0) for (let x = 0; x < width; x++) sums[x]! -= rows[leaving + x]!
    for (let x = 0; x < width; x++) means[start + x] = sums[x]! * share
  }
  return means
}

/** For each place of a row one through the number of places that its window holds. */
const windowShares = (length: number, reach: number): Float64Array =>
  Float64Array.from({ length }, (_, at) => 1 / (Math.min(length - 1, at + reach) - Math.max(0, at - reach) + 1))

/** Where each of `count` pixels lies between the `from` values of a smaller row. */
export function placesBetween(count: number, from: number) {
  const first = new Int32Array(count)
  const second = new Int32Array(count)
  const share = new Float32Array(count)
  for (let index = 0; index < count; index++) {
    const at = clamp(((index + 0.5) * from) / count - 0.5, 0, from - 1)
    first[index] = Math.floor(at)
    second[index] = Math.min(from - 1, first[index]! + 1)
    share[index] = at - first[index]!
  }
  return { first, second, share }
}

/** Values in another size, each mixed from its four neighbours. */
export function stretched(
  values: Float32Array,
  width: number,
  height: number,
  toWidth: number,
  toHeight: number,
): Float32Array {
  const result = new Float32Array(toWidth * toHeight)
  stretchedRows(values, width, height, toWidth, toHeight, (row, y) => result.set(row, y * toWidth))
  return result
}

/** The same row by row, for whoever keeps something smaller. The row is written anew each time. */
export function stretchedRows(
  values: Float32Array,
  width: number,
  height: number,
  toWidth: number,
  toHeight: number,
  take: (row: Float32Array, y: number) => void,
): void {
  const across = placesBetween(toWidth, width)
  const down = placesBetween(toHeight, height)
  const row = new Float32Array(width)
  const wide = new Float32Array(toWidth)
  for (let y = 0; y < toHeight; y++) {
    const [upper, lower, ty] = [down.first[y]! * width, down.second[y]! * width, down.share[y]!]
    for (let x = 0; x < width; x++) row[x] = values[upper + x]! * (1 - ty) + values[lower + x]! * ty
    for (let x = 0; x < toWidth; x++) {
      const tx = across.share[x]!
      wide[x] = row[across.first[x]!]! * (1 - tx) + row[across.second[x]!]! * tx
    }
    take(wide, y)
  }
}

/** A part of a mask in a smaller size, from 0 to 1: each value is the mean of what it covers. */
export function reducedMask(
  mask: Uint8ClampedArray,
  width: number,
  part: Box,
  toWidth: number,
  toHeight: number,
): Float32Array {
  const sums = new Float32Array(toWidth * toHeight)
  const counts = new Float32Array(toWidth * toHeight)
  const columns = Int32Array.from({ length: part.width }, (_, x) => Math.floor((x * toWidth) / part.width))
  for (let y = 0; y < part.height; y++) {
    const row = Math.floor((y * toHeight) / part.height) * toWidth
    for (let x = 0, at = (part.y + y) * width + part.x; x < part.width; x++, at++) {
      sums[row + columns[x]!]! += mask[at]!
      counts[row + columns[x]!]!++
    }
  }
  return sums.map((sum, at) => sum / (255 * Math.max(1, counts[at]!)))
}

export const wholeOf = ({ width, height }: { width: number; height: number }): Box => ({ x: 0, y: 0, width, height })

/** The part of a picture that a mask takes up, with some room around; nothing for an empty mask. */
export function partOf(mask: Uint8ClampedArray, width: number, height: number, room: number): Box | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (mask[at]! < 16) continue
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      bottom = y
    }
  }
  if (right < 0) return null
  const [x, y] = [Math.max(0, left - room), Math.max(0, top - room)]
  return { x, y, width: Math.min(width, right + 1 + room) - x, height: Math.min(height, bottom + 1 + room) - y }
}

/**
 * The fitted values for every pixel of the picture, or of the part that the fit was made for, from 0 to 255. `low` and
 * below become 0, `high` and above 255.
 */
export function fittedMask(
  picture: Pixels,
  fit: ColourFit,
  low: number,
  high: number,
  part = wholeOf(picture),
): Uint8ClampedArray {
  const { data } = picture
  const mask = new Uint8ClampedArray(part.width * part.height)
  const across = placesBetween(part.width, fit.width)
  const down = placesBetween(part.height, fit.height)
  const rows = fit.factors.map(() => new Float32Array(fit.width))
  const [red, green, blue, base] = rows as ColourFit['factors']
  const gain = 255 / (high - low)
  for (let y = 0, to = 0; y < part.height; y++) {
    const [upper, lower, ty] = [down.first[y]! * fit.width, down.second[y]! * fit.width, down.share[y]!]
    for (const [plane, from] of fit.factors.entries()) {
      const row = rows[plane]!
      for (let x = 0; x < fit.width; x++) row[x] = from[upper + x]! * (1 - ty) + from[lower + x]! * ty
    }
    for (let x = 0, at = ((part.y + y) * picture.width + part.x) * 4; x < part.width; x++, at += 4, to++) {
      const left = across.first[x]!
      const right = across.second[x]!
      const t = across.share[x]!
      const s = 1 - t
      const value =
        ((red[left]! * s + red[right]! * t) * data[at]! +
          (green[left]! * s + green[right]! * t) * data[at + 1]! +
          (blue[left]! * s + blue[right]! * t) * data[at + 2]!) /
          255 +
        base[left]! * s +
        base[right]! * t
      mask[to] = (value - low) * gain
    }
  }
  return mask
}
