import { leftBrow, leftEye, oval, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, newFaceArea, skinOf, widened } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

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
  const features = hiddenSide(covered, upper, merged(...eyes, ...brows), 0.12, 0.07)
  const taken = merged(
    blurred(covered, width, height, face.size * 0.02).map(
      (value, at) => smoothStep(value, 0.02, 0.3) * (1 - other.covered[at]!),
    ),
    // A nose, a mouth or a chin in two halves would be seen.
    ...(features.length ? features : hiddenSide(dark, upper, inside, 0.08, 0.22)),
    ...hiddenSide(dark, lower, inside, 0.08, 0.3),
  )
  return laidTogether(laid, other, taken)
}

/** The far half of a turned face is narrow and its nose hides it: on a head that shows more of it the near half does better. */
export function withNearHalf(laid: Head, mirror: () => Head, farSide: number): Head {
  const { width, height } = laid.picture
  return laidTogether(laid, mirror(), besideMiddle(laid.face, width, height, farSide, 0.005))
}

function laidTogether(laid: Head, other: Head, taken: Values): Head {
  const both = (one: Values, two: Values) => one.map((value, at) => mix(value, two[at]!, taken[at]!))
  return {
    picture: blended(laid.picture, inLightBeside(laid, other, taken), taken),
    face: laid.face,
    covered: both(laid.covered, other.covered),
    beard: both(laid.beard, other.beard),
    guessed: both(laid.guessed, other.guessed),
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
  return filled(width, height, [top, ...line, bottom, beyond(bottom), beyond(top)], size * (away ? 0.06 : 0.02))
}
