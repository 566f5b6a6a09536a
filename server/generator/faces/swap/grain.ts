import { poresOf } from '@server/generator/faces/pores'
import type { FaceStudy } from '@server/generator/faces/study'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf } from '@server/generator/pixels/values'
import { clamp, mix } from '@/platform/numbers'

/**
 * As sharp and as grainy as the photo that it comes into: what a face has too little of, the pores and the grain of that
 * photo's own skin bring. `old` is skin there, `skin` on the new face, and `both` where they lie on each other.
 */
export function asFine(
  picture: Picture,
  like: Picture,
  face: FaceStudy,
  { old, skin, both }: { old: Values; skin: Values; both: Values },
): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture, spread: number) => {
    const light = luminanceOf(one)
    const fine = combine(light, blurred(light, width, height, spread), (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine.filter((_, at) => both[at]! > 0.9 && at % 11 === 0).map(Math.abs)
    return { fine, amount: some.sort()[some.length >> 1] ?? 0 }
  }
  // A small head that was enlarged has no detail of several sizes.
  for (const spread of [2.5, 1]) {
    const [here, there] = [detailOf(picture, spread), detailOf(like, spread)]
    const less = here.amount > there.amount * 1.25 ? clamp(1 - there.amount / here.amount, 0, 0.75) : 0
    // Eyes, brows and lips have no pores: their own lines get clearer.
    const more = there.amount > here.amount * 1.1 ? clamp(there.amount / (here.amount + 1e-4) - 1, 0, 0.25) : 0
    if (!less && !more) continue
    const shares = skin.map((value) => more * (1 - value) - less * mix(0.4, 1, value))
    picture = mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value + here.fine[at]! * shares[at]!)))
  }
  const [here, there] = [detailOf(picture, 1.5), detailOf(like, 1.5)]
  if (there.amount < here.amount * 1.1) return picture
  const missing = 0.6 * Math.sqrt(1 - (here.amount / there.amount) ** 2)
  const pores = poresOf(luminanceOf(like), old, face, width, height, 7)
  const rough = skin.map((value, at) => value && 1 + pores(at % width, Math.floor(at / width)) * missing * value)
  return mapPlanes(picture, (plane) => plane.map((value, at) => (rough[at] ? clamp(value * rough[at]!) : value)))
}
