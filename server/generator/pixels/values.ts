import type { Picture, Values } from '@server/generator/pixels/picture'
import { clamp } from '@/platform/numbers'

export function luminanceOf({ red, green, blue }: Picture): Values {
  const light = new Float32Array(red.length)
  for (let at = 0; at < light.length; at++) light[at] = 0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!
  return light
}

export function product(one: Values, other: Values): Values {
  const result = new Float32Array(one.length)
  for (let at = 0; at < result.length; at++) result[at] = one[at]! * other[at]!
  return result
}

export function combine(one: Values, other: Values, work: (one: number, other: number) => number): Values {
  const result = new Float32Array(one.length)
  for (let at = 0; at < result.length; at++) result[at] = work(one[at]!, other[at]!)
  return result
}

/** The largest of several values at each place. */
export function merged(...masks: Values[]): Values {
  const result = masks[0]!.slice()
  for (const mask of masks.slice(1))
    for (let at = 0; at < result.length; at++) if (mask[at]! > result[at]!) result[at] = mask[at]!
  return result
}

/** A curve over 0 to 1 as a table with 4096 steps and its end: powers are slow when every pixel needs some. */
export const curveOf = (work: (value: number) => number): Values =>
  Float32Array.from({ length: 4097 }, (_, index) => work(index / 4096))

export const onCurve = (curve: Values, value: number): number =>
  curve[value <= 0 ? 0 : value >= 1 ? 4096 : (value * 4096 + 0.5) | 0]!

/** A soft blur with the spread of a Gaussian: three box blurs, so its cost does not grow with the spread. */
export function blurred(values: Values, width: number, height: number, spread: number): Values {
  if (spread < 0.3) return values.slice()
  // A wide blur needs no fine pixels: it runs on a reduced copy and is spread out again, which softens it a little more.
  if (spread >= 2.4 && Math.min(width, height) > 64) {
    const step = Math.min(8, Math.max(2, Math.floor(spread / 2)))
    const [smallWidth, smallHeight] = [Math.ceil(width / step), Math.ceil(height / step)]
    const small = blurred(
      reducedValues(values, width, height, smallWidth, smallHeight),
      smallWidth,
      smallHeight,
      Math.sqrt(spread * spread - (step * step) / 4) / step,
    )
    return stretchedValues(small, smallWidth, smallHeight, width, height)
  }
  const [low, lows] = boxSizes(spread)
  const radii = [0, 1, 2].map((pass) => ((pass < lows ? low : low + 2) - 1) / 2)
  return boxed(values, width, height, radii)
}

/** One mean over 2 × radius + 1 pixels each way after the other. */
function boxed(values: Values, width: number, height: number, radii: number[]): Values {
  const result = new Float32Array(values.length)
  boxRows(values, result, width, height, radii)
  boxColumns(result, width, height, radii)
  return result
}

function boxSizes(spread: number): [size: number, count: number] {
  const ideal = Math.sqrt((12 * spread * spread) / 3 + 1)
  let low = Math.floor(ideal)
  if (low % 2 === 0) low--
  const count = Math.round((12 * spread * spread - 3 * low * low - 12 * low - 9) / (-4 * low - 4))
  return [Math.max(1, low), count]
}

/** Each row gets all its box blurs while it is in the processor's cache; at the edges the last pixel counts again. */
function boxRows(from: Values, to: Values, width: number, height: number, radii: number[]): void {
  const last = width - 1
  let [line, next] = [new Float32Array(width), new Float32Array(width)]
  for (let y = 0; y < height; y++) {
    line.set(from.subarray(y * width, y * width + width))
    for (const radius of radii) {
      if (radius < 1) continue
      const share = 1 / (2 * radius + 1)
      const [first, end] = [line[0]!, line[last]!]
      let sum = first * (radius + 1)
      for (let x = 1; x <= radius; x++) sum += x < last ? line[x]! : end
      let x = 0
      for (; x < radius && x < width; x++) {
        next[x] = sum * share
        sum += (x + radius + 1 < last ? line[x + radius + 1]! : end) - first
      }
      for (; x + radius + 1 < width; x++) {
        next[x] = sum * share
        sum += line[x + radius + 1]! - line[x - radius]!
      }
      for (; x < width; x++) {
        next[x] = sum * share
        sum += end - line[x - radius]!
      }
      ;[line, next] = [next, line]
    }
    to.set(line, y * width)
  }
}

/** So many columns at once stay in the cache from the top to the bottom of a picture. */
const stripWidth = 16

function boxColumns(values: Values, width: number, height: number, radii: number[]): void {
  const last = height - 1
  let [strip, next] = [new Float32Array(stripWidth * height), new Float32Array(stripWidth * height)]
  const sums = new Float64Array(stripWidth)
  for (let left = 0; left < width; left += stripWidth) {
    const wide = Math.min(stripWidth, width - left)
    for (let y = 0; y < height; y++) {
      const row = y * width + left
      const to = y * stripWidth
      for (let x = 0; x < wide; x++) strip[to + x] = values[row + x]!
    }
    for (const radius of radii) {
      if (radius < 1) continue
      const share = 1 / (2 * radius + 1)
      for (let x = 0; x < wide; x++) sums[x] = strip[x]! * (radius + 1)
      for (let y = 1; y <= radius; y++) {
        const row = Math.min(last, y) * stripWidth
        for (let x = 0; x < wide; x++) sums[x]! += strip[row + x]!
      }
      for (let y = 0; y < height; y++) {
        const row = y * stripWidth
        const coming = Math.min(last, y + radius + 1) * stripWidth
        const past = Math.max(0, y - radius) * stripWidth
        for (let x = 0; x < wide; x++) {
          const sum = sums[x]!
          next[row + x] = sum * share
          sums[x] = sum + strip[coming + x]! - strip[past + x]!
        }
      }
      ;[strip, next] = [next, strip]
    }
    for (let y = 0; y < height; y++) {
      const row = y * width + left
      const from = y * stripWidth
      for (let x = 0; x < wide; x++) values[row + x] = strip[from + x]!
    }
  }
}

