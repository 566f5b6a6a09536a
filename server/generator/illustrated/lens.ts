// What a lens does to the country behind those who are in focus.
import type { Picture, Values } from '@server/generator/pixels/picture'
import { planesOf } from '@server/generator/pixels/picture'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** What is bright spreads more than what is dark, so lamps become discs. */
const spreads = 3

/** `softness` is the blur's radius at a height, in pixels. */
export function outOfFocus(picture: Picture, softness: (y: number) => number): Picture {
  const { width, height } = picture
  const radii = Float32Array.from({ length: height }, (_, y) => Math.max(0, softness(y)))
  const most = radii.reduce((one, other) => Math.max(one, other), 0)
  if (most < 0.7) return picture
  // Discs of a few pixels would look like squares.
  const step = most > 12 ? 2 : 1
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const result = { ...picture }
  const planes = planesOf(picture).map((plane) => {
    const small = (step === 1 ? plane : reducedValues(plane, width, height, w, h)).map((value) => value ** spreads)
    const soft = discs(small, w, h, (y) => radii[Math.min(height - 1, y * step)]! / step)
    for (let at = 0; at < soft.length; at++) soft[at] = Math.max(0, soft[at]!) ** (1 / spreads)
    const large = step === 1 ? soft : stretchedValues(soft, w, h, width, height)
    for (let y = 0; y < height; y++) {
      const share = smoothStep(radii[y]!, 0.3, step * 1.2)
      if (share === 1) continue
      for (let at = y * width; at < (y + 1) * width; at++) large[at] = plane[at]! + (large[at]! - plane[at]!) * share
    }
    return large
  })
  ;[result.red, result.green, result.blue] = planes as [Values, Values, Values]
  return result
}

/** The mean over a disc around each pixel, from sums along the rows. */
function discs(values: Values, width: number, height: number, radiusAt: (y: number) => number): Values {
  const sums = new Float64Array((width + 1) * height)
  for (let y = 0; y < height; y++) {
    let sum = 0
    for (let x = 0; x < width; x++) {
      sum += values[y * width + x]!
      sums[y * (width + 1) + x + 1] = sum
    }
  }
  const result = new Float32Array(values.length)
  const line = new Float64Array(width)
  for (let y = 0; y < height; y++) {
    const radius = Math.max(0.5, radiusAt(y))
    line.fill(0)
    let all = 0
    for (let down = -Math.floor(radius); down <= radius; down++) {
      const reach = Math.round(Math.sqrt(radius * radius - down * down))
      const from = clamp(y + down, 0, height - 1) * (width + 1)
      const wide = 2 * reach + 1
      all += wide
      for (let x = 0; x < width; x++) {
        const [left, right] = [x - reach, x + reach + 1]
        if (left >= 0 && right <= width) line[x]! += sums[from + right]! - sums[from + left]!
        else {
          const inside = sums[from + Math.min(width, right)]! - sums[from + Math.max(0, left)]!
          line[x]! += (inside * wide) / (Math.min(width, right) - Math.max(0, left))
        }
      }
    }
    for (let x = 0; x < width; x++) result[y * width + x] = line[x]! / all
  }
  return result
}
