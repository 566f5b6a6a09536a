import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

/** A smooth line through all points, read every `step` pixels. */
export function curve(points: Point[], step: number): Point[] {
  const result: Point[] = []
  for (let index = 0; index + 1 < points.length; index++) {
    const [a, b, c, d] = [
      points[Math.max(0, index - 1)]!,
      points[index]!,
      points[index + 1]!,
      points[Math.min(points.length - 1, index + 2)]!,
    ]
    const count = Math.max(1, Math.ceil(Math.hypot(c.x - b.x, c.y - b.y) / step))
    for (let part = 0; part < count; part++) {
      const t = part / count
      const read = (p: number, q: number, r: number, s: number) =>
        q + 0.5 * t * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p)))
      result.push({ x: read(a.x, b.x, c.x, d.x), y: read(a.y, b.y, c.y, d.y) })
    }
  }
  return [...result, points.at(-1)!]
}

/** Where an old face loses its fat, from 0 to 1: below the eyes, in temples and cheeks, and beside the chin. */
export function hollows(face: FaceStudy, width: number, height: number): Values {
  const shade = new Float32Array(width * height)
  const lean = Math.atan2(face.right.y, face.right.x)
  for (const side of [-1, 1]) {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    const dips = [
      [face.from(of(145, 374), -side * 0.03, 0.1), 0.1, 0.03, 0.45, 0.4],
      [face.from(of(205, 425), side * 0.1, 0.05), 0.075, 0.15, 0.35, 0.6],
      [face.from(of(70, 300), side * 0.05, -0.06), 0.05, 0.1, 0.1, 0.45],
      [face.from(of(61, 291), side * 0.035, 0.1), 0.035, 0.08, 0.2, 0.5],
    ] as const
    for (const [centre, wide, tall, turn, deep] of dips) {
      const dip = spot(width, height, centre, wide * face.size, tall * face.size, lean + side * turn)
      for (let at = 0; at < shade.length; at++) shade[at]! += dip[at]! * deep
    }
  }
  return shade
}

/** Brown spots and uneven colour, from 0 to 1, mostly on forehead and cheeks. */
export function ageSpots(face: FaceStudy, width: number, height: number, amount: number, seed: number): Values {
  const random = randomFrom(seed + 5)
  const spots = new Float32Array(width * height)
  for (let index = 0; index < 46 * amount; index++) {
    const angle = random() * Math.PI * 2
    const away = 0.2 + random() * 0.32
    const centre = face.from(face.centre, Math.cos(angle) * away * 0.95, Math.sin(angle) * away * 1.25 - 0.08)
    const radius = face.size * (0.003 + random() ** 3 * 0.016)
    const strength = 0.25 + random() * 0.5
    const reach = radius * 1.8
    for (let y = Math.max(0, Math.floor(centre.y - reach)); y < Math.min(height, centre.y + reach); y++) {
      for (let x = Math.max(0, Math.floor(centre.x - reach)); x < Math.min(width, centre.x + reach); x++) {
        const turn = Math.atan2(y - centre.y, x - centre.x)
        const edge = radius * (0.85 + 0.25 * Math.sin(turn * 3 + index))
        const share = smoothStep(Math.hypot(x - centre.x, y - centre.y), edge * 1.4, edge * 0.5) * strength
        spots[y * width + x] = clamp(spots[y * width + x]! + share)
      }
    }
  }
  return spots
}
