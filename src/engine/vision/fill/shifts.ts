import { thingsAlone } from '@/engine/vision/fill/alone'
import type { Scene } from '@/engine/vision/fill/material'
import { type Offset, offsetsIn } from '@/engine/vision/fill/offsets'
import { leastCut, ways } from '@/engine/vision/fill/parted'
import { evenedOut } from '@/engine/vision/fill/seams'
import { softMeans } from '@/engine/vision/trained/colourFit'
import { boxOf } from '@/engine/vision/trained/pieces'
import { clamp, sumOf } from '@/platform/numbers'

/** In the smallest copy the hole has at most so many pixels. */
const mostOpen = 16_000
const mostOffsets = 80
/** So many further ones lead out of the hole, in steps of such a share of the longer side. */
const [mostOut, outSteps] = [24, 16]
/** So often each way of filling is weighed against all others. */
const sweeps = 2
/** Costs are whole numbers, of so many steps for each step in colour. */
const steps = 8
const impossible = 1 << 20
/** What lies outside of the photo, or under somebody, is as unlike as this. */
const unknown = 150
/** Steps far below this are evened out in the end. */
const slight = 16
/** Beside colours their change counts, so much. */
const change = 1.5
/** What meets the photo counts so much. */
const border = 3
/** A painting goes on beside the photo with steps in colour of less than this. */
const smooth = 45
/** Pieces may differ from what is painted there by so many steps in colour, and cost more from far above: the sky is no road. */
const [freely, heightCost] = [12, 160]
/** The more of a guess a painting is, the less it counts: to differ from it costs less, and to show it more. */
const [unlikePainted, onlyPainted] = [
  (doubt: number) => clamp(0.16 / doubt - 0.1, 0.02, 1),
  (doubt: number) => clamp(45 * doubt ** 2, 8, 70),
]
/** On ground rougher than this, such as a lawn, a painting looks dull; what is far rougher is an edge. */
const [calm, dull, mostRough] = [7, 4, 12]
/** Nobody wants a second lamp: a piece may cost so much more than the painting of an empty wall. */
const secondLamp = 5
/** From such a share on a thing is there a second time. */
const leastSecond = 0.15
/** So often pixels follow their neighbours in each finer copy, and of a seam so many places tell how a piece fits. */
const [follows, seamPlaces] = [4, 400]

/** Where two pieces differ by more than this a thing was cut. Among rocks and leaves nobody sees it. */
const cut = 100

interface Shifted {
  colours: Float32Array
  /** How long the cuts are that show, in shares of the hole's size: a trunk ends in the air. */
  severed: number
  /** 1 where two pieces meet. */
  seams: Uint8Array
}

/** Red, green, blue, and how light changes to the right and down. */
const parts = 5

/**
 * The hole filled with large pieces of the photo itself, moved as the photo repeats itself, and cut where they meet unseen. The
 * scene has a painting in its hole: it tells what belongs where, and stays where no piece of the photo fits. `doubt` says how
 * much of a guess that is: from 0 on, and 1 is one.
 */
export async function shifted(scene: Scene, doubt: number, breathe: () => Promise<void>): Promise<Shifted> {
  const levels = [scene]
  while (sumOf(levels.at(-1)!.wanted) > mostOpen) levels.push(halved(levels.at(-1)!))
  const coarsest = levels.pop()!
  let offsets = offsetsFor(coarsest)
  let chosen = await chosenIn(coarsest, offsets, doubt, breathe)
  const known = withoutSeconds(coarsest, offsets, chosen.pieces)
  if (known) chosen = await chosenIn({ ...coarsest, known }, offsets, doubt, breathe)
  let { pieces } = chosen
  let before = coarsest
  for (const level of levels.reverse()) {
    await breathe()
    ;({ pieces, offsets } = finer(level, before, pieces, offsets))
    before = level
  }
  const seams = pieces.map((piece, at) => {
    const isSeam = (next: number) => pieces[next]! >= 0 && pieces[next] !== piece
    return piece >= 0 && (isSeam(at + 1) || isSeam(at + scene.width)) ? 1 : 0
  })
  return { colours: evenedOut(scene, pieces, offsets), severed: chosen.severed, seams: Uint8Array.from(seams) }
}

