import type { Flow } from '@server/generator/motion/flow'
import type { Light } from '@server/generator/motion/lights'
import { clamp } from '@/platform/numbers'

/** Patches are squares of so many pixels, and half of each lies under the next one. */
const side = 8
const apart = side / 2
const pixels = side * side

/** A patch is moved at most so often, */
const mostMoves = 6
/** each time by at most so many pixels along each axis, */
const longestMove = 2
/** not at all where less than this is left to go, */
const leastMove = 0.03
/** and never further than this from where the coarser size has seen it: there it would find something else. */
const farthest = 2 * side

/** A neighbour's way is taken over only where it fits clearly better, or still things would be dragged along. */
const neighbourHandicap = 1.05
/** So much of an even change of brightness is forgiven: a shadow moves nothing. */
const forgiven = 0.7
/** Keeps patches without any pattern from running off. */
const calm = 2e-3

interface Shift {
  x: number
  y: number
}

/** A small square of a frame, with all that is needed to find it in another one. */
interface Patch {
  left: number
  top: number
  values: Float32Array
  /** How much brighter it gets from each pixel to the right, and downwards. */
  slopes: { x: Float32Array; y: Float32Array }
  /** The sums of both slopes. */
  rise: Shift
  /** Products of the slopes, summed: they tell along which axis the patch can be placed how well. */
  hold: { xx: number; xy: number; yy: number }
}

/**
 * Finds every patch of one frame in another. Each begins where the coarser `start` or a neighbour that is already found
 * leads, whichever fits best, and then slides along the slopes of its own brightness.
 */
export function followedPatches(from: Light, to: Light, start: Flow): Flow {
  const { width, height } = from
  const columns = Math.floor((width - side) / apart) + 1
  const rows = Math.floor((height - side) / apart) + 1
  const found = { x: new Float32Array(columns * rows), y: new Float32Array(columns * rows) }
  const votes = { x: new Float32Array(width * height), y: new Float32Array(width * height) }
  const weights = new Float32Array(width * height)
  const patch = emptyPatch()
  const seen = new Float32Array(pixels)
  for (let row = 0, index = 0; row < rows; row++)
    for (let column = 0; column < columns; column++, index++) {
      cutPatch(patch, from, column * apart, row * apart)
      const middle = (patch.top + side / 2) * width + patch.left + side / 2
      const neighbours: Shift[] = []
      if (column) neighbours.push(shiftIn(found, index - 1))
      if (row) neighbours.push(shiftIn(found, index - columns))
      if (row && column < columns - 1) neighbours.push(shiftIn(found, index - columns + 1))
      const shift = placed(patch, to, shiftIn(start, middle), neighbours, seen)
      found.x[index] = shift.x
      found.y[index] = shift.y

      // Patches overlap: each pixel listens most to the one that explains it best.
      look(to, patch, shift, seen)
      for (let v = 0, at = 0; v < side; v++)
        for (let u = 0, pixel = (patch.top + v) * width + patch.left; u < side; u++, at++, pixel++) {
          const weight = 1 / Math.max(0.01, Math.abs(seen[at]! - patch.values[at]!))
          votes.x[pixel]! += shift.x * weight
          votes.y[pixel]! += shift.y * weight
          weights[pixel]! += weight
        }
    }
  // No patch reaches the last pixels of some sizes.
  const settled = (sums: Float32Array, before: Float32Array) =>
    sums.map((sum, at) => (weights[at] ? sum / weights[at]! : before[at]!))
  return { width, height, x: settled(votes.x, start.x), y: settled(votes.y, start.y) }
}

const shiftIn = ({ x, y }: Pick<Flow, 'x' | 'y'>, at: number): Shift => ({ x: x[at]!, y: y[at]! })

const emptyPatch = (): Patch => ({
  left: 0,
  top: 0,
  values: new Float32Array(pixels),
  slopes: { x: new Float32Array(pixels), y: new Float32Array(pixels) },
  rise: { x: 0, y: 0 },
  hold: { xx: 0, xy: 0, yy: 0 },
})

