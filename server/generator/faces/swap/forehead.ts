import { poresOf } from '@server/generator/faces/pores'
import { belowOf, browsOf, skinOf } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { mapPlanes, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Lines are wider than pores and narrower than the light on a forehead, in shares of the face. */
const [finest, widest] = [0.005, 0.025]
/** So far around each place its skin is looked for. */
const broadest = 0.1

/** A head with the forehead of whoever raises no brow, if the new face is calm above its own: its lines go. */
export function withForeheadLike(target: Head, given: Head): Head {
  const [skin, other] = [foreheadOf(target), foreheadOf(given)]
  const lines = linesOn(target, skin)
  const calm = clamp(1 - linesOn(given, other) / lines)
  const share = smoothStep(calm, 0.1, 0.3) * smoothStep(lines, 0.06, 0.11)
  if (!share) return target
  const { width, height } = target.picture
  const light = luminanceOf(target.picture)
  // The shades of the lines go as well: bright skin tells the colour.
  const bright = combine(skin, light, (value, own) => value * own * own)
  const others = merged(target.covered, target.beard, skin)
  const cheeks = combine(skinOf(target.face, width, height), others, (value, other) => value * (1 - other))
  const pores = poresOf(light, cheeks, target.face, width, height, 7)
  const rough = skin.map((value, at) => (value ? 1 + 0.7 * pores(at % width, Math.floor(at / width)) : 1))
  const picture = mapPlanes(target.picture, (plane) => {
    const even = aroundIn(plane, target, bright, broadest)
    return plane.map((value, at) => mix(value, clamp(even[at]! * rough[at]!), skin[at]! * share))
  })
  return { ...target, picture }
}

/** How much lines stand out from the skin around them. */
function linesOn(head: Head, area: Values): number {
  const light = luminanceOf(head.picture)
  const [near, far] = [finest, widest].map((spread) => aroundIn(light, head, area, spread)) as [Values, Values]
  return statisticsOf(
    combine(near, far, (value, around) => value / (around + 0.01)),
    area,
  ).spread
}

function aroundIn(plane: Values, { picture: { width, height }, face }: Head, area: Values, spread: number): Values {
  const weight = blurred(area, width, height, face.size * spread)
  const sums = blurred(product(plane, area), width, height, face.size * spread)
  return combine(sums, weight, (sum, share) => sum / (share + 1e-7))
}

function foreheadOf({ picture: { width, height }, face, covered }: Head): Values {
  const brows = merged(...browsOf(face, width, height, 1.3))
  const below = belowOf(face, 9, width)
  const near = blurred(covered, width, height, face.size * 0.03)
  return covered.map(
    (hides, at) =>
      (1 - hides) * smoothStep(near[at]!, 0.35, 0.05) * (1 - brows[at]!) * smoothStep(below(at), 0.03, -0.04),
  )
}
