import { resized } from '@/engine/vision/sampling'
import {
  colourWindows,
  fittedMask,
  type Planes,
  partOf,
  planesOf,
  reducedMask,
  stretched,
  windowMeans,
} from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** The equations are solved on at most this many pixels; what they say about colours then holds for the full picture. */
const mostSolved = 500_000
const rounds = 25
/** How much more a place counts that is known already. */
const certainty = 100
/** How much the old mask counts where the colours of person and background do not tell them apart. */
const habit = 0.002

/**
 * Loose hair and soft edges. Of a mask everything near its edge is thought over: each pixel there is the mixture of the
 * colours of person and background around it. `reach` is how far loose hair can stand off the mask, in pixels of the
 * picture; for a person about a tenth of the face's height.
 */
export async function matted(
  picture: Pixels,
  mask: Uint8ClampedArray,
  reach: number,
  breathe: () => Promise<void> = async () => {},
): Promise<Uint8ClampedArray> {
  const result = new Uint8ClampedArray(mask.length)
  const part = partOf(mask, picture.width, picture.height, Math.ceil(reach * 2))
  if (!part) return result

  const scale = Math.min(1, Math.sqrt(mostSolved / (part.width * part.height)))
  const width = Math.max(1, Math.round(part.width * scale))
  const height = Math.max(1, Math.round(part.height * scale))
  const guide = planesOf(resized(picture, width, height, part))
  const old = reducedMask(mask, picture.width, part, width, height)
  const around = Math.max(1, Math.round((reach * scale) / 3))
  const hard = old.map((value) => (value > 0.5 ? 1 : 0))
  const near = windowMeans(windowMeans(hard, width, height, around), width, height, around)
  // Things have no curls, but reflections in the colours of the room.
  const gaps = around > 2 ? gapsIn(guide, hard, around) : new Float32Array(hard.length)
  const beside = windowMeans(gaps, width, height, 2)
  for (let at = 0; at < near.length; at++) if (beside[at]! > 0) near[at] = Math.min(near[at]!, 0.5)
  const known = near.map((value, at) => (gaps[at] ? 0 : value > 0.99 ? 1 : value < 0.01 ? 0 : -1))

  const fitted = colourWindows(guide, 2, 1e-5)
  const restOf = (values: Float32Array) => {
    const [red, green, blue, base] = fitted(values).factors
    for (let at = 0; at < values.length; at++)
      base[at] =
        values[at]! -
        red[at]! * guide.red[at]! -
        green[at]! * guide.green[at]! -
        blue[at]! * guide.blue[at]! -
        base[at]!
    return base
  }
  const solved = await solve(known, old, restOf, breathe)
  // The solution leaves a haze over the background and over the person.
  const fine = fittedMask(picture, fitted(solved), 0.1, 0.9, part)
  const border = stretched(near, width, height, part.width, part.height)
  for (let y = 0, from = 0; y < part.height; y++) {
    for (let x = 0, at = (part.y + y) * picture.width + part.x; x < part.width; x++, at++, from++) {
      // Fades into what was known, or steps would show where band and mask disagree.
      const [low, high] = [border[from]! * 12, (1 - border[from]!) * 12]
      result[at] = low < 1 ? fine[from]! * low : high < 1 ? 255 - (255 - fine[from]!) * high : fine[from]!
    }
  }
  return result
}

/**
 * Between curls the wall is seen, too far inside for the edge to reach it. Where the background is one even colour that the
 * person does not have nearby, that colour tells: 1 for a gap, else 0.
 */
function gapsIn({ width, height, red, green, blue }: Planes, inside: Float32Array, reach: number): Float32Array {
  const mean = (values: Float32Array, wide: number) =>
    windowMeans(windowMeans(values, width, height, wide), width, height, wide)
  const outside = inside.map((value) => 1 - value)
  const [within, without] = [mean(inside, reach * 3), mean(outside, reach * 3)]
  const away = new Float32Array(inside.length)
  const apart = new Float32Array(inside.length)
  const uneven = new Float32Array(inside.length)
  const darkest = new Float32Array(inside.length).fill(1)
  for (const plane of [red, green, blue]) {
    const part = (share: Float32Array, power: number) =>
      mean(
        plane.map((value, at) => value ** power * share[at]!),
        reach * 3,
      )
    const [front, behind, squares] = [part(inside, 1), part(outside, 1), part(outside, 2)]
    for (let at = 0; at < away.length; at++) {
      const wall = behind[at]! / (without[at]! + 1e-6)
      darkest[at] = Math.min(darkest[at]!, wall)
      away[at]! += (plane[at]! - wall) ** 2
      apart[at]! += (front[at]! / (within[at]! + 1e-6) - wall) ** 2
      uneven[at]! += squares[at]! / (without[at]! + 1e-6) - wall ** 2
    }
  }
  // Skin and glasses shine white, too: before a white wall only dark hair is sure to have gaps.
  const own = inside.map((value, at) => (away[at]! > 0.15 ? value : 0))
  const nearby = Math.max(2, Math.round(reach / 2))
  const share = mean(own, nearby)
  const shade = mean(
    green.map((value, at) => value * own[at]!),
    nearby,
  )
  return away.map((value, at) => {
    const contrast = apart[at]!
    const isTelling = without[at]! > 0.03 && contrast > 0.12 && uneven[at]! < contrast * 0.12
    const isHair = darkest[at]! < 0.7 || shade[at]! < share[at]! * 0.36
    return inside[at] && isTelling && isHair && value < Math.min(0.04, contrast * 0.06) ? 1 : 0
  })
}

/** Conjugate gradients: finds the values that agree with what is known and leave the least rest everywhere else. */
async function solve(
  known: Float32Array,
  old: Float32Array,
  restOf: (values: Float32Array) => Float32Array,
  breathe: () => Promise<void>,
): Promise<Float32Array> {
  const weights = known.map((value) => (value >= 0 ? certainty : habit))
  const wanted = known.map((value, at) => (value >= 0 ? value : old[at]!))
  const applied = (values: Float32Array) => {
    const rest = restOf(values)
    for (let at = 0; at < rest.length; at++) rest[at]! += weights[at]! * values[at]!
    return rest
  }
  const eased = (values: Float32Array) => {
    const result = new Float32Array(values.length)
    for (let at = 0; at < result.length; at++) result[at] = values[at]! / (1 + weights[at]!)
    return result
  }

  const result = wanted.slice()
  const missing = applied(result).map((value, at) => weights[at]! * wanted[at]! - value)
  let step = eased(missing)
  let left = dot(missing, step)
  const enough = left * 1e-5
  for (let round = 0; round < rounds && left > enough; round++) {
    await breathe()
    const change = applied(step)
    const length = left / dot(step, change)
    for (let at = 0; at < result.length; at++) {
      result[at]! += length * step[at]!
      missing[at]! -= length * change[at]!
    }
    const next = eased(missing)
    const before = left
    left = dot(missing, next)
    for (let at = 0; at < next.length; at++) next[at]! += (left / before) * step[at]!
    step = next
  }
  return result
}

function dot(one: Float32Array, other: Float32Array): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += one[at]! * other[at]!
  return sum
}
