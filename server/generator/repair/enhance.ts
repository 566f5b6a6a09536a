import { tones, untoned } from '@server/generator/pixels/colour'
import { mapPlanes, type Picture, resized, type Values } from '@server/generator/pixels/picture'
import { blurred, clamp, guided, luminanceOf, smooth } from '@server/generator/pixels/values'

/** A larger, cleaner and sharper copy. Noise is taken out at the old size, where it is still apart from detail. */
export async function enhanced(picture: Picture, factor: number): Promise<Picture> {
  const clean = denoised(picture, 1)
  const large =
    factor === 1 ? clean : await resized(clean, Math.round(picture.width * factor), Math.round(picture.height * factor))
  return sharpened(large, factor)
}

/**
 * A small picture several times as large. What compression left behind would grow into squares and worms, so it is
 * smoothed away first, and edges get back only a part of their sharpness.
 */
export async function enlargedPortrait(picture: Picture, factor: number): Promise<Picture> {
  const { width, height } = picture
  const [light, warm, rose] = tones(picture)
  const share = clamp((factor - 1) / 2.5)
  const even = guided(light, light, width, height, 2, 0.045)
  const kept = light.map((value, at) => value + (even[at]! - value) * 0.85 * share)
  const calm = (plane: Values) => guided(plane, light, width, height, 4, 0.03)
  const clean = { ...picture, ...untoned(kept, calm(warm), calm(rose)) }
  const large = await resized(clean, Math.round(width * factor), Math.round(height * factor))
  return sharpened(large, factor, 0.42)
}

/** Judges the noise first: a clean picture keeps all of its texture. */
export function denoised(picture: Picture, strength: number): Picture {
  const { width, height } = picture
  const [light, warm, rose] = tones(picture)
  const noise = noiseOf(light, width, height) * strength
  if (noise < 0.002) return picture
  const fine = guided(light, light, width, height, 2, Math.min(0.12, noise * 1.5))
  const wide = guided(fine, fine, width, height, 5, Math.min(0.1, noise))
  const kept = light.map((_, at) => {
    const even = fine[at]! * 0.45 + wide[at]! * 0.55
    return even + (light[at]! - even) * 0.3
  })
  // Colour noise is coarser and less missed than brightness: it may go further.
  const calm = (plane: Values) => guided(plane, light, width, height, 6, 0.035)
  return { ...picture, ...untoned(kept, calm(warm), calm(rose)) }
}

/** The spread of the finest differences in the evenest parts, which only noise can explain. */
export function noiseOf(light: Values, width: number, height: number): number {
  const found: number[] = []
  const step = Math.max(8, Math.floor(Math.sqrt((width * height) / 4000)))
  for (let y = 1; y < height - 9; y += step) {
    for (let x = 1; x < width - 9; x += step) {
      let sum = 0
      for (let row = 0; row < 8; row++) {
        for (let column = 0; column < 8; column++) {
          const at = (y + row) * width + x + column
          sum += Math.abs(
            4 * light[at]! -
              2 * (light[at - 1]! + light[at + 1]! + light[at - width]! + light[at + width]!) +
              light[at - width - 1]! +
              light[at - width + 1]! +
              light[at + width - 1]! +
              light[at + width + 1]!,
          )
        }
      }
      found.push(sum / 64)
    }
  }
  found.sort((one, other) => one - other)
  return ((found[Math.floor(found.length * 0.25)] ?? 0) / 6) * 1.25
}

/** Edges get steeper instead of brighter: no pixel leaves the range of its neighbours, so there are no halos. */
export function sharpened(picture: Picture, scale: number, strength = 1): Picture {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const fine = blurred(light, width, height, 0.75 * scale)
  const middle = blurred(light, width, height, 1.9 * scale)
  const wide = blurred(light, width, height, 9 * scale)
  const reach = Math.max(1, Math.round(scale))
  const gain = new Float32Array(light.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      let [low, high] = [light[at]!, light[at]!]
      for (const [dx, dy] of [
        [-reach, 0],
        [reach, 0],
        [0, -reach],
        [0, reach],
        [-reach, -reach],
        [reach, reach],
        [-reach, reach],
        [reach, -reach],
      ] as const) {
        const value =
          light[Math.min(height - 1, Math.max(0, y + dy)) * width + Math.min(width - 1, Math.max(0, x + dx))]!
        if (value < low) low = value
        if (value > high) high = value
      }
      const edge = smooth(0.006, 0.03, high - low)
      const wanted =
        light[at]! +
        ((light[at]! - fine[at]!) * 1.7 + (fine[at]! - middle[at]!) * 0.85) * edge +
        (light[at]! - wide[at]!) * 0.07
      const room = (high - low) * 0.12 + 0.004
      gain[at] = (clamp(wanted, low - room, high + room) - light[at]!) * strength
    }
  }
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value + gain[at]!)))
}
