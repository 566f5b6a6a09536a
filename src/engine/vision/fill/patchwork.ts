import { randomIntegers } from '@/engine/vision/randomIntegers'
import { softMeans } from '@/engine/vision/trained/colourFit'
import { clamp, sumOf } from '@/platform/numbers'

/** A part of a picture, its colours red, green and blue after each other, from 0 to 255. */
export interface Scene {
  width: number
  height: number
  colours: Float32Array
  /** 1 where the photo may be copied from. */
  known: Uint8Array
  /** 1 where something has to be found. */
  wanted: Uint8Array
}

/** What the hole could show, as far as shapes and light go: colours in the size that is asked for. */
export type Idea = (width: number, height: number) => Float32Array

/** Patches reach so far to each side. */
const half = 3
const across = 2 * half + 1
const full = across ** 2
/** In the smallest copy the hole is at most so thick, in pixels. */
const mostThick = 72
/** So many times patches are looked for there, and so many times fewer in each finer copy. Where the hole is larger than this, none are. */
const [firstRounds, mostRounds, fewer, mostWanted] = [4, 10, 3, 90_000]
/** Another idea has to be so much better than the one before it, and lines that run through even more: they look dull. */
const [better, betterLines] = [0.95, 0.85]
/** A patch may be so much lighter or darker than in the photo, per colour; what that costs, in shares of its square. */
const [mostLight, lightCost] = [8, 0.35]
/** What it costs to be unlike the idea, to be less or more rough than what is around … */
const [ideaCost, roughCost] = [3, 0.7]
/** … to come from the other end of the photo, where things look larger or smaller, and to be used again and again. */
const [heightCost, againCost] = [15, 600]

/**
 * The hole made of what the photo shows elsewhere, at the photo's own sharpness: first in a small copy, where shapes and
 * horizons find each other, then ever finer. Of several ideas the one is taken that can be made of the photo best.
 */
export async function patchwork(
  scene: Scene,
  ideas: Idea[],
  breathe: () => Promise<void>,
  care = mostRounds,
): Promise<Float32Array> {
  const levels = [scene]
  for (let size = thicknessOf(scene); size > mostThick; size /= 2) levels.push(halved(levels.at(-1)!))
  const coarsest = levels.pop()!
  if (!hasSources(coarsest)) return ideas[0]!(scene.width, scene.height)
  const improved = async (solver: Solver, from: number, until: number) => {
    for (let round = from; round < until; round++) {
      await breathe()
      solver.search(round)
      solver.vote()
    }
    return solver
  }
  const guides = ideas.map((shown) => ({ gain: better, colours: shown(coarsest.width, coarsest.height) }))
  for (const isAcross of [true, false]) guides.push({ gain: betterLines, colours: ranThrough(coarsest, isAcross) })
  const tried = async <One extends { solver: Solver }>(one: One, from: number, until: number) => {
    await improved(one.solver, from, until)
    return { ...one, strangeness: one.solver.strangeness() }
  }
  const tries = []
  for (const [index, { colours, ...guide }] of guides.entries())
    tries.push(await tried({ ...guide, index, solver: new Solver(coarsest, colours) }, 0, Math.min(firstRounds, care)))
  // Soon two of them are ahead, and only they are thought through.
  const ahead = []
  for (const one of tries.sort((one, other) => one.strangeness / one.gain - other.strangeness / other.gain).slice(0, 2))
    ahead.push(await tried(one, firstRounds, care))
  const best = ahead
    .sort((one, other) => one.index - other.index)
    .reduce((best, one) => (one.strangeness < best.strangeness * one.gain ? one : best))
  let { solver } = best
  let rounds = care
  while (levels.length) {
    const level = levels.pop()!
    rounds = sumOf(level.wanted) > mostWanted ? 0 : Math.ceil(rounds / fewer)
    solver = await improved(solver.finer(level), 0, rounds)
  }
  return solver.estimate
}

/** How thick the hole is, from its area and its border. */
function thicknessOf({ width, wanted }: Pick<Scene, 'width' | 'wanted'>): number {
  let [area, border] = [0, 0]
  for (let at = 0; at < wanted.length; at++) {
    if (!wanted[at]) continue
    area++
    if (!wanted[at + 1] || !wanted[at + width]) border++
  }
  return border ? (2 * area) / border : 0
}

