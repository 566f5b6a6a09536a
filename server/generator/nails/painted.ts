import { shapeOf, cutterSide as side } from '@server/generator/nails/cutter'
import { ends } from '@server/generator/nails/finder'
import type { Hand } from '@server/generator/nails/hands'
import { type Nail, placeOn } from '@server/generator/nails/shape'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Red polish is redder than any skin, and less yellow than skin in the shade. */
function redness({ data }: Pixels, pixel: number): number {
  const [red, green, blue] = [data[pixel * 4]!, data[pixel * 4 + 1]!, data[pixel * 4 + 2]!]
  return (red - green + 0.6 * (blue - green)) / (red + green + blue + 15)
}

/** In good light no skin is as red as this, and at least two nails of a painted hand are. */
const leastPolish = 0.45
/** In the shade polish and skin are closer: what is one spot at a low level falls apart at a higher one. */
const levels = [0.26, 0.32, 0.38, 0.44, 0.5, 0.57, 0.65]

/** With fewer in sight there is no hand to try polish on. */
export const leastNails = 3

/**
 * Nothing else on a hand is as red as red nails: each smooth spot of it that lies on a finger is one. Null where no hand
 * has any, and none where they are not seen well enough to give all of them another colour.
 */
export function redNails(
  picture: Pixels,
  hands: readonly Hand[],
  mayBeThere: (place: Place) => boolean,
): Nail[] | null {
  const { width, height } = picture
  const values = Float32Array.from({ length: width * height }, (_, pixel) => redness(picture, pixel))
  const taken = new Uint8Array(values.length)
  const spots: Spot[] = []
  // Between a nail and the shade beside it the edge may be rough: such spots count last, and only at fingertips.
  for (const [level, leastSolid] of [0.86, 0.7].flatMap((solid) => levels.map((one) => [one, solid] as const))) {
    const open = taken.map((isTaken, at) => (!isTaken && values[at]! > level ? 1 : 0))
    for (let first = 0; first < open.length; first++) {
      if (open[first] !== 1) continue
      const pixels = spotFrom(open, width, first)
      const spot = spotOf(picture, values, pixels, level, hands)
      if (!spot || spot.solid < leastSolid || !mayBeThere(spot)) continue
      if (spot.solid < 0.86 && (!spot.isAtTip || spot.value < leastPolish)) continue
      spots.push(spot)
      for (const at of pixels) taken[at] = 1
    }
  }
  const atTips = spots.filter(({ isAtTip, value }) => isAtTip && value > leastPolish)
  if (atTips.length < 2) return null
  // All nails of a photo have one colour and about one size, which the largest shows best.
  const largest = atTips.reduce((one, other) => (other.long * other.wide > one.long * one.wide ? other : one))
  const nails = spots
    .filter((spot) => {
      if (spot.contrast < largest.contrast * 0.5) return false
      if (spot.isAtTip) return true
      return spot.value > largest.value * 0.75 && spot.skin > 0.45 && spot.long > largest.long * 0.3
    })
    .map((spot) => nailOf(spot))
    .filter((nail) => nail !== null)
  return nails.length >= leastNails && isWhole(picture, values, nails, hands, largest.value) ? nails : []
}

/** A hand with some nails in the old colour looks worse than none in the new one. */
function isWhole(
  picture: Pixels,
  values: Float32Array,
  nails: Nail[],
  hands: readonly Hand[],
  colour: number,
): boolean {
  const { width } = picture
  const around = [
    ...hands.flatMap((hand) => ends.map(([, tip]) => ({ ...hand.joints[tip]!, reach: sizeOf(hand) * 0.25 }))),
    ...nails.map(({ x, y, long }) => ({ x, y, reach: long * 12 })),
  ]
  const left = new Set<number>()
  const far = Math.round(Math.max(...nails.map(({ wide }) => wide)) * 1.5)
  for (const { x, y, reach } of around)
    for (let row = Math.floor(y - reach); row < y + reach; row++)
      for (let column = Math.max(0, Math.floor(x - reach)); column < Math.min(width, x + reach); column++) {
        const at = row * width + column
        if (!(values[at]! > Math.max(leastPolish, colour * 0.6)) || left.has(at)) continue
        // Red things beside the hand are none of its nails.
        const beside = [-far, far, -far * width, far * width].filter((step) => isSkin(picture, at + step))
        if (beside.length < 2) continue
        if (!nails.some((nail) => Math.hypot(...placeOn(nail, column, row)) < 1.4)) left.add(at)
      }
  return left.size < 0.03 * nails.reduce((all, { long, wide }) => all + Math.PI * long * wide, 0)
}

