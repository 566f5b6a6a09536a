import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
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
      // Where nothing was yet its colour counts for nothing, or edges would turn dark.
      const whole = bottom.alpha ? share + bottom.alpha[at]! * (1 - share) : 1
      for (let index = 0; index < 3; index++)
        bottoms[index]![at]! += ((tops[index]![from]! - bottoms[index]![at]!) * share) / whole
      if (bottom.alpha) bottom.alpha[at] = whole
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