/** Horizons and shores run through a hole from side to side, trunks and clothes from top to bottom. */
function ranThrough({ width, height, colours, known }: Scene, isAcross: boolean): Float32Array {
  const result = colours.slice()
  const [lines, next, count, step] = isAcross ? [height, width, width, 1] : [width, 1, height, width]
  for (let line = 0; line < lines; line++)
    for (let from = 0; from < count; from++) {
      const start = line * next
      if (known[start + from * step]) continue
      let until = from
      while (until < count && !known[start + until * step]) until++
      const [before, after] = [from ? from - 1 : until, until < count ? until : from - 1]
      if (before < count && after >= 0)
        for (let at = from; at < until; at++) {
          const share = (at - from + 1) / (until - from + 1)
          for (let c = 0; c < 3; c++) {
            const first = colours[(start + before * step) * 3 + c]!
            const last = colours[(start + after * step) * 3 + c]!
            result[(start + at * step) * 3 + c] = first + (last - first) * share
          }
        }
      from = until
    }
  return result
}

/** Whether the photo shows as much as one patch. */
function hasSources({ width, height, known }: Scene): boolean {
  const shown = summed(known, width, height)
  for (let y = half; y < height - half; y++)
    for (let x = half; x < width - half; x++) if (shown(x, y) === full) return true
  return false
}

function halved({ width, height, colours, known, wanted }: Scene): Scene {
  const [columns, rows] = [width >> 1, height >> 1]
  const size = columns * rows
  const small = {
    width: columns,
    height: rows,
    colours: new Float32Array(size * 3),
    known: new Uint8Array(size),
    wanted: new Uint8Array(size),
  }
  for (let y = 0, at = 0; y < rows; y++)
    for (let x = 0; x < columns; x++, at++) {
      const from = 2 * y * width + 2 * x
      const four = [from, from + 1, from + width, from + width + 1]
      small.known[at] = four.every((one) => known[one]) ? 1 : 0
      small.wanted[at] = four.some((one) => wanted[one]) ? 1 : 0
      for (let channel = 0; channel < 3; channel++)
        small.colours[at * 3 + channel] = four.reduce((sum, one) => sum + colours[one * 3 + channel]!, 0) / 4
    }
  return small
}

/** A place whose whole patch lies in the picture. */
const inside = (place: number, length: number) => clamp(place, half, length - half - 1)

/** Finds for each patch that touches the hole one in the photo, in one size. */
class Solver {
  readonly estimate: Float32Array
  private readonly isSource: Uint8Array
  private readonly places: Int32Array
  private readonly source: Int32Array
  private readonly costs: Float32Array
  private readonly random = randomIntegers()
  /** Mean colours and roughness of the patches in the photo, and of those in the hole as they should be. */
  private readonly means: Float32Array
  private readonly rough: Float32Array
  private readonly roughWeight: Float32Array
  private ownMeans: Float32Array
  private ownRough: Float32Array
  private readonly painted: Float32Array | undefined
  private readonly scene: Scene
  private uses: Float32Array

  constructor(scene: Scene, guide: Float32Array, before?: Solver) {
    this.scene = scene
    const { width, height, colours, known, wanted } = scene
    this.estimate = colours.slice()
    for (let at = 0; at < known.length; at++)
      if (!known[at]) for (let c = at * 3; c < at * 3 + 3; c++) this.estimate[c] = guide[c]!
    const [shown, open] = [summed(known, width, height), summed(wanted, width, height)]
    this.isSource = new Uint8Array(known.length)
    const [sources, places]: number[][] = [[], []]
    for (let y = half; y < height - half; y++)
      for (let x = half, at = y * width + half; x < width - half; x++, at++) {
        if (shown(x, y) === full) {
          this.isSource[at] = 1
          sources!.push(at)
        } else if (open(x, y)) places!.push(at)
      }
    this.places = Int32Array.from(places!)
    this.uses = new Float32Array(known.length)
    this.source = new Int32Array(known.length).fill(-1)
    this.costs = new Float32Array(known.length)
    this.means = patchMeans(colours, width, height, 3)
    this.rough = roughness(colours, this.means, width, height)
    this.ownMeans = patchMeans(this.estimate, width, height, 3)
    this.ownRough = roughness(this.estimate, this.ownMeans, width, height)
    this.painted = before ? undefined : this.ownMeans
    this.roughWeight = new Float32Array(known.length)
    this.expectRoughness()
    for (const at of this.places) {
      const from = before ? this.carried(before, at) : -1
      this.source[at] = from >= 0 ? from : sources![this.random(sources!.length)]!
      if (before && from < 0) this.costs[at] = 1e9
    }
    if (before) this.vote()
  }

  /** The same in twice the size. */
  finer(scene: Scene): Solver {
    const { width, height } = this.scene
    const guide = new Float32Array(scene.colours.length)
    for (let y = 0, to = 0; y < scene.height; y++)
      for (let x = 0; x < scene.width; x++) {
        const from = (Math.min(height - 1, y >> 1) * width + Math.min(width - 1, x >> 1)) * 3
        for (let c = 0; c < 3; c++) guide[to++] = this.estimate[from + c]!
      }
    return new Solver(scene, guide, this)
  }

