import { between, goneOn, meansOn, surfacesOn } from '@/engine/vision/fill/cells'
import type { Scene } from '@/engine/vision/fill/material'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { smoothStep, sumOf } from '@/platform/numbers'

/** So many cells lie side by side in what is seen. */
const cellsAcross = 128
/** What meets a hole lies within so many cells of it, and its ground is known from within so many. */
const [meeting, farthest] = [4, 9]
/** What belongs to one ground differs from the middle of it, and then from what is usual around, by less than this. */
const [fromMiddle, fromUsual] = [48, [24, 12, 8]] as const
/** On rough ground so many times more than half of its cells do; so rough is no plain ground. */
const [ofRough, mostRough] = [3.5, 20]
/** Smoother ground, such as a table, goes on under large things as well: nothing of a lawn or a coat would be left. */
const [smoothGrain, smoothLight] = [3, 6]
/** What stands beside a hole has its middle so far from that of the hole, in shares of the way to its border. */
const aside = 0.4
/** What has so much more grain than usual is a thing. */
const [outstanding, fine] = [2.5, 3]
/** No grain is copied from cells with so much more of it: the edge of a plate would come along. */
const mostGrain = 1.8
/** Of the cells around a hole so few may be something else where all of it is ground, and so many where most of it is. */
const [hardlyAny, some] = [0.025, 0.35]
/** Where all around is ground, colours that are off by so much are still meant as ground; close to something else hardly any. */
const stained = 60
/** Cells around a hole, in shares of its own size to one side: fewer tell nothing. */
const leastSeen = 4
/** The ground spreads so often from around the hole, each time by less than `farthest`. */
const spreading = 4
/** Light that changes over fewer cells is copied with the grain: on ground with so much of it, such as a lawn, and on any other. */
const [grainy, onGrainy, onSmooth] = [8, 3, 1]

/** A view in cells: what is known of each, and whether some of it is to be filled. */
interface Read {
  across: number
  down: number
  cellAt: (x: number, y: number) => number
  means: Float32Array[]
  grain: Float32Array
  isWhole: Float32Array
  hole: Float32Array
}

interface Ground {
  /** 1 for each cell that shows it. */
  cells: Float32Array
  /** How much of what is around the hole is something else. */
  others: number
  grain: number
}

interface PlainGround {
  /** The view with its hole filled by the ground alone. */
  colours: Float32Array
  /** Nothing but the ground meets the hole. */
  isAll: boolean
  /** Another filling of the view, with the ground where that one means it. */
  under: (made: Float32Array) => Float32Array
}

/**
 * The even ground that a hole lies on, such as a wall, sand or a lawn: its light goes on from border to border, and the grain
 * comes from beside the hole. Null where too much else meets it: on a smooth ground, or with `amongThings`, some of it may.
 */
export function plainGround(scene: Scene, amongThings: boolean): PlainGround | null {
  const read = readIn(scene)
  const ground = groundIn(read, amongThings)
  if (!ground) return null
  const colours = goingOn(scene, read, ground)
  return { colours, isAll: ground.others <= hardlyAny, under: (made) => mixed(scene, read, ground, colours, made) }
}

function readIn({ width, height, colours, known, wanted }: Scene): Read {
  const longer = Math.max(width, height)
  const scale = Math.min(cellsAcross, longer / 2) / longer
  const [across, down] = [width, height].map((side) => Math.max(1, Math.round(side * scale))) as [number, number]
  const columns = Uint16Array.from({ length: width }, (_, x) => Math.floor((x * across) / width))
  const rows = Uint16Array.from({ length: height }, (_, y) => Math.floor((y * down) / height) * across)
  const plane = () => new Float32Array(across * down)
  const [all, seen, hole, squares, means] = [plane(), plane(), plane(), plane(), [plane(), plane(), plane()]]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      const cell = rows[y]! + columns[x]!
      all[cell]!++
      if (wanted[at]) hole[cell] = 1
      if (!known[at]) continue
      seen[cell]!++
      squares[cell]! += colours[at * 3 + 1]! ** 2
      for (let c = 0; c < 3; c++) means[c]![cell]! += colours[at * 3 + c]!
    }
  const isWhole = all.map((count, cell) => (seen[cell] === count ? 1 : 0))
  for (const sums of means) for (let cell = 0; cell < sums.length; cell++) sums[cell]! /= Math.max(1, seen[cell]!)
  const grain = squares.map((sum, cell) =>
    Math.sqrt(Math.max(0, sum / Math.max(1, seen[cell]!) - means[1]![cell]! ** 2)),
  )
  return { across, down, cellAt: (x, y) => rows[y]! + columns[x]!, means, grain, isWhole, hole }
}

