import { type Shown, seenSide } from '@/engine/vision/fill/material'

/** The colours above and below an edge are compared so far, and the same width of it is drawn. */
const [half, drawn] = [7, 4]
/** So many values along a line tell its colours at an end, a little away from the soft border of what is gone. */
const [seenAlong, aside] = [6, 2]
/** An edge is a step of so much, from 0 to 1. */
const leastStep = 0.045
/** Both ends of a line look alike by so much on average, and clearly more than any other pair would. */
const [mostUnlike, clearly] = [0.06, 0.75]
/** Further along it by so much a line shows how it leans: by at most so much, and as exactly as that on the way to the other end. */
const [further, mostLeaning, sameWay] = [18, 0.35, 0.07]
/** So much lines fall on the whole: what leans more is found with the others of these. */
const slopes = [0, 0.7, -0.7]
/** Its colours change by less than this on the way, and by less than this share of the step: waves come and go. */
const [steady, ofStep] = [0.035, 0.4]
/** So far from a hole an end may lie, where an arm or a hat is in the way. */
const farthest = 60

/** One end of a line: its place beside the hole, and the colours across it. */
interface End {
  x: number
  y: number
  /** How much it falls from left to right. */
  leaning: number
  profile: Float32Array
}

/**
 * Horizons, shores, the edges of walls and tables run through a hole from side to side, and posts from top to bottom: where both
 * ends are seen, the line between them is known. With them a hole falls into parts that each go on by themselves.
 */
export function withLines(seen: Shown, wanted: Uint8Array): Shown {
  const across = slopes.reduce((result, slope) => drawnAlong(result, wanted, slope), seen)
  const turned = { colours: across.colours.map(flipped), known: flipped(across.known) }
  const both = slopes.reduce((result, slope) => drawnAlong(result, flipped(wanted), slope), turned)
  return { colours: both.colours.map(flipped), known: flipped(both.known) }
}

/** The same for lines that fall by so much, such as a leaning trunk: they are level in a picture whose columns are moved. */
function drawnAlong(seen: Shown, wanted: Uint8Array, slope: number): Shown {
  if (!slope) return drawnLines(seen, wanted)
  const level = <Plane extends Float32Array | Uint8Array>(plane: Plane) => moved(plane, slope)
  const drawn = drawnLines({ colours: seen.colours.map(level), known: level(seen.known) }, level(wanted))
  const back = <Plane extends Float32Array | Uint8Array>(plane: Plane) => moved(plane, -slope)
  const [isKnown, colours] = [back(drawn.known), drawn.colours.map(back)]
  return {
    colours: seen.colours.map((plane, c) => plane.map((value, at) => (isKnown[at] ? colours[c]![at]! : value))),
    known: seen.known.map((value, at) => value | isKnown[at]!),
  }
}

function moved<Plane extends Float32Array | Uint8Array>(plane: Plane, slope: number): Plane {
  const result = plane.slice().fill(0) as Plane
  for (let x = 0; x < seenSide; x++) {
    // As far one way as back.
    const down = Math.sign(slope) * Math.round(Math.abs(slope) * (x - seenSide / 2))
    for (let y = Math.max(0, -down); y < Math.min(seenSide, seenSide - down); y++)
      result[y * seenSide + x] = plane[(y + down) * seenSide + x]!
  }
  return result
}