interface Spot extends Place {
  /** Shine at the edge of a nail bites into the spot, but nails have no dents: these go around all of it. */
  corners: readonly Place[]
  long: number
  wide: number
  /** The way of its longer side, and the way to the fingertip. */
  axis: number
  way: number
  /** How red it is. */
  value: number
  /** The same beyond the skin beside it. */
  contrast: number
  /** The share of its surroundings that is skin. */
  skin: number
  isAtTip: boolean
  solid: number
}

interface Place {
  x: number
  y: number
}

/** All that hangs together with a pixel; it is marked as seen. */
function spotFrom(red: Uint8Array, width: number, first: number): number[] {
  const spot = [first]
  red[first] = 2
  for (const at of spot)
    for (const next of [at - 1, at + 1, at - width, at + width])
      if (red[next] === 1 && Math.abs((next % width) - (at % width)) < 2) {
        red[next] = 2
        spot.push(next)
      }
  return spot
}

/** A smooth oval that is clearly redder than the skin around it; null for all else. */
function spotOf(
  picture: Pixels,
  values: Float32Array,
  pixels: readonly number[],
  level: number,
  hands: readonly Hand[],
): Spot | null {
  const { width, height } = picture
  if (pixels.length < 16 || pixels.length > values.length / 20) return null
  let [x, y] = [0, 0]
  for (const at of pixels) {
    x += ((at % width) + 0.5) / pixels.length
    y += (Math.floor(at / width) + 0.5) / pixels.length
  }
  let [xx, yy, xy] = [0, 0, 0]
  for (const at of pixels) {
    const [right, down] = [(at % width) + 0.5 - x, Math.floor(at / width) + 0.5 - y]
    xx += (right * right) / pixels.length
    yy += (down * down) / pixels.length
    xy += (right * down) / pixels.length
  }
  const spread = Math.hypot((xx - yy) / 2, xy)
  const [long, wide] = [1, -1].map((sign) => 2 * Math.sqrt(Math.max(0.1, (xx + yy) / 2 + sign * spread))) as [
    number,
    number,
  ]
  const solid = pixels.length / (Math.PI * long * wide)
  if (solid < 0.7 || wide < 1.5 || wide < long * 0.16) return null

  // The closest fingertip tells the size of the hand and where the finger points.
  const [closest] = hands
    .flatMap((hand) => {
      const size = sizeOf(hand)
      return ends.map(([from, to]) => {
        const [joint, tip] = [hand.joints[from]!, hand.joints[to]!]
        const [right, down] = [tip.x - joint.x, tip.y - joint.y]
        const finger = Math.hypot(right, down) || 1
        return { far: Math.hypot(tip.x - x, tip.y - y) / size, size, right: right / finger, down: down / finger }
      })
    })
    .sort((one, other) => one.far - other.far)
  if (!closest || long > closest.size * 0.22 || long < closest.size * 0.02) return null

  // Behind a nail is skin, before it mostly not.
  const axis = 0.5 * Math.atan2(2 * xy, xx - yy)
  const [cos, sin] = [Math.cos(axis), Math.sin(axis)]
  const around: number[] = []
  let [right, down] = [0, 0]
  const gap = Math.max(2.5, wide * 0.3)
  for (let turn = 0; turn < 32; turn++) {
    const [u, v] = [Math.cos((turn * Math.PI) / 16), Math.sin((turn * Math.PI) / 16)]
    const [across, along] = [u * (long * 1.05 + gap), v * (wide * 1.05 + gap)]
    const [px, py] = [Math.floor(x + across * cos - along * sin), Math.floor(y + across * sin + along * cos)]
    if (px < 0 || py < 0 || px >= width || py >= height) continue
    const at = py * width + px
    if (!isSkin(picture, at)) continue
    around.push(values[at]!)
    right -= (across * cos - along * sin) / (long + gap)
    down -= (across * sin + along * cos) / (long + gap)
  }
  const median = (list: readonly number[]) => [...list].sort((a, b) => a - b)[list.length >> 1]!
  const skin = around.length / 32
  if (skin < 0.25) return null
  const [value, beside] = [median(pixels.map((at) => values[at]!)), median(around)]
  if (value - beside < 0.16 || level < beside + 0.3 * (value - beside)) return null
  const trust = closest.far < 0.2 ? 8 : closest.far < 0.4 ? 2 : 0
  const way = Math.atan2(right + trust * closest.right, -(down + trust * closest.down))
  return {
    x,
    y,
    corners: cornersOf(pixels, width),
    long,
    wide,
    axis,
    way,
    value,
    contrast: value - beside,
    skin,
    solid,
    isAtTip: closest.far < 0.25,
  }
}

