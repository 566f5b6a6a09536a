import type { Values } from '@server/generator/pixels/picture'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How much a white may be changed. */
const [darkest, brightest] = [0.7, 1.6]

/**
 * The light within both eyes on a head whose skin gleams by `gleam`: their whites are as bright as each other, clear of any
 * shade, and an iris no blacker than it was. Gleams of lamps and windows stand out a little, but not as rings and dots.
 */
export function eyeLight(light: Values, eyes: readonly Values[], gleam: number): Values {
  const white = Math.min(gleam, 0.33 + 0.4 * gleam)
  const result = light.slice()
  for (const eye of eyes) {
    const most = eye.reduce((one, other) => Math.max(one, other), 0)
    const seen = light.filter((_, at) => eye[at]! > most * 0.8).sort()
    const own = seen[Math.floor(seen.length * 0.82)]
    if (!own) continue
    // Between lids that nearly touch no white is seen: gleams must not get as bright in its place.
    const isWhite = smoothStep(own / white, 0.4, 0.6)
    const gain = mix(Math.min(1.3, white / own), clamp(white / own, darkest, brightest), isWhite)
    const top = Math.max(own * gain, white * 0.5)
    const room = top * 0.25
    for (let at = 0; at < result.length; at++) {
      if (!eye[at]) continue
      const lit = light[at]! * mix(clamp(gain, 0.9, 1.3), gain, smoothStep(light[at]! / own, 0.3, 0.75))
      result[at] = lit > top ? top + room * Math.tanh((lit - top) / room) : lit
    }
  }
  return result
}

/** Between lips that show teeth there is shade, but no black: `brightest` is the light of the teeth. */
export function toothLight(light: Values, mouth: Values, brightest: number): (at: number) => number {
  let [teeth, all] = [0, 1e-6]
  for (let at = 0; at < mouth.length; at++) {
    if (mouth[at]! < 0.8) continue
    all++
    if (light[at]! > brightest * 0.5) teeth++
  }
  // An open mouth is dark inside.
  const less = 0.4 * smoothStep(teeth / all, 0.35, 0.6)
  return (at) => light[at]! * clamp(light[at]! / brightest, 0.04, 1) ** -less
}
