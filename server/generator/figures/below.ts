import { bodiesIn } from '@server/generator/models/wholeBodies'
import { brightness } from '@server/generator/pixels/colour'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { mix } from '@/platform/numbers'

/** What a photo of a whole person shows besides the chest. */
export interface Below {
  trousers: Colour
  /** They leave the knees free. */
  isShort: boolean
  /** Null for bare feet. */
  shoes: Colour | null
  hasLongSleeves: boolean
}

/** Joints of both sides. */
const [elbows, wrists, hips, knees, ankles, heels, toes] = [13, 15, 23, 25, 27, 29, 31].map((left) => [left, left + 1])

/** Null where legs are out of the picture, or where somebody else could be meant. `skin` is that of the face. */
export async function belowIn(photo: Picture, skin: Colour): Promise<Below | null> {
  const [body, other] = await bodiesIn(photo)
  if (!body || other) return null
  const { width, height, red, green, blue } = photo
  /** The colour between some joints, at these shares of the way: cloth is remembered by its lit side. */
  const between = (from: number[], to: number[], shares: readonly number[]): Colour | null => {
    const places = from.flatMap((start, side) =>
      shares.map((share) => {
        const [one, next] = [body.joints[start]!, body.joints[to[side]!]!]
        return [Math.round(mix(one.x, next.x, share)), Math.round(mix(one.y, next.y, share))] as const
      }),
    )
    if (places.some(([x, y]) => x < 0 || y < 0 || x >= width || y >= height)) return null
    const litOf = (plane: Float32Array) =>
      places.map(([x, y]) => plane[y * width + x]!).sort((one, next) => one - next)[Math.floor(places.length * 0.65)]!
    return [litOf(red), litOf(green), litOf(blue)]
  }
  const thighs = between(hips!, knees!, [0.2, 0.25, 0.3, 0.35, 0.4])
  const shins = between(knees!, ankles!, [0.3, 0.4, 0.5, 0.6])
  if (!thighs || !shins) return null
  const isShort = isLike(shins, skin) && !isLike(shins, thighs)
  const shoes = between(heels!, toes!, [0.4, 0.5, 0.6, 0.7])
  const arms = between(elbows!, wrists!, [0.3, 0.4, 0.5, 0.6, 0.7])
  return {
    isShort,
    // Hands lie before the pockets.
    trousers: isShort ? thighs : shins,
    // Below long trousers what looks like skin is leather.
    shoes: isShort && shoes && isLike(shoes, skin) ? null : shoes,
    hasLongSleeves: arms !== null && !isLike(arms, skin),
  }
}

/** The same stuff, in a little more or less light. */
function isLike(one: Colour, other: Colour): boolean {
  const hue = ([red, green, blue]: Colour) => [
    Math.log((red + 0.02) / (green + 0.02)),
    Math.log((green + 0.02) / (blue + 0.02)),
  ]
  const [[warm, yellow], [otherWarm, otherYellow]] = [hue(one), hue(other)] as [[number, number], [number, number]]
  const light = (brightness(one) + 0.02) / (brightness(other) + 0.02)
  return Math.abs(warm - otherWarm) < 0.2 && Math.abs(yellow - otherYellow) < 0.32 && light > 0.55 && light < 1.6
}
