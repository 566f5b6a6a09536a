/*
 * Bends fresh grids of moves with bulges and pushes and checks the numbers in them, without
 * drawing a picture. The values lie in pairs, x at the even index and y at the odd, so the tests
 * work out an index from row and column. Bent grids must differ from an untouched one, stay
 * unfolded and keep their outer edges in place.
 */
import { expect, test } from 'vitest'
import { type Moves, noMoves, pushed, tightestCell, withBulge } from '@/engine/gpu/moves'

/** How far the picture's edges have moved inwards or outwards. */
const atEdges = ({ columns, rows, values }: Moves): number =>
  values.reduce((most, value, at) => {
    const [x, y] = [(at >> 1) % columns, Math.floor((at >> 1) / columns)]
    // Only movement across an edge counts: x in the first and last column, y in the first and last
    // row. Sliding along an edge is allowed.
    const edge = at % 2 ? y === 0 || y === rows - 1 : x === 0 || x === columns - 1
    return edge ? Math.max(most, Math.abs(value)) : most
  }, 0)

const bulge = { form: 'ball', x: 0.4, y: 0.5, width: 0.5, height: 0.3, angle: 0.5, amount: 50 } as const
const zigzag = (strength: number): Moves => {
  const places = [
    [0.5, 0.5],
    [0.7, 0.5],
    [0.8, 0.35],
    [0.6, 0.3],
    [0.5, 0.4],
  ] as const
  // As the first place is cut off, `at` points one back: the push to 0.7, 0.5 starts from
  // `places[0]`, 0.5, 0.5.
  return places.slice(1).reduce((moves, to, at) => pushed(moves, places[at]!, to, 0.15, strength), noMoves(0.75))
}

test.each<[string, () => Moves]>([
  ['swollen', () => withBulge(noMoves(1.5), bulge)],
  ['shrunk', () => withBulge(noMoves(1.5), { ...bulge, amount: -50 })],
  ['a swollen disc', () => withBulge(noMoves(1.5), { ...bulge, form: 'disc' })],
  ['a shrunk disc at the edge', () => withBulge(noMoves(1.5), { ...bulge, form: 'disc', x: 0, amount: -50 })],
  ['pushed wildly', () => zigzag(1)],
])('nothing folds and no edge comes loose: %s', (_name, bend) => {
  const moves = bend()
  expect(moves.values.some((value) => Math.abs(value) > 0.01)).toBe(true)
  expect(tightestCell(moves)).toBeGreaterThan(0)
  expect(atEdges(moves)).toBeLessThan(1e-6)
})

test('a push moves what is under the finger along, and swelling makes it larger', () => {
  const { columns, rows, values } = pushed(noMoves(1), [0.4, 0.5], [0.5, 0.5], 0.2, 1)
  const middle = (Math.round(rows / 2) * columns + Math.round(columns * 0.48)) * 2
  // It shows what was further left.
  expect(values[middle]).toBeLessThan(-0.05)
  const swollen = withBulge(noMoves(1), { ...bulge, x: 0.5, angle: 0 })
  const right = (Math.round(rows / 2) * columns + Math.round(columns * 0.6)) * 2
  // Right of the centre at 0.5, a negative x shows something nearer to the centre, so the middle
  // is enlarged.
  expect(swollen.values[right]).toBeLessThan(0)
})

test('a fold is found', () => {
  const moves = noMoves(1)
  // One place shows what lies three steps to the left of its neighbour's.
  moves.values[(100 * moves.columns + 100) * 2] = -3 / (moves.columns - 1)
  // Column 99 still shows 99 while column 100 shows 97: the cell between them is -2 steps wide.
  expect(tightestCell(moves)).toBeLessThan(0)
})
