import { leftBrow, leftEye, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, skinOf, widened } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** The far half of a face that is turned by so much more than the head is better seen in the near one. */
export const mostAside = 0.12

/**
 * A face of which one side is the other one in a mirror, where that is better seen. The far half of a turned face, on the
 * `farSide`, is narrow and its nose hides it. Where hair hides eye and brow of one side, that whole side is taken from the
 * other one: two unlike halves would meet.
 */
export function wholeOf(laid: Head, mirror: () => Head, farSide = 0): Head {
  const { face, covered } = laid
  const { width, height } = laid.picture
  const area = areaOf(face, width, height)
  const eyes = [leftEye, rightEye].map((eye) => area(eye, 1.3))
  const features = merged(...eyes, ...[leftBrow, rightBrow].map((brow) => area(brow, 1.1)))
  const sides = [-1, 1].map((side) => besideMiddle(face, width, height, side, 0.07))
  const [left, right] = sides.map((side) => {
    const own = product(features, side)
    return sumOf(product(own, covered)) / (sumOf(own) + 1)
  }) as [number, number]
  const [near, far] = farSide < 0 ? [right, left] : [left, right]
  if (farSide && near < far + 0.12)
    return laidTogether(laid, mirror(), besideMiddle(face, width, height, farSide, 0.005))
  if (Math.max(left, right) < 0.12 || Math.min(left, right) > Math.max(left, right) * 0.6) return laid
  // A nose, a mouth or a chin in two halves would be seen.
  const below = belowOf(face, 1, width)
  const side = sides[left > right ? 0 : 1]!
  return laidTogether(
    laid,
    mirror(),
    side.map((value, at) => value * smoothStep(below(at), 0.1, -0.1)),
  )
}

function laidTogether(laid: Head, other: Head, taken: Values): Head {
  const both = (one: Values, two: Values) => one.map((value, at) => mix(value, two[at]!, taken[at]!))
  return {
    picture: blended(laid.picture, inLightBeside(laid, other, taken), taken),
    face: laid.face,
    covered: both(laid.covered, other.covered),
    beard: both(laid.beard, other.beard),
    glasses: both(laid.glasses, other.glasses),
  }
}

/** Each side of a face has its own light: where a part of the other one is laid in, it takes on the light around it. */
function inLightBeside(laid: Head, other: Head, taken: Values): Picture {
  const { picture, face } = laid
  const { width, height } = picture
  const skin = skinOf(face, width, height)
  const known = skin.map((value, at) => value * (1 - taken[at]!) * (1 - laid.covered[at]!) * (1 - other.covered[at]!))
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const near = even(known, 0.05)
  const things = widened(merged(other.beard, other.glasses), face, width, height, 0.015)
  const bare = combine(skin, things, (value, thing) => value * (1 - thing))
  const own = planesOf(picture)
  const [red, green, blue] = planesOf(other.picture).map((seen, channel) => {
    // Nobody has each mole twice.
    const around = even(seen, 0.03)
    const plane = seen.map((value, at) => mix(value, Math.max(value, around[at]! * 0.97), bare[at]!))
    const [from, to] = [product(plane, known), product(own[channel]!, known)]
    const gainOf = (spread: number) =>
      combine(even(to, spread), even(from, spread), (value, before) => (value + 1e-3) / (before + 1e-3))
    const [close, broad] = [gainOf(0.05), gainOf(0.2)]
    return plane.map((value, at) =>
      clamp(value * clamp(mix(broad[at]!, close[at]!, smoothStep(near[at]!, 0.05, 0.4)), 0.5, 2)),
    )
  }) as [Values, Values, Values]
  return { width, height, red, green, blue }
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
  return filled(width, height, [top, ...line, bottom, beyond(bottom), beyond(top)], size * (away ? 0.06 : 0.02))
}