/** Fills `patch` with a part of a frame: there are too many of them to make each anew. */
function cutPatch(patch: Patch, { width, height, values }: Light, left: number, top: number): void {
  let [x, y, xx, xy, yy] = [0, 0, 0, 0, 0]
  for (let v = 0, at = 0; v < side; v++) {
    const above = top + v ? width : 0
    const below = top + v < height - 1 ? width : 0
    for (let u = 0, pixel = (top + v) * width + left; u < side; u++, at++, pixel++) {
      const before = left + u ? 1 : 0
      const after = left + u < width - 1 ? 1 : 0
      const across = (values[pixel + after]! - values[pixel - before]!) / 2
      const down = (values[pixel + below]! - values[pixel - above]!) / 2
      patch.values[at] = values[pixel]!
      patch.slopes.x[at] = across
      patch.slopes.y[at] = down
      x += across
      y += down
      xx += across * across
      xy += across * down
      yy += down * down
    }
  }
  patch.left = left
  patch.top = top
  patch.rise = { x, y }
  // As if the patch were equally bright on all sides.
  patch.hold = { xx: xx + (calm - (x * x) / pixels), xy: xy - (x * y) / pixels, yy: yy + (calm - (y * y) / pixels) }
}

/** Where a patch lies in another frame. `seen` holds what was looked at last. */
function placed(patch: Patch, to: Light, expected: Shift, neighbours: readonly Shift[], seen: Float32Array): Shift {
  look(to, patch, expected, seen)
  let best = expected
  let least = difference(patch, seen)
  for (const neighbour of neighbours) {
    look(to, patch, neighbour, seen)
    const off = difference(patch, seen) * neighbourHandicap
    if (off < least) [best, least] = [neighbour, off]
  }
  let shift = best
  for (let move = 0; move < mostMoves; move++) {
    look(to, patch, shift, seen)
    const off = difference(patch, seen)
    if (off < least) [best, least] = [shift, off]
    // The first moves may lead over a hill.
    else if (move > 1) break
    const { x, y } = nextMove(patch, seen)
    shift = { x: shift.x - x, y: shift.y - y }
    if (Math.abs(x) + Math.abs(y) < leastMove) break
    if (Math.abs(shift.x - expected.x) + Math.abs(shift.y - expected.y) > farthest) break
  }
  return best
}

/** Reads what another frame shows where a patch would lie after a shift. */
function look({ width, height, values }: Light, { left, top }: Patch, shift: Shift, seen: Float32Array): void {
  const x = clamp(left + shift.x, 0, width - side - 0.01)
  const y = clamp(top + shift.y, 0, height - side - 0.01)
  const [column, row] = [Math.floor(x), Math.floor(y)]
  const [u, v] = [x - column, y - row]
  // All pixels of a patch lie equally between those of the frame.
  const [a, b, c, d] = [(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v]
  for (let line = 0, at = 0; line < side; line++)
    for (let place = 0, upper = (row + line) * width + column; place < side; place++, at++, upper++) {
      const lower = upper + width
      seen[at] = values[upper]! * a + values[upper + 1]! * b + values[lower]! * c + values[lower + 1]! * d
    }
}

function difference({ values }: Patch, seen: Float32Array): number {
  let [squares, sum] = [0, 0]
  for (let at = 0; at < pixels; at++) {
    const off = seen[at]! - values[at]!
    squares += off * off
    sum += off
  }
  return squares - (forgiven * sum * sum) / pixels
}

/** How far a patch lies off, judged by its slopes: where it gets brighter to the right, too bright means too far right. */
function nextMove({ values, slopes, rise, hold }: Patch, seen: Float32Array): Shift {
  let [x, y, sum] = [0, 0, 0]
  for (let at = 0; at < pixels; at++) {
    const off = seen[at]! - values[at]!
    x += off * slopes.x[at]!
    y += off * slopes.y[at]!
    sum += off
  }
  x -= (sum * rise.x) / pixels
  y -= (sum * rise.y) / pixels
  const { xx, xy, yy } = hold
  const scale = 1 / (xx * yy - xy * xy)
  return {
    x: clamp((yy * x - xy * y) * scale, -longestMove, longestMove),
    y: clamp((xx * y - xy * x) * scale, -longestMove, longestMove),
  }
}
