import { GridFlow } from '@/engine/vision/fill/flow'
import type { Seen } from '@/engine/vision/fill/material'
import { type Offset, offsetsAround, variantsOf } from '@/engine/vision/fill/offsets'
import { softMeans } from '@/engine/vision/trained/colourFit'

/** Seams run between cells of so many pixels each way, which are compared at every second pixel. */
const cell = 4
const samples = 8
/** So many sources are tried, and the most used of them a little aside as well: there lines meet better. */
const [mostSources, mostVaried] = [72, 6]
const [sweeps, finerRounds] = [3, 3]
/** What a source costs where its light is not the painted one, at most so much, … */
const [guideWeight, mostGuided] = [1.2, 0.6]
/** … and the less, the more cells away the photo is: in the middle of a large hole the network only guesses. */
const trusted = 16
/** What was painted itself is the last resort. */
const paintedCost = 1
/** Where a part meets the photo at the edge of the hole a seam shows more than between two parts. */
const edgeWeight = 2
/** What changes over longer ways than this, in pixels, is light and not detail. */
const lightReach = 6

export interface Montage {
  planes: Float32Array[]
  /** By how many places further the photo shows what was put here; 0 where nothing was. */
  sources: Int32Array
  /** How far it is from what was painted, and how much its seams show, both from 0 on. */
  contrary: number
  seams: number
}

/**
 * The hole filled with parts of the photo itself, as large as can be and cut where their seams show least. So frames, windows
 * and planks go on in a straight line. What it painted tells which parts belong where.
 */
export function montage({ colours, known, wanted }: Seen, painted: Float32Array[], side: number): Montage | null {
  const grid = new Grid(known, wanted, side)
  const offsets = offsetsAround({ colours, known, wanted }, side)
  if (!grid.cells.length || !offsets.length) return null
  const light = painted.map((plane) => softMeans(plane, side, side, lightReach))
  const cutting = new Cutting(grid, colours, painted, light)
  const first = offsets.filter((offset) => grid.coverage(offset) > 0.02).slice(0, mostSources)
  if (!first.length) return null
  cutting.cut(first, sweeps)
  for (let round = 0; round < finerRounds; round++) {
    const used = cutting.used()
    const isNew = (one: Offset) => !used.some(({ right, below }) => one.right === right && one.below === below)
    cutting.cut([...used, ...used.slice(0, mostVaried).flatMap(variantsOf).filter(isNew)], 1)
  }
  return cutting.result()
}

/** The cells of the hole, and those at its edge that the photo shows. */
class Grid {
  readonly side: number
  readonly known: Uint8Array
  readonly wide: number
  readonly cells: number[] = []
  readonly rim: number[] = []
  /** How many cells away the photo is. */
  readonly depth: Int32Array

  constructor(known: Uint8Array, wanted: Uint8Array, side: number) {
    this.side = side
    this.known = known
    // With an empty cell all around nobody has to ask where the picture ends.
    this.wide = side / cell + 2
    const isOpen = new Uint8Array(this.wide ** 2)
    const isKnown = new Uint8Array(this.wide ** 2)
    for (let y = 1; y < this.wide - 1; y++)
      for (let x = 1; x < this.wide - 1; x++) {
        const at = y * this.wide + x
        const start = this.start(at)
        isKnown[at] = 1
        for (let down = 0; down < cell; down++)
          for (let across = 0; across < cell; across++) {
            isOpen[at]! |= wanted[start + down * side + across]!
            isKnown[at]! &= known[start + down * side + across]!
          }
        if (isOpen[at]) this.cells.push(at)
      }
    const steps = [1, -1, this.wide, -this.wide]
    const rim = this.cells.flatMap((at) =>
      steps.map((step) => at + step).filter((next) => isKnown[next] && !isOpen[next]),
    )
    this.rim = [...new Set(rim)]
    this.depth = new Int32Array(isKnown)
    let front = [...isKnown.keys()].filter((at) => isKnown[at])
    for (let away = 2; front.length; away++) {
      const next: number[] = []
      for (const at of front)
        for (const step of steps) {
          if (this.depth[at + step] !== 0) continue
          this.depth[at + step] = away
          next.push(at + step)
        }
      front = next
    }
  }