  private carried(before: Solver, at: number): number {
    const { width, height } = this.scene
    const { width: columns, height: rows } = before.scene
    const [x, y] = [at % width, Math.floor(at / width)]
    const [left, top] = [inside(x >> 1, columns), inside(y >> 1, rows)]
    const found = before.source[top * columns + left]!
    if (found < 0) return -1
    const column = inside((found % columns) * 2 + x - left * 2, width)
    const row = inside(Math.floor(found / columns) * 2 + y - top * 2, height)
    this.costs[at] = before.costs[top * columns + left]!
    return this.isSource[row * width + column] ? row * width + column : -1
  }

  /** As rough as what the photo shows around: else what is calm fits everywhere. It counts where all around is alike. */
  private expectRoughness() {
    const { width, height } = this.scene
    const seen = Float32Array.from(this.isSource)
    const sums = [
      seen,
      seen.map((value, at) => value * this.rough[at]!),
      seen.map((value, at) => value * this.rough[at]! ** 2),
    ]
    const found = sums.map(() => new Float32Array(seen.length))
    for (let reach = 6, weight = 1; reach < Math.max(width, height); reach *= 2, weight /= 30)
      for (const [index, values] of sums.entries()) {
        const soft = softMeans(values, width, height, reach)
        for (const at of this.places) found[index]![at]! += soft[at]! * weight
      }
    for (const at of this.places) {
      const count = found[0]![at]! + 1e-9
      const mean = found[1]![at]! / count
      const spread = Math.max(0, found[2]![at]! / count - mean * mean)
      this.rough[at] = mean
      this.roughWeight[at] = (roughCost * mean * mean) / (spread + 0.02 * mean * mean + 1)
    }
  }

  private cost(at: number, from: number, most: number, guided = true): number {
    const { scene, estimate, means, ownMeans, painted } = this
    const { width, height, colours } = scene
    const rough = this.rough[at]! - this.rough[from]!
    let sum = this.roughWeight[at]! * rough * rough
    // Patches differ by as much as their means and their roughness do at least: most need no closer look.
    const unlike = this.ownRough[at]! - this.rough[from]!
    let least = 3 * unlike * unlike
    const used = this.uses[from]!
    if (used > 1) sum += againCost * (used - 1)
    if (guided) {
      const up = ((((at / width) | 0) - ((from / width) | 0)) * heightCost) / height
      sum += up * up
    }
    for (let c = 0; c < 3; c++) {
      const mean = means[from * 3 + c]!
      const differs = ownMeans[at * 3 + c]! - mean
      const shift = clamp(differs, -mostLight, mostLight)
      sum += shift * shift - 2 * shift * differs + lightCost * shift * shift
      least += differs * differs
      if (guided && painted) sum += ideaCost * (painted[at * 3 + c]! - mean) ** 2
    }
    sum *= full
    if (sum + least * full > most * 1.001) return Infinity
    // Part of this was taken off in advance.
    const stop = most + full * 3 * mostLight * mostLight
    for (let row = -half; row <= half; row++) {
      let a = (at + row * width - half) * 3
      let b = (from + row * width - half) * 3
      for (const end = a + across * 3; a < end; a++, b++) {
        const differs = estimate[a]! - colours[b]!
        sum += differs * differs
      }
      if (sum > stop) return Infinity
    }
    return sum
  }

  search(round: number) {
    const { places, source, costs, isSource, random } = this
    const { width, height } = this.scene
    this.ownMeans = patchMeans(this.estimate, width, height, 3)
    this.ownRough = roughness(this.estimate, this.ownMeans, width, height)
    this.uses.fill(0)
    for (const at of places) this.uses[source[at]!]!++
    this.uses = patchMeans(this.uses, width, height, 1)
    for (const at of places) costs[at] = this.cost(at, source[at]!, Infinity)
    const attempt = (at: number, from: number) => {
      if (!isSource[from] || from === source[at]) return
      const found = this.cost(at, from, costs[at]!)
      if (found >= costs[at]!) return
      costs[at] = found
      source[at] = from
    }
    for (let pass = 0; pass < 2; pass++) {
      const way = (round + pass) & 1 ? -1 : 1
      for (let index = 0; index < places.length; index++) {
        const at = places[way > 0 ? index : places.length - 1 - index]!
        if (source[at - way]! >= 0) attempt(at, source[at - way]! + way)
        if (source[at - way * width]! >= 0) attempt(at, source[at - way * width]! + way * width)
        for (let reach = Math.max(width, height) >> 1; reach > 1; reach >>= 1) {
          const x = (source[at]! % width) + random(2 * reach + 1) - reach
          const y = ((source[at]! / width) | 0) + random(2 * reach + 1) - reach
          if (x >= half && y >= half && x < width - half && y < height - half) attempt(at, y * width + x)
        }
      }
    }
  }

