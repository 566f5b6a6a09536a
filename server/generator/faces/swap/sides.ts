import { leftBrow, leftEye, oval, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, newFaceArea } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { blended } from '@server/generator/pixels/blend'
import type { Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** What hair hides on one side of a face is seen on the other one: a whole half of it, or two unlike ones would meet. */
export function wholeOf(laid: Head, mirror: () => Head): Head {
  const { picture, face } = laid
  const { width, height } = picture
  const { covered } = laid
  const dark = merged(covered, besideLocks(laid))
  const inside = newFaceArea(face, width, height, 0.9, 0.01)
  if (sumOf(product(inside, dark)) < sumOf(inside) * 0.01) return laid
  const other = mirror()
  const area = areaOf(face, width, height)
  const eyes = [leftEye, rightEye].map((eye) => area(eye, 1.3))
  const brows = [leftBrow, rightBrow].map((brow) => area(brow, 1.2))
  const below = belowOf(face, 1, width)
  const upper = inside.map((_, at) => smoothStep(below(at), 0.1, -0.1))
  const lower = upper.map((value) => 1 - value)
  /** The side of a part that has to come from the other one, if more of it than `most` is hidden. */
  const hiddenSide = (hidden: Values, part: Values, within: Values, most: number, away: number): Values[] => {
    const sides = [-1, 1].map((side) => product(part, besideMiddle(face, width, height, side, away)))
    const [left, right] = sides.map((side) => {
      const own = product(within, side)
      return sumOf(product(own, hidden)) / (sumOf(own) + 1)
    }) as [number, number]
    if (Math.max(left, right) < most || Math.min(left, right) > Math.max(left, right) * 0.6) return []
    return [sides[left > right ? 0 : 1]!]
  }
  const features = hiddenSide(covered, upper, merged(...eyes, ...brows), 0.12, 0)
  const taken = merged(
    blurred(covered, width, height, face.size * 0.02).map(
      (value, at) => smoothStep(value, 0.02, 0.3) * (1 - other.covered[at]!),
    ),
    // A nose, a mouth or a chin in two halves would be seen.
    ...(features.length ? features : hiddenSide(dark, upper, inside, 0.08, 0.22)),
    ...hiddenSide(dark, lower, inside, 0.08, 0.22),
  )
  return {
    picture: blended(picture, other.picture, taken),
    face,
    covered: covered.map((value, at) => mix(value, other.covered[at]!, taken[at]!)),
    beard: laid.beard.map((value, at) => mix(value, other.beard[at]!, taken[at]!)),
    guessed: laid.guessed.map((value, at) => mix(value, other.guessed[at]!, taken[at]!)),
  }
}

/** Between eyes and mouth the shade of locks lies beside the cheeks. */
export function besideLocks({ picture, face, beard }: Head): Values {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const inner = areaOf(face, width, height)(oval, 0.7, 0.04)
  const usual = statisticsOf(light, newFaceArea(face, width, height, 0.7)).mean
  const below = belowOf(face, 1, width)
  const dark = light.map((value, at) => {
    const beside = smoothStep(below(at), -0.3, -0.22) * smoothStep(below(at), 0.2, 0.1) * (1 - inner[at]!)
    return smoothStep(value / usual, 0.8, 0.5) * beside * (1 - beard[at]!)
  })
  return blurred(dark, width, height, face.size * 0.03).map((value) => smoothStep(value, 0.1, 0.6))
}

/** All that lies to one side of the line from the forehead over the nose to the chin, and `away` from it. */
function besideMiddle(
  { size, right, from }: FaceStudy,
  width: number,
  height: number,
  side: number,
  away: number,
): Values {
  const line = [10, 168, 1, 0, 17, 152].map((index) => from(index, side * away, 0))
  const [top, bottom] = [from(line[0]!, 0, -1), from(line.at(-1)!, 0, 1)]
  const beyond = ({ x, y }: Point) => ({ x: x + right.x * side * size * 3, y: y + right.y * side * size * 3 })
  return filled(width, height, [top, ...line, bottom, beyond(bottom), beyond(top)], size * (away ? 0.04 : 0.015))
}
