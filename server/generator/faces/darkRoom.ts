import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, statisticsOf } from '@server/generator/pixels/values'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** What is darker than this, and so smooth for its light, shows no strand. */
const black = { light: 0.055, rough: 0.15 }
/** Beside fair hair, below the ears, clothes of such a share of its light are black. */
const besideFair = { share: 0.36, below: 0.1 }
/** Hair of so much light is fair. */
const fairLight = 0.4
/** Hair that is black itself in such a share cannot be told from the dark, nor can hair that is hardly lighter. */
const mostBlack = 0.1
const besideBlack = 1.5
/** In squares of the face's size: less of it are shadows in the hair. */
const leastRoom = 0.02

/**
 * A flash lights the head but not the room, which then passes for black hair, and so does a black jumper below fair hair.
 * What goes on from there into the hair without any border is no hair. From 0 to 1; null where there is none.
 */
export function darkRoom(
  { picture, light }: Study,
  { size, centre }: FaceStudy,
  hair: Values,
  others: Values,
): Values | null {
  const { width, height } = picture
  const soft = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const even = soft(light, 0.01)
  const rough = soft(
    combine(light, even, (value, mean) => Math.abs(value - mean)),
    0.02,
  )
  // Beside the skin it surely is hair.
  const sure = combine(hair, soft(others, 0.04), (value, near) => (near > 0.1 ? value : 0))
  const usual = statisticsOf(light, sure).mean
  if (usual < besideBlack * black.light) return null
  const ears = (centre.y + besideFair.below * size) * width
  const mostAt = (at: number) => (usual > fairLight && at > ears ? besideFair.share * usual : black.light)
  const dark = new Uint8Array(even.length)
  const beside = new Uint8Array(even.length)
  for (let at = 0; at < even.length; at++) {
    const value = even[at]!
    const isDark = value < mostAt(at) && rough[at]! < black.rough * Math.max(value, black.light) && others[at]! < 0.3
    dark[at] = isDark ? 1 : 0
    beside[at] = hair[at]! < 0.1 ? 1 : 0
  }
  if (sumOf(sure.filter((_, at) => dark[at])) > mostBlack * sumOf(sure)) return null
  const room = new Float32Array(piecesOn(dark, beside, width, height))
  return sumOf(product(room, hair)) > leastRoom * size ** 2 ? soft(room, 0.008) : null
}
