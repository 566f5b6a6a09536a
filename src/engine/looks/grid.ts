import type { Bulge, Move, Place, Push } from '@/engine/looks/looks'
import { clamp } from '@/platform/numbers'

/**
 * How a picture is bent: each place of the grid, from corner to corner, shows what lies this far away. Numbers come in pairs,
 * to the right and down, in shares of the picture's longer side.
 */
export interface Grid {
  readonly columns: number
  readonly rows: number
  readonly values: Float32Array
}

/** Places along the longer side: between them the move is mixed. */
const places = 256

/** Changes nothing yet. `shape` is the picture's width over its height. */
function straight(shape: number): Grid {
  const [columns, rows] = [shape > 1 ? places : places * shape, shape > 1 ? places / shape : places]
  const size = { columns: Math.max(2, Math.round(columns)), rows: Math.max(2, Math.round(rows)) }
  return { ...size, values: new Float32Array(size.columns * size.rows * 2) }
}

/** The picture's width and height in shares of its longer side. */
const sides = ({ columns, rows }: Grid): Place => {
  const longer = Math.max(columns, rows) - 1
  return [(columns - 1) / longer, (rows - 1) / longer]
}

/** The move at a place between those of the grid; all in shares of the longer side. */
function moveAt({ columns, rows, values }: Grid, x: number, y: number): Place {
  const longer = Math.max(columns, rows) - 1
  const [across, down] = [clamp(x * longer, 0, columns - 1), clamp(y * longer, 0, rows - 1)]
  const [left, top] = [Math.min(columns - 2, Math.floor(across)), Math.min(rows - 2, Math.floor(down))]
  const [u, v] = [across - left, down - top]
  const at = (top * columns + left) * 2
  const mixed = (channel: number) => {
    const [one, other] = [at + channel, at + columns * 2 + channel]
    const upper = values[one]! * (1 - u) + values[one + 2]! * u
    return upper * (1 - v) + (values[other]! * (1 - u) + values[other + 2]! * u) * v
  }
  return [mixed(0), mixed(1)]
}

/** The rows and columns around a place. */
function around({ columns, rows }: Grid, [x, y]: Place, reach: number) {
  const longer = Math.max(columns, rows) - 1
  const span = (middle: number, last: number) => ({
    from: Math.max(0, Math.ceil((middle - reach) * longer)),
    to: Math.min(last, Math.floor((middle + reach) * longer)),
  })
  return { across: span(x, columns - 1), down: span(y, rows - 1) }
}

/** How much of the picture the cell shows that shows least, in cells: below 0 the picture would fold over itself. */
export function tightestCell(grid: Grid, middle: Place = [0.5, 0.5], reach = 1): number {
  const { columns, rows, values } = grid
  const step = 1 / (Math.max(columns, rows) - 1)
  const { across, down } = around(grid, middle, reach + 2 * step)
  let least = 1
  for (let row = Math.max(1, down.from); row <= down.to; row++) {
    for (let column = Math.max(1, across.from); column <= across.to; column++) {
      const at = (row * columns + column) * 2
      const [left, above] = [at - 2, at - columns * 2]
      const way = (from: number, axis: 0 | 1) => (values[at + axis]! - values[from + axis]!) / step
      least = Math.min(least, (1 + way(left, 0)) * (1 + way(above, 1)) - way(left, 1) * way(above, 0))
    }
  }
  return least
}

/** Bends what is bent already: `by` tells for a place within `reach` of the middle where it looks. */
function bent(grid: Grid, [x, y]: Place, reach: number, by: (x: number, y: number) => Place): Grid {
  const { columns, rows } = grid
  const longer = Math.max(columns, rows) - 1
  const [width, height] = sides(grid)
  const values = grid.values.slice()
  const { across, down } = around(grid, [x, y], reach)
  // The picture's edges stay where they are: there is nothing behind them to show.
  const free = (at: number, side: number) => clamp(Math.min(at, side - at) / reach)
  for (let row = down.from; row <= down.to; row++) {
    for (let column = across.from; column <= across.to; column++) {
      const [px, py] = [column / longer, row / longer]
      const [moveX, moveY] = by(px - x, py - y)
      if (moveX === 0 && moveY === 0) continue
      const [dx, dy] = [moveX * free(px, width), moveY * free(py, height)]
      const before = moveAt(grid, px + dx, py + dy)
      const at = (row * columns + column) * 2
      values[at] = dx + before[0]
      values[at + 1] = dy + before[1]
    }
  }
  return { columns, rows, values }
}

