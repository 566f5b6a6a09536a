import { coloursNear, faceSize, wayToHair } from '@server/generator/faces/hairline'
import { softOn } from '@server/generator/faces/hairMask'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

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
  const [wall, hair] = [coloursNear(planes, behind, soft, 'nearest'), coloursNear(planes, thick, soft, 'nearest')]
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
