import { calmWithin } from '@server/generator/people/folds'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { pick, randomFrom } from '@server/generator/pixels/random'
import { blurred, combine, luminanceOf } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** Threads and small folds are finer than this, and are taken over in pieces of such a size, in shares of the face's. */
const [folds, piece] = [0.07, 0.16]
/** Seams and buttons stand out more, in shares of the usual change. */
const outstanding = 2.5

/**
 * How threads and small folds change the light on a cloth where it is `hidden`: put together from pieces of what is seen of
 * it. `null` where that is too little.
 */
export function weaveOf(picture: Picture, size: number, cloth: Values, hidden: Values): Values | null {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const detail = combine(light, calmWithin(light, cloth, width, height, size * folds), (value, calm) => value - calm)
  const reach = Math.max(2, Math.round(size * piece))
  const whole = blurred(cloth, width, height, reach * 0.6)
  const places = [...whole.keys()].filter((at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const isInside = x > reach && y > reach && x < width - reach && y < height - reach
    return whole[at]! > 0.98 && isInside
  })
  if (places.length < reach) return null
  const usual = Math.sqrt(places.reduce((sum, at) => sum + detail[at]! ** 2, 0) / places.length)
  const random = randomFrom(1)
  const [columns, rows] = [Math.ceil(width / reach) + 2, Math.ceil(height / reach) + 2]
  const sources = Array.from({ length: columns * rows }, () => pick(random, places))
  return hidden.map((is, at) => {
    if (!is) return 0
    const [x, y] = [(at % width) / reach, Math.floor(at / width) / reach]
    const [left, top] = [Math.floor(x), Math.floor(y)]
    let [sum, strength] = [0, 1e-6]
    for (const [column, row] of [
      [left, top],
      [left + 1, top],
      [left, top + 1],
      [left + 1, top + 1],
    ] as const) {
      const weight = (1 - Math.abs(x - column)) * (1 - Math.abs(y - row))
      const from = sources[row * columns + column]!
      const way = Math.round((y - row) * reach) * width + Math.round((x - column) * reach)
      sum += weight * clamp(detail[from + way]!, -outstanding * usual, outstanding * usual)
      strength += weight ** 2
    }
    // Where pieces lie over each other, their mean alone would be calmer than the cloth.
    return sum / Math.sqrt(strength)
  })
}
