import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, combine, luminanceOf } from '@server/generator/pixels/values'
import { clamp, mix } from '@/platform/numbers'

/** As sharp and as grainy as the photo that it comes into. */
export function asFine(picture: Picture, like: Picture, mask: Values): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture, spread: number) => {
    const light = luminanceOf(one)
    const fine = combine(light, blurred(light, width, height, spread), (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine.filter((_, at) => mask[at]! > 0.9 && at % 11 === 0).map(Math.abs)
    return { fine, amount: some.sort()[some.length >> 1] ?? 0 }
  }
  // A small head that was enlarged has no detail of several sizes.
  for (const spread of [2.5, 1]) {
    const [here, there] = [detailOf(picture, spread), detailOf(like, spread)]
    // Eyes and brows stay as sharp as they are: skin alone gets pores, and most of all loses its noise.
    const less = here.amount > there.amount * 1.25 ? clamp(1 - there.amount / here.amount, 0, 0.75) : 0
    const more = there.amount > here.amount * 1.1 ? clamp(there.amount / (here.amount + 1e-4) - 1, 0, 0.5) : 0
    if (!less && !more) continue
    const shares = mask.map((value) => more * value - less * mix(0.4, 1, value))
    picture = mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value + here.fine[at]! * shares[at]!)))
  }
  const [here, there] = [detailOf(picture, 1), detailOf(like, 1)]
  if (there.amount < 0.004 || there.amount < here.amount * 1.25) return picture
  const missing = Math.sqrt(there.amount ** 2 - here.amount ** 2) * 1.5
  const random = randomFrom(7)
  const noise = Float32Array.from(here.fine, () => (random() + random() + random() - 1.5) * 2 * missing)
  const grain = blurred(noise, width, height, 0.5)
  return mapPlanes(picture, (plane) => combine(plane, grain, (value, more) => clamp(value + more)))
}
