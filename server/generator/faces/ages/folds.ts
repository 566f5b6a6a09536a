/*
 * Sets the big folds of an old face along its landmarks and paints the shade they throw. foldsOf
 * lists the folds with their depth already scaled by age; foldShade takes such a list, moves the
 * overhanging ones into valleys the face already has, and keeps the darkest shade for each pixel.
 * Both draw from seeded random numbers in a fixed order, so another draw or another order of folds
 * changes the look of those that follow.
 */
import { type FaceStudy, halfSeen } from '@server/generator/faces/study'
import { curve } from '@server/generator/faces/wrinkles'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom, type Random, randomFrom } from '@server/generator/pixels/random'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A place where skin folds. All lengths are shares of the face's size. */
export interface Fold {
  /**
   * The points are pixels of the picture; widths and reaches are shares that get multiplied by the
   * size later.
   */
  line: Point[]
  /** Half the width of the groove. */
  wide: number
  deep: number
  /** Flesh hangs over the groove on this side of the line's way: 1 left of it, -1 right, 0 none. */
  over: -1 | 0 | 1
  /** How far that flesh reaches. */
  reach: number
}

/** How much darker the folds of an old face are, from 0 to 1. */
export function foldShade(
  face: FaceStudy,
  width: number,
  height: number,
  folds: Fold[],
  valley: Values,
  seed: number,
): Values {
  const shade = new Float32Array(width * height)
  const random = randomFrom(seed)
  for (const fold of folds) {
    // Only folds with hanging flesh are moved to the valleys. Plain grooves stay where the mesh
    // puts them.
    const line = curve(fold.line, face.size * 0.02)
    shadeAlong(
      shade,
      width,
      height,
      { ...fold, line: fold.over ? snapped(line, valley, width, height, face.size) : line },
      face.size,
      random,
    )
  }
  return shade
}

function shadeAlong(shade: Values, width: number, height: number, fold: Fold, size: number, random: Random): void {
  const { wide, deep, over, reach } = fold
  const line = curve(fold.line, Math.max(1, size * 0.008))
  // Both draws come before the early return below, so a fold outside the picture uses up as many
  // as the others and leaves their look alone.
  const noise = noiseFrom(Math.floor(random() * 1e6))
  const offset = random() * 90
  const wobbly = line.map((point, index) => ({
    x: point.x + (noise(index * 0.16 + offset, 3) - 0.5) * size * 0.008,
    y: point.y + (noise(index * 0.16 + offset, 7) - 0.5) * size * 0.008,
  }))
  // Beyond this the shade is cut off. A plain groove has faded to about 0.0001 there, and a
  // hanging fold to exp(-3.2), some 4% of its depth.
  const far = Math.max(wide * 3, over ? reach * 3.2 : 0) * size
  const xs = wobbly.map(({ x }) => x)
  const ys = wobbly.map(({ y }) => y)
  const [left, top] = [Math.max(0, Math.floor(Math.min(...xs) - far)), Math.max(0, Math.floor(Math.min(...ys) - far))]
  const wideBox = Math.min(width - 1, Math.ceil(Math.max(...xs) + far)) - left + 1
  const tallBox = Math.min(height - 1, Math.ceil(Math.max(...ys) + far)) - top + 1
  if (wideBox < 1 || tallBox < 1) return
  // Each part of the line looks only at the places near it.
  const nearest = new Float32Array(wideBox * tallBox).fill(far)
  // 0 means that no part of the line came within reach; such places are skipped below.
  const sides = new Int8Array(nearest.length)
  const alongs = new Float32Array(nearest.length)
  for (let index = 0; index + 1 < wobbly.length; index++) {
    const [a, b] = [wobbly[index]!, wobbly[index + 1]!]
    const [dx, dy] = [b.x - a.x, b.y - a.y]
    // The squared length. The small addition keeps two equal points from dividing by zero.
    const long = dx * dx + dy * dy + 1e-6
    const [fromX, untilX] = [Math.min(a.x, b.x) - far - left, Math.max(a.x, b.x) + far - left]
    const [fromY, untilY] = [Math.min(a.y, b.y) - far - top, Math.max(a.y, b.y) + far - top]
    for (let row = Math.max(0, Math.floor(fromY)); row < tallBox && row <= untilY; row++) {
      for (let column = Math.max(0, Math.floor(fromX)); column < wideBox && column <= untilX; column++) {
        const [x, y] = [left + column - a.x, top + row - a.y]
        const share = clamp((x * dx + y * dy) / long)
        const away = Math.hypot(x - dx * share, y - dy * share)
        const at = row * wideBox + column
        if (away >= nearest[at]!) continue
        nearest[at] = away
        // A place exactly on the line counts as right of it, so that 0 stays free for places not
        // reached.
        sides[at] = x * dy - y * dx > 0 ? 1 : -1
        alongs[at] = (index + share) / (wobbly.length - 1)
      }
    }
  }
  for (let at = 0; at < nearest.length; at++) {
    if (!sides[at]) continue
    const along = alongs[at]!
    const ends =
      smoothStep(along, 0, over ? 0.16 : 0.28) *
      smoothStep(along, 1, 0.65) *
      (0.75 + 0.5 * noise(along * 4 + offset, 1))
    // On the side of the flesh the shade dies within a fraction of the groove's width; `reach`
    // sets how softly it fades on the other side.
    const s = nearest[at]! / size
    // Flesh that hangs over a line ends sharply there and throws a soft shade beyond.
    const depth = over === 0 ? Math.exp(-((s / wide) ** 2)) : Math.exp(-s / (sides[at] === over ? wide * 0.7 : reach))
    const place = (top + Math.floor(at / wideBox)) * width + left + (at % wideBox)
    // The darker one wins instead of a sum, so crossing folds of 0.4 and 0.3 give 0.4 and no black
    // spot.
    shade[place] = Math.max(shade[place]!, deep * ends * depth)
  }
}

