import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom, type Random, randomFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

/** One fold of the skin: a line with a width and a depth, both in shares of the face's size. */
interface Fold {
  line: Point[]
  wide: number
  deep: number
}

/** The relief of an old skin: below 0 in the folds, above 0 on the skin that bulges between them. */
export function wrinkleRelief(face: FaceStudy, width: number, height: number, strength: number, seed: number): Values {
  const random = randomFrom(seed)
  const relief = new Float32Array(width * height)
  for (const fold of foldsOf(face, strength, random)) carve(relief, width, height, fold, face.size, random)
  // Skin has no sharp edges: the folds are rounded, and the skin between them bulges a little.
  const soft = blurred(relief, width, height, face.size * 0.003)
  const round = blurred(relief, width, height, face.size * 0.016)
  for (let at = 0; at < relief.length; at++) relief[at] = soft[at]! - round[at]! * 0.5
  return relief
}

function foldsOf(face: FaceStudy, strength: number, random: Random): Fold[] {
  const folds: Fold[] = []
  const add = (deep: number, wide: number, ...line: Point[]) => folds.push({ line, wide, deep: deep * strength })
  // Nobody gets all of them: each part of a face ages in its own way.
  const own = () => 0.6 + random() * 0.75
  const [forehead, frown, laughter, bags, mouth] = [own(), own(), own(), own(), own()] as const
  const jitter = (amount: number) => (random() - 0.5) * 2 * amount
  const between = (one: number, other: number, share: number, right = 0, down = 0): Point => {
    const [a, b] = [face.at(one), face.at(other)]
    return face.from({ x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share }, right, down)
  }

  // Forehead: lines that follow the brows and flatten towards the hair.
  const columns = [
    [63, 103],
    [105, 67],
    [66, 109],
    [place.betweenBrows, place.top],
    [296, 338],
    [334, 297],
    [293, 332],
  ] as const
  for (const [row, share] of [0.24, 0.43, 0.66, 0.9].entries()) {
    const [start, end] = [random() < 0.5 ? 1 : 0, random() < 0.5 ? 6 : 7]
    add(
      (0.5 - row * 0.07) * forehead,
      0.0095,
      ...columns.slice(start, end).map(([low, high]) => between(low, high, share + jitter(0.055), jitter(0.012))),
    )
    if (row < 3) {
      const from = random() < 0.5 ? 0 : 4
      add(
        0.2 * forehead,
        0.005,
        ...columns.slice(from, from + 3).map(([low, high]) => between(low, high, share + 0.09 + jitter(0.03))),
      )
    }
  }
  for (const side of [-1, 1]) {
    const left = side < 0
    const pickSide = (one: number, other: number) => (left ? one : other)
    const outer = pickSide(33, 263)
    const [wing, corner, brow] = [pickSide(129, 358), pickSide(61, 291), pickSide(55, 285)]
    // Frown between the brows.
    add(
      0.5 * frown,
      0.01,
      face.from(brow, side * -0.012, -0.085),
      face.from(brow, side * -0.022, -0.02),
      face.from(brow, side * -0.012, 0.05),
    )
    // Laughter lines fan out from the eye.
    for (let ray = 0; ray < 6; ray++) {
      const angle = -0.75 + ray * 0.3 + jitter(0.07)
      const [near, far] = [0.045 + random() * 0.02, 0.09 + random() * 0.09]
      const end = face.from(outer, side * Math.cos(angle) * far, Math.sin(angle) * far + 0.012)
      add(
        (0.42 - Math.abs(ray - 2.4) * 0.06) * laughter,
        0.006,
        face.from(outer, side * Math.cos(angle) * near, Math.sin(angle) * near),
        face.from(outer, side * Math.cos(angle) * (near + far) * 0.5, Math.sin(angle) * (near + far) * 0.5 - 0.006),
        end,
      )
    }
    // Bags under the eyes: a wide soft fold and finer ones along the lid.
    const lid = left ? [133, 155, 154, 153, 145, 144, 163, 33] : [362, 382, 381, 380, 374, 373, 390, 263]
    const under = (down: number) =>
      lid.map((index, at) => face.from(index, side * -0.004 * at, down * (0.55 + 0.45 * Math.sin((at / 7) * Math.PI))))
    add(0.62 * bags, 0.019, ...under(0.088).slice(0, 7))
    add(0.24 * bags, 0.006, ...under(0.052).slice(1))
    add(0.2 * bags, 0.0045, ...under(0.034).slice(2))
    add(0.16 * bags, 0.006, ...under(0.115).slice(2, 7))
    // The fold above the lid hangs deeper.
    const upper = left ? [173, 157, 158, 159, 160, 161, 246] : [398, 384, 385, 386, 387, 388, 466]
    add(0.45, 0.006, ...upper.map((index) => face.from(index, 0, -0.038)))
    // From the wing of the nose around the mouth.
    const beside = [
      face.from(wing, side * 0.005, -0.03),
      between(wing, corner, 0.3, side * 0.055),
      between(wing, corner, 0.65, side * 0.07),
      face.from(corner, side * 0.058, -0.005),
      face.from(corner, side * 0.05, 0.055),
    ]
    add(0.8, 0.024, ...beside)
    add(0.5, 0.009, ...beside.slice(0, 4))
    // From the corner of the mouth down.
    add(
      0.55 * mouth,
      0.014,
      face.from(corner, side * 0.012, 0.016),
      face.from(corner, side * 0.03, 0.06),
      face.from(corner, side * 0.03, 0.135),
    )
  }
  // Short lines around the lips.
  const rim = [61, 40, 39, 37, 0, 267, 269, 270, 291]
  for (let line = 0; line < 13; line++) {
    const share = (line + 0.5 + jitter(0.3)) / 13
    const index = Math.min(7, Math.floor(share * 8))
    const foot = between(rim[index]!, rim[index + 1]!, share * 8 - index, 0, -0.012)
    const lean = (share - 0.5) * 0.05
    add(0.26 * mouth, 0.0045, foot, face.from(foot, lean, -0.03 - random() * 0.03))
  }
  // Below the lower lip and across the chin.
  add(0.4, 0.016, face.from(91, 0.03, 0.05), face.from(17, 0, 0.055), face.from(321, -0.03, 0.05))
  for (const down of [0.075, 0.135]) {
    add(
      0.5,
      0.013,
      face.from(149, -0.06, down - 0.03),
      face.from(152, 0, down + 0.035),
      face.from(378, 0.06, down - 0.03),
    )
  }
  return folds
}

