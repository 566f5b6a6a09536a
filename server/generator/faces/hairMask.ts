import { nose, pointsAt } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown, spot } from '@server/generator/pixels/shapes'
import { blurred, combine, statisticsOf } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

export type Soft = (values: Values, spread: number) => Values

/** Blurs by shares of the face's size. */
export const softOn =
  (width: number, height: number, size: number): Soft =>
  (values, spread) =>
    blurred(values, width, height, size * spread)

export interface HairMask {
  /** Hair and beard. */
  hair: Values
  beard: Values | null
  /** What is dark and near hair, but none: eyes, brows, lips, nostrils, clothes, glasses. */
  kept: Values
}

export function hairMask(study: Study, face: FaceStudy, parts: SeenParts, own: OwnBeard | null): HairMask {
  const { light, picture } = study
  const { width, height } = picture
  const soft = softOn(width, height, face.size)
  const snout = filled(width, height, grown(pointsAt(face.landmarks, nose), 1.1), face.size * 0.008)
  const kept = light.map((_, at) =>
    Math.max(parts.eyes[at]!, parts.brows[at]!, parts.lips[at]!, parts.clothes[at]!, parts.things[at]!, snout[at]!),
  )
  const beard = own && own.cover > 0.12 ? beardOf(light, parts, own, width, soft) : null
  const head = withoutEars(study, face, parts)
  const mask = beard ? combine(head, beard, Math.max) : head
  // Dark holes between hair and face are hair too.
  const [hairy, flesh] = [soft(mask, 0.045), soft(parts.allSkin, 0.045)]
  const dark = Math.min(0.16, statisticsOf(light, mask).mean)
  const hair = mask.map((value, at) => {
    const hole =
      smoothStep(hairy[at]! / (1.02 - flesh[at]!), 0.45, 0.65) * smoothStep(light[at]!, dark * 1.7, dark * 1.1)
    return Math.max(value, hole * (1 - kept[at]!) * (1 - parts.allSkin[at]!))
  })
  return { hair, beard, kept }
}

/** Where a beard is thick enough to be seen as one: by how much darker it is than the bare skin there would be. */
function beardOf(light: Values, parts: SeenParts, { hairs, zone, skin }: OwnBeard, width: number, soft: Soft): Values {
  const near = soft(hairs, 0.03)
  const dark = statisticsOf(light, hairs).mean * 0.8
  const cover = new Float32Array(light.length)
  for (let row = 0, from = 0; row < skin.box.height; row++) {
    for (let column = 0; column < skin.box.width; column++, from++) {
      const at = (skin.box.y + row) * width + skin.box.x + column
      if (near[at]! < 0.01) continue
      const bare = 0.299 * skin.planes[0][from]! + 0.587 * skin.planes[1][from]! + 0.114 * skin.planes[2][from]!
      cover[at] =
        clamp((bare * 0.95 - light[at]!) / Math.max(0.1, bare * 0.95 - dark)) *
        smoothStep(near[at]!, 0.01, 0.08) *
        zone[at]!
    }
  }
  const sure = soft(hairs, 0.011)
  return soft(cover, 0.011).map(
    (value, at) => Math.max(smoothStep(value, 0.12, 0.48), smoothStep(sure[at]!, 0.4, 0.8)) * (1 - parts.lips[at]!),
  )
}

/** Ears that stand in the hair are often taken for it: smooth places of the skin's own tint beside the face. */
function withoutEars({ picture, light }: Study, face: FaceStudy, parts: SeenParts): Values {
  const { width, height } = picture
  const { size } = face
  const [r, g, b] = parts.skinColour
  const [sr, sb] = [r / (r + g + b), b / (r + g + b)]
  // Blond hair has the tint of skin itself.
  const [hr, hg, hb] = parts.hairColour
  if (Math.abs(hr / (hr + hg + hb) - sr) + Math.abs(hb / (hr + hg + hb) - sb) < 0.09) return parts.hair
  const result = parts.hair.slice()
  const planes = planesOf(picture).map((plane) => blurred(plane, width, height, size * 0.012))
  const even = blurred(light, width, height, size * 0.012)
  const rough = blurred(
    combine(light, even, (value, mean) => Math.abs(value - mean) / (mean + 0.05)),
    width,
    height,
    size * 0.015,
  )
  for (const side of [-1, 1]) {
    const ear = spot(width, height, face.from(side < 0 ? 234 : 454, side * 0.055, 0.01), size * 0.1, size * 0.17)
    for (let at = 0; at < result.length; at++) {
      if (ear[at]! < 0.05 || result[at]! < 0.01) continue
      const sum = planes[0]![at]! + planes[1]![at]! + planes[2]![at]! + 0.02
      const away = Math.abs(planes[0]![at]! / sum - sr) + Math.abs(planes[2]![at]! / sum - sb)
      const like =
        smoothStep(away, 0.2, 0.1) *
        smoothStep(rough[at]!, 0.07, 0.035) *
        smoothStep(even[at]! / (0.3 * r + 0.59 * g + 0.11 * b), 0.35, 0.55)
      result[at]! *= 1 - like * smoothStep(ear[at]!, 0.05, 0.4)
    }
  }
  return result
}
