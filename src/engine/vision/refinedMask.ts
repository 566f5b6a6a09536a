import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** A coarse mask over a whole picture, values from 0 to 1. */
export interface CoarseMask {
  width: number
  height: number
  data: Float32Array
}

/** The edges are fitted at this size, and the fit is then applied to every pixel. */
const guideSide = 640
/** How far a coarse edge may lie from the real one, in pixels of the guide. */
const reach = 8
/** Colours that differ by less than about a hundredth are one surface. */
const smoothness = 1e-4
/** What the fit leaves this close to nothing or all becomes nothing or all. */
const haze = 0.08

/**
 * Fits a coarse mask to the edges of the picture: within each small window the mask becomes the linear function of the
 * colours that comes closest to it. Hair and fingers get their soft outline that way.
 */
export async function refinedMask(
  picture: Pixels,
  mask: CoarseMask,
  breathe: () => Promise<void>,
): Promise<Uint8ClampedArray> {
  const scale = Math.min(1, guideSide / Math.max(picture.width, picture.height))
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  const fit = fitted(resized(picture, width, height), enlarged(mask, width, height))
  await breathe()

  const result = new Uint8ClampedArray(picture.width * picture.height)
  const across = places(picture.width, width)
  const down = places(picture.height, height)
  const row = fit.map(() => new Float32Array(width))
  const [red, green, blue, base] = row as [Float32Array, Float32Array, Float32Array, Float32Array]
  const gain = 255 / (1 - 2 * haze)
  for (let y = 0; y < picture.height; y++) {
    if (y % 64 === 0) await breathe()
    const upper = down.first[y]! * width
    const lower = down.second[y]! * width
    const ty = down.share[y]!
    for (let plane = 0; plane < 4; plane++) {
      const from = fit[plane]!
      const to = row[plane]!
      for (let x = 0; x < width; x++) to[x] = from[upper + x]! * (1 - ty) + from[lower + x]! * ty
    }
    let at = y * picture.width
    for (let x = 0; x < picture.width; x++, at++) {
      const left = across.first[x]!
      const right = across.second[x]!
      const t = across.share[x]!
      const s = 1 - t
      const value =
        ((red[left]! * s + red[right]! * t) * picture.data[at * 4]! +
          (green[left]! * s + green[right]! * t) * picture.data[at * 4 + 1]! +
          (blue[left]! * s + blue[right]! * t) * picture.data[at * 4 + 2]!) /
          255 +
        base[left]! * s +
        base[right]! * t
      result[at] = (value - haze) * gain
    }
  }
  return result
}

