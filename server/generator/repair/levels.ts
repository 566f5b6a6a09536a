import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** Faded pictures reach from dark to bright again; all others stay as they are. */
export const unfaded = (picture: Picture): Picture => (isEven(picture) ? picture : levelled(picture, fadingOf(picture)))

/** How much of its way from dark to bright a picture has to get back. */
export const fadingOf = (picture: Picture): number => 0.9 * smoothStep(spanOf(picture), 0.66, 0.45)

/**
 * Fog, snow and a plain colour use as little of the way from black to white as a faded picture does, but light and dark
 * meet nowhere in them: they are right as they are.
 */
export function isEven(picture: Picture): boolean {
  const light = luminanceOf(picture)
  const { low, high } = endsOf(light)
  const span = high - low
  if (span > 0.6) return false
  if (span < 0.08) return true // nothing but noise
  const [step, every] = [Math.max(2, Math.round(picture.width / 150)), Math.max(1, Math.floor(light.length / 50_000))]
  let [edges, places] = [0, 0]
  for (let at = 0; at + step < light.length; at += every, places++)
    if (Math.abs(light[at + step]! - light[at]!) > span * 0.3) edges++
  return edges < places * 0.008
}

/** What is usual in a photo becomes clearly brighter or darker, the more the further it is from it; white and black stay. */
export function inMoreLight(picture: Picture, way: 'brighter' | 'darker'): Picture {
  const light = luminanceOf(picture).sort()
  const usual = clamp(light[light.length >> 1]!, 0.02, 0.9)
  // A night stays one, and its noise in the dark.
  const room = 0.3 * (1 - usual) * Math.min(1, 0.35 + 1.6 * usual)
  const wanted = way === 'brighter' ? usual + room : usual * 0.62
  const gain = clamp((wanted * (1 - usual)) / (usual * (1 - wanted)), 0.35, 5)
  const { red, green, blue } = picture
  const factors = red.map((value, at) => {
    const most = Math.max(value, green[at]!, blue[at]!, 0)
    // Black stays black, or all would lie behind a veil.
    return 1 + (gain / (1 + (gain - 1) * most) - 1) * (way === 'darker' ? 1 : smoothStep(most, -0.05, usual * 0.6))
  })
  return mapPlanes(picture, (plane) => plane.map((value, at) => value * factors[at]!))
}

/** Each colour reaches from dark to bright again, which also takes the cast of old paper away. */
export function levelled(picture: Picture, strength = 0.85): Picture {
  const levels = levelsOf(picture, strength)
  let index = 0
  return mapPlanes(picture, (plane) => plane.map(levels[index++]!))
}

/** What becomes of the values of red, green and blue. */
export function levelsOf(picture: Picture, strength: number): ((value: number) => number)[] {
  const ends = planesOf(picture).map((plane) => endsOf(plane))
  const mean = {
    low: (ends[0]!.low + ends[1]!.low + ends[2]!.low) / 3,
    high: (ends[0]!.high + ends[1]!.high + ends[2]!.high) / 3,
  }
  return ends.map(({ low, high }) => {
    const [from, to] = [low * 0.75 + mean.low * 0.25, high * 0.75 + mean.high * 0.25]
    const span = Math.max(0.25, to - from)
    return (value) => shouldered(value + ((value - from) / span - value) * strength)
  })
}

/** White beards and shirts keep their folds: what is nearly white goes on towards it ever more slowly. */
const shoulder = 0.8
const shouldered = (value: number): number =>
  value < shoulder
    ? Math.max(0, value)
    : shoulder + (1 - shoulder) * (1 - Math.exp((-1.25 * (value - shoulder)) / (1 - shoulder)))

/** The darkest and the brightest tone that more than a few pixels have. */
export function endsOf(plane: Values): { low: number; high: number } {
  const counts = new Uint32Array(256)
  for (let at = 0; at < plane.length; at++) counts[Math.min(255, Math.max(0, Math.round(plane[at]! * 255)))]!++
  const find = (share: number) => {
    let sum = 0
    for (let level = 0; level < 256; level++) {
      sum += counts[level]!
      if (sum >= plane.length * share) return level / 255
    }
    return 1
  }
  return { low: find(0.006), high: find(0.992) }
}

/** How much of the way from black to white a picture uses. */
function spanOf(picture: Picture): number {
  const { low, high } = endsOf(luminanceOf(picture))
  return high - low
}
