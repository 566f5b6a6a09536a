import type { FaceStudy, Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, product } from '@server/generator/pixels/values'
import { shiftAt, type Warp, warped, warpedValues } from '@server/generator/pixels/warp'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp, smoothStep } from '@/platform/numbers'

/** Shorter ways than this, in pixels, nobody sees in a wall. */
const unseen = 0.4

/**
 * Warps people but not the place behind them: a line of the wall that bends beside a cheek gives every change away. What
 * they no longer hide goes on as the place around it does. `picture` can have changed since the study, as long as nothing
 * moved.
 */
export async function warpedBeforePlace(
  { person }: Study,
  { size }: FaceStudy,
  picture: Picture,
  warp: Warp,
): Promise<Picture> {
  const { width, height } = picture
  const moved = warped(picture, warp)
  // A breath of the place comes along at the outline, or a rim of the old one would stay beside it.
  const withRim = (values: Values) =>
    blurred(values, width, height, Math.max(0.7, size * 0.007)).map((value) => smoothStep(value, 0.03, 0.3))
  const [before, after] = [withRim(person), withRim(warpedValues(person, width, height, warp))]
  const opened = before.map((value, at) => {
    if (value < 0.02 || after[at]! > 0.98) return 0
    const { x, y } = shiftAt(warp, at % width, Math.floor(at / width))
    return Math.hypot(x, y) > unseen ? 1 : 0
  })
  if (!opened.includes(1)) return blended(picture, moved, after)
  const filling = await filledIn(picture, opened, { avoid: person, isAside: true })
  return blended(inLightOf(picture, before, filling, opened, size * 0.03), moved, after)
}

/** What is filled in beside somebody has the light of the place right beside it: a shadow on a wall ends at nobody's neck. */
function inLightOf(picture: Picture, somebody: Values, filling: Picture, opened: Values, reach: number): Picture {
  const { width, height } = picture
  const place = somebody.map((value) => (value < 0.02 ? 1 : 0))
  const meanOf = (plane: Values, mask: Values) => {
    const near = [1, 3].map((wide) => [
      blurred(product(plane, mask), width, height, reach * wide),
      blurred(mask, width, height, reach * wide),
    ]) as [[Values, Values], [Values, Values]]
    return (at: number) => {
      const [[sum, weight], [wideSum, wideWeight]] = near
      return (sum[at]! + 0.02 * wideSum[at]!) / (weight[at]! + 0.02 * wideWeight[at]! + 1e-6)
    }
  }
  const result = copyOf(filling)
  const befores = planesOf(picture)
  for (const [channel, plane] of planesOf(result).entries()) {
    const [wanted, own] = [meanOf(befores[channel]!, place), meanOf(plane.slice(), opened)]
    for (let at = 0; at < plane.length; at++) if (opened[at]) plane[at] = clamp(plane[at]! + wanted(at) - own(at))
  }
  return result
}