/** The strongest swelling and shrinking that still shows every part once. */
const most = { ball: { swelling: 0.45, shrinking: 0.5 }, disc: { swelling: 0.4, shrinking: 0.35 } }

function bulged(grid: Grid, { form, x, y, width, height, angle, amount }: Bulge): Grid {
  if (amount === 0) return grid
  const [wide, high] = sides(grid)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const strength = (amount / 50) * (amount > 0 ? most[form].swelling : most[form].shrinking)
  return bent(grid, [x * wide, y * high], Math.hypot(width, height) / 2, (dx, dy) => {
    const [u, v] = [((dx * cos + dy * sin) * 2) / width, ((dy * cos - dx * sin) * 2) / height]
    const away = u * u + v * v
    if (away >= 1) return [0, 0]
    const share = -strength * (1 - (form === 'disc' ? away * away : away)) ** 2
    return [dx * share, dy * share]
  })
}

/** No cell may show less than this share of what it had. */
const leastCell = 0.05

/** Pushes what lies under the brush from one place of the stroke to the next. */
function pushed(grid: Grid, from: Place, to: Place, { radius, strength }: Push): Grid {
  const [wide, high] = sides(grid)
  const way: Place = [(to[0] - from[0]) * wide, (to[1] - from[1]) * high]
  const length = Math.hypot(...way)
  // A quick finger pushes in short steps, or the picture would tear.
  const steps = Math.ceil(length / (radius / 4))
  let result = grid
  for (let step = 1; step <= steps; step++) {
    const middle: Place = [from[0] * wide + (way[0] * step) / steps, from[1] * high + (way[1] * step) / steps]
    const next = bent(result, middle, radius, (dx, dy) => {
      const away = (dx * dx + dy * dy) / radius ** 2
      const share = away >= 1 ? 0 : (-strength * (1 - away) ** 2) / steps
      return [way[0] * share, way[1] * share]
    })
    // Like skin, the picture gives way only so far: a part that is stretched to its end would tear.
    if (tightestCell(next, middle, radius) < leastCell) return result
    result = next
  }
  return result
}

/** Bends by one move more; of a stroke only what comes after its first `done` places. */
function moved(grid: Grid, move: Move, done = 1): Grid {
  if (move.form !== 'push') return bulged(grid, move)
  return move.way.slice(done).reduce((bent, to, at) => pushed(bent, move.way[done + at - 1]!, to, move), grid)
}

const lengthOf = (move: Move): number => (move.form === 'push' ? move.way.length : 0)

/** Whether a move is the one from before, or that stroke and more. */
function goesOn(move: Move, before: Move): boolean {
  if (move.form !== 'push' || before.form !== 'push') return JSON.stringify(move) === JSON.stringify(before)
  return (
    move.radius === before.radius &&
    move.strength === before.strength &&
    before.way.every(([x, y], at) => x === move.way[at]?.[0] && y === move.way[at]?.[1])
  )
}

interface Stage {
  readonly move: Move
  /** How the picture is bent up to here. */
  grid: Grid | null
}

/** A grid takes half a megabyte, and nobody takes more strokes back at once. */
const keptGrids = 30
let stages: Stage[] = []
let stagesShape = 0

/**
 * The grid that a list of moves makes of a picture. Lists grow and shrink at their end while a finger moves, so what was
 * worked out last is gone on from.
 */
export function gridOf(moves: readonly Move[], shape: number): Grid {
  if (shape !== stagesShape) stages = []
  stagesShape = shape
  const isKnown = (move: Move, at: number) =>
    stages[at] && lengthOf(move) === lengthOf(stages[at].move) && goesOn(move, stages[at].move)
  const other = moves.findIndex((move, at) => !isKnown(move, at))
  const known = other < 0 ? moves.length : other
  const [begun] = stages.splice(known)
  while (stages.length && !stages.at(-1)!.grid) stages.pop()
  let grid = stages.at(-1)?.grid ?? straight(shape)
  for (let at = stages.length; at < moves.length; at++) {
    const move = moves[at]!
    const isStroke = at === known && begun?.grid && begun.move.form === 'push' && goesOn(move, begun.move)
    grid = isStroke ? moved(begun.grid!, move, lengthOf(begun.move)) : moved(grid, move)
    stages.push({ move, grid })
    const old = stages.at(-1 - keptGrids)
    if (old) old.grid = null
  }
  return grid
}

/** The farthest move, in shares of the longer side. */
export const farthestMove = ({ values }: Grid): number =>
  values.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
