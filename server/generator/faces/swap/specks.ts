import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { leftEye, lips, nostrils, oval, rightEye } from '@server/generator/faces/landmarks'
import { shaved } from '@server/generator/faces/shaving'
import { areaOf, browsOf } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The nose ends there in lines of its own. */
const wings = [129, 49, 48, 115, 220, 45, 4, 275, 440, 344, 278, 279, 358, 327, 2, 98]

/** So much of upper lip and chin is covered by the stubble of a few days; less is the shade of a smooth chin. */
const leastStubble = 0.07
/** How much of its darkness is left. */
const shadeOfStubble = 0.2

/** Stubble that was enlarged or brightened would be dirt: an even shade on bare skin is left of it. */
export async function withoutStubble(person: KnownPerson, picture: Picture): Promise<Picture> {
  const own = await person.beard()
  if (own.cover < leastStubble) return picture
  const bare = shaved({ ...person.study, picture }, person.face, await person.parts(), 3, own)
  const { width, height } = picture
  const even = (values: Values) => blurred(values, width, height, person.face.size * 0.04)
  const [before, after] = [even(luminanceOf(picture)), even(luminanceOf(bare))]
  const shade = combine(before, after, (value, skin) => mix(1, clamp(value / (skin + 0.01), 0.5, 1), shadeOfStubble))
  const hairy = even(own.hairs).map((value) => smoothStep(value, 0.02, 0.25))
  return mapPlanes(bare, (plane) => plane.map((value, at) => value * mix(1, shade[at]!, hairy[at]!)))
}

/** How large specks and single hairs are, in shares of the face. Dark lines of more than the first size are its own folds. */
const [small, large] = [0.009, 0.022]
/** What differs more from the skin around it stands out on anybody, and what differs less on nobody. */
const [mostDetail, leastDetail] = [0.14, 0.06]

/**
 * Loose hairs, specks and thin lines come along no sharper than what the skin of the other head shows of its own. `skin` is
 * seen on the new face, `old` on that head.
 */
export function withoutSpecks({ picture, face }: Head, skin: Values, like: Picture, old: Values): Picture {
  const { width, height } = picture
  const area = areaOf(face, width, height)
  const features = merged(
    ...[area(leftEye, 1.9), area(rightEye, 1.9), area(lips, 1.12), area(nostrils, 1.7), area(wings, 1.2)],
    ...browsOf(face, width, height),
  )
  const bare = combine(product(skin, area(oval, 0.97)), features, (value, other) => value * (1 - other))
  return [small, large].reduce((result, size) => {
    const detailOf = (one: Picture, mask: Values) => {
      const light = luminanceOf(one)
      const even = (values: Values) => blurred(values, width, height, face.size * size)
      const [near, sum] = [even(mask), even(product(light, mask))]
      return light.map((value, at) =>
        mask[at]! > 0.02 ? Math.log((value + 0.02) / (sum[at]! / (near[at]! + 1e-5) + 0.02)) : 0,
      )
    }
    const usual = detailOf(like, old)
      .filter((_, at) => old[at]! > 0.9 && at % 7 === 0)
      .map(Math.abs)
      .sort()
    const most = clamp((usual[usual.length >> 1] ?? 0) * 4, leastDetail, mostDetail)
    const less = detailOf(result, bare).map((value, at) =>
      value < 0 && size === large ? 1 : Math.exp((most * Math.tanh(value / most) - value) * bare[at]!),
    )
    return mapPlanes(result, (plane) => combine(plane, less, (value, share) => clamp(value * share)))
  }, picture)
}
