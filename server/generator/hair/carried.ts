import type { Values } from '@server/generator/pixels/picture'
import { type Random, randomFrom } from '@server/generator/pixels/random'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product, reducedValues } from '@server/generator/pixels/values'

/** Patches reach so many pixels to each side, at every size of the picture. */
const reach = 3
/** The picture is halved so many times: folds are found first, then threads. */
const halvings = 3
/** Less than so many patches of a stuff tell nothing of it. */
const leastPatches = 60

export interface Stuff {
  width: number
  height: number
  /** 1 where it is seen, and where more of it is wanted. */
  seen: Values
  open: Values
  /** What is wider than this, in pixels, is light and shade; the rest is the stuff's own. */
  fineness: number
  /** The column that both halves of it lie alike beside. */
  middle: number
}

/**
 * More of a stuff that is seen in part, with its own threads and folds: they are copied in small patches that meet each
 * other and what is seen, first of all from the other side of the body. Its light goes on evenly.
 */
export function carriedOn(planes: Values[], stuff: Stuff): Values[] {
  const { width, height, seen, open, fineness } = stuff
  const { even, light } = evenLight(planes, seen, width, height, fineness)
  const detail = planes.map((plane, channel) =>
    plane.map((value, at) => (seen[at]! > 0.5 ? value - even[channel]![at]! : 0)),
  )
  const copied = patched(detail, stuff)
  return light.map((plane, channel) => {
    const own = copied[channel]!
    return plane.map((value, at) => (open[at] ? value + own[at]! : planes[channel]![at]!))
  })
}

/** The light where the stuff is seen, and how it goes on from there. */
function evenLight(planes: Values[], seen: Values, width: number, height: number, fineness: number) {
  const near = blurred(seen, width, height, fineness)
  const even = planes.map((plane) =>
    combine(blurred(product(plane, seen), width, height, fineness), near, (sum, share) => sum / (share + 1e-4)),
  )
  return { even, light: spanned(even, seen, width, height) }
}

/** One size of the picture. On its right the same lies mirrored: patches may come from there as well. */
interface Size {
  width: number
  height: number
  /** Red, green and blue of each place in turn. */
  colours: Values
  /** 1 where patches are compared, and the places that are to be filled. */
  counts: Uint8Array
  open: Int32Array
  /** Where a whole patch of the stuff is seen. */
  sources: Int32Array
  isSource: Uint8Array
}

function patched(detail: Values[], { width, height, seen, open, middle }: Stuff): Values[] {
  const box = boxOf(seen, open, width, height)
  const result = detail.map((plane) => new Float32Array(plane.length))
  if (!box) return result
  const unit = 2 ** halvings
  const [wide, high] = [box.width, box.height].map((length) => Math.ceil(length / unit) * unit + 2 * unit * reach) as [
    number,
    number,
  ]
  const [left, top] = [box.x - unit * reach, box.y - unit * reach]
  const inBox = (plane: Values) => {
    const part = new Float32Array(wide * high)
    for (let y = Math.max(0, -top); y < high && y + top < height; y++)
      for (let x = Math.max(0, -left); x < wide && x + left < width; x++)
        part[y * wide + x] = plane[(y + top) * width + x + left]!
    return part
  }
  const near = [...detail, seen, open].map(inBox)
  const sizes: Size[] = []
  for (let halved = 0; halved <= halvings; halved++) {
    const [w, h] = [wide >> halved, high >> halved]
    const size = sizeOf(
      near.map((plane) => (halved ? reducedValues(plane, wide, high, w, h) : plane)),
      w,
      h,
    )
    // A narrow strip of cloth has no whole patches at the coarse sizes.
    if (size.sources.length < leastPatches) break
    sizes.push(size)
  }
  if (!sizes.length) return result

  const random = randomFrom(5)
  let from: Int32Array | null = null
  for (let halved = sizes.length - 1; halved >= 0; halved--) {
    const size = sizes[halved]!
    from = from ? finer(from, sizes[halved + 1]!, size, random) : mirrored(size, (middle - left) / 2 ** halved, random)
    const costs = new Float32Array(from.length)
    for (let round = halved * 3 + 1; round > 0; round--) {
      vote(size, from, costs)
      search(size, from, costs, random, halved < 2)
    }
    vote(size, from, costs)
  }
  const { colours, open: places } = sizes[0]!
  for (const at of places) {
    const to = (Math.floor(at / (2 * wide)) + top) * width + (at % (2 * wide)) + left
    for (let channel = 0; channel < 3; channel++) result[channel]![to] = colours[at * 3 + channel]!
  }
  return result
}

