/** For each open place the known place whose surroundings look most alike, and how much they differ. */
export interface Likeness {
  /** −1 where the photo is known itself. */
  place: Int32Array
  difference: Float32Array
}

/** Surroundings are compared at so many points to each side, with gaps between them. */
const gap = 3
const rounds = 5

/** The points that are compared, as steps from the middle. */
export const surroundings = (side: number): number[] =>
  [-gap, 0, gap].flatMap((y) => [-gap, 0, gap].map((x) => y * side + x))

/**
 * `colours` are planes of `side` × `side` values. Neighbours that look like neighbours elsewhere find each other: each place
 * tries what those before it found, and some places at random, ever closer.
 */
export function likeness(colours: Float32Array[], known: Uint8Array, side: number): Likeness {
  const [red, green, blue] = colours as [Float32Array, Float32Array, Float32Array]
  const points = surroundings(side)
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

  let state = 1
  const random = (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  const differ = (one: number, other: number, most: number): number => {
    let sum = 0
    for (let index = 0; index < 9 && sum < most; index++) {
      const [a, b] = [one + points[index]!, other + points[index]!]
      const [r, g, b2] = [red[a]! - red[b]!, green[a]! - green[b]!, blue[a]! - blue[b]!]
      sum += r * r + g * g + b2 * b2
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
      for (const step of [way, way * side]) if (place[at - step]! >= 0) attempt(at, place[at - step]! + step)
      for (let reach = side >> 1; reach > 0; reach >>= 1) {
        const [x, y] = [place[at]! % side, Math.floor(place[at]! / side)]
        const column = x + random(2 * reach + 1) - reach
        const row = y + random(2 * reach + 1) - reach
        if (column >= 0 && row >= 0 && column < side && row < side) attempt(at, row * side + column)
      }
    }
  }
  return { place, difference }
}
