/*
 * Checks the bending grids on four promises: nothing folds, the picture's edges hold, content
 * moves the right way, and the grids kept between calls never show in a result. `gridOf` remembers
 * its last list of moves for the whole module, so the final test runs a chain of lists in order
 * and compares it with grids made from nothing.
 */
import { expect, test } from 'vitest'
import { type Grid, gridOf, tightestCell } from '@/engine/looks/grid'
import type { Bulge, Move, Place, Push } from '@/engine/looks/looks'

/** How far the picture's edges have moved inwards or outwards. */
const atEdges = ({ columns, rows, values }: Grid): number =>
  values.reduce((most, value, at) => {
    // Values lie in pairs, so `at >> 1` is the place and `at % 2` the direction. Only movement
    // across an edge counts: sideways in the first and last column, up or down in the first and
    // last row. Sliding along an edge is allowed.
    const [x, y] = [(at >> 1) % columns, Math.floor((at >> 1) / columns)]
    const edge = at % 2 ? y === 0 || y === rows - 1 : x === 0 || x === columns - 1
    return edge ? Math.max(most, Math.abs(value)) : most
  }, 0)

const bulge: Bulge = { form: 'ball', x: 0.4, y: 0.5, width: 0.5, height: 0.3, angle: 0.5, amount: 50 }
const push = (...way: Place[]): Push => ({ form: 'push', way, radius: 0.15, strength: 1 })
const zigzag = push([0.5, 0.5], [0.7, 0.5], [0.8, 0.35], [0.6, 0.3], [0.5, 0.4])

test.each<[string, number, Move]>([
  ['swollen', 1.5, bulge],
  ['shrunk', 1.5, { ...bulge, amount: -50 }],
  ['a swollen disc', 1.5, { ...bulge, form: 'disc' }],
  ['a shrunk disc at the edge', 1.5, { ...bulge, form: 'disc', x: 0, amount: -50 }],
  ['pushed wildly', 0.75, zigzag],
])('nothing folds and no edge comes loose: %s', (_name, shape, move) => {
  const grid = gridOf([move], shape)
  // Without this a grid that does nothing would pass both checks below.
  expect(grid.values.some((value) => Math.abs(value) > 0.01)).toBe(true)
  expect(tightestCell(grid)).toBeGreaterThan(0)
  expect(atEdges(grid)).toBeLessThan(1e-6)
})

test('a push moves what is under the finger along, and swelling makes it larger', () => {
  const { columns, rows, values } = gridOf([push([0.4, 0.5], [0.5, 0.5])], 1)
  const middle = (Math.round(rows / 2) * columns + Math.round(columns * 0.48)) * 2
  // It shows what was further left.
  expect(values[middle]).toBeLessThan(-0.05)
  const swollen = gridOf([{ ...bulge, x: 0.5, angle: 0 }], 1)
  // Column 154 of 256, right of the middle: a negative number looks back towards the middle, which
  // is what enlarging means.
  const right = (Math.round(rows / 2) * columns + Math.round(columns * 0.6)) * 2
  expect(swollen.values[right]).toBeLessThan(0)
})

test('a fold is found', () => {
  const { values, ...size } = gridOf([], 1)
  // The neighbours stay at 0, so the cell comes to (1 - 3) * 1 = -2.
  const folded = { ...size, values: values.slice() }
  // One place shows what lies three steps to the left of its neighbour's.
  folded.values[(100 * size.columns + 100) * 2] = -3 / (size.columns - 1)
  expect(tightestCell(folded)).toBeLessThan(0)
})

test('the grid depends on the moves alone, not on what was drawn before', () => {
  // 33 strokes are more than the 30 grids that are kept, so the first three lose theirs and the
  // later cut to two strokes has to start from a straight grid.
  const strokes = Array.from({ length: 33 }, (_, at) => push([0.2 + at / 60, 0.3], [0.25 + at / 60, 0.4]))
  const [first, second] = strokes as [Push, Push]
  const longer = push(...first.way, [0.3, 0.5])
  const lists: Move[][] = [
    [first],
    [longer], // the finger goes on
    [longer, second],
    [first, second], // another list that begins alike
    [first, bulge],
    [first, { ...bulge, amount: 20 }],
    strokes,
    strokes.slice(0, 2), // taken back further than grids are kept
    [],
  ]
  const oneByOne = lists.map((moves) => gridOf(moves, 1).values)
  const anew = lists.map((moves) => {
    // Another shape empties what is remembered, so the next call starts from nothing.
    gridOf([], 2)
    return gridOf(moves, 1).values
  })
  const differing = oneByOne.filter((values, at) => values.some((value, place) => value !== anew[at]![place]))
  expect(differing).toEqual([])
})
