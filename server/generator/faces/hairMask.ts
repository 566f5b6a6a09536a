import { nose, pointsAt } from '@server/generator/faces/landmarks'
import { leastSeen, type OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, tintOf } from '@server/generator/pixels/colour'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown, spot } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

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
  /** Single hairs of the brows, many of which grow a little beside the mesh's. */
  brows: Values
  /** What is dark and near hair, but none: ears, eyes, brows, lips, nostrils, clothes, glasses. */
  kept: Values
}

export function hairMask(study: Study, face: FaceStudy, parts: SeenParts, own: OwnBeard | null): HairMask {
  const { light, person, picture } = study
  const { width, height } = picture
  const soft = softOn(width, height, face.size)
  const snout = filled(width, height, grown(pointsAt(face.landmarks, nose), 1.1), face.size * 0.008)
  const ears = earsIn(study, face, parts)
  const worn = own ? aroundNeck(face, parts.hair, width) : () => 0
  const kept = light.map((_, at) =>
    Math.max(
      ears[at]!,
      worn(at),
      parts.eyes[at]!,
      parts.brows[at]!,
      parts.lips[at]!,
      parts.clothes[at]!,
      parts.things[at]!,
      snout[at]!,
    ),
  )
  const beard = own && own.cover > leastSeen ? own.mask : null
  // Ears that stand in the hair are often taken for it.
  const head = parts.hair.map((value, at) => value * (1 - ears[at]!) * (1 - worn(at)))
  const mask = beard ? combine(head, beard, Math.max) : head
  // Dark holes between hair and face are hair too.
  const [hairy, flesh] = [soft(mask, 0.045), soft(parts.allSkin, 0.045)]
  // Without any hair there would be no step between dark and light.
  const dark = clamp(statisticsOf(light, mask).mean, 0.01, 0.16)
  const ends = longEnds(study, face, parts, mask, soft)
  const hair = mask.map((value, at) => {
    const hole =
      smoothStep(hairy[at]! / (1.02 - flesh[at]!), 0.45, 0.65) * smoothStep(light[at]!, dark * 1.7, dark * 1.1)
    return Math.max(
      value,
      ends[at]!,
      hole * (1 - kept[at]!) * (1 - parts.allSkin[at]!) * smoothStep(person[at]!, 0.4, 0.8),
    )
  })
  return { hair, beard, brows: browsOf(study, parts, soft), kept }
}

/** Of a man's short hair nothing goes on below the ears: what looks like it there are headphones or a scarf. */
function aroundNeck({ centre, down, size }: FaceStudy, hair: Values, width: number): (at: number) => number {
  const below = (at: number) =>
    (((at % width) - centre.x) * down.x + (Math.floor(at / width) - centre.y) * down.y) / size
  const beside = hair.reduce((sum, value, at) => {
    const way = value > 0.5 ? below(at) : 0
    return way > 0.02 && way < 0.16 ? sum + 1 : sum
  }, 0)
  const isShort = smoothStep(beside / size ** 2, 0.065, 0.045)
  return (at) => isShort * smoothStep(below(at), 0.14, 0.24)
}