  /** How badly the hole is made of the photo, whatever was asked for. */
  strangeness(): number {
    const { places, source } = this
    const { width, height } = this.scene
    this.ownMeans = patchMeans(this.estimate, width, height, 3)
    const away = (at: number) => Math.sqrt(Math.max(0, this.cost(at, source[at]!, Infinity, false)))
    return places.reduce((sum, at) => sum + away(at), 0) / places.length
  }

  /** Each place takes its colour from the patches on it, most of all from its own. */
  vote() {
    const { places, source, costs, estimate, means, ownMeans } = this
    const { width, colours, known } = this.scene
    const sums = new Float32Array(estimate.length)
    const weights = new Float32Array(known.length)
    const usual = places.map((at) => Math.min(1e8, costs[at]!)).sort()[places.length >> 1]! + full * 4
    const shares = Float32Array.from({ length: full }, (_, index) => {
      const [x, y] = [(index % across) - half, Math.floor(index / across) - half]
      return 1 / (1 + x * x + y * y) ** 2
    })
    const shift = (at: number, from: number) => clamp(ownMeans[at]! - means[from]!, -mostLight, mostLight)
    for (const at of places) {
      const from = source[at]!
      const weight = Math.exp(-costs[at]! / usual) + 1e-6
      const red = shift(at * 3, from * 3)
      const green = shift(at * 3 + 1, from * 3 + 1)
      const blue = shift(at * 3 + 2, from * 3 + 2)
      for (let y = -half, index = 0; y <= half; y++)
        for (let x = -half; x <= half; x++, index++) {
          const to = at + y * width + x
          if (known[to]) continue
          const share = weight * shares[index]!
          const b = (from + y * width + x) * 3
          weights[to]! += share
          sums[to * 3]! += share * (colours[b]! + red)
          sums[to * 3 + 1]! += share * (colours[b + 1]! + green)
          sums[to * 3 + 2]! += share * (colours[b + 2]! + blue)
        }
    }
    for (let at = 0; at < weights.length; at++)
      if (weights[at]!) for (let c = at * 3; c < at * 3 + 3; c++) estimate[c] = sums[c]! / weights[at]!
  }
}

/** Tells how much of the patch around a place is set. */
function summed(part: Uint8Array, width: number, height: number) {
  const wide = width + 1
  const sums = new Int32Array(wide * (height + 1))
  for (let y = 0; y < height; y++)
    for (let x = 0, row = 0; x < width; x++) {
      row += part[y * width + x]!
      sums[(y + 1) * wide + x + 1] = sums[y * wide + x + 1]! + row
    }
  return (x: number, y: number) => {
    const [top, bottom] = [(y - half) * wide + x - half, (y + half + 1) * wide + x - half]
    return sums[bottom + across]! - sums[bottom]! - sums[top + across]! + sums[top]!
  }
}

/** The mean of the patch around each place, for several values after each other. */
function patchMeans(values: Float32Array, width: number, height: number, planes: number): Float32Array {
  const rows = new Float32Array(values.length)
  const result = new Float32Array(values.length)
  const slide = (from: Float32Array, to: Float32Array, start: number, step: number, count: number) => {
    let sum = 0
    for (let at = 0, place = start; at < count; at++, place += step) {
      sum += from[place]!
      if (at >= across) sum -= from[place - across * step]!
      if (at >= across - 1) to[place - half * step] = sum / across
    }
  }
  for (let y = 0; y < height; y++)
    for (let c = 0; c < planes; c++) slide(values, rows, y * width * planes + c, planes, width)
  for (let x = 0; x < width * planes; x++) slide(rows, result, x, width * planes, height)
  return result
}

/** How far the colours of each patch lie from their mean. */
function roughness(colours: Float32Array, means: Float32Array, width: number, height: number): Float32Array {
  const squares = new Float32Array(width * height)
  for (let at = 0; at < colours.length; at++) squares[(at / 3) | 0]! += colours[at]! ** 2
  return patchMeans(squares, width, height, 1).map((value, at) => {
    const [red, green, blue] = [means[at * 3]!, means[at * 3 + 1]!, means[at * 3 + 2]!]
    return Math.sqrt(Math.max(0, value - red * red - green * green - blue * blue) / 3)
  })
}
