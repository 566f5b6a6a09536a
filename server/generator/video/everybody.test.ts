import { isAnybodyIn } from '@server/generator/video/everybody'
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