function groundIn({ across, down, means, grain, isWhole, hole }: Read, amongThings: boolean): Ground | null {
  const [near, wide] = [windowMeans(hole, across, down, meeting), windowMeans(hole, across, down, farthest)]
  const ring = Array.from(hole.keys()).filter((cell) => isWhole[cell] && near[cell])
  // Between people who are hidden hardly any ground is seen.
  if (ring.length < leastSeen * Math.sqrt(sumOf(hole))) return null
  const middleOf = (plane: Float32Array) => Float32Array.from(ring, (cell) => plane[cell]!).sort()[ring.length >> 1]!
  const usualGrain = middleOf(grain)
  const isEven = (cell: number) => isWhole[cell] && grain[cell]! < outstanding * usualGrain + fine
  const awayFrom = (usual: (c: number) => number, cell: number) =>
    Math.max(...means.map((plane, c) => Math.abs(plane[cell]! - usual(c))))
  const middles = means.map(middleOf)
  let cells = hole.map((_, cell) =>
    wide[cell] && isEven(cell) && awayFrom((c) => middles[c]!, cell) < fromMiddle ? 1 : 0,
  )
  let rough = 0
  for (const most of fromUsual) {
    const usual = surfacesOn(means, cells, across)
    const away = hole.map((_, cell) => awayFrom((c) => usual[c]![cell]!, cell))
    rough = middleOf(away)
    cells = away.map((value, cell) => (wide[cell] && isEven(cell) && value < Math.max(most, ofRough * rough) ? 1 : 0))
  }
  const others = sumOf(ring.map((cell) => 1 - cells[cell]!)) / ring.length
  const isSmooth = usualGrain < smoothGrain && rough < smoothLight
  const strange = ring.filter((cell) => !cells[cell])
  const mostOthers = amongThings || (isSmooth && isAside(strange, ring, across)) ? some : hardlyAny
  if (rough > mostRough || others > mostOthers) return null
  // The same ground further away has more grain to give.
  for (let round = 0; round < spreading; round++) {
    const share = windowMeans(cells, across, down, farthest)
    const usual = means.map((plane) => meansOn(plane, cells, across, down, farthest))
    const most = Math.max(fromUsual[0], ofRough * rough)
    cells = cells.map((value, cell) =>
      value || (share[cell]! > 0.1 && isEven(cell) && awayFrom((c) => usual[c]![cell]!, cell) < most) ? 1 : 0,
    )
  }
  return { cells, others, grain: usualGrain }
}

/** Whether some of what is around a hole lies on one side of it: what meets it on both, such as a horizon, goes through. */
function isAside(some: readonly number[], ring: readonly number[], across: number): boolean {
  const middleOf = (cells: readonly number[]) => ({
    x: sumOf(cells.map((cell) => cell % across)) / cells.length,
    y: sumOf(cells.map((cell) => Math.floor(cell / across))) / cells.length,
  })
  const middle = middleOf(ring)
  const awayFrom = ({ x, y }: { x: number; y: number }) => Math.hypot(x - middle.x, y - middle.y)
  const radius = sumOf(ring.map((cell) => awayFrom(middleOf([cell])))) / ring.length
  return some.length > 0 && awayFrom(middleOf(some)) > aside * radius
}

