import { softMeans } from '@/engine/vision/trained/colourFit'

/** Where the photo shows ground of which more can be made. */
export interface Sources {
  places: readonly number[]
  /** Whether a whole square around a place is such ground. */
  isWhole: (place: number) => boolean
  /** How strong the detail is everywhere, and how strong it is in the photo beside each place of the hole. */
  roughness: Float32Array
  beside: Float32Array
}

/** What is so many times rougher than its surroundings stands on the ground: a stone, an animal far away. */
const outstanding = 3
/** Less detail than this is none. */
const smooth = 0.002

export function sourcesIn(detail: Float32Array[], known: Uint8Array, side: number, half: number): Sources {
  const means = (plane: Float32Array, reach: number) => softMeans(plane, side, side, reach)
  const strength = detail[0]!.map((red, at) => red ** 2 + detail[1]![at]! ** 2 + detail[2]![at]! ** 2)
  const [near, around] = [means(strength, 3), means(strength, 24)]
  const isGround = known.map((value, at) => (value && near[at]! <= outstanding * around[at]! + 1e-4 ? 1 : 0))

  // How much of each row and all rows above it is no ground: so the sum of any square is read at once.
  const wide = side + 1
  const sums = new Int32Array(wide * wide)
  for (let y = 0; y < side; y++)
    for (let x = 0, row = 0; x < side; x++) {
      row += 1 - isGround[y * side + x]!
      sums[(y + 1) * wide + x + 1] = sums[y * wide + x + 1]! + row
    }
  const isWhole = (place: number) => {
    const [x, y] = [place % side, Math.floor(place / side)]
    if (x < half || y < half || x + half >= side || y + half >= side) return false
    const [above, below] = [(y - half) * wide + x, (y + half) * wide + x]
    return sums[below + half]! - sums[above + half]! - sums[below - half]! + sums[above - half]! === 0
  }
  const places: number[] = []
  for (let y = half; y < side; y += 2)
    for (let x = half; x < side; x += 2) if (isWhole(y * side + x)) places.push(y * side + x)

  const roughness = means(strength, 6).map((value) => Math.sqrt(Math.max(0, value)))
  // Few strong edges, such as those of a house before the sky, don't make the ground rough.
  const orders = roughness.map((value, at) => known[at]! * Math.log(value + smooth))
  const seen = Float32Array.from(known)
  const besideWithin = (reach: number) => {
    const share = means(seen, reach)
    return means(orders, reach).map((sum, at) => (share[at]! > 0.02 ? Math.exp(sum / share[at]!) : -1))
  }
  const [close, wider] = [besideWithin(16), besideWithin(60)]
  return {
    places,
    isWhole,
    roughness,
    beside: close.map((value, at) => (value < 0 ? Math.max(0, wider[at]!) : value)),
  }
}
