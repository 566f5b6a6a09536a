/*
 * Paints a wall pixel by pixel: a brightness made of place and noise scales the colour, then the
 * spots near enough tint it in turn, and the result is clamped. The same seed gives the same noise
 * and spots.
 */
import { mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { layered, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { clamp, smoothStep } from '@/platform/numbers'

/** A soft studio wall in one colour, lit from the upper left, with a few lights out of focus. */
export function backdrop(width: number, height: number, colour: Colour, seed: number, lights = 14): Picture {
  const picture = emptyPicture(width, height)
  const noise = noiseFrom(seed)
  const random = randomFrom(seed)
  const spots = Array.from({ length: lights }, () => ({
    x: random() * width,
    y: random() * height * 0.9,
    radius: width * (0.025 + random() * 0.06),
    strength: 0.05 + random() * 0.12,
    warm: random(),
  }))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const [u, v] = [x / width, y / height]
      // Brightest, at 1.18, 0.32 across and 0.28 down; the lower right corner falls to about 0.41
      // before the noise.
      const light =
        1.18 - Math.sqrt((u - 0.32) ** 2 + (v - 0.28) ** 2) * 0.78 + (layered(noise, u * 3, v * 3, 3) - 0.5) * 0.16
      let tone = scaled(colour, light)
      for (const spot of spots) {
        const away = Math.sqrt((x - spot.x) ** 2 + (y - spot.y) ** 2) / spot.radius
        if (away > 1.05) continue
        // A spot is stronger towards its rim, from 0.75 in the middle to 0.97 at 0.94 of its
        // radius, where it begins to fade out.
        const share = smoothStep(away, 1.05, 0.94) * (0.75 + 0.25 * away * away) * spot.strength
        tone = mixed(tone, [1, 0.95 - spot.warm * 0.1, 0.9 - spot.warm * 0.3], share)
      }
      const at = y * width + x
      picture.red[at] = clamp(tone[0])
      picture.green[at] = clamp(tone[1])
      picture.blue[at] = clamp(tone[2])
    }
  }
  return picture
}