  /** The first pixel of a cell. */
  start(at: number): number {
    return (Math.floor(at / this.wide) - 1) * cell * this.side + ((at % this.wide) - 1) * cell
  }

  /** Whether the photo shows all of a cell so far away. */
  lands({ right, below }: Offset, at: number): boolean {
    const [x, y] = [((at % this.wide) - 1) * cell + right, (Math.floor(at / this.wide) - 1) * cell + below]
    if (x < 0 || y < 0 || x + cell > this.side || y + cell > this.side) return false
    const from = y * this.side + x
    const [across, down] = [cell - 1, (cell - 1) * this.side]
    return !!(
      this.known[from]! &
      this.known[from + across]! &
      this.known[from + down]! &
      this.known[from + across + down]!
    )
  }

  coverage(offset: Offset): number {
    let count = 0
    for (let index = 0; index < this.cells.length; index += 5) if (this.lands(offset, this.cells[index]!)) count += 5
    return count / this.cells.length
  }
}

/** Which source each cell of the hole takes. Source 0 is what was painted, and at the rim the photo itself. */
class Cutting {
  readonly #grid: Grid
  readonly #colours: Float32Array[]
  readonly #painted: Float32Array[]
  readonly #light: Float32Array[]
  readonly #flow: GridFlow
  /** The number of each cell among all, by its place in the grid; -1 elsewhere. */
  readonly #index: Int32Array
  readonly #all: number[]
  #offsets: Offset[] = []
  #chosen: Int16Array
  /** Of each cell what all sources show, and what they cost there. */
  #shown = new Uint8Array(0)
  #costs = new Float32Array(0)
  #guides = new Float32Array(0)

