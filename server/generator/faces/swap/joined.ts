import type { FaceStudy } from '@server/generator/faces/study'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, luminanceOf, product } from '@server/generator/pixels/values'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

const least = 0.01
/** What differs more than that, as a logarithm, is no light. */
const most = 0.35

/**
 * A face as bright as the head all along the rim of `area`, where it ends on `skin`: the step that would be seen there is
 * spread over the whole face.
 */
export function joined(top: Picture, bottom: Picture, area: Values, skin: Values, { size }: FaceStudy): Picture {
  const { width, height } = top
  const rim = combine(area, skin, (value, bare) => 4 * value * (1 - value) * smoothStep(bare, 0.7, 1))
  if (sumOf(rim) < size) return top
  const even = (values: Values) => blurred(values, width, height, size * 0.015)
  const weight = even(rim)
  const steps = combine(luminanceOf(top), luminanceOf(bottom), (own, there) =>
    Math.log((there + least) / (own + least)),
  )
  const near = combine(even(product(steps, rim)), weight, (sum, share) => clamp(sum / (share + 1e-4), -most, most))
  const known = weight.map((value) => smoothStep(value, 0.08, 0.25))
  const gains = spanned([near], known, width, height)[0]!.map(Math.exp)
  // Black and white stay, or what is nearly white would burn out.
  return mapPlanes(top, (plane) => combine(plane, gains, (value, by) => (value * by) / (1 + value * (by - 1))))
}
