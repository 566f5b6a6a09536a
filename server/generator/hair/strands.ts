import type { Head } from '@server/generator/hair/head'
import { clearPicture } from '@server/generator/pixels/dabs'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const steps = 64
/** Neighbouring strands differ in colour too, not only in light: each step of light keeps several. */
const kinds = 8

/** Colours of somebody's own hair, from the deepest shade to the shine, and how light it usually is in a part of it. */
export function shadesOf(
  { picture, light, face }: Head,
  hair: Picture & { alpha: Values },
  isNear: (at: number) => boolean,
) {
  const { width, height } = picture
  const sure = blurred(hair.alpha, width, height, face.size * 0.02)
  const all: number[] = []
  for (let at = 3 * width; at < sure.length - 3 * width; at++) if (sure[at]! > 0.97) all.push(at)
  const every = Math.max(1, Math.floor(all.length / 20_000))
  const places = all.filter((_, index) => index % every === 0).sort((one, other) => light[one]! - light[other]!)
  const near = places.flatMap((at, index) => (isNear(at) ? [index] : []))
  const shades = Array.from({ length: steps * kinds }, (_, index) => {
    // The last hundredths are glints and skin.
    const share = 0.02 + (0.96 * (Math.floor(index / kinds) + ((index * 0.618) % 1))) / steps
    const at = places[Math.floor(share * places.length)]!
    return planesOf(hair).map(
      (plane) => (plane[at]! + plane[at - 1]! + plane[at + 1]! + plane[at - width]! + plane[at + width]!) / 5,
    )
  })
  // Of what lies around the hair a little is in its colours, too: neighbours differ less than single pixels do.
  const evened = shades.map((shade, index) => {
    const alike = shades.slice(index - (index % kinds), index - (index % kinds) + kinds)
    return shade.map((value, channel) =>
      mix(value, alike.reduce((sum, other) => sum + other[channel]!, 0) / alike.length, 0.75),
    )
  })
  return { shades: evened, usual: near.length > 40 ? near[near.length >> 1]! / places.length : 0.5 }
}

export interface Strand {
  /** Root, two places that pull it, tip. */
  path: [Point, Point, Point, Point]
  /** How far down it comes out from between the others. */
  from: number
  /** 0 in the deepest shade, 1 in full light; it shines a little past its middle. */
  tone: number
  shine: number
}

export interface Lock {
  /** Its place among the locks, and how deep it lies: 0 undermost, 1 on top. */
  place: number
  deep: number
  /** A strand's own place in the lock, from -1 to 1. */
  across: number
  random: Random
}

/** Strands of one lock lie together; the upper locks are painted last. */
export function inLocks(count: number, each: number, seed: number, strand: (lock: Lock) => Strand): Strand[] {
  const random = randomFrom(seed)
  return Array.from({ length: count }, () => ({ place: random(), deep: random() }))
    .flatMap(({ place, deep }) =>
      Array.from({ length: each }, () => {
        const across = (random() + random() + random()) / 1.5 - 1
        return { strand: strand({ place, deep, across, random }), order: deep + random() * 0.25 }
      }),
    )
    .sort((one, other) => one.order - other.order)
    .map(({ strand: one }) => one)
}

/** Paints thin bent lines over each other, twice as fine as the picture. `thick` is half a line's width there. */
export function painted(
  width: number,
  height: number,
  strands: Strand[],
  shades: number[][],
  thick: number,
): Picture & { alpha: Values } {
  const [wide, high] = [width * 2, height * 2]
  const planes = [0, 1, 2].map(() => new Float32Array(wide * high)) as [Values, Values, Values]
  const cover = new Float32Array(wide * high)
  for (const [
    index,
    {
      path: [root, upper, lower, tip],
      from,
      tone,
      shine,
    },
  ] of strands.entries()) {
    const way = [root, upper, lower, tip].reduce(
      (sum, point, at, all) => (at ? sum + Math.hypot(point.x - all[at - 1]!.x, point.y - all[at - 1]!.y) : 0),
      0,
    )
    const count = Math.ceil((way * 2) / 0.9)
    for (let step = Math.ceil(from * count); step <= count; step++) {
      const t = step / count
      const r = 1 - t
      const [a, b, c, d] = [r * r * r, 3 * r * r * t, 3 * r * t * t, t * t * t]
      const x = 2 * (a * root.x + b * upper.x + c * lower.x + d * tip.x)
      const y = 2 * (a * root.y + b * upper.y + c * lower.y + d * tip.y)
      const size = thick * (1 - 0.65 * smoothStep(t, 0.7, 1))
      const strength = 0.7 * smoothStep(t, from, from + 0.2) * (1 - 0.5 * smoothStep(t, 0.9, 1))
      const light = clamp(
        tone + shine * Math.exp(-(((t - 0.55) / 0.16) ** 2)) - 0.12 * smoothStep(t, 0.75, 1),
        0,
        0.999,
      )
      const shade = shades[Math.floor(light * steps) * kinds + ((index * 5) % kinds)]!
      for (let row = Math.max(0, Math.floor(y - size)); row <= Math.min(high - 1, y + size + 1); row++) {
        for (let column = Math.max(0, Math.floor(x - size)); column <= Math.min(wide - 1, x + size + 1); column++) {
          const share = strength * clamp(size + 0.5 - Math.hypot(column - x, row - y))
          if (share <= 0) continue
          const at = row * wide + column
          for (let channel = 0; channel < 3; channel++)
            planes[channel]![at]! += (shade[channel]! - planes[channel]![at]!) * share
          cover[at]! += (1 - cover[at]!) * share
        }
      }
    }
  }
  const result = clearPicture(width, height) as Picture & { alpha: Values }
  for (let at = 0; at < result.alpha.length; at++) {
    const first = 2 * Math.floor(at / width) * wide + 2 * (at % width)
    const sum = (plane: Values) => plane[first]! + plane[first + 1]! + plane[first + wide]! + plane[first + wide + 1]!
    const alpha = sum(cover)
    if (alpha < 0.004) continue
    for (const [channel, plane] of planesOf(result).entries()) plane[at] = clamp(sum(planes[channel]!) / alpha)
    result.alpha[at] = alpha / 4
  }
  return result
}
