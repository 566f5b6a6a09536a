import { lipsIn, naturalSkin } from '@server/generator/characters/colours'
import type { Appearance } from '@server/generator/faces/appearance'
import { mouth, pointsAt } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, planesOf } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How light skin probably is, whatever light fell on it, and how much that counts beside what the photo shows. */
interface SkinByDay {
  tone: number
  trust: number
  /** How little the photo tells about its hue. */
  plain: number
}

/** A weight for each sign, measured on photos of people of all tones. */
const signs = {
  always: 0.839,
  /** Dark skin shines more, and its shine has less colour. */
  shine: -0.323,
  red: 0.318,
  redShine: -0.513,
  /** Lips beside the skin. */
  lips: 0.271,
  neck: 0.166,
  clothes: 0.061,
  teeth: 0.27,
  hair: 0.089,
}

/**
 * In a dark room and before a bright window everybody looks dark. What lies in the same light tells more than how bright a
 * face is: its own shine, lips, teeth, throat, hair and clothes.
 */
export function skinByDay(
  { picture, light, person }: Pick<Study, 'picture' | 'light' | 'person'>,
  { landmarks }: Pick<FaceStudy, 'landmarks'>,
  looks: Pick<Appearance, 'skin' | 'face' | 'allSkin' | 'hair' | 'clothes' | 'lips' | 'mouth'>,
  straight: number,
): SkinByDay {
  const planes = planesOf(picture)
  /** The colour of those places of a part that are brighter than this share of it. */
  const among = (isIn: (at: number) => boolean, share: number, step = 3): Colour | null => {
    const places: number[] = []
    for (let at = 0; at < light.length; at += step) if (isIn(at)) places.push(at)
    if (places.length < 30) return null
    places.sort((one, other) => light[one]! - light[other]!)
    const some = places.slice(Math.floor(places.length * (share - 0.04)), Math.ceil(places.length * (share + 0.04)))
    return planes.map((plane) => some.reduce((sum, at) => sum + plane[at]!, 0) / some.length) as unknown as Colour
  }
  const logOf = (value: number) => Math.log(value + 0.004)
  const beside = (one: Colour, other: Colour) => logOf(brightness(one)) - logOf(brightness(other))
  const redness = ([red, green]: Colour) => logOf(red) - logOf(green)
  const warmth = ([red, , blue]: Colour) => logOf(red) - logOf(blue)
  const isFace = (at: number) => looks.skin[at]! > 0.9 && looks.face[at]! > 0.9
  const skin = among(isFace, 0.5)
  if (!skin) return { tone: 0.7, trust: 0, plain: 0 }
  // Without colours half of the signs are missing: the middle is the smallest mistake, and small curls grow on brown heads.
  if (Math.abs(redness(skin)) < 0.03) {
    const curly = smoothStep(straight, 0.42, 0.34)
    return { tone: mix(0.66, 0.46, curly), trust: mix(0.35, 0.85, curly), plain: 1 }
  }
  const shine = among(isFace, 0.95)!
  const neck = among((at) => looks.allSkin[at]! > 0.9 && looks.face[at]! < 0.1, 0.5)
  const clothes = among((at) => looks.clothes[at]! > 0.9, 0.85, 31)
  const hair = among((at) => looks.hair[at]! > 0.95, 0.85, 5)
  const inside = filled(picture.width, picture.height, pointsAt(landmarks, mouth))
  const teeth = among((at) => inside[at]! > 0.9, 0.85, 1)
  const lips = lipsIn(picture, looks.lips, looks.mouth)
  const rosy = lips ? clamp(redness(lips) - redness(skin), -0.2, 0.4) : 0
  const tone =
    signs.always +
    signs.shine * beside(shine, skin) +
    signs.red * redness(skin) +
    signs.redShine * redness(shine) +
    signs.lips * rosy +
    signs.neck * (neck ? clamp(beside(neck, skin), -1, 0.6) : 0) +
    signs.clothes * (clothes ? clamp(beside(skin, clothes), -1, 1) : 0) +
    signs.teeth * (teeth && brightness(teeth) > brightness(skin) * 1.05 ? clamp(beside(skin, teeth), -0.6, 0) : -0.33) +
    signs.hair * (hair ? clamp(warmth(hair) - warmth(skin), -1, 0.6) : 0)
  const isDim = smoothStep(brightness(among(isFace, 0.65)!), 0.56, 0.4)
  // In a photo with real whites, before a wall that is neither dark nor dazzling, a dark face is one.
  const lightOf = (isIn: (at: number) => boolean, share: number) => brightness(among(isIn, share, 61) ?? [0, 0, 0])
  const isBehind = (at: number) => person[at]! < 0.1
  const isLit =
    smoothStep(lightOf(isBehind, 0.5), 0.3, 0.38) *
    smoothStep(lightOf(isBehind, 0.85), 0.95, 0.88) *
    smoothStep(
      lightOf(() => true, 0.96),
      0.7,
      0.82,
    )
  const trust = isDim * (1 - 0.65 * isLit)
  // In doubt a middle tone is the smallest mistake.
  return { tone: clamp(mix(tone, 0.66, 0.25), 0.4, 0.76), trust, plain: 0.9 * trust }
}

/** Skin as it is by day, as far as the photo was too dark to show it. */
export function byDay(seen: Colour, { tone, trust, plain }: SkinByDay): Colour {
  const own = brightness(seen)
  const level = mix(own, tone, trust)
  return mixed(scaled(seen, level / Math.max(0.05, own)), naturalSkin(level), plain)
}
