/*
 * Moves one of 25 grid points and checks that the bend built from the pairs meets them all.
 */
import { bent } from '@server/generator/faces/bend'
import { expect, it } from 'vitest'

it('bends a plate through all its points without a fold between them', () => {
  const grid = Array.from({ length: 25 }, (_, index) => ({ x: index % 5, y: Math.floor(index / 5) }))
  const pulled = grid.map(({ x, y }) => (x === 2 && y === 2 ? { x: 2.6, y: 2.3 } : { x, y }))
  const source = bent(grid, pulled, 0)
  for (const [index, { x, y }] of grid.entries()) {
    expect(source(x, y).x).toBeCloseTo(pulled[index]!.x, 6)
    expect(source(x, y).y).toBeCloseTo(pulled[index]!.y, 6)
  }
  // Along the middle row x must keep rising; a fall would be a fold.
  for (let x = 0; x < 4; x += 0.1) expect(source(x + 0.1, 2).x).toBeGreaterThan(source(x, 2).x)
})
