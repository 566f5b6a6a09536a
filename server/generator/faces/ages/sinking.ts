import { type Rule, reshaped, type Spot, stepOf } from '@server/generator/faces/reshape'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy } from '@server/generator/faces/study'
import { blurred, combine } from '@server/generator/pixels/values'
import { type Point, type Warp, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How far down single places sink around the eyes. */
const lids = sinking([
  [0.042, [29, 30, 247, 259, 260, 467]],
  [0.034, [27, 28, 257, 258]],
  [0.016, [56, 190, 286, 414]],
  [0.034, [225, 113, 445, 342]],
  [0.03, [224, 223, 443, 444]],
  [0.02, [222, 221, 441, 442]],
  [0.026, [46, 53, 70, 63, 276, 283, 293, 300]],
  [0.02, [52, 105, 282, 334]],
  [0.012, [65, 66, 55, 107, 295, 296, 285, 336]],
  [0.018, [33, 130, 263, 359, 246, 466, 161, 388]],
  [0.014, [160, 159, 158, 387, 386, 385]],
  [0.004, [7, 163, 144, 249, 390, 373]],
])

function sinking(places: readonly (readonly [by: number, indices: readonly number[]])[]): ReadonlyMap<number, number> {
  return new Map(places.flatMap(([by, indices]) => indices.map((index) => [index, by] as const)))
}

/** So narrow that each rim moves by itself. */
const reach = 0.026

export function withLids(face: FaceStudy, width: number, height: number, old: number): Warp {
  const rule: Rule = (_, index) => ({ u: 0, v: (lids.get(index) ?? 0) * old })
  return reshaped(face, width, height, rule, reach)
}

/** From one corner of the mouth to the other: where skin and lips, and where both lips meet. */
const lips = [
  [61, 185, 40, 39, 37, 0, 267, 269, 270, 409, 291],
  [78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308],
  [78, 95, 88, 178, 87, 14, 317, 402, 318, 324, 308],
  [61, 146, 91, 181, 84, 17, 314, 405, 321, 375, 291],
] as const

/** So far above and below the lips skin follows them, in shares of the face's size. */
const aroundLips = 0.09

/** Lips lose a share of their height, and the mouth between them stays; below 0 they get fuller. */
export function withLips(face: FaceStudy, width: number, height: number, lost: number): Warp {
  const { centre, right, down, size } = face
  const placeOf = (x: number, y: number) => {
    const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
    return { u: dx * right.x + dy * right.y, v: dx * down.x + dy * down.y }
  }
  const rims = lips.map((rim) => rim.map((index) => placeOf(face.at(index).x, face.at(index).y)))
  return warpFrom(width, height, stepOf(face), (x, y) => {
    const { u, v } = placeOf(x, y)
    const [top, upper, lower, bottom] = rims.map((rim) => heightAt(rim, u)) as [number, number, number, number]
    const isUpper = v < (upper + lower) / 2
    const shift = isUpper ? -risen(upper - v, upper - top, lost) : risen(v - lower, bottom - lower, lost)
    return face.from({ x, y }, 0, shift)
  })
}

/** How much farther from the mouth something was that now lies `away` from it, beside a lip that was `thick`. */
function risen(away: number, thick: number, lost: number): number {
  const left = thick * (1 - lost)
  if (away <= 0 || thick <= 0) return 0
  if (away < left) return (away * lost) / (1 - lost)
  return thick * lost * clamp(1 - (away - left) / (aroundLips + thick * lost))
}

/** How low a rim lies at `u`; beside the mouth there is none, and all of them meet. */
function heightAt(rim: readonly Spot[], u: number): number {
  for (let index = 1; index < rim.length; index++) {
    const [a, b] = [rim[index - 1]!, rim[index]!]
    if (u >= a.u && u < b.u) return mix(a.v, b.v, (u - a.u) / (b.u - a.u))
  }
  return (u < rim[0]!.u ? rim[0]! : rim.at(-1)!).v
}

export const bothWarps = (one: Warp, other: Warp): Warp => ({
  ...one,
  across: combine(one.across, other.across, (a, b) => a + b),
  down: combine(one.down, other.down, (a, b) => a + b),
})

/** How surely there is a hat or glasses, from 0 to 1: they would bend along with what lies under them. */
export function wornOn(
  parts: SeenParts,
  face: FaceStudy,
  width: number,
  height: number,
): Record<'hat' | 'glasses', number> {
  const things = blurred(parts.things, width, height, face.size * 0.05)
  const at = ({ x, y }: Point) =>
    things[Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))]!
  const hat = Math.max(...[0, 0.1, 0.2].map((above) => at(face.from(10, 0, -above))))
  const glasses = Math.max(...[27, 257, 23, 253, 168, 70, 300].map((index) => at(face.at(index))))
  return { hat: smoothStep(hat, 0.03, 0.15), glasses: smoothStep(glasses, 0.015, 0.06) }
}
