import { type Picture, planesOf } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, clamp, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'

/** What a lens and film add: light that spills over, soft highlights, darker corners and a little grain. */
export function finished(picture: Picture, seed: number, { bloom = 0.5, grainy = 0.012 } = {}): Picture {
  const { width, height } = picture
  const [smallWidth, smallHeight] = [Math.max(1, Math.round(width / 4)), Math.max(1, Math.round(height / 4))]
  const noise = grainy > 0 ? grain(width, height, seed) : null
  const gain = missingLight(picture)
  const planes = planesOf(picture).map((plane) => {
    const small = reducedValues(plane, width, height, smallWidth, smallHeight)
    for (let at = 0; at < small.length; at++) small[at] = Math.max(0, small[at]! - 0.78) * 1.6
    const near = blurred(small, smallWidth, smallHeight, width / 420)
    const wide = blurred(small, smallWidth, smallHeight, width / 75)
    for (let at = 0; at < near.length; at++) near[at] = near[at]! * 0.55 + wide[at]! * 0.8
    const light = stretchedValues(near, smallWidth, smallHeight, width, height)
    const result = new Float32Array(plane.length)
    for (let y = 0; y < height; y++) {
      const v = (y / height - 0.5) * 2
      for (let x = 0; x < width; x++) {
        const u = (x / width - 0.5) * 2
        const at = y * width + x
        const value = (plane[at]! * gain + light[at]! * bloom) * (1 - 0.2 * smooth(0.55, 2, u * u + v * v))
        // Highlights bend towards white instead of being cut off.
        const soft = value < 0.75 ? value : 0.75 + 0.25 * (1 - Math.exp(-(value - 0.75) * 3.4))
        result[at] = clamp(noise ? soft + noise[at]! * grainy : soft)
      }
    }
    return result
  })
  return { ...picture, red: planes[0]!, green: planes[1]!, blue: planes[2]! }
}

/** Scenes without anything bright, such as storms, are exposed longer; a moon or a lit window keeps a night dark. */
function missingLight(picture: Picture): number {
  const light: number[] = []
  const step = Math.max(1, Math.floor(picture.red.length / 4000))
  for (let at = 0; at < picture.red.length; at += step) {
    light.push(0.299 * picture.red[at]! + 0.587 * picture.green[at]! + 0.114 * picture.blue[at]!)
  }
  light.sort((one, other) => one - other)
  return clamp(0.7 / Math.max(0.1, light[Math.floor(light.length * 0.97)]!), 1, 1.6)
}