/** What may be copied from, when some of what was copied stands alone in the photo: nobody wants a second street lamp. */
function withoutSeconds(scene: Scene, offsets: Offset[], pieces: Int16Array): Uint8Array | null {
  const { width, height, wanted } = scene
  const { from } = looksOf(scene)
  const copied = new Uint8Array(wanted.length)
  for (let at = 0; at < wanted.length; at++) {
    const source = wanted[at] ? from(at, offsets[pieces[at]!]!) : -1
    if (source >= 0) copied[source] = 1
  }
  const twice = thingsAlone(scene).filter((thing) => sumOf(thing.map((at) => copied[at]!)) > leastSecond * thing.length)
  if (!twice.length) return null
  const things = new Float32Array(wanted.length)
  for (const at of twice.flat()) things[at] = 1
  // With its soft edge.
  const around = softMeans(things, width, height, 1)
  return scene.known.map((value, at) => (around[at]! > 0 ? 0 : value))
}

/** In half the size; what is known there is known wholly. */
function halved({ width, height, colours, known, wanted, once }: Scene): Scene {
  const [columns, rows] = [width >> 1, height >> 1]
  const size = columns * rows
  const small = {
    width: columns,
    height: rows,
    colours: new Float32Array(size * 3),
    known: new Uint8Array(size),
    wanted: new Uint8Array(size),
    once: once && new Uint8Array(size),
  }
  for (let y = 0, at = 0; y < rows; y++)
    for (let x = 0; x < columns; x++, at++) {
      const from = 2 * y * width + 2 * x
      const four = [from, from + 1, from + width, from + width + 1]
      small.known[at] = four.every((one) => known[one]) ? 1 : 0
      small.wanted[at] = four.some((one) => wanted[one]) ? 1 : 0
      if (once) small.once![at] = once[from]!
      for (let channel = 0; channel < 3; channel++)
        small.colours[at * 3 + channel] = four.reduce((sum, one) => sum + colours[one * 3 + channel]!, 0) / 4
    }
  return small
}

/** Nothing is moved, the ways in which the photo repeats itself, and those that lead to it from everywhere in the hole. */
const offsetsFor = (scene: Scene): Offset[] => [
  [0, 0],
  ...offsetsIn(scene, mostOffsets),
  ...upright(scene),
  ...outOf(scene),
]

/** Poles and trunks go on upright: from both ends to the middle of the hole, or all through it. */
function upright({ width, height, wanted }: Scene): Offset[] {
  const open = Array.from(wanted.keys()).filter((at) => wanted[at])
  if (!open.length) return []
  const ways = [0.55, 1.05].map((share) => Math.ceil(share * boxOf(open, width).height) + 2)
  return ways.flatMap((down): Offset[] =>
    down < height
      ? [
          [0, down],
          [0, -down],
        ]
      : [],
  )
}

/** Each of these leads from the most places out of the hole that the others before it left with the fewest ways out. */
function outOf({ width, height, known, wanted }: Scene): Offset[] {
  const step = Math.max(1, Math.round(Math.max(width, height) / outSteps))
  const open: { x: number; y: number; ways: number }[] = []
  for (let y = step >> 1; y < height; y += step)
    for (let x = step >> 1; x < width; x += step) if (wanted[y * width + x]) open.push({ x, y, ways: 0 })
  const leads = ({ x, y }: { x: number; y: number }, [right, down]: Offset) => {
    const [column, row] = [x + right, y + down]
    return column >= 0 && row >= 0 && column < width && row < height && known[row * width + column] === 1
  }
  const all: Offset[] = []
  for (let down = -outSteps; down <= outSteps; down++)
    for (let right = -outSteps; right <= outSteps; right++) if (right || down) all.push([right * step, down * step])
  return Array.from({ length: mostOut }, () => {
    const worthOf = (offset: Offset) => {
      // From the same height things look as large as here.
      const level = 1 - Math.abs(offset[1]) / height / 2
      return level * sumOf(open.map((place) => (leads(place, offset) ? 0.25 ** place.ways : 0)))
    }
    const best = all.map((offset) => ({ offset, worth: worthOf(offset) })).reduce((a, b) => (b.worth > a.worth ? b : a))
    for (const place of open) if (leads(place, best.offset)) place.ways++
    return best.offset
  })
}

