import { linedness } from '@/engine/vision/fill/lines'
import type { Seen } from '@/engine/vision/fill/material'
import { type Sources, sourcesIn } from '@/engine/vision/fill/sources'
import { randomIntegers } from '@/engine/vision/randomIntegers'
import { softMeans } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** In holes smaller than this, in shares of what is seen, the network's own detail is right. */
const leastHole = 0.03
/** What is finer than this is detail, the rest is light and colour. All lengths are in pixels of the painted square. */
const fineness = 8
/** Detail is taken in squares of this size, one every so many pixels. */
const [half, step] = [20, 22]
/** Squares are compared at every so many pixels. */
const gap = 3
/** So many places are tried for each square, besides those that go on from its neighbours. */
const tries = 400

/** What a place costs for another light than the painted one, for another roughness than the ground has beside the hole … */
const [lightWeight, roughnessWeight] = [3, 5]
/** … for standing higher or lower, where things look larger or smaller, for standing aside, and for being used already. */
const [rowWeight, columnWeight, again] = [0.3, 0.03, 0.25]
/** A place is doubted when it differs by more than this share of the ground's own roughness, and by more than a little. */
const [mostDifference, little] = [0.5, 0.002]
/** Ground with more lines than this looks broken where they miss each other: by more than this share of its detail. */
const [mostLined, mostMissed] = [0.56, 0.5]
/** Fainter lines than this, such as those of mountains out of focus, may miss each other. */
const faint = 0.003

interface Square {
  /** Its middle. */
  x: number
  y: number
}

interface Placed extends Square {
  /** The place in the photo that its detail comes from. */
  from: number
}

/** What is known while the squares are laid. Colours are planes of `side` × `side` values. */
interface Loom {
  side: number
  known: Uint8Array
  /** The painted light, and the detail above it. */
  light: readonly Float32Array[]
  detail: readonly Float32Array[]
  sources: Sources
  random: (below: number) => number
  placed: Placed[]
  /** The detail of the photo, and of the squares that lie on the hole by now. */
  canvas: readonly Float32Array[]
  isFilled: Uint8Array
  /** What the squares have added up to at each place. */
  sums: readonly Float32Array[]
  weights: Float32Array
  squares: Float32Array
  trusted: Float32Array
}

/**
 * What the network paints into a large hole has the right light and colours, but its grass is no grass. So the detail comes
 * from the photo: squares of it that suit the painted light and each other. Where none does the network's own remains.
 */
export function woven(painted: Float32Array[], { known, wanted }: Pick<Seen, 'known' | 'wanted'>, side: number) {
  if (sumOf(wanted) < leastHole * wanted.length) return painted
  const light = painted.map((plane) => softMeans(plane, side, side, fineness))
  const detail = painted.map((plane, channel) => plane.map((value, at) => value - light[channel]![at]!))
  const sources = sourcesIn(detail, known, side, half)
  if (!sources.places.length) return painted

  const empty = () => new Float32Array(known.length)
  const [weights, trusted] = [empty(), empty()]
  const canvas = detail.map((plane) => plane.map((value, at) => (known[at] ? value : 0)))
  const loom: Loom = {
    ...{ side, known, light, detail, sources, canvas, weights, trusted },
    random: randomIntegers(),
    placed: [],
    isFilled: Uint8Array.from(known),
    sums: detail.map(empty),
    squares: empty(),
  }
  for (const square of squaresOver(wanted, known, side)) {
    const found = suited(loom, square)
    if (found) lay(loom, { ...square, from: found.from }, 1 / (1 + found.doubt ** 6))
  }
  return painted.map((plane, channel) =>
    plane.map((value, at) => {
      if (known[at] || !weights[at]) return value
      const trust = trusted[at]! / weights[at]!
      return light[channel]![at]! + canvas[channel]![at]! * trust + detail[channel]![at]! * (1 - trust)
    }),
  )
}

