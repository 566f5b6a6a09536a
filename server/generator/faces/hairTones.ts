import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** Steps of light, of warmth and of green. */
const bins = [14, 14, 6] as const
const places = bins[0] * bins[1] * bins[2]
/** So much of what the whole photo shows counts at each place. */
const everywhere = 0.03

/**
 * How much more a pixel looks like the hair near it than like what else is near: 1 for hair, 0 for other things, 0.5 where
 * neither has such a colour. Before blinds or leaves, with several colours of their own, no single border tells them apart.
 */
export function hairTones(picture: Picture, size: number, hair: Values, other: Values, asked: Values): Values {
  const { width, height } = picture
  const step = Math.max(8, Math.round(size * 0.25))
  const [w, h] = [Math.ceil(width / step) + 1, Math.ceil(height / step) + 1]
  const tables = tablesOf(picture, [hair, other], step, w, h)
  const toned = new Float32Array(width * height)
  const [starts, weights] = [new Int32Array(8), new Float32Array(8)]
  for (let at = 0; at < toned.length; at++) {
    if (asked[at]! < 0.002) continue
    // Each colour lies between eight bins, each pixel between four places of the grid.
    const tones = tonesOf(picture, at)
    for (let corner = 0; corner < 8; corner++) {
      let [weight, place] = [1, 0]
      for (let axis = 0; axis < 3; axis++) {
        const low = Math.min(bins[axis]! - 2, Math.floor(tones[axis]!))
        const share = tones[axis]! - low
        const upper = (corner >> axis) & 1
        weight *= upper ? share : 1 - share
        place = place * bins[axis]! + low + upper
      }
      starts[corner] = place
      weights[corner] = weight
    }
    const [x, y] = [(at % width) / step, Math.floor(at / width) / step]
    const [column, row] = [Math.floor(x), Math.floor(y)]
    let sum = 0
    for (let corner = 0; corner < 4; corner++) {
      const [right, below] = [corner & 1, corner >> 1]
      const near = (right ? x - column : 1 - x + column) * (below ? y - row : 1 - y + row)
      if (near === 0) continue
      const cell = ((row + below) * w + column + right) * places
      for (let index = 0; index < 8; index++) sum += near * weights[index]! * tables[cell + starts[index]!]!
    }
    toned[at] = sum
  }
  return toned
}

/** Where a colour lies among the bins. */
function tonesOf({ red, green, blue }: Picture, at: number): [number, number, number] {
  const [r, g, b] = [red[at]!, green[at]!, blue[at]!]
  return [
    clamp(0.3 * r + 0.59 * g + 0.11 * b) * (bins[0] - 1),
    clamp(r - b + 0.4) * (bins[1] - 1),
    clamp((g - (r + b) / 2) * 2.5 + 0.5) * (bins[2] - 1),
  ]
}

/** For each place of a coarse grid, how far each colour speaks for hair. */
function tablesOf(picture: Picture, masks: readonly Values[], step: number, w: number, h: number): Values {
  const [width, height] = [picture.width, picture.height]
  const skip = Math.max(1, Math.round(step / 40))
  const [hair, other] = masks.map((mask) => {
    const counts = Array.from({ length: places }, () => new Float32Array(w * h))
    for (let y = 0; y < height; y += skip)
      for (let x = 0; x < width; x += skip) {
        const at = y * width + x
        if (mask[at]! < 0.5) continue
        const [light, warmth, green] = tonesOf(picture, at).map(Math.round) as [number, number, number]
        counts[(light * bins[1] + warmth) * bins[2] + green]![Math.round(y / step) * w + Math.round(x / step)]! += 1
      }
    return sharesOf(counts, w, h)
  }) as [Values, Values]
  // What neither has ever shown speaks for none.
  const least = 4e-4
  return hair.map((value, at) => (value + least) / (value + other[at]! + 2 * least))
}

function sharesOf(counts: Values[], w: number, h: number): Values {
  const shares = new Float32Array(w * h * places)
  const sums = counts.map((count) => count.reduce((sum, value) => sum + value, 0))
  const whole = sums.reduce((sum, value) => sum + value, 0) + 1e-6
  const near = counts.map((count, place) => (sums[place] ? blurred(count, w, h, 1) : count))
  for (let cell = 0; cell < w * h; cell++) {
    let local = 0
    for (const count of near) local += count[cell]!
    const start = cell * places
    for (let place = 0; place < places; place++) {
      const here = local > 1 ? near[place]![cell]! / local : sums[place]! / whole
      shares[start + place] = here * (1 - everywhere) + (sums[place]! / whole) * everywhere
    }
    smooth(shares.subarray(start, start + places))
  }
  return shares
}

/** Light differs a little everywhere: each colour counts for those beside it, too. */
function smooth(table: Values): void {
  const strides = [bins[1] * bins[2], bins[2], 1]
  for (const [axis, stride] of strides.entries()) {
    const before = table.slice()
    for (let place = 0; place < places; place++) {
      const along = Math.floor(place / stride) % bins[axis]!
      const lower = along > 0 ? before[place - stride]! : 0
      const upper = along < bins[axis]! - 1 ? before[place + stride]! : 0
      table[place] = before[place]! / 2 + (lower + upper) / 4
    }
  }
}
