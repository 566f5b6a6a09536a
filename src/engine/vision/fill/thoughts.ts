import { calmed } from '@/engine/vision/fill/calmed'
import { halved, halvedKnown, likeness } from '@/engine/vision/fill/likeness'
import type { Seen, Shown } from '@/engine/vision/fill/material'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Box } from '@/engine/vision/seen'
import { stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { clamp, sumOf } from '@/platform/numbers'

/** The network sees squares of this size. */
export const seenSide = 512

export type BodyFinder = (picture: Pixels, box: Box) => Promise<CoarseMask>

/** So much of the hole is worth another thought, which takes a second. */
const worthThought = [0.01, 0.15]
/** What differs from everything in the photo so many times more than the rest does was invented. */
const outstanding = 10
/** Above the first of these it can be, above the second one it always is. */
const strangest = [0.008, 0.1] as const
/** What is stranger than this as a whole shows nothing but things that never were there: else it is better than a blur. */
const hopeless = 1

export interface Painting {
  planes: Float32Array[]
  /** How unlike the photo all of it is. */
  strangeness: number
}

interface Judged extends Painting {
  /** Above 0 in and around what was invented. */
  strange: Float32Array
}

/**
 * Of what the network painted into a large hole, some looks like nothing else in the photo, mostly small figures where a
 * person stood. Then it sees the photo in a mirror as well, which gives it other ideas, and the better ones are kept. What
 * is still strange is painted again, with the rest of the answer as its surroundings.
 */
export async function thoughtOver(
  { colours, known, wanted }: Seen,
  ask: (seen: Shown) => Promise<Float32Array[]>,
  bodies?: BodyFinder,
): Promise<Painting> {
  const judge = (planes: Float32Array[], most?: number) => judged(planes, { known, wanted }, bodies, most)
  let best = (await judge(await ask({ colours, known })))!
  const consider = async (planes: Float32Array[]) => {
    const better = await judge(planes, best.strangeness)
    if (!better || better.strangeness >= best.strangeness) return false
    best = better
    return true
  }
  for (const [round, least] of worthThought.entries()) {
    let [holes, again] = [0, 0]
    for (let at = 0; at < known.length; at++) {
      if (!wanted[at]) continue
      holes++
      if (best.strange[at]! > 0.02) again++
    }
    if (again < holes * least) {
      if (!round) return best
      break
    }
    if (!round) await consider((await ask({ colours: colours.map(mirrored), known: mirrored(known) })).map(mirrored))
    const kept = known.map((isKnown, at) => (isKnown || best.strange[at]! <= 0.02 ? 1 : 0))
    if (!(await consider(await ask({ colours: best.planes, known: kept })))) break
  }
  if (best.strangeness > hopeless) best.planes = await fromAfar({ colours, known }, ask)
  return { planes: calmed(best.planes, { known, wanted }, seenSide), strangeness: best.strangeness }
}

/**
 * Seen four times smaller, among its own mirror images, the photo shows no hole that is too large to go on into. Each image
 * gets an answer, and their mean is as soft as what lies behind somebody near.
 */
async function fromAfar({ colours, known }: Shown, ask: (seen: Shown) => Promise<Float32Array[]>) {
  const side = seenSide / 4
  const fold = (place: number) => (Math.floor(place / side) % 2 ? side - 1 - (place % side) : place % side)
  const places = Int32Array.from(
    { length: known.length },
    (_, at) => fold(Math.floor(at / seenSide)) * side + fold(at % seenSide),
  )
  const few = halvedKnown(halvedKnown(known, seenSide), seenSide / 2)
  const answer = await ask({
    colours: colours.map((plane) => {
      const small = halved(halved(plane, seenSide), seenSide / 2)
      return Float32Array.from(places, (place) => small[place]!)
    }),
    known: Uint8Array.from(places, (place) => few[place]!),
  })
  return answer.map((plane, channel) => {
    const small = new Float32Array(side * side)
    for (let at = 0; at < plane.length; at++) small[places[at]!]! += plane[at]! / 16
    const large = windowMeans(stretched(small, side, side, seenSide, seenSide), seenSide, seenSide, 2)
    return large.map((value, at) => (known[at] ? colours[channel]![at]! : value))
  })
}

function mirrored<Plane extends Float32Array | Uint8Array>(plane: Plane): Plane {
  const result = plane.slice() as Plane
  for (let at = 0; at < result.length; at += seenSide) result.subarray(at, at + seenSide).reverse()
  return result
}

/** Null when its colours alone are as strange as `most`. */
async function judged(
  planes: Float32Array[],
  { known, wanted }: Omit<Seen, 'colours'>,
  bodies?: BodyFinder,
  most = Infinity,
): Promise<Judged | null> {
  const side = seenSide / 2
  const small = planes.map((plane) => halved(plane, seenSide))
  const { place, difference } = likeness(small, halvedKnown(known, seenSide), side)
  const open = halved(wanted, seenSide).map((value, at) => (value && place[at]! >= 0 ? 1 : 0))
  const size = Math.max(1, sumOf(open))
  const strangeness = sumOf(difference.map((value, at) => Math.sqrt(value) * open[at]!)) / size
  if (strangeness >= most) return null

  const means = (values: Float32Array, reach: number) => windowMeans(values, side, side, reach)
  const smooth = means(difference, 2)
  const usual = smooth.filter((_, at) => open[at]).sort()
  // In a clear sky the smallest mark stands out.
  const limit = clamp(outstanding * (usual[usual.length >> 1] ?? 0), ...strangest)
  const found = bodies && (await bodiesIn(small, side, bodies))
  const somebody = open.map((value, at) => (value && found && found[at]! > 0.5 ? 1 : 0))
  const invented = smooth.map((value, at) => (value > limit || somebody[at] ? 1 : 0))
  return {
    planes,
    strange: stretched(means(means(invented, 3), 3), side, side, seenSide, seenSide),
    strangeness: strangeness + sumOf(somebody) / size,
  }
}

async function bodiesIn(colours: Float32Array[], side: number, bodies: BodyFinder): Promise<Float32Array> {
  const data = new Uint8ClampedArray(side * side * 4).fill(255)
  for (const [channel, plane] of colours.entries())
    for (let at = 0; at < plane.length; at++) data[at * 4 + channel] = plane[at]! * 255
  const whole = { x: 0, y: 0, width: side, height: side }
  const found = await bodies({ ...whole, data }, whole)
  return stretched(found.data, found.width, found.height, side, side)
}