/** Long ends are often taken for jewellery or a scarf: below the mouth, what goes on in the hair's own colour is hair. */
function longEnds(
  { picture, light, person }: Study,
  face: FaceStudy,
  parts: SeenParts,
  mask: Values,
  soft: Soft,
): Values {
  const { size, down } = face
  const mouth = face.at(13)
  const tint = tintOf(parts.hairColour)
  const usual = brightness(parts.hairColour) + 0.03
  const tinted = mix(0.25, 1, smoothStep(usual, 0.1, 0.28))
  const alike = light.map((value, at) => {
    const below =
      (((at % picture.width) - mouth.x) * down.x + (Math.floor(at / picture.width) - mouth.y) * down.y) / size
    // Lips often have the tint of brown hair.
    const flesh = parts.allSkin[at]! + parts.lips[at]!
    if (below < 0 || parts.clothes[at]! > 0.4 || flesh > 0.4) return 0
    const [red, green, blue] = tintOf([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    // What is nearly black has hardly any tint.
    const away = (Math.abs(red - tint[0]) + Math.abs(green - tint[1]) + Math.abs(blue - tint[2])) * tinted
    return (
      smoothStep(away, 0.5, 0.25) *
      smoothStep(Math.abs(Math.log((value + 0.03) / usual)), 1.2, 0.7) *
      smoothStep(below, 0, 0.12) *
      smoothStep(person[at]!, 0.6, 0.95) *
      (1 - smoothStep(parts.clothes[at]!, 0.05, 0.4)) *
      (1 - smoothStep(flesh, 0.05, 0.4))
    )
  })
  // Each round reaches a little further along a lock.
  let ends = new Float32Array(light.length)
  for (let round = 0; round < 4; round++) {
    const near = soft(combine(mask, ends, Math.max), 0.12)
    ends = alike.map((value, at) => value * smoothStep(near[at]!, 0.02, 0.08))
  }
  return ends
}

/** Beside a brow lies skin in the same light: in a shadow nothing but hair is darker than that. */
function browsOf({ light }: Study, parts: SeenParts, soft: Soft): Values {
  const usual = statisticsOf(light, parts.skin).mean
  const [lit, cover] = [soft(product(light, parts.skin), 0.05), soft(parts.skin, 0.05)]
  const [even, around, eyes] = [soft(light, 0.012), soft(parts.brows, 0.018), soft(parts.eyes, 0.012)]
  return light.map((value, at) => {
    const near = smoothStep(around[at]!, 0.06, 0.3) * smoothStep(eyes[at]!, 0.25, 0.05) * (1 - parts.hair[at]!)
    if (near < 0.01) return 0
    const beside = Math.min(usual, (lit[at]! + 0.01 * usual) / (cover[at]! + 0.01))
    return near * smoothStep(1 - Math.min(even[at]!, value) / beside, 0.2, 0.5)
  })
}

/** Smooth places of the skin's own tint beside the face, and the shadows within. */
function earsIn({ picture, light }: Study, face: FaceStudy, parts: SeenParts): Values {
  const { width, height } = picture
  const { size } = face
  const [r, g, b] = parts.skinColour
  const [sr, sb] = [r / (r + g + b), b / (r + g + b)]
  // Blond hair has the tint of skin itself.
  const [hr, hg, hb] = parts.hairColour
  const apart = Math.abs(hr / (hr + hg + hb) - sr) + Math.abs(hb / (hr + hg + hb) - sb)
  const black = brightness(parts.hairColour)
  const ears = new Float32Array(width * height)
  if (apart < 0.09) return ears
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
    const flesh = ear.map((near, at) => {
      if (near < 0.05 || parts.hair[at]! < 0.01) return 0
      const sum = planes[0]![at]! + planes[1]![at]! + planes[2]![at]! + 0.02
      const away = Math.abs(planes[0]![at]! / sum - sr) + Math.abs(planes[2]![at]! / sum - sb)
      return (
        smoothStep(away, Math.min(0.2, apart * 0.8), Math.min(0.1, apart * 0.4)) *
        smoothStep(rough[at]!, 0.07, 0.035) *
        smoothStep(even[at]! / (0.3 * r + 0.59 * g + 0.11 * b), 0.35, 0.55) *
        smoothStep(near, 0.05, 0.4)
      )
    })
    const around = blurred(merged(flesh, parts.allSkin), width, height, size * 0.02)
    for (let at = 0; at < ears.length; at++)
      if (ear[at]! > 0.05) {
        // What is as black as the hair is hair behind the ear.
        const shadow =
          smoothStep(around[at]!, 0.45, 0.65) *
          smoothStep(ear[at]!, 0.05, 0.4) *
          smoothStep(even[at]!, black, 2 * black)
        ears[at] = Math.max(ears[at]!, flesh[at]!, shadow)
      }
  }
  return ears
}
