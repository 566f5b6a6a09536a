import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** `top` where the mask is 1, `bottom` where it is 0. */
export function blended(bottom: Picture, top: Picture, mask: Values): Picture {
  const result = { ...bottom, red: bottom.red.slice(), green: bottom.green.slice(), blue: bottom.blue.slice() }
  const tops = planesOf(top)
  for (const [index, plane] of planesOf(result).entries()) {
    const other = tops[index]!
    for (let at = 0; at < plane.length; at++) plane[at]! += (other[at]! - plane[at]!) * mask[at]!
  }
  return result
}

/** A picture with transparency over another one. */
export function over(bottom: Picture, top: Picture, strength = 1): Picture {
  const mask = top.alpha ?? new Float32Array(top.red.length).fill(1)
  const share = strength === 1 ? mask : mask.map((value) => value * strength)
  const result = blended(bottom, top, share)
  if (bottom.alpha) {
    result.alpha = bottom.alpha.slice()
    for (let at = 0; at < share.length; at++) result.alpha[at]! += (1 - result.alpha[at]!) * share[at]!
  }
  return result
}

/** Lays a picture with transparency onto another one at a place, in the bottom picture itself. */
export function stamp(bottom: Picture, top: Picture, left: number, up: number, strength = 1): void {
  const [bottoms, tops] = [planesOf(bottom), planesOf(top)]
  for (let y = Math.max(0, -up); y < top.height && y + up < bottom.height; y++) {
    for (let x = Math.max(0, -left); x < top.width && x + left < bottom.width; x++) {
      const from = y * top.width + x
      const share = (top.alpha ? top.alpha[from]! : 1) * strength
      if (share <= 0) continue
      const at = (y + up) * bottom.width + x + left
      for (let index = 0; index < 3; index++)
        bottoms[index]![at]! += (tops[index]![from]! - bottoms[index]![at]!) * share
      if (bottom.alpha) bottom.alpha[at]! += (1 - bottom.alpha[at]!) * share
    }
  }
}

/** One colour in the strength of a mask. */
export function tinted(picture: Picture, colour: Colour, mask: Values, strength = 1): Picture {
  let index = 0
  return mapPlanes(picture, (plane) => {
    const value = colour[index++]!
    const result = new Float32Array(plane.length)
    for (let at = 0; at < plane.length; at++) result[at] = plane[at]! + (value - plane[at]!) * mask[at]! * strength
    return result
  })
}

/** Light only adds: glows, flares, reflections. */
export function lit(picture: Picture, colour: Colour, amount: Values, strength = 1): Picture {
  let index = 0
  return mapPlanes(picture, (plane) => {
    const value = colour[index++]! * strength
    const result = new Float32Array(plane.length)
    for (let at = 0; at < plane.length; at++) result[at] = 1 - (1 - plane[at]!) * (1 - clamp(value * amount[at]!))
    return result
  })
}

/**
 * Joins two pictures without a seam: coarse shapes change over a wide strip, fine detail over a narrow one, so that
 * neither a colour edge nor a doubled texture shows.
 */
export function joined(bottom: Picture, top: Picture, mask: Values): Picture {
  const { width, height } = bottom
  const levels = Math.max(1, Math.min(6, Math.floor(Math.log2(Math.min(width, height) / 12))))
  const masks: Values[] = [mask]
  const sizes = [{ width, height }]
  for (let level = 0; level < levels; level++) {
    const { width: w, height: h } = sizes[level]!
    const next = { width: Math.ceil(w / 2), height: Math.ceil(h / 2) }
    masks.push(reducedValues(blurred(masks[level]!, w, h, 1), w, h, next.width, next.height))
    sizes.push(next)
  }
  const joinPlane = (one: Values, other: Values): Values => {
    const details: Values[] = []
    let [a, b] = [one, other]
    for (let level = 0; level < levels; level++) {
      const { width: w, height: h } = sizes[level]!
      const next = sizes[level + 1]!
      const smallA = reducedValues(blurred(a, w, h, 1), w, h, next.width, next.height)
      const smallB = reducedValues(blurred(b, w, h, 1), w, h, next.width, next.height)
      const [largeA, largeB] = [
        stretchedValues(smallA, next.width, next.height, w, h),
        stretchedValues(smallB, next.width, next.height, w, h),
      ]
      const detail = new Float32Array(w * h)
      const share = masks[level]!
      for (let at = 0; at < detail.length; at++) {
        const fromA = a[at]! - largeA[at]!
        detail[at] = fromA + (b[at]! - largeB[at]! - fromA) * share[at]!
      }
      details.push(detail)
      ;[a, b] = [smallA, smallB]
    }
    let result = new Float32Array(a.length)
    for (let at = 0; at < result.length; at++) result[at] = a[at]! + (b[at]! - a[at]!) * masks[levels]![at]!
    for (let level = levels - 1; level >= 0; level--) {
      const [{ width: w, height: h }, below] = [sizes[level]!, sizes[level + 1]!]
      const large = stretchedValues(result, below.width, below.height, w, h)
      const detail = details[level]!
      for (let at = 0; at < large.length; at++) large[at]! += detail[at]!
      result = large as Float32Array<ArrayBuffer>
    }
    return result
  }
  return {
    ...bottom,
    red: joinPlane(bottom.red, top.red),
    green: joinPlane(bottom.green, top.green),
    blue: joinPlane(bottom.blue, top.blue),
  }
}
