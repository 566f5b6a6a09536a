/*
 * Draws people as plain blocks and probes single pixels of the resulting mask, first through the
 * whole of `togetherIn`, then through `withTable` alone.
 */
import { togetherIn, withTable } from '@server/generator/people/together'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

/**
 * With 100 rows, heads up to 25 high are no bust, so these groups go through `withTable`.
 */
const [width, height] = [120, 100]

/** Two people with heads of a size, whose bodies end at a height; the second one can stand further away. */
function people(head: number, end: number, other = head) {
  return [30, 80].map((x, index) => {
    const size = index ? other : head
    const mask = new Float32Array(width * height)
    for (let y = 20; y < end; y++) mask.fill(1, y * width + x - 8, y * width + x + 8)
    return { mask, head: { x: x - 8, y: 20, width: 16, height: size }, faceless: false }
  })
}

// Bodies ending at row 69 span 49, less than five heads of 15, so the front is filled; 71 exceeds
// five heads of 10; a head of 6 is below 15 * 0.55.
it.each([
  ['keeps the table that people sit at', people(15, 70), 55, 90, true],
  ['shows the new place between people who are seen whole', people(10, 92), 55, 96, false],
  ['leaves passers-by where they are', people(15, 100, 6), 80, 60, false],
])('%s', async (_, group, x, y, isKept) => {
  const mask = await togetherIn(emptyPicture(width, height, [0.5, 0.4, 0.3]), group)
  expect(mask[y * width + x]! > 0.5).toBe(isKept)
  expect(mask[50 * width + 30]).toBeGreaterThan(0.9)
})

it('takes no ground between two legs for a table', () => {
  const [{ mask, head }] = people(12, 70) as [ReturnType<typeof people>[number]]
  const picture = emptyPicture(width, height)
  expect(withTable(mask, picture, [head])[85 * width + 30]).toBe(1)
  // Both legs, left and right of the head's middle column 30, show at row 72, so row 69 is no end.
  for (let y = 70; y < 96; y++) for (const x of [23, 32]) mask.fill(1, y * width + x, y * width + x + 5)
  expect(withTable(mask, picture, [head])[85 * width + 30]).toBe(0)
})
