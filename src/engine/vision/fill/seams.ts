import { GridCut } from '@/engine/vision/fill/cut'
import { type Colours, differenceOf, type Ground } from '@/engine/vision/fill/ground'
import type { Shift } from '@/engine/vision/fill/shifts'

export interface Places {
  /** The places of the hole, in reading order. */
  at: Int32Array
  /** For each of them its four neighbours in the hole: right, left, below, above; −1 where there is none. */
  beside: Int32Array
}

export function placesOf({ width, height, hole }: Ground): Places {
  const at = Int32Array.from(hole.keys()).filter((place) => hole[place])
  const index = new Int32Array(hole.length).fill(-1)
  for (const [number, place] of at.entries()) index[place] = number
  const beside = new Int32Array(at.length * 4)
  for (const [number, place] of at.entries()) {
    const x = place % width
    beside[number * 4] = x < width - 1 ? index[place + 1]! : -1
    beside[number * 4 + 1] = x > 0 ? index[place - 1]! : -1
    beside[number * 4 + 2] = place + width < width * height ? index[place + width]! : -1
    beside[number * 4 + 3] = place >= width ? index[place - width]! : -1
  }
  return { at, beside }
}

/** More than any fitting copy costs. */
const never = 1e4
/** A seam that cannot be compared on one of its sides. */
const unseen = 0.5
/** Fewer and larger pieces are better than many small ones. */
const anySeam = 0.01
/** How much the guess counts: without it a head in front of a wall would fit wherever there is wall. */
const likeGuess = 0.8
/** How far around the hole copies have to match what is there. */
const rim = 3

/**
 * Decides for every place of the hole by which shift it is copied, so that the seams between the copies run where nobody
 * sees them and the copies fit to what surrounds the hole. Answers the number of a shift for each place, or null when
 * some place cannot be reached by any. `guess` is a first idea of what belongs there.
 */
export function bestShifts(ground: Ground, places: Places, shifts: Shift[], guess: Colours): Uint8Array | null {
  const { width, colours } = ground
  const { at, beside } = places
  const count = at.length
  const costs = shifts.map((shift) => costsOf(ground, places, shift, guess))
  const chosen = new Uint8Array(count)
  for (let place = 0; place < count; place++) {
    for (let shift = 1; shift < shifts.length; shift++)
      if (costs[shift]![place]! < costs[chosen[place]!]![place]!) chosen[place] = shift
    if (costs[chosen[place]!]![place]! >= never) return null
  }
  const ways = Int32Array.from(shifts, ({ x, y }) => y * width + x)
  /** How much two copies differ at a place; where one of them has nothing to show, nobody knows. */
  const apartAt = (place: number, first: number, second: number): number =>
    costs[first]![place]! < never && costs[second]![place]! < never
      ? differenceOf(colours, at[place]! + ways[first]!, at[place]! + ways[second]!)
      : unseen
  /** What it costs that one of two neighbours is copied by one shift and the second by another. */
  const seam = (one: number, other: number, first: number, second: number): number =>
    first === second ? 0 : apartAt(one, first, second) + apartAt(other, first, second) + anySeam
  const cut = new GridCut(beside)
  const apart = new Float32Array(count)
  for (let round = 0; round < 2; round++) {
    let changes = 0
    for (let shift = 0; shift < shifts.length; shift++) {
      cut.clear()
      // Inside one copy both ends of a new seam cost the same, whichever of them changes.
      for (let place = 0; place < count; place++) {
        const own = chosen[place]!
        apart[place] = own === shift ? 0 : apartAt(place, own, shift)
        cut.pay(place, costs[own]![place]!, costs[shift]![place]!)
      }
      for (let place = 0; place < count; place++) {
        const own = chosen[place]!
        for (let direction = 0; direction < 4; direction += 2) {
          const other = beside[place * 4 + direction]!
          if (other < 0) continue
          const theirs = chosen[other]!
          if (own === theirs) {
            if (own === shift) continue
            const cost = apart[place]! + apart[other]! + anySeam
            cut.part(place, direction, cost)
            cut.part(other, direction + 1, cost)
            continue
          }
          const [neither, second, first] = [
            seam(place, other, own, theirs),
            seam(place, other, own, shift),
            seam(place, other, shift, theirs),
          ]
          const both = Math.min(neither, first + second)
          cut.pay(place, 0, first - both)
          cut.pay(other, 0, -first)
          cut.part(place, direction, first + second - both)
        }
      }
      const far = cut.solve()
      for (let place = 0; place < count; place++) {
        if (!far[place] || chosen[place] === shift || costs[shift]![place]! >= never) continue
        chosen[place] = shift
        changes++
      }
    }
    if (changes < count * 0.01) break
  }
  return chosen
}

/** How badly a shift suits each place: by the rim of the hole, by the guess, and a little by the way. */
function costsOf(
  { width, height, colours, hole, closed }: Ground,
  { at }: Places,
  { x: toRight, y: down }: Shift,
  guess: Colours,
): Float32Array {
  const way = down * width + toRight
  const isOpen = (place: number) => {
    const [x, y] = [(place % width) + toRight, Math.floor(place / width) + down]
    return x >= 0 && y >= 0 && x < width && y < height && !closed[place + way]
  }
  // What stands on one height mostly belongs there: floors below, ceilings above.
  const far = (Math.abs(toRight) / width) * 0.004 + (Math.abs(down) / height) * 0.05
  const costs = new Float32Array(at.length)
  for (const [index, place] of at.entries()) {
    if (!isOpen(place)) {
      costs[index] = never
      continue
    }
    let cost = far
    const [x, y] = [place % width, Math.floor(place / width)]
    if (nearRim(hole, width, height, x, y)) {
      for (let dy = -rim; dy <= rim; dy++) {
        for (let dx = -rim; dx <= rim; dx++) {
          if (x + dx < 0 || y + dy < 0 || x + dx >= width || y + dy >= height) continue
          const other = place + dy * width + dx
          if (closed[other]) continue
          const weight = 0.5 / (dx * dx + dy * dy)
          cost += weight * (isOpen(other) ? differenceOf(colours, other, other + way) : 0.05)
        }
      }
    }
    for (const [channel, plane] of guess.entries())
      cost += likeGuess * (plane[place]! - colours[channel]![place + way]!) ** 2
    costs[index] = cost
  }
  return costs
}

function nearRim(hole: Uint8Array, width: number, height: number, x: number, y: number): boolean {
  for (const [dx, dy] of [
    [-rim, 0],
    [rim, 0],
    [0, -rim],
    [0, rim],
    [-2, -2],
    [2, -2],
    [-2, 2],
    [2, 2],
  ] as const) {
    const [column, row] = [x + dx, y + dy]
    if (column >= 0 && row >= 0 && column < width && row < height && !hole[row * width + column]) return true
  }
  return false
}
