import { visionModels } from '@server/generator/models/visionModels'
import type { Hand } from '@server/generator/nails/hands'
import type { Nail } from '@server/generator/nails/shape'
import { bodyKindsSide as side } from '@/engine/vision/bodyKinds'
import { modelInput } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

export type Tone = readonly [red: number, green: number, blue: number]

/** The finger behind a nail, from so many halves of its length behind its middle. */
export function skinBehind(picture: Pixels, { x, y, long, wide, angle }: Nail, from = 1.5): Tone {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const places = [-0.4, 0, 0.4].flatMap((across) =>
    [from, from + 0.4].map((back) => [
      x + across * wide * cos - back * long * sin,
      y + across * wide * sin + back * long * cos,
    ]),
  )
  return medianAt(picture, places as [number, number][])
}

export function medianAt({ width, height, data }: Pixels, places: readonly (readonly [x: number, y: number])[]): Tone {
  const tones = places.map(([x, y]) => {
    const at = (clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)) * 4
    return [data[at]! / 255, data[at + 1]! / 255, data[at + 2]! / 255]
  })
  return [0, 1, 2].map(
    (channel) => tones.map((tone) => tone[channel]!).sort((a, b) => a - b)[tones.length >> 1]!,
  ) as unknown as Tone
}

/** No bare nail is that much darker than its finger. */
function isDark(picture: Pixels, nail: Nail): boolean {
  const places = [-0.4, 0, 0.4].flatMap((along) =>
    [-0.4, 0, 0.4].map((across) => [nail.x + across * nail.wide, nail.y + along * nail.wide] as const),
  )
  const lightOf = ([red, green, blue]: Tone) => red + green + blue
  return lightOf(medianAt(picture, places)) < 0.77 * lightOf(skinBehind(picture, nail))
}

/** Beside nails in dark polish a bright spot is the light on a finger. */
export function inOnePolish(picture: Pixels, nails: Nail[]): Nail[] {
  const dark = nails.filter((nail) => isDark(picture, nail))
  return dark.length > nails.length / 2 ? dark : nails
}

/** Also in a photo without colours. */
export function isSkinTone([red, green, blue]: Tone): boolean {
  const isGrey = Math.max(red, green, blue) - Math.min(red, green, blue) < 0.02
  return isGrey || (red - green > 0.035 * (red + green + blue) && green > blue * 0.85)
}

/** So many lengths of a nail around it show the hand, and somebody's body or face. */
const [reach, near] = [36, 3]
/** The share of it that has to be skin: around the nail, and of a photo that shows nothing but a hand. */
const [leastSkin, leastHand] = [0.2, 0.08]

/**
 * Shoes, badges and noses can be as smooth and round as a nail: there is no hand around them. A fist from close by passes for
 * a face, so on a known finger all skin counts.
 */
export async function isOnHand(picture: Pixels, nail: Nail, isOnFinger: boolean): Promise<boolean> {
  if (!isSkinTone(skinBehind(picture, nail))) return false
  const whole = Math.max(picture.width, picture.height)
  // Where the nail is that large, the hand fills the photo.
  const isClose = nail.long * reach > whole * 1.2
  const region = isClose
    ? { x: picture.width / 2, y: picture.height / 2, size: whole, angle: 0 }
    : { x: nail.x, y: nail.y, size: nail.long * reach, angle: 0 }
  const { body, face } = await visionModels.bodyKinds(modelInput(picture, region, side, 0, 1))
  const half = isClose ? side / 2 : Math.round((side * near) / reach)
  const [from, until] = [side / 2 - half, side / 2 + half]
  let [onBody, onFace] = [0, 0]
  for (let row = from; row < until; row++)
    for (let at = row * side + from; at < row * side + until; at++) {
      onBody += body[at]!
      onFace += face[at]!
    }
  const least = (isClose ? leastHand : leastSkin) * (until - from) ** 2
  return isOnFinger ? onBody + onFace > least : onBody > Math.max(onFace, least)
}

/** Skin in good light. */
const wellLit: Tone = [0.76, 0.6, 0.52]

/** The picture as if its hands were in good light, whatever their skin; as it is when they are. */
export function inGoodLight(picture: Pixels, hands: readonly Hand[]): Pixels {
  const places = hands.flatMap(({ joints }) => joints.map(({ x, y }) => [x, y] as const))
  if (!places.length) return picture
  const tone = medianAt(picture, places)
  const [red, green, blue] = tone
  const isUsual = red > 0.5 && red / green > 1.1 && red / green < 1.7 && green / blue > 0.95 && green / blue < 1.5
  if (isUsual) return picture
  const curves = tone.map((value, channel) => {
    const gain = clamp(wellLit[channel]! / Math.max(0.02, value), 0.6, 6)
    return Uint8ClampedArray.from({ length: 256 }, (_, at) => at * gain)
  })
  return { ...picture, data: picture.data.map((value, at) => curves[at % 4]?.[value] ?? value) }
}