function drawnLines({ colours, known }: Shown, wanted: Uint8Array): Shown {
  const result = { colours: colours.map((plane) => plane.slice()), known: known.slice() }
  const [left, right] = [endsAt(colours, known, wanted, -1), endsAt(colours, known, wanted, 1)]
  const unlike = (one: End, other: End) => {
    const leaning = (other.y - one.y) / (other.x - one.x)
    const isOther = [one, other].some((end) => Math.abs(end.leaning - leaning) > sameWay)
    if (other.x <= one.x || isOther) return Infinity
    return one.profile.reduce((sum, value, at) => sum + Math.abs(value - other.profile[at]!), 0) / one.profile.length
  }
  const bestOf = (one: End, others: End[], isLeft: boolean) => {
    const all = others
      .map((other) => ({ other, away: isLeft ? unlike(one, other) : unlike(other, one) }))
      .sort((a, b) => a.away - b.away)
    const [best, ...rest] = all
    // The next rows of the same edge are no other line.
    const next = rest.find(({ other }) => Math.abs(other.y - best!.other.y) > half)
    return best && best.away < mostUnlike && !(next && best.away > clearly * next.away) ? best.other : undefined
  }
  for (const one of left) {
    const other = bestOf(one, right, true)
    if (!other || bestOf(other, left, false) !== one) continue
    for (let x = one.x; x <= other.x; x++) {
      const share = (x - one.x) / Math.max(1, other.x - one.x)
      const middle = Math.round(one.y + (other.y - one.y) * share)
      for (let row = -drawn; row <= drawn; row++) {
        const at = (middle + row) * seenSide + x
        if (middle + row < 0 || middle + row >= seenSide || result.known[at]) continue
        if (wanted[at]) result.known[at] = 1
        for (const [c, plane] of result.colours.entries()) {
          const index = c * (2 * half + 1) + row + half
          plane[at] = one.profile[index]! + (other.profile[index]! - one.profile[index]!) * share
        }
      }
    }
  }
  return result
}

/** The strongest edges that meet a hole on one side: -1 is left, 1 right. */
function endsAt(colours: Float32Array[], known: Uint8Array, wanted: Uint8Array, side: -1 | 1): End[] {
  const ends: (End & { step: number })[] = []
  for (let y = half; y < seenSide - half; y++) {
    const row = y * seenSide
    const inside = side < 0 ? wanted.indexOf(1, row) : wanted.lastIndexOf(1, row + seenSide - 1)
    if (inside < row || inside >= row + seenSide) continue
    const first = inside - row + side * aside
    for (let x = first; Math.abs(x - first) < farthest; x += side) {
      const profile = profileAt({ colours, known }, x, y, side)
      if (!profile) continue
      const step = stepOf(profile)
      const leaning = step > leastStep ? leaningAt({ colours, known }, x, y, side, profile) : Infinity
      if (Math.abs(leaning) < mostLeaning) ends.push({ x, y, profile, leaning, step })
      break
    }
  }
  return ends.filter((one) => !ends.some((other) => Math.abs(other.y - one.y) < half && other.step > one.step))
}

const stepOf = (profile: Float32Array): number =>
  Math.max(
    ...[0, 1, 2].map((c) => {
      const middle = c * (2 * half + 1) + half
      return Math.abs(profile[middle + 2]! - profile[middle - 2]!)
    }),
  )

/** The colours across a level line that begins there; null where some of them are hidden. */
function profileAt({ colours, known }: Shown, x: number, y: number, side: -1 | 1): Float32Array | null {
  const last = x + side * seenAlong
  if (Math.min(x, last) < 0 || Math.max(x, last) >= seenSide || y < half || y >= seenSide - half) return null
  const profile = new Float32Array(3 * (2 * half + 1))
  for (let down = -half; down <= half; down++)
    for (let step = 0; step < seenAlong; step++) {
      const at = (y + down) * seenSide + x + side * step
      if (!known[at]) return null
      for (const [c, plane] of colours.entries()) profile[c * (2 * half + 1) + down + half]! += plane[at]! / seenAlong
    }
  return profile
}

function leaningAt(seen: Shown, x: number, y: number, side: -1 | 1, profile: Float32Array): number {
  const unlikeAt = (away: number, down: number) => {
    const next = profileAt(seen, x + side * away, y + Math.round(down), side)
    return next ? next.reduce((sum, value, at) => sum + Math.abs(value - profile[at]!), 0) / next.length : Infinity
  }
  let [least, leaning] = [Math.min(steady, ofStep * stepOf(profile)), Infinity]
  for (let down = -7; down <= 7; down++) {
    // A wave ends soon, a horizon does not.
    const away = Math.max(unlikeAt(further, down), unlikeAt(further / 2, down / 2))
    if (away < least) [least, leaning] = [away, (side * down) / further]
  }
  return leaning
}

function flipped<Plane extends Float32Array | Uint8Array>(plane: Plane): Plane {
  const result = plane.slice() as Plane
  for (let y = 0; y < seenSide; y++)
    for (let x = 0; x < seenSide; x++) result[x * seenSide + y] = plane[y * seenSide + x]!
  return result
}