/** Moves a line to where this face already folds a little: the darkest way beside it. */
export function snapped(line: Point[], valley: Values, width: number, height: number, size: number): Point[] {
  const far = size * 0.02
  const shifts = line.map((point, index) => {
    const [a, b] = [line[Math.max(0, index - 1)]!, line[Math.min(line.length - 1, index + 1)]!]
    const long = Math.hypot(b.x - a.x, b.y - a.y) || 1
    const normal = { x: -(b.y - a.y) / long, y: (b.x - a.x) / long }
    // Only values below 0 can win. Without a valley the shift stays 0 and the point counts as
    // unsure.
    let [best, lowest] = [0, 0]
    for (let shift = -far; shift <= far; shift++) {
      const [x, y] = [Math.round(point.x + normal.x * shift), Math.round(point.y + normal.y * shift)]
      if (x < 0 || y < 0 || x >= width || y >= height) continue
      // Distance costs up to 0.02: a valley of -0.03 at the far end counts as -0.01 and loses to
      // one of -0.015 right on the line.
      const value = valley[y * width + x]! + 0.02 * (shift / far) ** 2
      if (value < lowest) [best, lowest] = [shift, value]
    }
    return { normal, best, sure: smoothStep(-lowest, 0.005, 0.03) }
  })
  // Neighbours share their shifts, weighted by how sure they are, so the line bends without kinks.
  // The 0.15 holds it back: a lone sure shift of 3 moves its own point by 3 / 1.15, about 2.6
  // pixels, and with no sure point near nothing moves.
  return line.map((point, index) => {
    let [sum, weight] = [0, 0.15]
    for (let other = Math.max(0, index - 4); other <= Math.min(line.length - 1, index + 4); other++) {
      const share = shifts[other]!.sure * Math.exp(-(((other - index) / 2.5) ** 2))
      sum += shifts[other]!.best * share
      weight += share
    }
    const { normal } = shifts[index]!
    return { x: point.x + (normal.x * sum) / weight, y: point.y + (normal.y * sum) / weight }
  })
}