/** The place in the photo that suits a square best. What is doubted by more than 1 does not really suit. */
function suited(loom: Loom, { x, y }: Square): { from: number; doubt: number } | null {
  const { side, light, detail, sources, canvas, isFilled, placed, random } = loom
  const at = y * side + x
  const points = pointsOf(x, y, side)
  const few = points.filter((_, index) => index % 11 === 0)
  const roughness = (from: number) => roughnessDifference(sources, few, at, from)
  const costOf = (from: number, most: number) => {
    const [across, down] = [((from % side) - x) / side, (Math.floor(from / side) - y) / side]
    const away = rowWeight * down ** 2 + columnWeight * across ** 2
    // Most places are given up after a few points: here goes the time.
    const enough = (most - away) * points.length
    let [unlike, unfitting, fitted] = [0, 0, 0]
    for (const point of points) {
      const [to, like] = [at + point, from + point]
      unlike += differenceAt(light, to, light, like)
      if (isFilled[to]) {
        unfitting += differenceAt(canvas, to, detail, like)
        fitted++
      }
      if (lightWeight * unlike + unfitting > enough) return null
    }
    unlike /= points.length
    unfitting /= Math.max(1, fitted)
    const cost = lightWeight * unlike + unfitting + away + roughnessWeight * roughness(from)
    return { unlike, unfitting, cost: cost * (1 + again * timesUsed(placed, from, at, side)) }
  }
  let best = { from: -1, cost: Infinity, unlike: 0, unfitting: 0 }
  const attempt = (from: number) => {
    if (!sources.isWhole(from)) return
    const found = costOf(from, best.cost)
    if (found && found.cost < best.cost) best = { ...found, from }
  }
  for (const one of placed)
    if (Math.max(Math.abs(one.x - x), Math.abs(one.y - y)) <= 2 * step) attempt(one.from + at - one.y * side - one.x)
  for (let index = 0; index < tries; index++) attempt(sources.places[random(sources.places.length)]!)
  for (let reach = 16; reach > 0; reach >>= 1)
    for (let index = 0; index < 12; index++) {
      const [right, below] = [random(2 * reach + 1) - reach, random(2 * reach + 1) - reach]
      const column = (best.from % side) + right
      if (column >= 0 && column < side) attempt(best.from + below * side + right)
    }
  const { from, unlike, unfitting } = best
  if (from < 0) return null

  const meanOf = (valueAt: (point: number) => number) =>
    few.reduce((sum, point) => sum + valueAt(point), 0) / few.length
  const isLined = (place: number) => linedness(detail[1]!, side, place, half) > mostLined
  const own = meanOf((point) => sources.roughness[from + point]! ** 2)
  // The painted lines stay, and the squares beside them have to meet those.
  if (own > faint && unfitting > mostMissed * own && (isLined(from) || isLined(at)))
    return { from: at, doubt: Infinity }
  const busier = meanOf((point) => busierAt(sources, at + point, from + point))
  const usual = meanOf((point) => sources.beside[at + point]! ** 2)
  return { from, doubt: (unlike + roughness(from) + 4 * busier) / (mostDifference * usual + little) }
}

/** Lays the detail of a place over a square of the hole. */
function lay(loom: Loom, square: Placed, trust: number): void {
  const { side, known, detail, canvas, isFilled, sums, weights, squares, trusted } = loom
  const { x, y, from } = square
  loom.placed.push(square)
  for (let down = Math.max(-half, -y); down < Math.min(half, side - y); down++) {
    for (let across = Math.max(-half, -x); across < Math.min(half, side - x); across++) {
      const step = down * side + across
      const to = y * side + x + step
      if (known[to]) continue
      const weight = (inner(across) * inner(down)) ** 6 + 1e-9
      weights[to]! += weight
      squares[to]! += weight * weight
      trusted[to]! += weight * trust
      // Mixed details would be fainter than each of them.
      const strength = 1 / Math.sqrt(squares[to]!)
      for (let channel = 0; channel < 3; channel++) {
        sums[channel]![to]! += weight * detail[channel]![from + step]!
        canvas[channel]![to] = sums[channel]![to]! * strength
      }
      isFilled[to] = 1
    }
  }
}

/** 1 in the middle of a square, 0 at its edge. */
const inner = (place: number): number => (half - Math.abs(place + 0.5)) / half

const differenceAt = (one: readonly Float32Array[], at: number, other: readonly Float32Array[], like: number): number =>
  (one[0]![at]! - other[0]![like]!) ** 2 +
  (one[1]![at]! - other[1]![like]!) ** 2 +
  (one[2]![at]! - other[2]![like]!) ** 2

function roughnessDifference({ roughness, beside }: Sources, points: readonly number[], at: number, from: number) {
  let sum = 0
  for (const point of points) {
    const more = roughness[from + point]! - beside[at + point]!
    sum += more > 0 ? more * more : 0.5 * more * more
  }
  return sum / points.length
}

/** How much more detail a place has than is painted and lies beside the hole: there stands something, and here nothing. */
const busierAt = ({ roughness, beside }: Sources, at: number, from: number): number =>
  Math.max(0, roughness[from]! - 1.5 * Math.sqrt(roughness[at]! * beside[at]!)) ** 2

/** How often a place and its surroundings went elsewhere already: what comes twice is noticed. */
function timesUsed(placed: readonly Placed[], from: number, at: number, side: number): number {
  const [column, row] = [from % side, Math.floor(from / side)]
  let times = 0
  for (const one of placed) {
    const isNear = Math.abs((one.from % side) - column) < half && Math.abs(Math.floor(one.from / side) - row) < half
    if (isNear && one.from - one.y * side - one.x !== from - at) times++
  }
  return times
}

/** The middles of all squares that lie on the hole, those at its border first. */
function squaresOver(wanted: Uint8Array, known: Uint8Array, side: number): Square[] {
  const open = Float32Array.from(known, (value) => 1 - value)
  const depth = softMeans(open, side, side, 30)
  const isOver = (x: number, y: number) => pointsOf(x, y, side).some((point) => wanted[y * side + x + point])
  const places = Array.from({ length: Math.ceil(side / step) + 1 }, (_, place) => Math.min(side - 1, place * step))
  return places
    .flatMap((y) => places.map((x) => ({ x, y })))
    .filter(({ x, y }) => isOver(x, y))
    .sort((one, other) => depth[one.y * side + one.x]! - depth[other.y * side + other.x]!)
}

/** The points at which a square is compared, as steps from its middle. */
function pointsOf(x: number, y: number, side: number): number[] {
  const points: number[] = []
  for (let down = -half; down < half; down += gap)
    for (let across = -half; across < half; across += gap)
      if (x + across >= 0 && y + down >= 0 && x + across < side && y + down < side) points.push(down * side + across)
  return points
}
