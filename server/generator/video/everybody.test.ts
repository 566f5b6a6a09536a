/*
 * Checks that finds count as people only when repeated, in the next look or at nearly the same
 * place, except in films of under three looks.
 */
import { isAnybodyIn } from '@server/generator/video/everybody'
import { partsOf } from '@server/generator/video/farPeople'
import { expect, test } from 'vitest'

test.each([
  ['somebody who passes by', '..xx......', true],
  ['shreds now and then', '.x..x....x', false],
  ['nobody', '.....', false],
  ['somebody in a film of a second', '.x', true],
])('%s', (_, looks, isThere) => {
  const box = { x: 0, y: 0, width: 9, height: 9 }
  const glance = {
    looks: [...looks].map((look, at) => ({ seconds: at / 2, box: look === 'x' ? box : null, pieces: [] })),
  }
  expect(isAnybodyIn(glance)).toBe(isThere)
})

test('somebody far away is looked at where several looks agree, and within the picture', () => {
  const seen = (x: number, y: number, size: number) => ({ region: { x, y, size, angle: 0 } })
  const player = [seen(160, 230, 100), seen(164, 226, 110)]
  const branch = seen(40, 50, 100)
  // The player's two finds lie 5.7 apart, under a quarter of 100. The first gives the box: 230 ±
  // 50 is cut at 240, leaving height 60.
  expect(partsOf([branch, ...player], { width: 320, height: 240 })).toEqual([
    { x: 110, y: 180, width: 100, height: 60 },
  ])
})
