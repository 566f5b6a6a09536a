/*
 * Paints a shaded globe straight into the planes of an existing picture, pixel by pixel. For a
 * pixel in the box around the disc it finds the matching point on a sphere, samples layered noise
 * there for land, dryness and cloud, and blends these into one tone per channel. That tone is laid
 * over what the plane already holds, so the sky behind has to be painted first.
 */
import { type Colour, type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { mix, smoothStep } from '@/platform/numbers'

const sea: Colour = [0.05, 0.2, 0.5]
const green: Colour = [0.24, 0.36, 0.17]
const sand: Colour = [0.62, 0.5, 0.33]
const air: Colour = [0.35, 0.62, 1]

/** The earth as it hangs in a black sky, half in the light. */
export function paintEarth(picture: Picture, centreX: number, centreY: number, radius: number, seed: number): void {
  const noise = noiseFrom(seed + 5)
  const planes = planesOf(picture)
  // The extra 0.3 radius leaves room for the halo, which has faded to exp(-4.8), about 0.008 of
  // its strength, where the box cuts it off.
  const reach = radius * 1.3
  const [top, bottom] = [Math.max(0, Math.floor(centreY - reach)), Math.min(picture.height - 1, centreY + reach)]
  const [left, right] = [Math.max(0, Math.floor(centreX - reach)), Math.min(picture.width - 1, centreX + reach)]
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const at = y * picture.width + x
      const [u, v] = [(x - centreX) / radius, (y - centreY) / radius]
      const away = Math.hypot(u, v)
      // Height of the sphere towards the viewer, 1 in the middle and 0 at the edge; the maximum
      // avoids the root of a negative number outside the disc.
      const depth = Math.sqrt(Math.max(0, 1 - away * away))
      const day = smoothStep(u * 0.72 - v * 0.45 + depth * 0.5, -0.1, 0.6)
      const cover = smoothStep(away, 1 + 1 / radius, 1 - 1 / radius)
      const halo = away < 1 ? 0 : Math.exp((1 - away) * 16) * smoothStep(u * 0.8 - v * 0.5, -0.4, 0.8) * 0.5
      const [along, across] = [Math.atan2(u, depth + 0.001) * 1.1, Math.asin(Math.max(-1, Math.min(1, v))) * 1.3]
      const coast = layered(noise, along * 1.4 + 3, across * 1.4, 6, 0.55)
      const land = smoothStep(coast, 0.5, 0.53)
      const dry = smoothStep(coast + Math.abs(across) * -0.03, 0.53, 0.66)
      const bend = layered(noise, along * 1.5 + 30, across * 2, 3)
      const clouds = smoothStep(
        layered(noise, along * 2.2 + bend * 2.4 + 60, across * 4.4 + bend * 2, 6, 0.55),
        0.5,
        0.72,
      )
      const cloudy = Math.max(clouds * 0.92, smoothStep(Math.abs(across) + bend * 0.3, 1.35, 1.6))
      const rim = (1 - depth) ** 2.4 * 0.6
      for (const [index, plane] of planes.entries()) {
        const ground = mix(sea[index]!, mix(green[index]!, sand[index]!, dry), land)
        const tone = mix(mix(ground, 0.96, cloudy), air[index]!, rim) * (day * 1.05 + 0.008)
        // The globe replaces the background by its cover, while the halo is added on top, so stars
        // behind it still show.
        plane[at] = mix(plane[at]!, tone, cover) + air[index]! * halo
      }
    }
  }
}
