import { randomIntegers } from '@/engine/vision/randomIntegers'

/** For each open place the known place whose surroundings look most alike, and how much they differ. */
export interface Likeness {
  /** −1 where the photo is known itself. */
  place: Int32Array
  difference: Float32Array
}

/** Surroundings are compared at so many points to each side, with gaps between them. */
const gap = 3
const rounds = 3

/** The points that are compared, as steps from the middle. */
export const surroundings = (side: number): number[] =>
  [-gap, 0, gap].flatMap((y) => [-gap, 0, gap].map((x) => y * side + x))

/**
 * `colours` are planes of `side` × `side` values. Neighbours that look like neighbours elsewhere find each other: each place
 * tries what those before it found, and some places at random, ever closer.
 */
export function likeness(colours: Float32Array[], known: Uint8Array, side: number): Likeness {
  const points = surroundings(side)
  // Together the three colours of a place are read at once, which is where the time goes.
  const values = new Float32Array(known.length * 3)
  for (const [channel, plane] of colours.entries())
    for (let at = 0, to = channel; at < plane.length; at++, to += 3) values[to] = plane[at]!
  const steps = Int32Array.from(points, (point) => point * 3)
  const isSource = new Uint8Array(known.length)
  const sources: number[] = []
  const places: number[] = []
  for (let y = 0, at = 0; y < side; y++) {
    for (let x = 0; x < side; x++, at++) {
      if (x < gap || y < gap || x >= side - gap || y >= side - gap) continue
      if (!known[at]) places.push(at)
      else if (points.every((point) => known[at + point])) {
        isSource[at] = 1
        sources.push(at)
      }
    }
  }
  const place = new Int32Array(known.length).fill(-1)
  const difference = new Float32Array(known.length)
  if (!sources.length) return { place, difference }

  const random = randomIntegers()
  const differ = (one: number, other: number, most: number): number => {
    let sum = 0
    for (let index = 0; index < 9 && sum < most; index++) {
      const a = one * 3 + steps[index]!
      const b = other * 3 + steps[index]!
      const red = values[a]! - values[b]!
      const green = values[a + 1]! - values[b + 1]!
      const blue = values[a + 2]! - values[b + 2]!
      sum += red * red + green * green + blue * blue
    }
    return sum
  }
  for (const at of places) {
    place[at] = sources[random(sources.length)]!
    difference[at] = differ(at, place[at]!, Infinity)
  }
  const attempt = (at: number, other: number) => {
    if (!isSource[other]) return
    const sum = differ(at, other, difference[at]!)
    if (sum >= difference[at]!) return
    difference[at] = sum
    place[at] = other
  }
  for (let round = 0; round < rounds; round++) {
    const way = round & 1 ? -1 : 1
    for (let index = 0; index < places.length; index++) {
      const at = places[way > 0 ? index : places.length - 1 - index]!
      if (place[at - way]! >= 0) attempt(at, place[at - way]! + way)
      if (place[at - way * side]! >= 0) attempt(at, place[at - way * side]! + way * side)
      for (let reach = side >> 1; reach > 0; reach >>= 1) {
        const x = place[at]! % side
        const y = (place[at]! - x) / side
        const column = x + random(2 * reach + 1) - reach
        const row = y + random(2 * reach + 1) - reach
        if (column >= 0 && row >= 0 && column < side && row < side) attempt(at, row * side + column)
      }
    }
  }
  return { place, difference }
}

/** A square at half its size: the means of four values each. */
export const halved = (values: Float32Array | Uint8Array, side: number): Float32Array =>
  Float32Array.from({ length: (side * side) / 4 }, (_, at) => {
    const from = Math.floor((at * 2) / side) * 2 * side + ((at * 2) % side)
    return (values[from]! + values[from + 1]! + values[from + side]! + values[from + side + 1]!) / 4
  })

/** Where all four values are known. */
export const halvedKnown = (known: Uint8Array, side: number): Uint8Array =>
  Uint8Array.from(halved(known, side), (value) => (value === 1 ? 1 : 0))