  constructor(grid: Grid, colours: Float32Array[], painted: Float32Array[], light: Float32Array[]) {
    this.#grid = grid
    this.#colours = colours
    this.#painted = painted
    this.#light = light
    this.#flow = new GridFlow(grid.wide, grid.wide ** 2)
    this.#all = [...grid.cells, ...grid.rim]
    this.#index = new Int32Array(grid.wide ** 2).fill(-1)
    for (const [number, at] of this.#all.entries()) this.#index[at] = number
    this.#chosen = new Int16Array(this.#all.length)
  }

  /** The sources that are used, the most used first. */
  used(): Offset[] {
    const counts = new Int32Array(this.#offsets.length + 1)
    for (let number = 0; number < this.#grid.cells.length; number++) counts[this.#chosen[number]!]!++
    return this.#offsets
      .map((offset, index) => ({ offset, count: counts[index + 1]! }))
      .filter(({ count }) => count > 0)
      .sort((one, other) => other.count - one.count)
      .map(({ offset }) => offset)
  }

  cut(offsets: Offset[], sweeps: number): void {
    const { cells, wide } = this.#grid
    const before = this.#offsets
    this.#chosen = this.#chosen.map((label) => (label ? offsets.indexOf(before[label - 1]!) + 1 : 0))
    this.#offsets = offsets
    this.#look()
    const count = offsets.length + 1
    for (let sweep = 0; sweep < sweeps; sweep++) {
      let changed = 0
      for (let label = 0; label < count; label++) {
        this.#flow.clear()
        for (let number = 0; number < cells.length; number++) {
          const at = cells[number]!
          const own = this.#chosen[number]!
          this.#flow.addEnd(at, this.#costs[number * count + label]! - this.#costs[number * count + own]!)
          for (const way of [0, 2] as const) {
            const step = way ? wide : 1
            const other = this.#index[at + step]!
            if (other < 0 || other >= cells.length) continue
            const next = this.#chosen[other]!
            const stay = own === next ? 0 : this.#seam(number, other, own, next)
            const take = own === label ? 0 : this.#seam(number, other, own, label)
            const leave = own === next ? take : this.#seam(number, other, label, next)
            this.#flow.addEnd(at, leave - stay)
            this.#flow.addEnd(at + step, -leave)
            this.#flow.addEdge(at, way, Math.max(0, take + leave - stay))
          }
        }
        const stays = this.#flow.cut(cells)
        for (let number = 0; number < cells.length; number++) {
          if (this.#chosen[number] === label || stays(cells[number]!)) continue
          this.#chosen[number] = label
          changed++
        }
      }
      if (changed < cells.length * 0.01) break
    }
  }

  #look(): void {
    const { cells, side } = this.#grid
    const count = this.#offsets.length + 1
    this.#shown = new Uint8Array(this.#all.length * count * samples * 3)
    this.#costs = new Float32Array(cells.length * count)
    this.#guides = new Float32Array(cells.length * count)
    const places = Array.from({ length: samples }, (_, sample) => {
      const row = sample >> 1
      return row * side + (sample & 1) * 2 + (row & 1)
    })
    for (const [number, at] of this.#all.entries()) {
      const start = this.#grid.start(at)
      const isOpen = number < cells.length
      const trust = Math.exp(-((this.#grid.depth[at]! / trusted) ** 2))
      for (let label = 0; label < count; label++) {
        const offset = this.#offsets[label - 1]
        const key = number * count + label
        if (offset && !this.#grid.lands(offset, at)) {
          // Nothing: as unlike everything as can be.
          if (isOpen) this.#costs[key] = 1e4
          continue
        }
        const from = offset ? start + offset.below * side + offset.right : start
        const planes = offset || !isOpen ? this.#colours : this.#painted
        let to = key * samples * 3
        for (const place of places) for (const plane of planes) this.#shown[to++] = plane[from + place]! * 254 + 1.5
        if (!isOpen) continue
        if (!offset) {
          this.#costs[key] = paintedCost
          continue
        }
        let away = 0
        for (const plane of this.#light)
          for (let index = 0; index < samples; index += 3)
            away += Math.abs(plane[from + places[index]!]! - plane[start + places[index]!]!) / 3
        this.#guides[key] = guideWeight * Math.min(mostGuided, away) * trust
        this.#costs[key] = this.#guides[key]!
      }
    }
    // At its edge the hole has to meet the photo.
    for (const [number, at] of cells.entries())
      for (const step of [1, -1, this.#grid.wide, -this.#grid.wide]) {
        const next = this.#index[at + step]!
        if (next < cells.length) continue
        for (let label = 0; label < count; label++)
          this.#costs[number * count + label]! += edgeWeight * this.#difference(next, label, 0)
      }
  }

  /** How much a seam shows between two cells that take other sources. */
  #seam(one: number, other: number, first: number, second: number): number {
    return this.#difference(one, first, second) + this.#difference(other, first, second)
  }

  #difference(number: number, first: number, second: number): number {
    if (first === second) return 0
    const start = number * (this.#offsets.length + 1)
    const [a, b] = [(start + first) * samples * 3, (start + second) * samples * 3]
    const shown = this.#shown
    if (!shown[a] || !shown[b]) return 1
    let sum = 0
    for (let index = 0; index < samples * 3; index++) sum += Math.abs(shown[a + index]! - shown[b + index]!)
    return sum / (samples * 255)
  }

  result(): Montage {
    const { cells, known, side } = this.#grid
    const count = this.#offsets.length + 1
    const planes = this.#painted.map((plane) => plane.slice())
    const sources = new Int32Array(known.length)
    let contrary = 0
    for (const [number, at] of cells.entries()) {
      const label = this.#chosen[number]!
      const offset = this.#offsets[label - 1]
      contrary += this.#guides[number * count + label]! / cells.length
      if (!offset) continue
      const step = offset.below * side + offset.right
      for (let down = 0; down < cell; down++)
        for (let across = 0; across < cell; across++) {
          const place = this.#grid.start(at) + down * side + across
          if (known[place] || !known[place + step]) continue
          sources[place] = step
          for (const [channel, plane] of planes.entries()) plane[place] = this.#colours[channel]![place + step]!
        }
    }
    let seams = 0
    for (let number = 0; number < cells.length; number++) {
      const label = this.#chosen[number]!
      seams += (this.#costs[number * count + label]! - this.#guides[number * count + label]!) / cells.length
      for (const step of [1, this.#grid.wide]) {
        const other = this.#index[cells[number]! + step]!
        if (other >= 0 && other < cells.length && this.#chosen[other] !== label)
          seams += this.#seam(number, other, label, this.#chosen[other]!) / cells.length
      }
    }
    return { planes, sources, contrary, seams }
  }
}
