import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, clamp, luminanceOf, mix, smooth } from '@server/generator/pixels/values'
import { meanInside } from '@server/generator/portraits/strokes'

/** A flash lights up the back of the eyes: bright red in the middle of them, which no iris is. */
export function withoutRedEyes(picture: Picture, face: FaceStudy): Picture {
  const { width } = picture
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const { red, green, blue } = result
  const redness = (at: number) => red[at]! - green[at]! - 1.5 * Math.max(0, green[at]! - blue[at]!)
  // Where a photo is too coarse for eyes, skin lies in their place.
  const cheeks = [place.leftCheek, place.rightCheek].map((index) => {
    const { x, y } = face.at(index)
    return redness(clamp(Math.round(y), 0, picture.height - 1) * width + clamp(Math.round(x), 0, width - 1))
  })
  const usual = Math.max(0, ...cheeks)
  for (const [outer, inner] of [
    [place.leftEyeOuter, place.leftEyeInner],
    [place.rightEyeOuter, place.rightEyeInner],
  ] as const) {
    const [from, to] = [face.at(outer), face.at(inner)]
    const [x, y] = [(from.x + to.x) / 2, (from.y + to.y) / 2]
    const reach = Math.hypot(from.x - to.x, from.y - to.y) * 0.4
    for (let row = Math.max(0, Math.ceil(y - reach)); row < Math.min(picture.height, y + reach); row++) {
      for (let column = Math.max(0, Math.ceil(x - reach)); column < Math.min(width, x + reach); column++) {
        const at = row * width + column
        const [r, g, b] = [red[at]!, green[at]!, blue[at]!]
        const glowing = smooth(usual + 0.05, usual + 0.14, redness(at))
        const share = glowing * smooth(reach, reach * 0.8, Math.hypot(column - x, row - y))
        const dark = ((g + b) / 2) * 0.55
        red[at] = mix(r, dark, share)
        green[at] = mix(g, dark, share)
        blue[at] = mix(b, dark, share)
      }
    }
  }
  return result
}

/**
 * The last pixels of an outline still hold light of the old place. They take the colour that lies a little further in,
 * and are never much brighter than it: else every new scene would show a bright or blue seam.
 */
export function withCleanEdges(picture: Picture, size: number): Picture {
  const { width, height } = picture
  const alpha = picture.alpha!
  const spread = size * 0.03
  const inside = blurred(alpha, width, height, size * 0.0125).map((value) => smooth(0.9, 0.995, value))
  const seam = blurred(alpha, width, height, size * 0.015).map((value) => smooth(0.99, 0.72, value))
  const near = blurred(inside, width, height, spread)
  const inner = planesOf(picture).map((plane) => meanInside(plane, inside, width, height, spread))
  const [r, g, b] = inner as [Values, Values, Values]
  const light = luminanceOf(picture)
  const innerLight = luminanceOf({ ...picture, red: r, green: g, blue: b })
  let index = 0
  return mapPlanes(picture, (plane) => {
    const colour = inner[index++]!
    return plane.map((value, at) => {
      if (near[at]! < 0.002 || alpha[at]! < 0.003) return value
      const kept = Math.min(light[at]!, innerLight[at]! * 1.25 + 0.02) / (innerLight[at]! + 1e-3)
      return mix(value, clamp(colour[at]! * kept), seam[at]! * 0.85)
    })
  })
}

/** Coloured lamps leave the skin, and the person as a whole gets the white balance that makes the skin natural. */
export function naturalColours(picture: Picture, skin: Values, tone: Colour, size: number): Picture {
  const { width, height } = picture
  const soft = blurred(skin, width, height, size * 0.02)
  const near = blurred(skin, width, height, size * 0.1)
  const local = planesOf(picture).map((plane) => meanInside(plane, skin, width, height, size * 0.1))
  const mean = (tone[0] + tone[1] + tone[2]) / 3
  const light = 0.299 * tone[0] + 0.587 * tone[1] + 0.114 * tone[2]
  const fair = smooth(0.25, 0.8, light)
  const wanted = [mix(1.5, 1.24, fair), 1, mix(0.72, 0.85, fair)]
  const gains = wanted.map((value, index) => (value / (tone[index]! / tone[1])) ** 0.7)
  const norm = light / (0.299 * tone[0] * gains[0]! + 0.587 * tone[1] * gains[1]! + 0.114 * tone[2] * gains[2]!)
  // Dark photos are lifted half of the way; more would only show their noise.
  const exposure = clamp(mix(0.62, light, 0.55) / light, 0.85, 1.5)
  let index = 0
  return mapPlanes(picture, (plane) => {
    const own = index++
    const gain = gains[own]! * norm
    return plane.map((value, at) => {
      let even = 1
      if (near[at]! > 0.02) {
        const around = (local[0]![at]! + local[1]![at]! + local[2]![at]!) / 3
        const untinted = ((tone[own]! / mean) * around) / (local[own]![at]! + 0.01)
        even = mix(1, clamp(untinted, 0.5, 1.9), 0.8 * soft[at]!)
      }
      return clamp(1 - (1 - clamp(value * even * gain)) ** exposure)
    })
  })
}
