import { halved, halvedKnown } from '@/engine/vision/fill/likeness'
import type { Seen } from '@/engine/vision/fill/material'
import { randomIntegers } from '@/engine/vision/randomIntegers'
import { windowMeans } from '@/engine/vision/trained/colourFit'

/** By so many pixels to the right and down another place looks the same. */
export interface Offset {
  right: number
  below: number
}

/** Places are compared in a quarter of the size, at so many points to each side. */
const reach = 2
/** What is closer than this is not another place but the same one. */
const nearest = 5
const rounds = 4
/** So many of the offsets that are found most often are worth a try. */
const most = 48
/** Long ways are gone in several steps of the same kind, those of the surest offsets. */
const [repetitions, mostRepeated] = [[2, 3, 4, 5, 6, 7, 8], 10]

/** How what lies around a hole repeats: each of its places looks most like another, and many of them equally far away. */
export function offsetsAround({ colours, known, wanted }: Seen, side: number): Offset[] {
  const quarter = side / 4
  const small = colours.map((plane) => halved(halved(plane, side), side / 2))
  const free = halvedKnown(halvedKnown(known, side), side / 2)
  const open = halved(halved(wanted, side), side / 2)
  let size = 0
  for (const value of open) if (value) size++
  const near = windowMeans(open, quarter, quarter, Math.round(6 + Math.sqrt(size) / 2))

  const isWhole = (at: number) => {
    const [x, y] = [at % quarter, Math.floor(at / quarter)]
    if (x < reach || y < reach || x >= quarter - reach || y >= quarter - reach) return false
    for (let down = -reach; down <= reach; down++)
      for (let across = -reach; across <= reach; across++) if (!free[at + down * quarter + across]) return false
    return true
  }
  const whole = Uint8Array.from(free, (_, at) => (isWhole(at) ? 1 : 0))
  const sources: number[] = []
  const places: number[] = []
  for (let at = 0; at < whole.length; at++) {
    if (!whole[at]) continue
    sources.push(at)
    if (near[at]! > 0) places.push(at)
  }
  if (!places.length) return []

  const random = randomIntegers()
  const like = new Int32Array(whole.length).fill(-1)
  const away = new Float32Array(whole.length).fill(Infinity)
  const differ = (one: number, other: number, limit: number) => {
    let sum = 0
    for (let down = -reach; down <= reach && sum < limit; down++)
      for (let across = -reach; across <= reach; across++) {
        const step = down * quarter + across
        for (const plane of small) sum += (plane[one + step]! - plane[other + step]!) ** 2
      }
    return sum
  }
  const attempt = (at: number, other: number) => {
    if (!whole[other]) return
    const [right, below] = [(other % quarter) - (at % quarter), Math.floor(other / quarter) - Math.floor(at / quarter)]
    if (Math.max(Math.abs(right), Math.abs(below)) < nearest) return
    const difference = differ(at, other, away[at]!)
    if (difference >= away[at]!) return
    away[at] = difference
    like[at] = other
  }
  for (const at of places) for (let index = 0; index < 4; index++) attempt(at, sources[random(sources.length)]!)
  for (let round = 0; round < rounds; round++) {
    const way = round & 1 ? -1 : 1
    for (let index = 0; index < places.length; index++) {
      const at = places[way > 0 ? index : places.length - 1 - index]!
      for (const step of [way, way * quarter]) if (like[at - step]! >= 0) attempt(at, like[at - step]! + step)
      for (let far = quarter >> 1; far > 0 && like[at]! >= 0; far >>= 1) {
        const column = (like[at]! % quarter) + random(2 * far + 1) - far
        const row = Math.floor(like[at]! / quarter) + random(2 * far + 1) - far
        if (column >= 0 && row >= 0 && column < quarter && row < quarter) attempt(at, row * quarter + column)
      }
    }
  }

  const wide = 2 * quarter
  const votes = new Float32Array(wide * wide)
  const voters = new Map<number, number[]>()
  for (const at of places) {
    if (like[at]! < 0) continue
    const right = (like[at]! % quarter) - (at % quarter)
    const below = Math.floor(like[at]! / quarter) - Math.floor(at / quarter)
    const key = (below + quarter) * wide + right + quarter
    votes[key]!++
    const same = voters.get(key)
    if (same) same.push(at)
    else voters.set(key, [at])
  }
  const smooth = windowMeans(votes, wide, wide, 1)
  const peaks: number[] = []
  for (let at = wide + 1; at < smooth.length - wide - 1; at++) {
    if (!votes[at]) continue
    const value = smooth[at]!
    const around = [1, -1, wide, -wide, wide + 1, wide - 1, 1 - wide, -1 - wide]
    if (around.every((step) => smooth[at + step]! <= value)) peaks.push(at)
  }
  peaks.sort((one, other) => smooth[other]! - smooth[one]!)
  const found = peaks.slice(0, most).map((key) => {
    const [right, below] = [(key % wide) - quarter, Math.floor(key / wide) - quarter]
    return refined({ right: right * 4, below: below * 4 }, voters.get(key)!, colours, known, side)
  })
  // A post that is seen above a hole as high as it is goes on in several steps.
  const further = repetitions.flatMap((times) =>
    found.slice(0, mostRepeated).map(({ right, below }) => ({ right: right * times, below: below * times })),
  )
  const keys = new Set<string>()
  return [...found.slice(0, most / 2), ...further, ...found.slice(most / 2)].filter(({ right, below }) => {
    const key = `${right >> 1} ${below >> 1}`
    const isNew = !keys.has(key) && Math.max(Math.abs(right), Math.abs(below)) < side
    keys.add(key)
    return isNew
  })
}

/** The same offset a little aside. Lines lean, so more ways lead across than down. */
export const variantsOf = ({ right, below }: Offset): Offset[] => [
  ...[-11, -7, -4, -2, -1, 1, 2, 4, 7, 11].map((aside) => ({ right: right + aside, below })),
  ...[-4, -2, -1, 1, 2, 4].map((aside) => ({ right, below: below + aside })),
]

/** The same in whole pixels. */
function refined(
  { right, below }: Offset,
  voters: readonly number[],
  colours: readonly Float32Array[],
  known: Uint8Array,
  side: number,
): Offset {
  const quarter = side / 4
  const every = Math.ceil(voters.length / 24)
  const places = voters
    .filter((_, index) => index % every === 0)
    .flatMap((at) => {
      const [x, y] = [(at % quarter) * 4, Math.floor(at / quarter) * 4]
      return [-4, -2, 0, 1, 3, 5].flatMap((down) =>
        [-4, -2, 0, 1, 3, 5].map((across) => (y + down) * side + x + across),
      )
    })
  let best = { right, below, difference: Infinity }
  for (let down = -3; down <= 3; down++)
    for (let across = -3; across <= 3; across++) {
      const step = (below + down) * side + right + across
      let [difference, count] = [0, 0]
      for (const at of places) {
        if (!known[at] || !known[at + step]) continue
        count++
        for (const plane of colours) difference += Math.abs(plane[at]! - plane[at + step]!)
      }
      difference /= count || 1e-9
      if (count && difference < best.difference) best = { right: right + across, below: below + down, difference }
    }
  return best
}
