import type { Study, Wearer } from '@server/generator/faces/study'
import { cutValues, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { clamp, mix, sumOf } from '@/platform/numbers'

/** Of a larger face a smaller copy shows the same form. */
const mostUnit = 60
/** How high a body rises from its outline, in sizes of the face: its edge, its limbs, and all of it. */
const heights = [
  [0.12, 0.14],
  [0.3, 0.4],
  [0.7, 0.8],
] as const
/** Light that comes from everywhere. */
const ambient = 0.12

/**
 * The logarithm of the light on a body, as its outline lets guess its form: 0 where it faces the viewer. `aside` tells how
 * much of it comes from the right, from -1 to 1.
 */
export function lightOnForm(person: Values, width: number, height: number, unit: number, aside: number): Values {
  const scale = Math.min(1, mostUnit / unit)
  const [w, h] = [Math.max(2, Math.round(width * scale)), Math.max(2, Math.round(height * scale))]
  const small = reducedValues(person, width, height, w, h)
  const depth = new Float32Array(small.length)
  for (const [spread, high] of heights)
    for (const [at, value] of blurred(small, w, h, unit * scale * spread).entries())
      depth[at]! += Math.sqrt(Math.max(0, value * 2 - 1)) * high * unit * scale
  const light = depth.map((_, at) => {
    const [x, y] = [at % w, Math.floor(at / w)]
    const slope = (step: number, isFirst: boolean, isLast: boolean) =>
      (depth[isFirst ? at : at - step]! - depth[isLast ? at : at + step]!) / 2
    const [right, up] = [slope(1, x === 0, x === w - 1), -slope(w, y === 0, y === h - 1)]
    const facing = (right * aside * 0.7 + up * 0.5 + 0.8) / Math.sqrt(right * right + up * up + 1) / 0.8
    return Math.log(mix(clamp(facing, 0, 1.3), 1, ambient))
  })
  return stretchedValues(blurred(light, w, h, unit * scale * 0.04), w, h, width, height)
}

/** How much more light falls on the right cheek than on the left one, from -1 to 1. */
export function sideOfLight({ picture: { width, height }, light }: Study, { centre, size }: Wearer): number {
  const [left, right] = [-0.35, 0.15].map((from) => {
    const [x, side] = [Math.round(centre.x + size * from), Math.ceil(size * 0.2)]
    return sumOf(cutValues(light, width, height, x, Math.round(centre.y), side, side)) / side ** 2
  })
  return clamp(1.2 * Math.log((right! + 0.05) / (left! + 0.05)), -1, 1)
}
