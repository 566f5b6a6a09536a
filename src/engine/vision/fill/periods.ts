/** By so many pixels to the right and down a part of the picture goes on as itself. */
export interface Step {
  right: number
  below: number
  /** The middle of that part. */
  x: number
  y: number
  /** Whether it is the next place alike, and not one that covers much of the hole. */
  isNext?: boolean
}

/** The surroundings of the hole are looked at in so many parts each way: a wall ends where the street begins. */
const parts = 3
/** So many places are compared in all of them. */
const samples = 1400
/** A part repeats when it is so much like itself some way off, and by so much less on the way there. */
const [alike, dip] = [0.6, 0.4]
/** In the other direction it may be so much less like itself. */
const mostApart = 0.2
const leastStep = 4
/** So many steps of each part are worth a closer look. */
const mostSteps = 6
/** Besides so many that are short and sure. */
const nextSteps = 3

/**
 * The steps by which what lies around a hole repeats: bricks, windows, the slats of a blind. None where it doesn't, as in
 * grass. `detail` is how far each place differs from the mean around it, `ring` are places around the hole.
 */
export function stepsAround(
  detail: Float32Array,
  known: Uint8Array,
  ring: readonly number[],
  hole: readonly number[],
  side: number,
): Step[] {
  const far = Math.round(side * 0.6)
  const wide = 2 * far + 1
  const few = hole.filter((_, index) => index % 7 === 0)
  const [shown, isShown] = [padded(detail, side, far), padded(known, side, far)]
  const around = partsOf(ring, side).map((part) => ({
    ...part,
    likeness: likenessOf(part.places, shown, isShown, side, far),
  }))
  if (!around.some(({ likeness }) => repeats(likeness, far, true))) return []
  return around.flatMap(({ likeness, x, y }) => {
    if (!repeats(likeness, far)) return []
    const peaks = peaksOf(likeness, wide)
      .slice(0, 80)
      .map((peak) => {
        const [right, below] = [(peak % wide) - far, Math.floor(peak / wide) - far]
        const lands = Uint8Array.from(few, (at) => {
          const [column, row] = [(at % side) + right, Math.floor(at / side) + below]
          return column >= 0 && row >= 0 && column < side && row < side ? known[row * side + column]! : 0
        })
        return { step: { right, below, x, y }, likeness: likeness[peak]!, lands }
      })
    // Those that cover most of the hole come first, then those that cover what is left.
    const worths = few.map(() => 1)
    // In steep perspective only the next place is like this one; from there it goes on.
    const steps: Step[] = peaks.slice(0, nextSteps).map(({ step }) => ({ ...step, isNext: true }))
    while (steps.length < mostSteps + nextSteps && peaks.length) {
      const gains = peaks.map(
        (peak) => peak.likeness ** 2 * worths.reduce((sum, worth, index) => sum + worth * peak.lands[index]!, 0),
      )
      const best = gains.indexOf(Math.max(...gains))
      if (!gains[best]) break
      const [{ step, lands }] = peaks.splice(best, 1) as [(typeof peaks)[number]]
      steps.push(step)
      for (const [index, isKnown] of lands.entries()) if (isKnown) worths[index] = 1 / (4 + 1 / worths[index]!)
    }
    return steps
  })
}

function partsOf(ring: readonly number[], side: number) {
  const columns = ring.map((at) => at % side)
  const [left, right] = [Math.min(...columns), Math.max(...columns) + 1]
  const [top, bottom] = [Math.floor(ring[0]! / side), Math.floor(ring.at(-1)! / side) + 1]
  const cells: number[][] = Array.from({ length: parts * parts }, () => [])
  const gap = Math.max(1, ring.length / samples)
  for (let index = 0; index < ring.length; index += gap) {
    const at = ring[Math.floor(index)]!
    const column = Math.floor((((at % side) - left) * parts) / (right - left))
    const row = Math.floor(((Math.floor(at / side) - top) * parts) / (bottom - top))
    cells[row * parts + column]!.push(at)
  }
  return cells
    .filter((places) => places.length > samples / 40)
    .map((places) => ({
      places,
      x: places.reduce((sum, at) => sum + (at % side), 0) / places.length,
      y: places.reduce((sum, at) => sum + Math.floor(at / side), 0) / places.length,
    }))
}

/** With so much of nothing around it that nobody has to ask where the picture ends. */
function padded(plane: ArrayLike<number>, side: number, far: number): Float32Array {
  const wide = side + 2 * far
  const result = new Float32Array(wide * wide)
  for (let at = 0; at < plane.length; at++)
    result[(Math.floor(at / side) + far) * wide + (at % side) + far] = plane[at]!
  return result
}

/** How much places look like those at every distance, from -1 to 1. Both planes are padded. */
function likenessOf(places: number[], detail: Float32Array, known: Float32Array, side: number, far: number) {
  const wide = 2 * far + 1
  const row = side + 2 * far
  const result = new Float32Array(wide * wide)
  const starts = Int32Array.from(places, (at) => Math.floor(at / side) * row + (at % side))
  const values = Float32Array.from(starts, (start) => detail[start + far * row + far]!)
  for (let below = 0, to = 0; below < wide; below++) {
    for (let right = 0; right < wide; right++, to++) {
      const step = below * row + right
      let [both, own, other, count] = [0, 0, 0, 0]
      for (let index = 0; index < values.length; index++) {
        const at = starts[index]! + step
        const [one, like, isKnown] = [values[index]!, detail[at]!, known[at]!]
        both += one * like
        own += one * one * isKnown
        other += like * like
        count += isKnown
      }
      if (count > values.length / 2) result[to] = both / Math.sqrt(own * other + 1e-9)
    }
  }
  return result
}

/** What repeats does so `bothWays`, unless the picture ends there: else it can be chance. */
function repeats(likeness: Float32Array, far: number, bothWays = false): boolean {
  const wide = 2 * far + 1
  for (let at = 0; at < likeness.length; at++) {
    const value = likeness[at]!
    if (value < alike) continue
    const [right, below] = [(at % wide) - far, Math.floor(at / wide) - far]
    const length = Math.max(Math.abs(right), Math.abs(below))
    if (length < leastStep || (bothWays && likeness[likeness.length - 1 - at]! < value - mostApart)) continue
    for (let step = 1; step < length; step++) {
      const [x, y] = [Math.round((right * step) / length) + far, Math.round((below * step) / length) + far]
      if (likeness[y * wide + x]! < value - dip) return true
    }
  }
  return false
}

/** The places that are higher than all around them, the highest first. */
function peaksOf(values: Float32Array, wide: number): number[] {
  const peaks: number[] = []
  for (let y = 1; y < wide - 1; y++)
    for (let x = 1; x < wide - 1; x++) {
      const at = y * wide + x
      const value = values[at]!
      if (value < 0.45 || Math.max(Math.abs(x - (wide >> 1)), Math.abs(y - (wide >> 1))) < leastStep) continue
      let isPeak = true
      for (let row = -1; row <= 1 && isPeak; row++)
        for (let column = -1; column <= 1; column++) if (values[at + row * wide + column]! > value) isPeak = false
      if (isPeak) peaks.push(at)
    }
  return peaks.sort((one, other) => values[other]! - values[one]!)
}
