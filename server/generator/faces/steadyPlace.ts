import type { FaceStudy, Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, merged } from '@server/generator/pixels/values'
import { type Warp, warped, warpedValues } from '@server/generator/pixels/warp'
import { smoothStep } from '@/platform/numbers'

/**
 * Warps people but not the place behind them: a line of the wall that bends beside a cheek gives every change away. Where
 * somebody stands no more the place right beside them comes along. `picture` can have changed since the study, as long as
 * nothing moved.
 */
export function warpedBeforePlace({ person }: Study, { size }: FaceStudy, picture: Picture, warp: Warp): Picture {
  const { width, height } = picture
  // A breath of the place comes along at the outline, or a rim of the old one would stay beside it.
  const withRim = (values: Values) =>
    blurred(values, width, height, Math.max(0.7, size * 0.007)).map((value) => smoothStep(value, 0.03, 0.3))
  const [before, after] = [withRim(person), withRim(warpedValues(person, width, height, warp))]
  return blended(picture, warped(picture, warp), merged(before, after))
}