/** Cuts a fold along a smooth line; it swells in the middle, thins out at its ends and is never quite even. */
function carve(
  relief: Values,
  width: number,
  height: number,
  { line, wide, deep }: Fold,
  size: number,
  random: Random,
): void {
  const noise = noiseFrom(Math.floor(random() * 1e6))
  const [radius, offset] = [Math.max(0.7, wide * size), random() * 50]
  const reach = radius * 2.6
  const points = curve(line, Math.max(0.6, radius * 0.35))
  for (const [index, point] of points.entries()) {
    const share = index / (points.length - 1)
    const wobble = (noise(index * 0.035 * (0.4 / Math.max(0.2, radius * 0.35)) + offset, 1) - 0.5) * size * 0.009
    const depth = deep * Math.min(1, Math.sin(share * Math.PI) ** 0.7) * (0.55 + 0.75 * noise(index * 0.05 + offset, 9))
    const [x, y] = [point.x + wobble * 0.4, point.y + wobble]
    for (let row = Math.max(0, Math.ceil(y - reach)); row <= Math.min(height - 1, y + reach); row++) {
      for (let column = Math.max(0, Math.ceil(x - reach)); column <= Math.min(width - 1, x + reach); column++) {
        const away = ((column - x) ** 2 + (row - y) ** 2) / (radius * radius)
        const cut = -depth * Math.exp(-away * 1.3)
        const at = row * width + column
        if (cut < relief[at]!) relief[at] = cut
      }
    }
  }
}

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
      [face.from(of(145, 374), -side * 0.03, 0.1), 0.1, 0.03, 0.45, 0.55],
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