/** Tells where a pixel's colours come from when it follows an offset, and how unlike two places look. */
function looksOf({ width, height, colours, known, wanted, once }: Scene) {
  const looks = new Float32Array(known.length * parts)
  const light = (at: number) => (colours[at * 3]! + 2 * colours[at * 3 + 1]! + colours[at * 3 + 2]!) / 4
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      for (let c = 0; c < 3; c++) looks[at * parts + c] = colours[at * 3 + c]!
      const [right, below] = [x + 1 < width ? at + 1 : at, y + 1 < height ? at + width : at]
      const isSeen = (place: number) => known[place] || wanted[place]
      if (isSeen(right)) looks[at * parts + 3] = change * (light(right) - light(at))
      if (isSeen(below)) looks[at * parts + 4] = change * (light(below) - light(at))
    }
  return {
    from: (at: number, [right, down]: Offset): number => {
      if (!right && !down) return known[at] || wanted[at] ? at : -1
      const [x, y] = [(at % width) + right, Math.floor(at / width) + down]
      const source = y * width + x
      return x >= 0 && y >= 0 && x < width && y < height && known[source] && !once?.[source] ? source : -1
    },
    apart: (one: number, other: number): number => {
      if (one === other) return 0
      if (one < 0 || other < 0) return unknown
      let sum = 0
      for (let part = 0; part < parts; part++) {
        const differs = Math.abs(looks[one * parts + part]! - looks[other * parts + part]!)
        sum += (differs * differs) / (differs + slight)
      }
      return sum
    },
  }
}

/** Right, left, below and above; -1 outside of the picture. */
function placesBeside(at: number, width: number, height: number): number[] {
  const [x, y] = [at % width, Math.floor(at / width)]
  return [x + 1 < width ? at + 1 : -1, x ? at - 1 : -1, y + 1 < height ? at + width : -1, y ? at - width : -1]
}

/** How much light changes from pixel to pixel in the photo around each place. */
function roughnessAround({ width, height, colours, known }: Scene): Float32Array {
  const steps = new Float32Array(known.length)
  const seen = new Float32Array(known.length)
  for (let at = 0; at + width < known.length; at++) {
    if (!known[at] || !known[at + 1] || !known[at + width]) continue
    seen[at] = 1
    const [here, right, below] = [at, at + 1, at + width].map((place) => colours[place * 3 + 1]!) as [
      number,
      number,
      number,
    ]
    steps[at] = Math.min(Math.abs(right - here) + Math.abs(below - here), mostRough)
  }
  const reach = Math.ceil(Math.max(width, height) / 6)
  const [sum, count] = [steps, seen].map((plane) => softMeans(plane, width, height, reach))
  return sum!.map((value, at) => value / (count![at]! + 1e-3))
}

/** For each pixel of the hole the index of its offset, else -1. */
async function chosenIn(
  scene: Scene,
  offsets: Offset[],
  doubt: number,
  breathe: () => Promise<void>,
): Promise<{ pieces: Int16Array; severed: number }> {
  const { width, height, wanted, known, colours } = scene
  const { from, apart } = looksOf(scene)
  const open = Array.from(wanted.keys()).filter((at) => wanted[at])
  const nodeAt = new Int32Array(known.length).fill(-1)
  for (const [node, at] of open.entries()) nodeAt[at] = node
  const beside = open.map((at) => placesBeside(at, width, height))
  const neighbours = Int32Array.from(beside.flat(), (at) => (at < 0 ? -1 : nodeAt[at]!))
  const soft = [0, 1, 2].map((c) => {
    const plane = Float32Array.from(known, (_, at) => colours[at * 3 + c]!)
    return softMeans(plane, width, height, 2)
  })
  const rough = roughnessAround(scene)
  const sources = offsets.map((offset) => Int32Array.from(open, (at) => from(at, offset)))
  const unlike = unlikePainted(doubt)
  const ownCosts = offsets.map((offset, piece) =>
    Int32Array.from(open, (at, node) => {
      const source = sources[piece]![node]!
      if (source < 0) return impossible
      const painted = onlyPainted(doubt) + dull * Math.max(0, rough[at]! - calm)
      let cost = source === at ? painted : heightCost * (offset[1] / height) ** 2
      for (const place of beside[node]!)
        if (place >= 0 && known[place])
          cost += border * (source === at ? Math.max(0, apart(place, at) - smooth) : apart(place, from(place, offset)))
      const differs = sumOf(soft.map((plane) => Math.max(0, Math.abs(plane[source]! - plane[at]!) - freely)))
      if (source !== at) cost += Math.min(unlike * differs, painted + secondLamp)
      return Math.round(cost * steps)
    }),
  )
  /** What it costs when two neighbours come from different pieces. */
  const between = (one: number, other: number, piece: number, next: number) => {
    if (piece === next) return 0
    const [here, there] = [sources[piece]!, sources[next]!]
    return Math.round(steps * (apart(here[one]!, there[one]!) + apart(here[other]!, there[other]!)))
  }
  const pieces = new Int16Array(open.length)
  for (let sweep = 0; sweep < sweeps; sweep++)
    for (let piece = 1 - Math.min(1, sweep); piece < offsets.length; piece++) {
      // What nobody chose at first nobody will choose.
      if (sweep && !pieces.includes(piece)) continue
      await breathe()
      const ties = new Int32Array(neighbours.length)
      const pulls = Int32Array.from(pieces, (before, node) => ownCosts[piece]![node]! - ownCosts[before]![node]!)
      for (let node = 0; node < open.length; node++)
        for (const way of [0, 2]) {
          const other = neighbours[node * ways + way]!
          const [mine, theirs] = [pieces[node]!, pieces[other]!]
          if (other < 0 || (mine === piece && theirs === piece)) continue
          const stays = between(node, other, mine, theirs)
          const [onlyThere, onlyHere] = [between(node, other, mine, piece), between(node, other, piece, theirs)]
          pulls[node]! += onlyHere - stays
          pulls[other]! -= onlyHere
          ties[node * ways + way] = Math.max(0, onlyThere + onlyHere - stays)
        }
      const isBetter = leastCut(neighbours, ties, pulls)
      for (let node = 0; node < open.length; node++) if (isBetter[node]) pieces[node] = piece
    }
  const all = new Int16Array(known.length).fill(-1)
  for (const [node, at] of open.entries()) all[at] = pieces[node]!
  let cuts = 0
  for (let node = 0; node < open.length; node++)
    for (const way of [0, 2]) {
      const other = neighbours[node * ways + way]!
      if (other < 0 || pieces[node] === pieces[other] || rough[open[node]!]! > calm) continue
      const [here, there] = [sources[pieces[node]!]!, sources[pieces[other]!]!]
      if (Math.min(apart(here[node]!, there[node]!), apart(here[other]!, there[other]!)) > cut) cuts++
    }
  return { pieces: all, severed: cuts / Math.sqrt(open.length + 1) }
}

