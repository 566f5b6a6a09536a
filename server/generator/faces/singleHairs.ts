import type { FaceStudy, Study } from '@server/generator/faces/study'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, stretchedValues } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The six different places of a symmetric matrix. */
const pairs = [
  [0, 0],
  [1, 1],
  [2, 2],
  [0, 1],
  [0, 2],
  [1, 2],
] as const

/**
 * How far each pixel's colour is on the way from what is beside the hair to the hair itself, and how sure that is: the
 * direction that tells both apart best, whatever shine one has and whatever pattern the other.
 */
export function singleHairs(
  study: Study,
  face: FaceStudy,
  core: Values,
  other: Values,
  forehead: Values,
): { strand: Values; sure: Values } {
  const { red, green, blue } = study.picture
  const strandsBy = ({ ways: [r, g, b, base], clear }: Ways) =>
    clear.map((value, at) => {
      if (value < 0.5) return 0
      const way = r![at]! * red[at]! + g![at]! * green[at]! + b![at]! * blue[at]! + base![at]!
      // Small differences are the pattern of what lies behind, or the shadow of a lock on the skin.
      const pattern = Math.min(0.4, 0.7 / value)
      // A fringe lets the skin shine through, and is lighter than the rest.
      return clamp((way - pattern) / (mix(0.9, 0.48, forehead[at]!) - pattern))
    })
  const hair = sumsAround(study, face, core)
  let ways = waysToTell(study, face, hair, other)
  let strand = strandsBy(ways)
  // Hairs that no mask shows were taken for something else at first.
  for (let round = 0; round < 2; round++) {
    ways = waysToTell(
      study,
      face,
      hair,
      combine(other, strand, (value, hair) => (hair < 0.15 ? value : 0)),
    )
    strand = strandsBy(ways)
  }
  return { strand, sure: ways.sure }
}

interface Ways {
  /** For each place the weights of red, green and blue, and a start, by which hair becomes 1 and what is beside it 0. */
  ways: Values[]
  /** How many times farther apart the two are than each varies. */
  clear: Values
  /** The same as far as one can rely on it. */
  sure: Values
}

/** Of a coarse grid. */
interface Sums {
  width: number
  height: number
  step: number
  /** Of a mask around each place, of the colours in it, and of their products. */
  sums: Values[]
}

function sumsAround({ picture }: Study, { size }: FaceStudy, mask: Values): Sums {
  const { width } = picture
  const step = Math.max(1, Math.round(size * 0.012))
  const [w, h] = [Math.ceil(width / step), Math.ceil(picture.height / step)]
  const planes = planesOf(picture)
  const sums = Array.from({ length: 10 }, () => new Float32Array(w * h))
  for (let at = 0; at < mask.length; at++) {
    const weight = mask[at]!
    if (weight < 0.004) continue
    const cell = Math.floor(Math.floor(at / width) / step) * w + Math.floor((at % width) / step)
    sums[0]![cell]! += weight
    for (let index = 0; index < 3; index++) sums[1 + index]![cell]! += weight * planes[index]![at]!
    for (let index = 0; index < 6; index++) {
      const [one, two] = pairs[index]!
      sums[4 + index]![cell]! += weight * planes[one]![at]! * planes[two]![at]!
    }
  }
  return {
    ...{ width: w, height: h, step },
    // What is near counts most, but a lock can hang far from the rest.
    sums: sums.map((sum) => {
      const [close, wide] = [0.07, 0.2].map((reach) => blurred(sum, w, h, (size * reach) / step))
      return combine(close!, wide!, (one, other) => one + 0.03 * other)
    }),
  }
}

function waysToTell(
  study: Study,
  face: FaceStudy,
  { sums: hair, step, width: w, height: h }: Sums,
  free: Values,
): Ways {
  const { width, height } = study.picture
  const { sums: rest } = sumsAround(study, face, free)
  const least = 1e-4 * step * step
  const ways = [0, 1, 2, 3].map(() => new Float32Array(w * h))
  const [clear, sure] = [new Float32Array(w * h), new Float32Array(w * h)]
  for (let at = 0; at < clear.length; at++) {
    if (hair[0]![at]! < least || rest[0]![at]! < least) continue
    const meanOf = (sums: Values[], index: number) => sums[index]![at]! / sums[0]![at]!
    const spreadOf = (sums: Values[], index: number) => {
      const [one, two] = pairs[index]!
      return meanOf(sums, 4 + index) - meanOf(sums, 1 + one) * meanOf(sums, 1 + two)
    }
    // Every photo has some noise.
    const spread = pairs.map(
      ([one, two], index) => (spreadOf(hair, index) + spreadOf(rest, index)) / 2 + (one === two ? 8e-4 : 0),
    )
    const apart = [1, 2, 3].map((index) => meanOf(hair, index) - meanOf(rest, index))
    const weights = solved(spread, apart)
    const distance = weights.reduce((sum, value, index) => sum + value * apart[index]!, 0)
    if (!(distance > 0.02)) continue
    const nearby = Math.min(hair[0]![at]!, rest[0]![at]!) / least
    clear[at] = Math.sqrt(distance) * smoothStep(nearby, 1, 10)
    // Next to a place that nothing is known of, little is sure.
    sure[at] = Math.min(7, clear[at]!) * smoothStep(nearby, 1, 100)
    for (const [index, weight] of weights.entries()) {
      ways[index]![at] = weight / distance
      ways[3]![at]! -= (weight * meanOf(rest, 1 + index)) / distance
    }
  }
  const large = (plane: Values) => stretchedValues(plane, w, h, width, height)
  return { ways: ways.map(large), clear: large(clear), sure: large(sure) }
}

/** Solves three equations whose matrix is symmetric; `pairs` tells the order of its places. */
function solved(matrix: number[], [x, y, z]: number[]): [number, number, number] {
  const [a, b, c, d, e, f] = matrix as [number, number, number, number, number, number]
  const [first, second, third] = [b * c - f * f, e * f - d * c, d * f - b * e]
  const whole = a * first + d * second + e * third
  return [
    (first * x! + second * y! + third * z!) / whole,
    (second * x! + (a * c - e * e) * y! + (d * e - a * f) * z!) / whole,
    (third * x! + (d * e - a * f) * y! + (a * b - d * d) * z!) / whole,
  ]
}