function goingOn({ width, height, colours, wanted }: Scene, read: Read, { cells, grain }: Ground): Float32Array {
  const { across, down, means, hole, cellAt } = read
  const calm = grain > grainy ? onGrainy : onSmooth
  const lightAt = means.map((plane) =>
    between(goneOn(meansOn(plane, cells, across, down, calm), cells, across, down), across, down, width, height),
  )
  const even = cells.map((value, cell) => (read.grain[cell]! < mostGrain * grain + 0.5 ? value : 0))
  const sources = sourcesOf(hole, even, across, down)
  const result = colours.slice()
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (!wanted[at]) continue
      const cell = cellAt(x, y)
      const source = sources[cell]!
      for (let c = 0; c < 3; c++) result[at * 3 + c] = lightAt[c]!(x, y)
      if (source < 0) continue
      const [right, below] = [
        (source % across) - (cell % across),
        Math.floor(source / across) - Math.floor(cell / across),
      ]
      const column = Math.max(0, Math.min(width - 1, x + Math.round((right * width) / across)))
      const row = Math.max(0, Math.min(height - 1, y + Math.round((below * height) / down)))
      for (let c = 0; c < 3; c++)
        result[at * 3 + c]! += colours[(row * width + column) * 3 + c]! - lightAt[c]!(column, row)
    }
  return result
}

/** Stains on the ground become ground; what differs more, close to where something else meets the hole, stays. */
function mixed(
  { width, height, wanted }: Scene,
  { across, down, cellAt, isWhole }: Read,
  { cells }: Ground,
  ground: Float32Array,
  made: Float32Array,
): Float32Array {
  const sums = [0, 1, 2].map(() => new Float32Array(cells.length))
  const counts = new Float32Array(cells.length)
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (!wanted[at]) continue
      const cell = cellAt(x, y)
      counts[cell]!++
      for (let c = 0; c < 3; c++) sums[c]![cell]! += made[at * 3 + c]! - ground[at * 3 + c]!
    }
  const shares = goneOn(cells, isWhole, across, down).map((among, cell) => {
    if (!counts[cell]) return among
    const away = Math.max(...sums.map((sum) => Math.abs(sum[cell]! / counts[cell]!)))
    return smoothStep(away, 1 + 1.3 * stained * among, 0.7 * stained * among)
  })
  const shareAt = between(windowMeans(shares, across, down, 1), across, down, width, height)
  const result = made.slice()
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (!wanted[at]) continue
      const share = shareAt(x, y)
      for (let c = at * 3; c < at * 3 + 3; c++) result[c]! += (ground[c]! - made[c]!) * share
    }
  return result
}

/** For each cell of a hole one on the ground whose grain it gets, or -1: in pieces as large as the ground beside it allows. */
function sourcesOf(hole: Float32Array, ground: Float32Array, across: number, down: number): Int32Array {
  const from = new Int32Array(hole.length).fill(-1)
  let open = Array.from(hole.keys()).filter((cell) => hole[cell])
  while (open.length) {
    let [most, best] = [0, [0, 0] as [number, number]]
    for (let below = 1 - down; below < down; below += 2)
      for (let right = 1 - across; right < across; right += 2) {
        let covered = 0
        for (const cell of open) {
          const [x, y] = [(cell % across) + right, Math.floor(cell / across) + below]
          if (x >= 0 && y >= 0 && x < across && y < down) covered += ground[y * across + x]!
        }
        if (covered > most) [most, best] = [covered, [right, below]]
      }
    if (!most) break
    const [right, below] = best
    open = open.filter((cell) => {
      const [x, y] = [(cell % across) + right, Math.floor(cell / across) + below]
      if (x < 0 || y < 0 || x >= across || y >= down || !ground[y * across + x]) return true
      from[cell] = y * across + x
      return false
    })
  }
  return from
}
