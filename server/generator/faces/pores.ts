import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

/** Bare places of most faces: cheeks, temples, forehead. */
const barePlaces = [50, 280, 117, 346, 123, 352, 151, 108, 337, 69, 299]

/**
 * The person's own pores and freckles with the grain of the photo: pieces of `bareSkin`, laid side by side without a
 * seam, as shares of the light at a place.
 */
export function poresOf(
  light: Values,
  bareSkin: Values,
  face: FaceStudy,
  width: number,
  height: number,
  seed: number,
): (x: number, y: number) => number {
  const { size } = face
  const cell = Math.max(4, size * 0.085)
  const even = blurred(light, width, height, size * 0.02)
  const free = blurred(bareSkin, width, height, cell * 0.6)
  const placeOf = ({ x, y }: Point) => Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))
  const bare = barePlaces
    .map((index) => face.at(index))
    .sort((one, other) => free[placeOf(other)]! - free[placeOf(one)]!)
    .filter((place, index) => index < 2 || free[placeOf(place)]! > 0.9)
  const roughnessAt = (place: Point) => {
    let sum = 0
    for (let step = 0; step < 400; step++) {
      const at = placeOf({ x: place.x + ((step % 20) / 20 - 0.5) * cell, y: place.y + (step / 400 - 0.5) * cell })
      sum += Math.abs(light[at]! / (even[at]! + 0.01) - 1) / 400
    }
    return sum
  }
  // The middle one tells how rough this skin is; a wrinkle or a single hair is rougher.
  const byRoughness = bare
    .map((place) => ({ place, rough: roughnessAt(place) }))
    .sort((one, other) => one.rough - other.rough)
  const usual = byRoughness[(byRoughness.length - 1) >> 1]!.rough
  const pieces = byRoughness.flatMap(({ place, rough }) => (rough <= usual * 1.1 ? [place] : []))
  const most = 1.8 * usual
  const noise = noiseFrom(seed + 3)
  return (x, y) => {
    const [column, row] = [Math.floor(x / cell), Math.floor(y / cell)]
    const [u, v] = [smoothStep(x / cell - column, 0.2, 0.8), smoothStep(y / cell - row, 0.2, 0.8)]
    let [sum, squares] = [0, 0]
    for (const [right, down] of corners) {
      const weight = (right ? u : 1 - u) * (down ? v : 1 - v)
      if (!weight) continue
      const [i, j] = [column + right, row + down]
      const place = pieces[Math.floor(noise(i * 7.31, j * 5.17) * 997) % pieces.length]!
      // The same piece twice would be seen as a pattern.
      const [aside, lower] = [noise(i * 3.17 + 0.5, j * 9.73) - 0.5, noise(i * 8.59, j * 4.31 + 0.5) - 0.5]
      const at = placeOf({ x: place.x + x - (i - aside * 0.7) * cell, y: place.y + y - (j - lower * 0.7) * cell })
      sum += weight * clamp(light[at]! / (even[at]! + 0.01) - 1, -most, most)
      squares += weight * weight
    }
    return sum / Math.sqrt(squares)
  }
}

const corners = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const