/** For each window the three colour factors and the constant, as four planes. */
function fitted(guide: Pixels, mask: Float32Array): Float32Array[] {
  const { width, height } = guide
  const count = width * height
  const plane = (value: (at: number) => number) => {
    const values = new Float32Array(count)
    for (let at = 0; at < count; at++) values[at] = value(at)
    return windowMeans(values, width, height)
  }
  const r = new Float32Array(count)
  const g = new Float32Array(count)
  const b = new Float32Array(count)
  for (let at = 0; at < count; at++) {
    r[at] = guide.data[at * 4]! / 255
    g[at] = guide.data[at * 4 + 1]! / 255
    b[at] = guide.data[at * 4 + 2]! / 255
  }
  const [mr, mg, mb, mm] = [r, g, b, mask].map((values) => windowMeans(values, width, height)) as Float32Array[]
  const rr = plane((at) => r[at]! * r[at]!)
  const rg = plane((at) => r[at]! * g[at]!)
  const rb = plane((at) => r[at]! * b[at]!)
  const gg = plane((at) => g[at]! * g[at]!)
  const gb = plane((at) => g[at]! * b[at]!)
  const bb = plane((at) => b[at]! * b[at]!)
  const rm = plane((at) => r[at]! * mask[at]!)
  const gm = plane((at) => g[at]! * mask[at]!)
  const bm = plane((at) => b[at]! * mask[at]!)
  const factors = Array.from({ length: 4 }, () => new Float32Array(count)) as [
    Float32Array,
    Float32Array,
    Float32Array,
    Float32Array,
  ]
  for (let at = 0; at < count; at++) {
    const [ar, ag, ab, am] = [mr![at]!, mg![at]!, mb![at]!, mm![at]!]
    const a = rr[at]! - ar * ar + smoothness
    const d = gg[at]! - ag * ag + smoothness
    const f = bb[at]! - ab * ab + smoothness
    const e = rg[at]! - ar * ag
    const h = rb[at]! - ar * ab
    const k = gb[at]! - ag * ab
    const x = rm[at]! - ar * am
    const y = gm[at]! - ag * am
    const z = bm[at]! - ab * am
    // The inverse of the symmetric matrix of covariances, written out.
    const aa = d * f - k * k
    const ae = h * k - e * f
    const ah = e * k - d * h
    const inverse = 1 / (a * aa + e * ae + h * ah)
    const fr = (aa * x + ae * y + ah * z) * inverse
    const fg = (ae * x + (a * f - h * h) * y + (e * h - a * k) * z) * inverse
    const fb = (ah * x + (e * h - a * k) * y + (a * d - e * e) * z) * inverse
    factors[0][at] = fr
    factors[1][at] = fg
    factors[2][at] = fb
    factors[3][at] = am - fr * ar - fg * ag - fb * ab
  }
  return factors.map((values) => windowMeans(values, width, height))
}

/** The mean around every value; windows end at the border. */
function windowMeans(values: Float32Array, width: number, height: number): Float32Array {
  const rows = new Float32Array(values.length)
  for (let y = 0; y < height; y++) {
    const start = y * width
    let sum = 0
    for (let x = 0; x < Math.min(reach, width); x++) sum += values[start + x]!
    for (let x = 0; x < width; x++) {
      if (x + reach < width) sum += values[start + x + reach]!
      if (x > reach) sum -= values[start + x - reach - 1]!
      rows[start + x] = sum / (Math.min(width - 1, x + reach) - Math.max(0, x - reach) + 1)
    }
  }
  const means = new Float32Array(values.length)
  const sums = new Float64Array(width)
  for (let y = 0; y < Math.min(reach, height); y++) for (let x = 0; x < width; x++) sums[x]! += rows[y * width + x]!
  for (let y = 0; y < height; y++) {
    const count = Math.min(height - 1, y + reach) - Math.max(0, y - reach) + 1
    const entering = y + reach < height ? (y + reach) * width : -1
    const leaving = y > reach ? (y - reach - 1) * width : -1
    for (let x = 0; x < width; x++) {
      if (entering >= 0) sums[x]! += rows[entering + x]!
      if (leaving >= 0) sums[x]! -= rows[leaving + x]!
      means[y * width + x] = sums[x]! / count
    }
  }
  return means
}

/** Where each of `count` pixels lies between the `from` values of a smaller row. */
function places(count: number, from: number): { first: Int32Array; second: Int32Array; share: Float32Array } {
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

export function enlarged(mask: CoarseMask, width: number, height: number): Float32Array {
  const across = places(width, mask.width)
  const down = places(height, mask.height)
  const values = new Float32Array(width * height)
  for (let y = 0; y < height; y++) {
    const upper = down.first[y]! * mask.width
    const lower = down.second[y]! * mask.width
    const ty = down.share[y]!
    for (let x = 0; x < width; x++) {
      const [left, right, tx] = [across.first[x]!, across.second[x]!, across.share[x]!]
      const top = mask.data[upper + left]! * (1 - tx) + mask.data[upper + right]! * tx
      const bottom = mask.data[lower + left]! * (1 - tx) + mask.data[lower + right]! * tx
      values[y * width + x] = top * (1 - ty) + bottom * ty
    }
  }
  return values
}
