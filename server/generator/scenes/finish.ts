/*
 * Gives a rendered picture its last look and returns it with new colour planes. A gain for the
 * whole picture is measured first, then the bright parts of the planes are blurred at quarter size
 * and enlarged again. The last loop adds this glow to the exposed colours, strengthens them,
 * darkens the corners, bends the highlights and adds grain.
 */
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, curveOf, onCurve, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** What a lens and film add: light that spills over, soft highlights, darker corners and a little grain. */
export function finished(
  picture: Picture,
  seed: number,
  { bloom = 0.5, grainy = 0.012, colourful = 1.13 } = {},
): Picture {
  const { width, height } = picture
  const [smallWidth, smallHeight] = [Math.max(1, Math.round(width / 4)), Math.max(1, Math.round(height / 4))]
  const noise = grainy > 0 ? grain(width, height, seed) : null
  const gain = missingLight(picture)
  const [r, g, b] = planesOf(picture).map((plane) => {
    const small = reducedValues(plane, width, height, smallWidth, smallHeight)
    // Light below 0.78 spills nothing, and 1.0 leaves 0.22 * 1.6 = 0.352. The gain is not applied
    // here, so a longer exposure does not widen the glow.
    for (let at = 0; at < small.length; at++) small[at] = Math.max(0, small[at]! - 0.78) * 1.6
    const near = blurred(small, smallWidth, smallHeight, width / 420)
    const wide = blurred(small, smallWidth, smallHeight, width / 75)
    for (let at = 0; at < near.length; at++) near[at] = (near[at]! * 0.55 + wide[at]! * 0.8) * bloom
    return stretchedValues(near, smallWidth, smallHeight, width, height)
  }) as [Values, Values, Values]
  const { red, green, blue } = picture
  for (let y = 0; y < height; y++) {
    const v = (y / height - 0.5) * 2
    for (let x = 0; x < width; x++) {
      const u = (x / width - 0.5) * 2
      const at = y * width + x
      const open = 1 - 0.2 * smoothStep(u * u + v * v, 0.55, 2)
      const speck = noise ? noise[at]! * grainy : 0
      // The planes r, g and b hold the glow until now and take the result below, so all three must
      // be read before the first is overwritten.
      const [inRed, inGreen, inBlue] = [red[at]! * gain + r[at]!, green[at]! * gain + g[at]!, blue[at]! * gain + b[at]!]
      const light = 0.299 * inRed + 0.587 * inGreen + 0.114 * inBlue
      r[at] = clamp(softened((light + (inRed - light) * colourful) * open) + speck)
      g[at] = clamp(softened((light + (inGreen - light) * colourful) * open) + speck)
      b[at] = clamp(softened((light + (inBlue - light) * colourful) * open) + speck)
    }
  }
  return { ...picture, red: r, green: g, blue: b }
}

/**
 * Starts at 0.75 for input 0, so it joins the straight part in softened without a jump. A value of
 * 1 enters as 0.125 and comes out near 0.89.
 */
const shoulder = curveOf((value) => 1 - 0.25 * Math.exp(-value * 2 * 3.4))

/** Highlights bend towards white instead of being cut off. */
const softened = (value: number): number => (value < 0.75 ? value : onCurve(shoulder, (value - 0.75) / 2))

/** Scenes without anything bright, such as storms, are exposed longer; a moon or a lit window keeps a night dark. */
function missingLight(picture: Picture): number {
  const light: number[] = []
  const step = Math.max(1, Math.floor(picture.red.length / 4000))
  for (let at = 0; at < picture.red.length; at += step) {
    light.push(0.299 * picture.red[at]! + 0.587 * picture.green[at]! + 0.114 * picture.blue[at]!)
  }
  light.sort((one, other) => one - other)
  // Lifts the light that 97 % of the samples stay below towards 0.7: 0.5 gives a gain of 1.4, 0.7
  // or more gives 1, and the gain stops at 1.6.
  return clamp(0.7 / Math.max(0.1, light[Math.floor(light.length * 0.97)]!), 1, 1.6)
}