function isSkin({ data }: Pixels, pixel: number): boolean {
  const [red, green, blue] = [data[pixel * 4]!, data[pixel * 4 + 1]!, data[pixel * 4 + 2]!]
  return red > 50 && red - green > 0.05 * (red + green + blue) && green > blue * 0.85
}

/** On which side of the way from one place to the next a third one lies. */
const turnAt = (from: Place, to: Place, place: Place): number =>
  (to.x - from.x) * (place.y - from.y) - (to.y - from.y) * (place.x - from.x)

/** The corners of the smallest shape without dents around all pixels. */
function cornersOf(pixels: readonly number[], width: number): Place[] {
  const places = pixels
    .map((at) => ({ x: (at % width) + 0.5, y: Math.floor(at / width) + 0.5 }))
    .sort((one, other) => one.x - other.x || one.y - other.y)
  const half = (from: readonly Place[]): Place[] => {
    const corners: Place[] = []
    for (const place of from) {
      while (corners.length > 1 && turnAt(corners.at(-2)!, corners.at(-1)!, place) <= 0) corners.pop()
      corners.push(place)
    }
    return corners.slice(0, -1)
  }
  return [...half(places), ...half(places.reverse())]
}

/** Of a hand that may be seen from any side. */
export function sizeOf({ joints, size }: Hand): number {
  const between = (one: number, other: number) =>
    Math.hypot(joints[one]!.x - joints[other]!.x, joints[one]!.y - joints[other]!.y)
  return Math.max(size, between(5, 17) * 1.5, between(5, 6) * 2, between(9, 10) * 2)
}

function nailOf({ x, y, corners, long, wide, axis, way, solid }: Spot): Nail | null {
  // The longer way of a longish spot is the nail's own direction.
  let angle = way
  if (long > wide * 1.3) {
    const along = axis + Math.PI / 2
    const turned = Math.cos(along - way) < 0 ? along + Math.PI : along
    if (Math.cos(turned - way) > 0.6) angle = turned
  }
  const scale = (long * 3.2) / side
  const mask = new Float32Array(side * side)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (let at = 0; at < mask.length; at++) {
    const [u, v] = [((at % side) + 0.5 - side / 2) * scale, (Math.floor(at / side) + 0.5 - side / 2) * scale]
    const place = { x: x + u * cos - v * sin, y: y + u * sin + v * cos }
    const isInside = corners.every(
      (corner, index) => turnAt(corner, corners[(index + 1) % corners.length]!, place) >= 0,
    )
    if (isInside) mask[at] = 1
  }
  const shape = shapeOf(mask)
  if (!shape) return null
  return {
    x: x + (shape.x * cos - shape.y * sin) * scale,
    y: y + (shape.x * sin + shape.y * cos) * scale,
    ...{ long: shape.long * scale, wide: shape.wide * scale, angle, edge: shape.edge },
    worth: clamp(solid),
  }
}
