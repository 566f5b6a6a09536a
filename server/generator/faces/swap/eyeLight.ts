import type { Values } from '@server/generator/pixels/picture'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How much a white may be changed. */
const [darkest, brightest] = [0.7, 1.6]
/** How bright an iris is at least, in shares of the white beside it. */
const leastIris = 0.27

/** How bright the white of an eye is: gleams are brighter, and lids and iris darker. */
function whiteIn(light: Values, eye: Values): number | undefined {
  const most = eye.reduce((one, other) => Math.max(one, other), 0)
  const seen = light.filter((_, at) => eye[at]! > most * 0.8).sort()
  return seen[Math.floor(seen.length * 0.82)]
}

/** The white of eyes among skin that gleams by `gleam`: no brighter than what the `old` ones there showed. */
export function whiteAmong(gleam: number, light: Values, old: readonly Values[]): number {
  const usual = Math.min(gleam, 0.33 + 0.4 * gleam)
  const seen = old.flatMap((eye) => whiteIn(light, eye) ?? [])
  return seen.length ? clamp(Math.max(...seen) * 1.05, usual * 0.65, usual) : usual
}

/**
 * The light within both eyes where a `white` is so bright: they are as bright as each other, clear of any shade, and an iris
 * no blacker than it was. Gleams of lamps and windows stand out a little, but not as rings and dots.
 */
export function eyeLight(light: Values, eyes: readonly Values[], white: number): Values {
  const result = light.slice()
  for (const eye of eyes) {
    const own = whiteIn(light, eye)
    if (!own) continue
    // Between lids that nearly touch no white is seen: gleams must not get as bright in its place.
    const isWhite = smoothStep(own / white, 0.4, 0.6)
    const gain = mix(Math.min(1.3, white / own), clamp(white / own, darkest, brightest), isWhite)
    const irises = light.filter((value, at) => eye[at]! > 0.5 && value < own * 0.65).sort()
    const usual = (irises[irises.length >> 1] ?? own) / own
    // Black irises look hard: even the darkest are brown.
    const softer = usual < leastIris ? Math.max(0.65, Math.log(leastIris) / Math.log(usual)) : 1
    const top = Math.max(own * gain, white * 0.5)
    const room = top * 0.25
    for (let at = 0; at < result.length; at++) {
      if (!eye[at]) continue
      const share = light[at]! / own
      const soft = share < 1 ? own * share ** softer : light[at]!
      const lit = soft * mix(clamp(gain, 0.9, 1.3), gain, smoothStep(share, 0.3, 0.75))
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
