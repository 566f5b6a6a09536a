import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** What surrounds hair is smooth: it is worked out in a picture where a face has this size. */
const faceSize = 80

/**
 * The loose hair around a head, through which one sees what lies behind: before a calm wall, sky or jumper each pixel is as
 * much hair as its colour is on the way from there to the hair.
 */
export function withWisps(picture: Picture, size: number, share: Values, skin: Values): Values {
  const { width, height } = picture
  const scale = Math.min(1, faceSize / size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (plane: Values) => reducedValues(plane, width, height, w, h)
  const soft = softOn(w, h, size * scale)
  const planes = planesOf(picture).map(small)
  const [own, flesh] = [small(share), small(skin)]
  const [close, around] = [soft(own, 0.035), soft(own, 0.06)]
  const behind = combine(
    around,
    soft(flesh, 0.03),
    (hair, bare) => smoothStep(hair, 0.03, 0.005) * smoothStep(bare, 0.1, 0.01),
  )
  const thick = close.map((value) => smoothStep(value, 0.9, 0.99))
  const [wall, hair] = [coloursNear(planes, behind, soft), coloursNear(planes, thick, soft)]
  const seen = wayToHair(planes, wall, hair)
  // A pattern that looks like hair here and there tells nothing.
  const [fooled, all] = [soft(product(seen.along.map(Math.abs), behind), 0.1), soft(behind, 0.1)]
  const calm = combine(
    fooled,
    all,
    (sum, part) => smoothStep(sum / (part + 1e-4), 0.14, 0.06) * smoothStep(part, 0.01, 0.05),
  )
  const near = around.map((value, at) => smoothStep(value, 0.01, 0.08) * calm[at]! * smoothStep(flesh[at]!, 0.1, 0))
  // Through wisps something is seen: what is as dark as the hair all over stands behind it.
  const outside = close.map((value) => smoothStep(value, 0.5, 0.1))
  const opaque = combine(seen.along, outside, (value, beyond) => smoothStep(value, 0.7, 0.9) * beyond)
  const thin = combine(soft(opaque, 0.03), soft(outside, 0.03), (sum, part) =>
    smoothStep(sum / (part + 0.02), 0.4, 0.2),
  )
  const large = (plane: Values) => stretchedValues(plane, w, h, width, height)
  const trust = large(product(near, thin))
  const { along, sure } = wayToHair(planesOf(picture), wall.map(large), hair.map(large))
  return share.map((value, at) => Math.max(value, smoothStep(along[at]!, 0.15, 0.8) * sure[at]! * trust[at]!))
}

/** How far sure colours are looked for, in shares of the face's size, and how much those count. */
const reaches = [
  [0.02, 1],
  [0.05, 0.03],
  [0.15, 0.001],
] as const

/** Everywhere the colour of the nearest of what the mask holds. */
function coloursNear(planes: Values[], mask: Values, soft: Soft): Values[] {
  const around = (values: Values) =>
    reaches
      .map(([spread, weight]) => soft(values, spread).map((value) => value * weight))
      .reduce<Values>((one, other) => combine(one, other, (a, b) => a + b), new Float32Array(mask.length))
  const all = around(mask)
  return planes.map((plane) => combine(around(product(plane, mask)), all, (sum, part) => sum / (part + 1e-7)))
}

/** How far each pixel is on the way from the colour behind the hair to that of the hair, and how surely one can tell. */
function wayToHair(planes: readonly Values[], behind: Values[], hair: Values[]): Record<'along' | 'sure', Values> {
  const [along, sure] = [new Float32Array(planes[0]!.length), new Float32Array(planes[0]!.length)]
  for (let at = 0; at < along.length; at++) {
    let [sum, apart] = [0, 1e-6]
    for (let channel = 0; channel < 3; channel++) {
      const from = behind[channel]![at]!
      const way = hair[channel]![at]! - from
      sum += (planes[channel]![at]! - from) * way
      apart += way * way
    }
    along[at] = sum / apart
    sure[at] = smoothStep(Math.sqrt(apart), 0.15, 0.35)
  }
  return { along, sure }
}