export function reducedValues(
  values: Values,
  width: number,
  height: number,
  toWidth: number,
  toHeight: number,
): Values {
  const result = new Float32Array(toWidth * toHeight)
  const starts = Int32Array.from({ length: toWidth + 1 }, (_, column) => Math.floor((column * width) / toWidth))
  const sums = new Float32Array(width)
  for (let row = 0; row < toHeight; row++) {
    const top = Math.floor((row * height) / toHeight)
    const bottom = Math.max(top + 1, Math.floor(((row + 1) * height) / toHeight))
    sums.set(values.subarray(top * width, top * width + width))
    for (let y = top + 1; y < bottom; y++) {
      const from = y * width
      for (let x = 0; x < width; x++) sums[x]! += values[from + x]!
    }
    const to = row * toWidth
    for (let column = 0; column < toWidth; column++) {
      const left = starts[column]!
      const right = Math.max(left + 1, starts[column + 1]!)
      let sum = 0
      for (let x = left; x < right; x++) sum += sums[x]!
      result[to + column] = sum / ((right - left) * (bottom - top))
    }
  }
  return result
}

export function stretchedValues(
  values: Values,
  width: number,
  height: number,
  toWidth: number,
  toHeight: number,
): Values {
  const result = new Float32Array(toWidth * toHeight)
  const columns = new Int32Array(toWidth)
  const shares = new Float32Array(toWidth)
  for (let x = 0; x < toWidth; x++) {
    const at = clamp(((x + 0.5) * width) / toWidth - 0.5, 0, width - 1)
    columns[x] = Math.min(width - 2, Math.floor(at))
    if (width === 1) columns[x] = 0
    shares[x] = at - columns[x]!
  }
  // One row of the small plane at a time, already mixed from the two rows around it.
  const line = new Float32Array(width + 1)
  for (let y = 0; y < toHeight; y++) {
    const at = clamp(((y + 0.5) * height) / toHeight - 0.5, 0, height - 1)
    const top = Math.floor(at)
    const down = at - top
    const first = top * width
    const second = Math.min(height - 1, top + 1) * width
    for (let x = 0; x < width; x++) line[x] = values[first + x]! + (values[second + x]! - values[first + x]!) * down
    line[width] = line[width - 1]!
    const to = y * toWidth
    for (let x = 0; x < toWidth; x++) {
      const column = columns[x]!
      const value = line[column]!
      result[to + x] = value + (line[column + 1]! - value) * shares[x]!
    }
  }
  return result
}

/**
 * Smooths `values` along the shapes that `guide` shows, so that a rough mask takes on the picture's own edges.
 * `tolerance` is the contrast (0 to 1) under which the guide counts as flat.
 */
export function guided(
  values: Values,
  guide: Values,
  width: number,
  height: number,
  radius: number,
  tolerance: number,
): Values {
  const step = radius >= 4 ? Math.max(2, Math.floor(radius / 4)) : 1
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = (plane: Values) => (step === 1 ? plane : reducedValues(plane, width, height, w, h))
  const shapes = small(guide)
  const [slope, base] = slopesOf(values === guide ? shapes : small(values), shapes, w, h, radius / step, tolerance)
  return onSlopes(slope, base, w, h, guide, width, height)
}

/** For each place how the values follow the guide nearby: value = slope × guide + base. */
function slopesOf(values: Values, guide: Values, width: number, height: number, radius: number, tolerance: number) {
  const mean = (plane: Values) => boxed(plane, width, height, [Math.max(1, Math.round(radius))])
  const [guides, squares] = [mean(guide), mean(product(guide, guide))]
  // Many planes are smoothed along their own shapes.
  const own = values === guide
  const [means, products] = own ? [guides, squares] : [mean(values), mean(product(guide, values))]
  const slope = new Float32Array(guide.length)
  const base = new Float32Array(guide.length)
  for (let at = 0; at < slope.length; at++) {
    const spread = squares[at]! - guides[at]! * guides[at]!
    slope[at] = (products[at]! - guides[at]! * means[at]!) / (spread + tolerance * tolerance)
    base[at] = means[at]! - slope[at]! * guides[at]!
  }
  return [mean(slope), mean(base)] as const
}

function onSlopes(slope: Values, base: Values, w: number, h: number, guide: Values, width: number, height: number) {
  const large = (plane: Values) => (w === width ? plane : stretchedValues(plane, w, h, width, height))
  const [a, b] = [large(slope), large(base)]
  for (let at = 0; at < a.length; at++) a[at] = a[at]! * guide[at]! + b[at]!
  return a
}

/** Mean and spread of the values where the mask is set. */
export function statisticsOf(values: Values, mask: Values): { mean: number; spread: number } {
  let [weight, sum, squares] = [1e-6, 0, 0]
  for (let at = 0; at < values.length; at++) {
    const share = mask[at]!
    if (share < 0.01) continue
    weight += share
    sum += values[at]! * share
    squares += values[at]! * values[at]! * share
  }
  const mean = sum / weight
  return { mean, spread: Math.sqrt(Math.max(1e-6, squares / weight - mean * mean)) }
}
