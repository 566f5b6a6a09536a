import { nose as noseOutline, pointsAt } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, statisticsOf } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { smoothStep } from '@/platform/numbers'

/** What tells glasses from the face behind them. */
type AroundEyes = Pick<SeenParts, 'things' | 'eyes' | 'brows' | 'facial'>

/** What is worn before the eyes already. */
export interface EyeWear {
  mask: Values
  /** Nothing of the eyes can be seen. */
  isDark: boolean
}

/** `least`: so much of a face, in its size squared, must be glasses; thin wire covers little more than a shadow does. */
export function eyeWearOf(
  { picture }: Study,
  face: FaceStudy,
  { things, eyes }: Pick<AroundEyes, 'things' | 'eyes'>,
  least = 0.012,
): EyeWear | null {
  const { width, height } = picture
  const { centre, size, right, down } = face
  const middle = face.at(168)
  const mask = new Float32Array(width * height)
  let area = 0
  for (let at = 0; at < mask.length; at++) {
    if (things[at]! < 0.1) continue
    const [dx, dy] = [((at % width) - middle.x) / size, (Math.floor(at / width) - middle.y) / size]
    const [u, v] = [dx * right.x + dy * right.y, dx * down.x + dy * down.y]
    // A hat sits higher.
    mask[at] = things[at]! * smoothStep(v, -0.2, -0.13) * smoothStep(v, 0.36, 0.28) * smoothStep(Math.abs(u), 0.95, 0.8)
    area += mask[at]!
  }
  if (area < size * size * least || Math.hypot(centre.x - middle.x, centre.y - middle.y) > size) return null
  return { mask, isDark: statisticsOf(mask, eyes).mean > 0.6 }
}

/** Skin and brows take the place of a frame; clear glass stays unseen. */
export function withoutFrame(study: Study, face: FaceStudy, worn: EyeWear, parts: AroundEyes): Promise<Picture> {
  return filledIn(study.picture, frameOf(study, face, worn, parts))
}

/** All that has to go: the frame with its edges and its shadow, but not the eyes behind clear glass. */
function frameOf(study: Study, face: FaceStudy, { mask, isDark }: EyeWear, parts: AroundEyes): Values {
  const { width, height } = study.picture
  const wide = blurred(followed(study, face, mask, parts), width, height, face.size * 0.014)
  return combine(wide, parts.eyes, (value, eye) => (value > 0.09 && (isDark || eye <= 0.6) ? 1 : 0))
}

/** Large lenses reach far over the cheeks, and thin wire is seen in pieces: both go on from what surely is a frame. */
function followed({ light, picture }: Study, face: FaceStudy, mask: Values, parts: AroundEyes): Values {
  const { width, height } = picture
  const { size } = face
  const even = blurred(light, width, height, size * 0.02)
  const nose = filled(width, height, grown(pointsAt(face.landmarks, noseOutline), 1.15))
  const own = blurred(merged(parts.eyes, parts.brows, nose), width, height, size * 0.01)
  let frame = mask
  for (let round = 0; round < 8; round++) {
    const near = blurred(frame, width, height, size * 0.016)
    const isWire = (at: number) =>
      near[at]! > 0.12 &&
      own[at]! < 0.1 &&
      parts.facial[at]! > 0.5 &&
      Math.abs(light[at]! / (even[at]! + 0.02) - 1) > 0.2
    frame = frame.map((value, at) =>
      near[at]! > 0.04 && (parts.things[at]! > 0.12 || (round < 3 && isWire(at))) ? 1 : value,
    )
  }
  return frame
}
