import type { FaceStudy } from '@server/generator/faces/study'
import { type Body, middleOf } from '@server/generator/hair/shoulders'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product } from '@server/generator/pixels/values'

/** In shares of the face's size: how finely both are compared, and how far apart like places may lie. */
const [step, reach] = [0.04, 0.16]

/** From here on two colours are no longer the same cloth in another light. */
const unlike = 0.14

interface Thought extends Body {
  picture: Picture
  face: FaceStudy
  hole: Values
  /** Skin and clothes that the photo shows. */
  seen: Values
}

/** Lifted, so that the darkest cloth has no colour of its own. */
const colourAt = (planes: Values[], at: number) => planes.map((plane) => plane[at]! + 0.1)

/** How unlike two colours are; light and shade on the same cloth count for little. */
function apart(one: number[], other: number[]): number {
  const [a, b] = [one, other].map((colour) => colour.reduce((sum, value) => sum + value, 0) / 3) as [number, number]
  return Math.hypot(Math.log(a / b) * 0.12, ...one.map((value, channel) => value / a - other[channel]! / b))
}

/**
 * How much of a thought-up body looks like nothing that is seen of it at the same height, on this side or on the other, in
 * squares of the face's size: another cloth, a bare patch, or the place shining through.
 */
export function strangeOnBody({ picture, face, hole, body, outline, seen }: Thought): number {
  const { width, height } = picture
  const { size } = face
  const middle = Math.round(middleOf(face))
  const coloursOf = (stuff: Values) => {
    const share = blurred(stuff, width, height, size * 0.02)
    return planesOf(picture).map((plane) =>
      combine(blurred(product(plane, stuff), width, height, size * 0.02), share, (sum, all) => sum / (all + 1e-4)),
    )
  }
  const thought = hole.map((value, at) => (value && body[at]! > 0.5 ? 1 : 0))
  const [invented, known] = [coloursOf(thought), coloursOf(seen)]
  const [every, far] = [Math.max(1, Math.round(size * step)), Math.round(size * reach)]
  let strange = 0
  for (let y = 0; y < height; y += every) {
    for (let x = 0; x < width; x += every) {
      const at = y * width + x
      if (!thought[at]) continue
      const colour = colourAt(invented, at)
      let least = Number.POSITIVE_INFINITY
      const across = 2 * middle - x
      const level = across >= 0 && across < width ? y - outline[x]! + outline[across]! : y
      for (const [column, row] of [
        [across, Math.round(level)],
        [x, y],
      ] as const) {
        for (let v = row - far; v <= row + far; v += every) {
          for (let u = column - far; u <= column + far; u += every) {
            if (u < 0 || v < 0 || u >= width || v >= height || !(seen[v * width + u]! > 0.5)) continue
            least = Math.min(least, apart(colour, colourAt(known, v * width + u)))
          }
        }
        // The other side tells more than what lies beside: that can be another cloth.
        if (least < Number.POSITIVE_INFINITY) break
      }
      if (least > unlike && least < Number.POSITIVE_INFINITY) strange += every ** 2
    }
  }
  return strange / size ** 2
}
