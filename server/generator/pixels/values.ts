import type { Picture, Values } from '@server/generator/pixels/picture'

export const clamp = (value: number, low = 0, high = 1): number => (value < low ? low : Math.min(value, high))
export const mix = (from: number, to: number, share: number): number => from + (to - from) * share

/** 0 below `from`, 1 above `to`, smooth between; `from` may be the larger one. */
export function smooth(from: number, to: number, value: number): number {
  const share = clamp((value - from) / (to - from))
  return share * share * (3 - 2 * share)
}

export function luminanceOf({ red, green, blue }: Picture): Values {
  const light = new Float32Array(red.length)
  for (let at = 0; at < light.length; at++) light[at] = 0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!
  return light
}

export function combine(one: Values, other: Values, work: (one: number, other: number) => number): Values {
  const result = new Float32Array(one.length)
  for (let at = 0; at < result.length; at++) result[at] = work(one[at]!, other[at]!)
  return result
}

/** A soft blur with the spread of a Gaussian: three box blurs, so its cost does not grow with the spread. */
export function blurred(values: Values, width: number, height: number, spread: number): Values {
  if (spread < 0.3) return values.slice()
  // A wide blur needs no fine pixels: it runs on a reduced copy and is spread out again.
  if (spread > 12 && Math.min(width, height) > 64) {
    const step = Math.min(8, Math.floor(spread / 5))
    const [smallWidth, smallHeight] = [Math.ceil(width / step), Math.ceil(height / step)]
    const small = blurred(
      reducedValues(values, width, height, smallWidth, smallHeight),
      smallWidth,
      smallHeight,
      spread / step,
    )
    return stretchedValues(small, smallWidth, smallHeight, width, height)
  }
  const [low, lows] = boxSizes(spread)
  let from = values
  let to = new Float32Array(values.length)
  const spare = new Float32Array(values.length)
  for (let pass = 0; pass < 3; pass++) {
    const radius = ((pass < lows ? low : low + 2) - 1) / 2
    boxRows(from, spare, width, height, radius)
    boxColumns(spare, to, width, height, radius)
    from = to
    if (pass === 0) to = new Float32Array(values.length)
  }
  return from
}

function boxSizes(spread: number): [size: number, count: number] {
  const ideal = Math.sqrt((12 * spread * spread) / 3 + 1)
  let low = Math.floor(ideal)
  if (low % 2 === 0) low--
  const count = Math.round((12 * spread * spread - 3 * low * low - 12 * low - 9) / (-4 * low - 4))
  return [Math.max(1, low), count]
}

/** The mean over 2 × radius + 1 pixels of the row; at the edges the last pixel counts again. */
function boxRows(from: Values, to: Values, width: number, height: number, radius: number): void {
  const share = 1 / (2 * radius + 1)
  const last = width - 1
  for (let y = 0; y < height; y++) {
    const row = y * width
    let sum = from[row]! * (radius + 1)
    for (let x = 1; x <= radius; x++) sum += from[row + Math.min(last, x)]!
    for (let x = 0; x < width; x++) {
      to[row + x] = sum * share
      sum += from[row + Math.min(last, x + radius + 1)]! - from[row + Math.max(0, x - radius)]!
    }
  }
}

function boxColumns(from: Values, to: Values, width: number, height: number, radius: number): void {
  const share = 1 / (2 * radius + 1)
  const last = height - 1
  // Whole rows at once: walking down single columns would miss the processor's cache at every step.
  const sums = new Float64Array(width)
  for (let x = 0; x < width; x++) sums[x] = from[x]! * (radius + 1)
  for (let y = 1; y <= radius; y++) {
    const row = Math.min(last, y) * width
    for (let x = 0; x < width; x++) sums[x]! += from[row + x]!
  }
  for (let y = 0; y < height; y++) {
    const row = y * width
    const next = Math.min(last, y + radius + 1) * width
    const past = Math.max(0, y - radius) * width
    for (let x = 0; x < width; x++) {
      to[row + x] = sums[x]! * share
      sums[x]! += from[next + x]! - from[past + x]!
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
  for (let row = 0; row < toHeight; row++) {
    const top = Math.floor((row * height) / toHeight)
    const bottom = Math.max(top + 1, Math.floor(((row + 1) * height) / toHeight))
    for (let column = 0; column < toWidth; column++) {
      const left = Math.floor((column * width) / toWidth)
      const right = Math.max(left + 1, Math.floor(((column + 1) * width) / toWidth))
      let sum = 0
      for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) sum += values[y * width + x]!
      result[row * toWidth + column] = sum / ((right - left) * (bottom - top))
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
  const beside = width > 1 ? 1 : 0
  for (let y = 0; y < toHeight; y++) {
    const at = clamp(((y + 0.5) * height) / toHeight - 0.5, 0, height - 1)
    const top = Math.floor(at)
    const down = at - top
    const first = top * width
    const second = Math.min(height - 1, top + 1) * width
    for (let x = 0; x < toWidth; x++) {
      const column = columns[x]!
      const share = shares[x]!
      const above = values[first + column]! * (1 - share) + values[first + column + beside]! * share
      const below = values[second + column]! * (1 - share) + values[second + column + beside]! * share
      result[y * toWidth + x] = above * (1 - down) + below * down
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
  const step = radius > 8 ? Math.max(1, Math.floor(radius / 4)) : 1
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = (plane: Values) => (step === 1 ? plane : reducedValues(plane, width, height, w, h))
  const [p, g] = [small(values), small(guide)]
  const mean = (plane: Values) => blurred(plane, w, h, radius / step / 1.7)
  const [meanG, meanP] = [mean(g), mean(p)]
  const [meanGG, meanGP] = [mean(combine(g, g, (a, b) => a * b)), mean(combine(g, p, (a, b) => a * b))]
  const slope = new Float32Array(w * h)
  const base = new Float32Array(w * h)
  for (let at = 0; at < slope.length; at++) {
    const spread = meanGG[at]! - meanG[at]! * meanG[at]!
    slope[at] = (meanGP[at]! - meanG[at]! * meanP[at]!) / (spread + tolerance * tolerance)
    base[at] = meanP[at]! - slope[at]! * meanG[at]!
  }
  const large = (plane: Values) => (step === 1 ? plane : stretchedValues(plane, w, h, width, height))
  const [a, b] = [large(mean(slope)), large(mean(base))]
  const result = new Float32Array(width * height)
  for (let at = 0; at < result.length; at++) result[at] = a[at]! * guide[at]! + b[at]!
  return result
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
