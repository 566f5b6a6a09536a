/*
 * Turns a photo into a pencil drawing in two stages. First the lightness and the lines are worked
 * out for the whole picture and again for each face, packed into the planes of one picture so that
 * they are blended together. Then a single pass over the pixels lays rubbed tone, hatching, lines
 * and bare paper on each other. The textures are made once for the full size, after the faces are
 * in, so strokes run across a face without a seam.
 */
import { linesOf, shapesOf } from '@server/generator/looks/shapes'
import { type Subject, withFaces } from '@server/generator/looks/subject'
import { keptValues } from '@server/generator/pixels/kept'
import { emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, curveOf, onCurve } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** Lead on paper: sure lines, soft tones, strokes of one hand over the shadows, and a bare rim where the hand stopped. */
export function sketched(subject: Subject): Picture {
  const { unit, seed } = subject
  const { width, height, red: light, green: lines } = withFaces(subject, tones)
  const around = blurred(light, width, height, 6 * unit)
  const noise = noiseFrom(seed)
  const texture = (name: string, work: (x: number, y: number) => number) =>
    keptValues(`sketch ${name} ${seed} ${width} ${height}`, () =>
      Float32Array.from({ length: width * height }, (_, at) =>
        work((at % width) / unit, Math.floor(at / width) / unit),
      ),
    )
  const paper = texture('paper', (x, y) => 0.965 + (noise(x / 1.6, y / 1.6) - 0.5) * 0.06)
  // Strokes in two directions, the second only where it is dark.
  const one = texture('one', (x, y) => smoothStep(noise((x + y) / 1.5, (x - y) / 30), 0.72, 0.25) * 0.36)
  // Noise changes twenty times faster across a stroke than along it (1.5 against 30). Swapping the
  // sum and the difference turns these strokes across the first ones, and the 40 moves them to
  // another place in the noise.
  const two = texture('two', (x, y) => smoothStep(noise((x - y) / 1.5 + 40, (x + y) / 30), 0.6, 0.25) * 0.25)
  const covered = texture('covered', (x, y) => {
    // Distance to the nearest edge in units. Noise shifts it by up to 35 either way, so the
    // drawing ends raggedly: at 25 units, noise of 0.5 leaves it half covered.
    const rim = Math.min(x, width / unit - x, y, height / unit - y)
    return smoothStep(rim + (noise((x + y) / 4, (x - y) / 60) - 0.5) * 70, 0, 50)
  })
  const result = emptyPicture(width, height)
  const { red, green, blue } = result
  for (let at = 0; at < light.length; at++) {
    const [value, near] = [light[at]!, around[at]!]
    // The blurred light chooses where strokes go, so small details do not break them up. Both
    // together reach 0.61 at most, which keeps the darkest places from closing.
    const hatch = onCurve(shaded, near) * one[at]! + onCurve(darkest, near) * two[at]!
    // Dividing by the surroundings keeps local contrast and lets even areas go pale: 0.5 within
    // 0.5 becomes about 0.80. The 0.02 prevents a division by zero in black areas.
    const rubbed = onCurve(faint, value / (near + 0.02)) * (1 - 0.62 * (1 - value) * (1 - value))
    const shade = rubbed * (1 - hatch) * (1 - lines[at]! * 0.75)
    const tone = paper[at]! * (1 - (1 - shade) * covered[at]!)
    red[at] = clamp(tone * 1.005)
    green[at] = clamp(tone * 0.992)
    blue[at] = clamp(tone * 0.965)
  }
  return result
}
const shaded = curveOf((value) => smoothStep(value, 0.85, 0.2))
const darkest = curveOf((value) => smoothStep(value, 0.45, 0.03))
const faint = curveOf((value) => 0.35 + 0.65 * value ** 2.4)

/** Red holds the lightness, green the lines. */
function tones(subject: Subject): Picture {
  const { width, height } = subject.picture
  const shapes = shapesOf(subject, 5)
  const lines = linesOf(subject, shapes, { size: 0.8, from: 0.02, full: 0.1 })
  return { width, height, red: shapes.light, green: lines, blue: lines }
}
