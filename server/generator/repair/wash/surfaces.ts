import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, reducedValues } from '@server/generator/pixels/values'
import type { Apart } from '@server/generator/repair/wash/thingsApart'
import type { Wash } from '@server/generator/repair/wash/wash'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** Grass has so many times as much in tufts as from pixel to pixel, a road less. */
const inTufts = [0.3, 0.42] as const

/** Of trees the network is seldom sure: where they lean to green by so much they get all of it. */
const leaning = [0.005, 0.035] as const
const foliage = { red: -0.015, blue: -0.13 }

/** What the network cannot know from shapes alone, on the grid of a wash. */
interface Looks {
  /** How far a place stands off its surroundings of a few pixels. */
  fine: Values
  /** The same for what is a few pixels wide: blades and leaves lie in tufts, the grit of a road does not. */
  tufts: Values
  /** Light changes from left to right, and from top to bottom. */
  across: Values
  down: Values
  light: Values
  /** From 0 at the top to 1 at the bottom. */
  depth: Values
}

/**
 * From its shape a floor, a road or a lake may as well be a lawn. Leaves and grass are finely uneven, in all directions
 * alike, while waves and boards lie across: what shows no leaves takes on a little of the sky. Trees before the sky are not
 * blue, and what is nearly white was white.
 */
export function trueSurfaces({ red, blue, width, height }: Wash, things: Apart['things'], grey: Picture): void {
  const looks = looksOf(grey, width, height)
  const [bare, white, leaves] = surfacesOf(nearby(looks, width, height))
  for (const mask of things) {
    const [isBare, isWhite, isLeafy] = surfacesOf(meansOf(looks, mask))
    for (let at = 0; at < red.length; at++) {
      bare[at]! += (isBare[0]! - bare[at]!) * mask[at]!
      white[at]! += (isWhite[0]! - white[at]!) * mask[at]!
      leaves[at]! += (isLeafy[0]! - leaves[at]!) * mask[at]!
    }
  }
  const ground = groundTint(blue, width, height)
  for (let at = 0; at < red.length; at++) {
    const [r, b] = [red[at]!, blue[at]!]
    // Brown earth and wood stay as they are.
    const share = bare[at]! * smoothStep(r / (Math.abs(b) + 0.02), 0.36, 0.22)
    const pale = 1 - 0.75 * white[at]! * smoothStep(b, 0.02, -0.02)
    const isTree = leaves[at]! * smoothStep(b, 0, 0.04)
    const isGreen = leaves[at]! * smoothStep(-b - Math.max(0, r), ...leaning) * smoothStep(looks.depth[at]!, 0.6, 0.4)
    red[at] = mix(mix(mix(r * pale, ground.red, share), 0.005, isTree), foliage.red, isGreen)
    blue[at] = mix(mix(mix(b * pale, ground.blue, share), -0.04, isTree), Math.min(b, foliage.blue), isGreen)
  }
}

function surfacesOf({ fine, tufts, across, down, light, depth }: Looks): [bare: Values, white: Values, leaves: Values] {
  const leaves = fine.map(
    (value, at) =>
      smoothStep(value, 0.02, 0.036) *
      smoothStep(down[at]! / (across[at]! + 1e-4), 1.47, 1.35) *
      smoothStep(tufts[at]! / (value + 1e-4), ...inTufts),
  )
  const bare = combine(leaves, depth, (leafy, low) => (1 - leafy) * smoothStep(low, 0.45, 0.62))
  return [bare, light.map((value) => smoothStep(value, 0.5, 0.7)), leaves]
}

/** Outdoors all that lies open reflects the sky; in rooms light is a little warm. */
function groundTint(blue: Values, width: number, height: number): { red: number; blue: number } {
  const top = blue.subarray(0, Math.floor(height * 0.15) * width)
  const isSky = top.filter((value) => value >= 0.03).length > top.length * 0.3
  return isSky ? { red: -0.02, blue: 0.04 } : { red: 0.01, blue: -0.016 }
}

function looksOf({ red: light, width, height }: Picture, toWidth: number, toHeight: number): Looks {
  const unit = Math.max(1, Math.round(Math.max(width, height) / 1000))
  const [soft, softer, softest] = [3, 2, 8].map((reach) => blurred(light, width, height, reach * unit)) as [
    Values,
    Values,
    Values,
  ]
  const tufts = softer.map((value, at) => Math.abs(value - softest[at]!))
  const [fine, across, down] = [0, 1, 2].map(() => new Float32Array(light.length)) as [Values, Values, Values]
  for (let y = unit; y < height - unit; y++) {
    for (let x = unit; x < width - unit; x++) {
      const at = y * width + x
      fine[at] = Math.abs(light[at]! - soft[at]!)
      across[at] = Math.abs(light[at + unit]! - light[at - unit]!)
      down[at] = Math.abs(light[at + unit * width]! - light[at - unit * width]!)
    }
  }
  const small = (values: Values) => reducedValues(values, width, height, toWidth, toHeight)
  const depth = new Float32Array(toWidth * toHeight).map((_, at) => Math.floor(at / toWidth) / toHeight)
  return {
    fine: small(fine),
    tufts: small(tufts),
    across: small(across),
    down: small(down),
    light: small(light),
    depth,
  }
}

const eachOf = ({ fine, tufts, across, down, light, depth }: Looks, work: (values: Values) => Values): Looks => ({
  fine: work(fine),
  tufts: work(tufts),
  across: work(across),
  down: work(down),
  light: work(light),
  depth: work(depth),
})

const nearby = (looks: Looks, width: number, height: number): Looks =>
  eachOf(looks, (values) => blurred(values, width, height, Math.max(width, height) * 0.04))

/** One value each for a whole thing. */
function meansOf(looks: Looks, mask: Values): Looks {
  const all = sumOf(mask) + 1e-6
  return eachOf(looks, (values) => Float32Array.of(sumOf(product(values, mask)) / all))
}