/** Lines over which skin folds, from the mesh of this face. */
export function foldsOf(face: FaceStudy, old: number, seed: number): Fold[] {
  // The added 11 gives this another sequence than foldShade starts from the same seed.
  const random = randomFrom(seed + 11)
  // Nobody gets all of them alike.
  const own = () => 0.75 + random() * 0.5
  const folds: Fold[] = []
  // At an `old` of 0 the folds are still listed, but with no depth.
  const add = (deep: number, wide: number, over: Fold['over'], reach: number, ...line: Point[]) =>
    folds.push({ line, wide, deep: deep * old, over, reach })
  const between = (one: number, other: number, share: number, right = 0, down = 0): Point => {
    const [a, b] = [face.at(one), face.at(other)]
    return face.from({ x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share }, right, down)
  }
  // Drawn once for the whole face, so that both halves get the same strength, from 0.75 to 1.25.
  const [forehead, frown, cheek, mouth, bags] = [own(), own(), own(), own(), own()]
  const columns = [
    [63, 103],
    [105, 67],
    [66, 109],
    [9, 10],
    [296, 338],
    [334, 297],
    [293, 332],
  ] as const
  // Higher rows are fainter, from 0.25 down to 0.13 before the personal strength, and the last one
  // leaves out the outermost column on each side.
  for (const [row, share] of [0.3, 0.5, 0.7, 0.88].entries()) {
    const [wave, from] = [(random() - 0.5) * 0.05, row === 3 ? 1 : 0]
    add(
      (0.25 - row * 0.04) * forehead,
      0.009,
      1,
      0.02,
      ...columns
        .slice(from, 7 - from)
        .map(([low, high], index) =>
          between(low, high, share + wave * Math.sin(index * 1.1) + (random() - 0.5) * 0.03),
        ),
    )
  }
  for (const side of [-1, 1] as const) {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    const [wing, corner, brow] = [of(129, 358), of(61, 291), of(55, 285)]
    // On a cheek that is hardly seen all folds lie in one.
    const seen = mix(0.3, 1, halfSeen(face, side))
    add(
      0.07 * frown,
      0.007,
      0,
      0,
      face.from(brow, side * -0.01, -0.085),
      face.from(brow, side * -0.02, -0.03),
      face.from(brow, side * -0.014, 0.03),
    )
    // The cheek hangs over the lip, and beside the mouth on down to the jaw.
    add(
      0.5 * cheek * seen,
      0.015,
      side,
      0.036,
      face.from(wing, side * -0.004, -0.045),
      face.from(wing, side * 0.014, -0.012),
      face.at(of(206, 426)),
      face.at(of(216, 436)),
      face.from(of(216, 436), side * 0.008, 0.055),
    )
    add(
      0.32 * mouth * seen,
      0.018,
      side,
      0.036,
      face.from(corner, side * 0.002, -0.006),
      face.from(corner, side * 0.016, 0.03),
      face.from(corner, side * 0.024, 0.075),
      face.from(corner, side * 0.02, 0.13),
    )
    // Bags below the eyes, and the lid above them.
    const lid = side < 0 ? [133, 155, 154, 153, 145, 144, 163] : [362, 382, 381, 380, 374, 373, 390]
    // The sine makes the line sag in the middle: for 0.1 it lies about 0.063 below the first
    // point, 0.1 below the fourth and 0.059 below the last.
    const under = (down: number) =>
      lid.map((index, at) =>
        face.from(index, side * 0.004 * at, down * (0.5 + 0.5 * Math.sin(((at + 0.6) / 7) * Math.PI))),
      )
    add(0.4 * bags, 0.016, side, 0.034, ...under(0.1))
    add(0.2, 0.006, side, 0.012, ...under(0.05))
    const upper = side < 0 ? [173, 157, 158, 159, 160, 161, 246] : [398, 384, 385, 386, 387, 388, 466]
    // The inner end lies 0.03 above the lid and the outer one only 0.018. As the points run
    // outwards on both halves, `side` puts the flesh above the line on each.
    add(0.4, 0.009, side, 0.022, ...upper.map((index, at) => face.from(index, side * at * 0.002, -0.03 + at * 0.002)))
  }
  add(0.08, 0.014, 0, 0, face.from(91, 0.02, 0.045), face.from(17, 0, 0.05), face.from(321, -0.02, 0.045))
  return folds
}
