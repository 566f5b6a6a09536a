import { likeness, surroundings } from '@/engine/vision/fill/likeness'

/** Of a drawn picture so many neighbouring points have exactly the same colour. Photos have grain. */
const evenShare = 0.6
const rounds = 4

/** Whether a picture was drawn: a plain sign, a screen, a drawing with even areas. */
export function isDrawn([red, green, blue]: Float32Array[], known: Uint8Array): boolean {
  let [even, count] = [0, 0]
  for (let at = 0; at + 1 < known.length; at += 3) {
    if (!known[at] || !known[at + 1]) continue
    count++
    const step = Math.abs(red![at]! - red![at + 1]!) + Math.abs(green![at]! - green![at + 1]!)
    if (step + Math.abs(blue![at]! - blue![at + 1]!) < 0.004) even++
  }
  return even > count * evenShare
}

/** The network knows photos only and paints grain into even areas: there each point becomes the known one it resembles. */
export function evened(painted: Float32Array[], known: Uint8Array, side: number): Float32Array[] {
  const points = surroundings(side)
  let planes = painted
  for (let round = 0; round < rounds; round++) {
    const { place, difference } = likeness(planes, known, side)
    planes = planes.map((plane) =>
      plane.map((value, at) => {
        if (place[at]! < 0) return value
        // Each neighbour says what belongs here beside the place that it resembles.
        let [sum, weights] = [0, 0]
        for (const point of points) {
          const like = place[at + point] ?? -1
          if (like < 0) continue
          const weight = 1 / (1e-4 + difference[at + point]!)
          weights += weight
          sum += weight * plane[like - point]!
        }
        return sum / weights
      }),
    )
  }
  return planes
}
