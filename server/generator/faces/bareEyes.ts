import { nose as noseOutline, pointsAt } from '@server/generator/faces/landmarks'
import { poresOf } from '@server/generator/faces/pores'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { faceFilledIn } from '@server/generator/repair/inpaint'
import { mix, smoothStep } from '@/platform/numbers'

/** What tells glasses from the face behind them. */
type AroundEyes = Pick<SeenParts, 'things' | 'eyes' | 'brows' | 'facial' | 'skin'>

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
export async function withoutFrame(study: Study, face: FaceStudy, worn: EyeWear, parts: AroundEyes): Promise<Picture> {
  const { picture, light } = study
  const { width, height } = picture
  const frame = frameOf(study, face, worn, parts)
  const painted = await faceFilledIn(picture, frame)
  const near = (values: Values) => blurred(values, width, height, face.size * 0.03)
  const free = frame.map((value) => 1 - value)
  const [all, skin] = [near(free), near(product(free, parts.skin))]
  const onSkin = frame.map((value, at) => value * smoothStep(skin[at]! / (all[at]! + 1e-3), 0.55, 0.85))
  const pores = poresOf(light, product(free, parts.skin), face, width, height, 1)
  const smooth = drawnTogether(painted, frame)
  for (const plane of planesOf(smooth))
    for (let at = 0; at < plane.length; at++)
      if (onSkin[at]) plane[at]! *= 1 + pores(at % width, Math.floor(at / width))
  return blended(
    painted,
    smooth,
    blurred(onSkin, width, height, face.size * 0.006).map((value, at) => value * frame[at]!),
  )
}

/** What lies around a narrow hole goes on in it as evenly as it can: on skin no line is left of what was there. */
function drawnTogether(picture: Picture, hole: Values): Picture {
  const { width, height } = picture
  const cells: number[] = []
  for (let at = width + 1; at < width * (height - 1) - 1; at++) if (hole[at]) cells.push(at)
  const result = copyOf(picture)
  for (const plane of planesOf(result))
    for (let round = 0; round < 300; round++)
      for (const at of cells) {
        const around = (plane[at - 1]! + plane[at + 1]! + plane[at - width]! + plane[at + width]!) / 4
        plane[at]! += 1.8 * (around - plane[at]!)
      }
  return result
}

/** All that has to go: the frame with its edges and its shadow, but not the eyes behind clear glass. */
function frameOf(study: Study, face: FaceStudy, { mask, isDark }: EyeWear, parts: AroundEyes): Values {
  const { width, height } = study.picture
  const wide = blurred(withWire(study, face, mask, parts), width, height, face.size * 0.013)
  // A frame colours the skin beside it; right beside lids and brows nothing more than itself may go.
  const near = blurred(merged(parts.eyes, parts.brows), width, height, face.size * 0.03)
  return wide.map((value, at) =>
    value > mix(0.02, 0.08, smoothStep(near[at]!, 0.01, 0.1)) && (isDark || parts.eyes[at]! <= 0.6) ? 1 : 0,
  )
}

/** Below the eyes thin wire goes on from what surely is a frame: a narrow line, lighter or darker than the skin on both sides. */
function withWire({ light, picture }: Study, face: FaceStudy, mask: Values, parts: AroundEyes): Values {
  const { width, height } = picture
  const { size, down } = face
  const bridge = face.at(168)
  const nose = filled(width, height, pointsAt(face.landmarks, noseOutline))
  const own = blurred(merged(parts.eyes, nose), width, height, size * 0.012)
  const beside = Math.max(2, Math.round(size * 0.014))
  const isLine = (at: number, step: number) => {
    const [one, other] = [light[at]! - light[at - step]!, light[at]! - light[at + step]!]
    return one * other > 0 && Math.min(Math.abs(one), Math.abs(other)) > 0.03 * light[at]!
  }
  const isWire = (at: number) => {
    const below = (((at % width) - bridge.x) * down.x + (Math.floor(at / width) - bridge.y) * down.y) / size
    if (below < 0.08 || below > 0.34 || own[at]! > 0.05 || parts.facial[at]! < 0.5) return false
    return isLine(at, beside) || isLine(at, beside * width)
  }
  const frame = mask.map((value) => smoothStep(value, 0.05, 0.3))
  const found = Array.from(frame.keys()).filter((at) => frame[at]! > 0.5)
  const reach = Math.max(1, Math.round(size * 0.007))
  for (const at of found)
    for (let row = -reach; row <= reach; row++)
      for (let next = at + row * width - reach; next <= at + row * width + reach; next++)
        if (next >= 0 && next < frame.length && frame[next]! <= 0.5 && isWire(next)) {
          frame[next] = 1
          found.push(next)
        }
  return frame
}
