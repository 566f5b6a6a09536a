import type { Polish } from '@server/generator/nails/polish'
import type { Nail } from '@server/generator/nails/shape'
import { planesOf } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export const linear = (value: number) => value ** 2.2

/** How far a nail turns away at its sides. */
const bent = 0.8

/** Polish is darker at the sides, where a nail turns away. */
export const roundOf = (across: number): number => 1 - 0.3 * clamp(Math.abs(across)) ** 2.5

/** What a bare nail throws back of the light, told by the skin around it. */
export const bedOf = (skin: readonly number[], lit: number): number[] =>
  skin.map((value, channel) => (value * [1.25, 1.12, 1.12][channel]!) / lit)

/** Smaller or from the side a pattern is nothing but crumbs; there the ground is enough. */
const [leastWide, leastSlim] = [5, 0.45]

/** What a place of a polished nail throws back of white light: in colour, and on top of it as it is. */
export interface Tint {
  base: readonly number[]
  shine: number
}

/** The polish itself without any light: `bare` is what a sheer one lets through, `bar` where a window is mirrored. */
export async function surfaceOf(
  { colour, cover = 1, finish = 'gloss', art }: Polish,
  { long, wide }: Nail,
  index: number,
  bar: number,
): Promise<(u: number, v: number, x: number, y: number, bare: readonly number[]) => Tint> {
  const layer =
    art &&
    wide > leastWide &&
    wide > long * leastSlim &&
    (await drawn(
      120,
      Math.round((120 * long) / wide),
      `0 0 100 ${(100 * long) / wide}`,
      art((100 * long) / wide, index),
    ))
  const ground = colour.map(linear)
  const sparks = sparksOf(index, wide)
  return (u, v, x, y, bare) => {
    let base = cover < 1 ? ground.map((value, channel) => mix(bare[channel]!, value, cover)) : ground
    if (layer) {
      const across = Math.asin(clamp(u, -1, 1) * bent) / Math.asin(bent) / 2 + 0.5
      const column = clamp(Math.round(across * layer.width), 0, layer.width - 1)
      const place = clamp(Math.round((0.5 - v / 2) * layer.height), 0, layer.height - 1) * layer.width + column
      const over = layer.alpha![place]!
      base = base.map((value, channel) => mix(value, linear(planesOf(layer)[channel]![place]!), over))
    }
    if (finish === 'chrome') {
      const mirror = 0.5 + 0.5 * Math.sin(u * 4.2 - bar * 4 + v * 0.9)
      return { base: base.map((value) => value * (0.35 + 1.25 * mirror ** 1.5)), shine: 0.35 * mirror ** 6 }
    }
    if (finish === 'glitter') {
      const spark = sparks(x, y)
      return { base: base.map((value) => value * (0.5 + spark * 0.9)), shine: smoothStep(spark, 0.62, 0.95) * 0.75 }
    }
    return { base, shine: 0 }
  }
}

/** Flakes lie in three sizes, each somewhere in its own cell. */
function sparksOf(index: number, wide: number): (x: number, y: number) => number {
  const noise = noiseFrom(7 + index)
  const layers = [0.1, 0.075, 0.055].map((size, layer) => {
    const grain = Math.max(1.2, wide * size)
    return [layer, Math.cos(layer + 0.4) / grain, Math.sin(layer + 0.4) / grain] as const
  })
  return (x, y) => {
    let spark = 0
    for (const [layer, turnX, turnY] of layers) {
      const [column, row] = [x * turnX - y * turnY + 100, x * turnY + y * turnX]
      const [left, top] = [Math.floor(column), Math.floor(row)]
      const [a, b] = [noise(left * 7 + layer * 31, top * 5), noise(left * 3 + layer * 17, top * 11 + 20)]
      const far = Math.hypot(column - left - 0.25 - a * 0.5, row - top - 0.25 - b * 0.5)
      spark = Math.max(spark, smoothStep(far, 0.42, 0.2) * ((a * 7 + b * 13) % 1))
    }
    return spark
  }
}
