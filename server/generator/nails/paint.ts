import { shapeOf, cutterSide as side } from '@server/generator/nails/cutter'
import type { Nail } from '@server/generator/nails/shape'
import { medianAt, skinBehind, type Tone } from '@server/generator/nails/skin'
import { modelInput } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

/** Old polish less different from the skin than this tells nothing. */
const leastDifferent = 0.16

/** In the light and in the shade a colour keeps its tint better than its brightness. */
function differenceOf([red, green, blue]: Tone, other: Tone): number {
  const [sum, whole] = [red + green + blue + 0.08, other[0] + other[1] + other[2] + 0.08]
  const tint = Math.hypot(red / sum - other[0] / whole, green / sum - other[1] / whole, blue / sum - other[2] / whole)
  return Math.hypot(1.6 * tint, 0.3 * Math.log(sum / whole))
}

/** How far behind the middle of what was cut out the paint may end. */
const ends = [1.5, 2, 2.6, 3.4, 4.4, 5.6, 7]

/** Of whatever brightness: a bare nail, or a light on a finger. */
function isSkin([red, green, blue]: Tone): boolean {
  const sum = red + green + blue + 0.001
  return red / sum > 0.355 && red / sum < 0.53 && Math.abs(green / sum - 0.31) < 0.035 && blue / sum > 0.16
}

/** The same with all that it encloses: shine is part of the nail. */
function withoutHoles(mask: Float32Array): Float32Array {
  const outside = new Uint8Array(mask.length)
  const open: number[] = []
  const enter = (at: number) => {
    if (mask[at] || outside[at]) return
    outside[at] = 1
    open.push(at)
  }
  for (let at = 0; at < side; at++)
    for (const edge of [at, side * (side - 1) + at, at * side, at * side + side - 1]) enter(edge)
  for (const at of open) {
    if (at % side > 0) enter(at - 1)
    if (at % side < side - 1) enter(at + 1)
    if (at >= side) enter(at - side)
    if (at < side * (side - 1)) enter(at + side)
  }
  return mask.map((_, at) => (outside[at] ? 0 : 1))
}

/** The colour of a nail, whatever shines on it. */
function medianOn(picture: Pixels, { x, y, long, wide, angle }: Nail): Tone {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const shares = [-0.5, -0.25, 0, 0.25, 0.5]
  return medianAt(
    picture,
    shares.flatMap((across) =>
      shares.map(
        (along) =>
          [x + across * wide * cos + along * long * sin, y + across * wide * sin - along * long * cos] as const,
      ),
    ),
  )
}

/**
 * Long painted nails are often cut out by half. Where the old polish differs from the skin, it tells itself how far it
 * goes: all that hangs together and has its colour belongs to the nail.
 */
export function withAllPaint(picture: Pixels, nail: Nail): Nail {
  const { x, y, long, wide, angle } = nail
  const paint = medianOn(picture, nail)
  if (isSkin(paint)) return nail
  const end = ends.find((back) => differenceOf(paint, skinBehind(picture, nail, back)) >= leastDifferent)
  if (!end) return nail
  const skin = skinBehind(picture, nail, end)

  // The window holds all from the tip to where the skin begins.
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const back = ((end - 1) / 2) * long
  const scale = ((1 + end) * long * 1.5) / side
  const region = { x: x - back * sin, y: y + back * cos, size: side * scale, angle }
  const seen = modelInput(picture, region, side, 0, 1)
  const toneAt = (at: number): Tone => [seen[at * 3]!, seen[at * 3 + 1]!, seen[at * 3 + 2]!]
  const isPaint = (at: number) => {
    const tone = toneAt(at)
    return differenceOf(tone, paint) < 0.85 * differenceOf(tone, skin) && differenceOf(tone, paint) < 0.2
  }
  const mask = new Float32Array(side * side)
  const isInner = (at: number) => {
    const [across, along] = [(at % side) + 0.5 - side / 2, Math.floor(at / side) + 0.5 - side / 2 + back / scale]
    return Math.hypot((across * scale) / wide, (along * scale) / long) < 0.6
  }
  const reached = Array.from(mask.keys()).filter((at) => isInner(at) && isPaint(at))
  for (const at of reached) mask[at] = 1
  for (const at of reached)
    for (const next of [at - 1, at + 1, at - side, at + side]) {
      const isBeside = next >= 0 && next < mask.length && Math.abs((next % side) - (at % side)) < 2
      if (!isBeside || mask[next] || !isPaint(next)) continue
      mask[next] = 1
      reached.push(next)
    }
  const shape = shapeOf(withoutHoles(mask))
  if (!shape) return nail
  const isCut = reached.some((at) => at % side === 0 || at % side === side - 1 || at < side || at >= side * (side - 1))
  const [larger, slim] = [(reached.length * scale * scale) / (Math.PI * long * wide), shape.wide / shape.long]
  // A dress in the same colour is no nail, and neither is a shine on one.
  if (isCut || larger < 0.75 || larger > 12 || slim < 0.18 || slim > 1.2) return nail
  return {
    ...nail,
    x: region.x + (shape.x * cos - shape.y * sin) * scale,
    y: region.y + (shape.x * sin + shape.y * cos) * scale,
    ...{ long: shape.long * scale, wide: shape.wide * scale, edge: shape.edge },
  }
}
