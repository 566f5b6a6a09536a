import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { clamp, mix } from '@/platform/numbers'

/** How a photo is soft: moved by a hand, or spread by a lens that looked elsewhere, in pixels. */
export interface Softness {
  isShaken: boolean
  spread: number
}

/** Below this, even the hardest edges of a photo are soft. */
const soft = 0.41
/** Shake leaves the edges along its way sharp: so much sharper are they than those across it. */
const mostUneven = 1.35

/** What an even spread, in pixels, leaves of a hard edge between two neighbours. */
const spreads: readonly (readonly [crispness: number, spread: number])[] = [
  [0.2, 3.4],
  [0.22, 2.9],
  [0.26, 2.2],
  [0.34, 1.6],
  [0.39, 1.2],
  [0.47, 0.8],
]

export function softnessOf(picture: Picture): Softness {
  const light = luminanceOf(picture)
  const [across, down, falling, rising] = crispnessOf(light, picture.width, picture.height)
  const least = Math.min(across, down, falling, rising)
  if (least >= soft) return { isShaken: false, spread: 0 }
  const uneven = Math.max(across / down, down / across, falling / rising, rising / falling)
  if (uneven > mostUneven) return { isShaken: true, spread: 0 }
  const crispness = (across + down) / 2
  const next = spreads.findIndex(([limit]) => limit > crispness)
  if (next < 1) return { isShaken: false, spread: next ? 0.8 : spreads[0]![1] }
  const [[from, wide], [to, narrow]] = [spreads[next - 1]!, spreads[next]!]
  return { isShaken: false, spread: mix(wide, narrow, (crispness - from) / (to - from)) }
}

/**
 * How much of a hard edge's step lies between two neighbouring pixels, at the sharpest places of the picture: to the right,
 * down, and along both diagonals.
 */
function crispnessOf(light: Values, width: number, height: number): [number, number, number, number] {
  const every = Math.max(1, Math.round(Math.sqrt(light.length / 250_000)))
  const along = (step: number): number => {
    const found: number[] = []
    for (let y = 4; y < height - 4; y += every) {
      for (let x = 4; x < width - 4; x += every) {
        const at = y * width + x
        const whole = Math.abs(light[at + 4 * step]! - light[at - 3 * step]!)
        if (whole < 0.25) continue
        let steepest = 0
        for (let part = -3; part < 4; part++)
          steepest = Math.max(steepest, Math.abs(light[at + (part + 1) * step]! - light[at + part * step]!))
        found.push(steepest / whole)
      }
    }
    // A picture without hard edges, such as fog, is soft on purpose.
    return found.length < 100 ? 1 : found.sort((one, other) => one - other)[Math.floor(found.length * 0.9)]!
  }
  return [along(1), along(width), along(width + 1), along(width - 1)]
}

const rounds = 12
/** Keeps noise in the dark from growing. */
const least = 0.02

/** Gathers the light again that a lens spread: looks for the sharp picture which, spread like that, gives the soft one. */
export function focused(picture: Picture, spread: number): Picture {
  const { width, height } = picture
  const seen = luminanceOf(picture)
  const spreadOut = (values: Values) => blurred(values, width, height, spread)
  // Beside a hard edge the search swings past its goal: no place leaves the range of its neighbours by more than a part.
  const middle = spreadOut(seen)
  const range = spreadOut(seen.map((value, at) => Math.abs(value - middle[at]!)))
  let sharp = seen
  for (let round = 0; round < rounds; round++) {
    const now = spreadOut(sharp)
    const missing = spreadOut(seen.map((value, at) => (value + least) / (now[at]! + least)))
    sharp = sharp.map((value, at) => {
      const room = range[at]! * 4 + 0.01
      return clamp(value * missing[at]!, seen[at]! - room, seen[at]! + room)
    })
  }
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value + sharp[at]! - seen[at]!)))
}