function boxOf(seen: Values, open: Values, width: number, height: number) {
  let [x, y, right, bottom] = [width, height, -1, -1]
  for (let at = 0; at < open.length; at++) {
    if (!open[at] && seen[at]! < 0.5) continue
    const [column, row] = [at % width, Math.floor(at / width)]
    x = Math.min(x, column)
    right = Math.max(right, column)
    y = Math.min(y, row)
    bottom = Math.max(bottom, row)
  }
  return right < 0 ? null : { x, y, width: right - x + 1, height: bottom - y + 1 }
}

function sizeOf([red, green, blue, seen, open]: Values[], width: number, height: number): Size {
  const across = 2 * width
  const colours = new Float32Array(across * height * 3)
  const counts = new Uint8Array(across * height)
  const isSeen = new Uint8Array(across * height)
  const places: number[] = []
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const from = y * width + x
      const isOpen = open![from]! > 0.01
      const isKnown = !isOpen && seen![from]! > 0.9
      if (!isOpen && !isKnown) continue
      for (const at of [y * across + x, (y + 1) * across - 1 - x]) {
        counts[at] = 1
        if (!isKnown) continue
        isSeen[at] = 1
        colours[at * 3] = red![from]!
        colours[at * 3 + 1] = green![from]!
        colours[at * 3 + 2] = blue![from]!
      }
      if (isOpen) places.push(y * across + x)
    }
  const sources = wholePatches(isSeen, across, height)
  const isSource = new Uint8Array(isSeen.length)
  for (const at of sources) isSource[at] = 1
  return { width, height, colours, counts, open: Int32Array.from(places), sources, isSource }
}

function wholePatches(isSeen: Uint8Array, across: number, height: number): Int32Array {
  const side = 2 * reach + 1
  // So many seen places lie in a row up to each place, and so many such rows above each other.
  const below = new Int32Array(across)
  const found: number[] = []
  for (let y = 0; y < height; y++)
    for (let x = 0, row = 0; x < across; x++) {
      row = isSeen[y * across + x] && x !== across / 2 ? row + 1 : 0
      below[x] = row >= side ? below[x]! + 1 : 0
      if (below[x]! >= side) found.push((y - reach) * across + x - reach)
    }
  return Int32Array.from(found)
}

/**
 * Bodies are alike on both sides: the search begins with what lies there. Where that is hidden, too, whole squares are
 * taken from anywhere: what hangs together keeps its threads.
 */
function mirrored(size: Size, middle: number, random: Random): Int32Array {
  const { width, open, isSource, sources } = size
  const across = 2 * width
  return open.map((at) => {
    const x = at % across
    const other = Math.round(2 * middle) - x
    const from = at - x + across - 1 - other
    return other >= 0 && other < width && isSource[from] ? from : sources[Math.floor(random() * sources.length)]!
  })
}

const squareSide = 8

function squaresFrom({ width, sources, isSource }: Size, random: Random): (at: number) => number {
  const across = 2 * width
  const ways = new Map<number, number>()
  return (at) => {
    const [x, y] = [at % across, Math.floor(at / across)]
    const square = Math.floor(y / squareSide) * across + Math.floor(x / squareSide)
    const known = at + (ways.get(square) ?? 0)
    if (isSource[known]) return known
    const from = sources[Math.floor(random() * sources.length)]!
    ways.set(square, from - at)
    return from
  }
}

