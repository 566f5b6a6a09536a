import { type Nail, rimsOf, type Window } from '@server/generator/nails/shape'
import type { Picture } from '@server/generator/pixels/picture'

/** An edge in focus takes about so many pixels from dark to light. */
const crisp = 2.6

/** Even a photo in focus has no edges sharper than its pixels. */
const least = 0.6

/** How blurred the photo is along the edge of a nail, as the spread of a blur that does the same to a sharp picture. */
export function blurAt(picture: Picture, rims: Float32Array, { left, top, width }: Window, wide: number): number {
  const { red, green, blue } = picture
  const light = (at: number) => 0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!
  const values: number[] = []
  const steps: number[] = []
  for (const [here, rim] of rims.entries()) {
    if (Math.abs(rim) > 0.35 * wide + 2) continue
    const [x, y] = [left + (here % width), top + Math.floor(here / width)]
    if (x < 1 || y < 1 || x > picture.width - 2 || y > picture.height - 2) continue
    const at = y * picture.width + x
    values.push(light(at))
    steps.push(Math.hypot(light(at + 1) - light(at - 1), light(at + picture.width) - light(at - picture.width)) / 2)
  }
  const shareOf = (list: number[], share: number) =>
    list.sort((one, other) => one - other)[Math.floor((list.length - 1) * share)] ?? 0
  const long = (shareOf(values, 0.97) - shareOf(values, 0.03)) / Math.max(0.004, shareOf(steps, 0.98))
  return Math.max(least, Math.sqrt(Math.max(0, long * long - crisp * crisp)) / 2.5)
}

/** Of a hand far behind or before what the photo is about, nobody looks at the nails. */
export const areInFocus = (picture: Picture, nails: readonly Nail[]): boolean =>
  nails.some((nail) => {
    const reach = Math.max(nail.long, nail.wide) * 1.5 + 3
    const [left, top] = [Math.max(0, Math.floor(nail.x - reach)), Math.max(0, Math.floor(nail.y - reach))]
    const width = Math.min(picture.width, Math.ceil(nail.x + reach)) - left
    const height = Math.min(picture.height, Math.ceil(nail.y + reach)) - top
    const part = { left, top, width, height }
    return blurAt(picture, rimsOf(nail, part), part, nail.wide) < Math.max(1.2, nail.wide * 0.18)
  })