/** The same in twice the size: each piece is laid anew, and each pixel may follow its neighbours. */
function finer(scene: Scene, { width: columns, height: rows }: Scene, coarse: Int16Array, coarseOffsets: Offset[]) {
  const { width, height, known, wanted } = scene
  const { from, apart } = looksOf(scene)
  const pieces = new Int16Array(known.length).fill(-1)
  const open: number[] = []
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (!wanted[at]) continue
      open.push(at)
      pieces[at] = coarse[Math.min(rows - 1, y >> 1) * columns + Math.min(columns - 1, x >> 1)]!
    }
  const offsets = coarseOffsets.map(([right, down]): Offset => [right * 2, down * 2])
  /** What the borders of a pixel cost when it follows an offset. */
  const costOf = (at: number, piece: number, offset = offsets[piece]!) => {
    const source = from(at, offset)
    if (source < 0) return impossible
    let sum = 0
    for (const place of placesBeside(at, width, height)) {
      if (place < 0) continue
      if (known[place]) sum += border * apart(place, from(place, offset))
      else if (pieces[place]! >= 0 && pieces[place] !== piece) {
        const other = offsets[pieces[place]!]!
        sum += apart(source, from(at, other)) + apart(from(place, offset), from(place, other))
      }
    }
    return sum
  }
  // Most pixels lie within a piece, and need no closer look.
  const isAtSeam = (at: number) => {
    const own = pieces[at]
    return pieces[at + 1] !== own || pieces[at - 1] !== own || pieces[at + width] !== own || pieces[at - width] !== own
  }
  const seams: number[][] = offsets.map(() => [])
  for (const at of open) if (isAtSeam(at)) seams[pieces[at]!]!.push(at)
  for (const [piece, seam] of seams.entries()) {
    const [right, down] = offsets[piece]!
    if (!seam.length || (!right && !down)) continue
    const every = Math.max(1, Math.floor(seam.length / seamPlaces))
    const some = seam.filter((_, index) => index % every === 0)
    let least = Infinity
    for (const y of [0, -1, 1])
      for (const x of [0, -1, 1]) {
        const offset: Offset = [right + x, down + y]
        const cost = some.reduce((sum, at) => sum + Math.min(4 * unknown, costOf(at, piece, offset)), 0)
        if (cost < least) [offsets[piece], least] = [offset, cost]
      }
  }
  for (let round = 0; round < follows; round++)
    for (const at of open) {
      if (!isAtSeam(at)) continue
      const own = pieces[at]!
      const others = new Set<number>()
      for (const place of placesBeside(at, width, height))
        if (place >= 0 && pieces[place]! >= 0 && pieces[place] !== own) others.add(pieces[place]!)
      let least = others.size ? costOf(at, own) : 0
      for (const piece of others) {
        const cost = costOf(at, piece)
        if (cost < least) [pieces[at], least] = [piece, cost]
      }
    }
  return { pieces, offsets }
}
