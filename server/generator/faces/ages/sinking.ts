import { type Rule, reshaped } from '@server/generator/faces/reshape'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy } from '@server/generator/faces/study'
import { blurred, combine } from '@server/generator/pixels/values'
import type { Point, Warp } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

/** How far down single places sink around the eyes, and around the mouth. */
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
const mouth = sinking([
  [0.036, [0, 37, 267, 39, 269, 40, 270]],
  [0.014, [185, 409, 72, 73, 74, 302, 303, 304, 11]],
  // Whoever smiles goes on smiling.
  [-0.012, [61, 291, 76, 306, 57, 287]],
  [-0.044, [17, 84, 314, 181, 405, 91, 321]],
  [-0.012, [16, 85, 315, 180, 404, 90, 320]],
])

function sinking(places: readonly (readonly [by: number, indices: readonly number[]])[]): ReadonlyMap<number, number> {
  return new Map(places.flatMap(([by, indices]) => indices.map((index) => [index, by] as const)))
}

/** So narrow that each rim moves by itself. */
const reach = 0.026

const sunken = (face: FaceStudy, width: number, height: number, by: (index: number) => number): Warp => {
  const rule: Rule = (_, index) => ({ u: 0, v: by(index) })
  return reshaped(face, width, height, rule, reach)
}

export const withLids = (face: FaceStudy, width: number, height: number, old: number): Warp =>
  sunken(face, width, height, (index) => (lids.get(index) ?? 0) * old)

/** Lips get narrow with the years; below 0 they get fuller. */
export function withLips(face: FaceStudy, width: number, height: number, old: number): Warp {
  const thickness = (one: number, other: number) =>
    Math.hypot(face.at(one).x - face.at(other).x, face.at(one).y - face.at(other).y) / face.size
  // Lips that are thin already would fold.
  const [upper, lower] = [clamp(thickness(0, 13) / 0.1), clamp(thickness(14, 17) / 0.11)]
  return sunken(face, width, height, (index) => {
    const by = mouth.get(index) ?? 0
    return by * (by > 0 ? upper : lower) * old
  })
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