function finer(from: Int32Array, coarse: Size, size: Size, random: Random): Int32Array {
  const { width, open, isSource } = size
  const across = 2 * width
  const known = new Int32Array(coarse.counts.length).fill(-1)
  for (const [index, at] of coarse.open.entries()) known[at] = from[index]!
  const squares = squaresFrom(size, random)
  return open.map((at) => {
    const [x, y] = [at % across, Math.floor(at / across)]
    const source = known[(y >> 1) * width + (x >> 1)]!
    const found = source < 0 ? -1 : (2 * Math.floor(source / width) + (y & 1)) * across + 2 * (source % width) + (x & 1)
    return found >= 0 && isSource[found] ? found : squares(at)
  })
}

/** Each place becomes what the patches around it want it to be; those that fit count most. */
function vote({ width, colours, open, counts }: Size, from: Int32Array, costs: Float32Array): void {
  const across = 2 * width
  const sums = new Float32Array(counts.length * 4)
  const usual = costs.reduce((sum, cost) => sum + cost, 0) / Math.max(1, costs.length) + 1e-6
  for (const [index, at] of open.entries()) {
    const source = from[index]!
    const share = costs[index] ? Math.exp(-costs[index]! / usual) + 1e-3 : 1
    for (let down = -reach; down <= reach; down++)
      for (let right = -reach; right <= reach; right++) {
        const step = down * across + right
        const weight = share / (1 + down * down + right * right) ** 2
        const [to, like] = [(at + step) * 4, (source + step) * 3]
        sums[to]! += colours[like]! * weight
        sums[to + 1]! += colours[like + 1]! * weight
        sums[to + 2]! += colours[like + 2]! * weight
        sums[to + 3]! += weight
      }
  }
  for (const at of open)
    for (let channel = 0; channel < 3; channel++)
      colours[at * 3 + channel] = sums[at * 4 + channel]! / sums[at * 4 + 3]!
}

/** Looks for better patches beside those that the neighbours found, and here and there. */
function search(size: Size, from: Int32Array, costs: Float32Array, random: Random, isFine: boolean): void {
  const { width, height, colours, counts, open, isSource } = size
  const across = 2 * width
  const indexAt = new Int32Array(counts.length).fill(-1)
  for (const [index, at] of open.entries()) indexAt[at] = index
  // Where the coarser sizes have led the search, every second pixel tells enough.
  const step = isFine ? 2 : 1
  const costOf = (at: number, source: number, most: number) => {
    let sum = 0
    for (let down = -reach; down <= reach; down += step) {
      for (let right = -reach; right <= reach; right += step) {
        const to = at + down * across + right
        if (!counts[to]) continue
        const [one, other] = [to * 3, (source + down * across + right) * 3]
        const [red, green, blue] = [
          colours[one]! - colours[other]!,
          colours[one + 1]! - colours[other + 1]!,
          colours[one + 2]! - colours[other + 2]!,
        ]
        // What is seen has to be met.
        sum += (red * red + green * green + blue * blue) * (indexAt[to]! < 0 ? 3 : 1)
      }
      if (sum >= most) return sum
    }
    return sum
  }
  for (let index = 0; index < from.length; index++) costs[index] = costOf(open[index]!, from[index]!, Infinity)
  const least = 16 * 3 * 0.004 ** 2
  for (let round = 0; round < (isFine ? 1 : 2); round++) {
    const way = round % 2 ? -1 : 1
    for (let turn = 0; turn < open.length; turn++) {
      const index = way > 0 ? turn : open.length - 1 - turn
      const at = open[index]!
      // What hangs together stays so, unless something else fits much better: mixed threads are fog.
      const attempt = (source: number, handicap: number) => {
        if (source < 0 || source >= isSource.length || !isSource[source] || source === from[index]) return
        const most = costs[index]! * handicap - (handicap < 1 ? least : 0)
        const cost = costOf(at, source, most)
        if (cost >= most) return
        costs[index] = cost
        from[index] = source
      }
      for (const beside of [way, way * across]) {
        const neighbour = indexAt[at - beside]!
        if (neighbour >= 0) attempt(from[neighbour]! + beside, isFine ? 1.02 : 1)
      }
      for (let far = Math.max(width, height) / 2; far >= 1; far /= 2.5) {
        const [right, down] = [Math.round((random() * 2 - 1) * far), Math.round((random() * 2 - 1) * far)]
        attempt(from[index]! + down * across + right, isFine ? 0.6 : 1)
      }
    }
  }
}
