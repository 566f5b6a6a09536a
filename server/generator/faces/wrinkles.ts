/*
 * Draws smooth lines through points and scatters soft spots over a face as a mask. The two
 * functions do not use each other. Spots take all their chance from one generator made from the
 * seed, so adding or moving a call to `random` changes the spots that follow.
 */
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import type { Point } from '@server/generator/pixels/warp'
import { clamp } from '@/platform/numbers'

/** A smooth line through all points, read every `step` pixels. */
export function curve(points: Point[], step: number): Point[] {
  const result: Point[] = []
  for (let index = 0; index + 1 < points.length; index++) {
    // An end has no neighbour beyond it, so the end point stands in for it.
    const [a, b, c, d] = [
      points[Math.max(0, index - 1)]!,
      points[index]!,
      points[index + 1]!,
      points[Math.min(points.length - 1, index + 2)]!,
    ]
    // Points 10 pixels apart with a step of 3 give 4 parts; at least 1 keeps coinciding points
    // from dividing by 0.
    const count = Math.max(1, Math.ceil(Math.hypot(c.x - b.x, c.y - b.y) / step))
    for (let part = 0; part < count; part++) {
      const t = part / count
      // A Catmull-Rom spline: it gives q at t = 0 and nears r towards t = 1.
      const read = (p: number, q: number, r: number, s: number) =>
        q + 0.5 * t * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p)))
      result.push({ x: read(a.x, b.x, c.x, d.x), y: read(a.y, b.y, c.y, d.y) })
    }
  }
  // As t never reaches 1, the last point has to be added here.
  return [...result, points.at(-1)!]
}

/** Brown spots, from 0 to 1, mostly on forehead and cheeks: soft, and no two of one form. */
export function ageSpots(face: FaceStudy, width: number, height: number, amount: number, seed: number): Values {
  const random = randomFrom(seed + 5)
  const spots = new Float32Array(width * height)
  for (let index = 0; index < 30 * amount; index++) {
    const angle = random() * Math.PI * 2
    const away = 0.2 + random() * 0.32
    const centre = face.from(face.centre, Math.cos(angle) * away * 0.95, Math.sin(angle) * away * 1.25 - 0.08)
    // The square favours small spots: 0.5 adds 0.003, not 0.006.
    const radius = face.size * (0.005 + random() ** 2 * 0.012)
    const strength = 0.2 + random() * 0.4
    const dot = spot(width, height, centre, radius * (0.8 + random() * 0.5), radius, random() * Math.PI)
    for (let at = 0; at < spots.length; at++) if (dot[at]) spots[at] = clamp(spots[at]! + dot[at]! * strength)
  }
  return spots
}
