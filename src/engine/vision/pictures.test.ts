/*
 * Checks how far a face crop reaches, first with nobody near, then with one neighbour beside or
 * below cutting it short.
 */
import { expect, test } from 'vitest'
import { faceCrop } from '@/engine/vision/pictures'

const face = { x: 400, y: 300, width: 100, height: 100 }
const picture = { width: 1000, height: 800, data: new Uint8ClampedArray(0) }

// With a neighbour starting at x 510 the right edge still goes to 540, 0.4 of the face's width
// past it: 540 − 280 = 260.
test.each([
  ['hair and shoulders', [], { x: 280, y: 210, width: 340, height: 380 }],
  [
    'nothing of a neighbour’s face',
    [{ x: 560, y: 320, width: 90, height: 90 }],
    { x: 280, y: 210, width: 280, height: 380 },
  ],
  [
    'the whole head beside a close neighbour',
    [{ x: 510, y: 310, width: 90, height: 90 }],
    { x: 280, y: 210, width: 260, height: 380 },
  ],
  [
    'less body above somebody in front',
    [{ x: 420, y: 520, width: 90, height: 90 }],
    { x: 280, y: 210, width: 340, height: 310 },
  ],
])('a face crop shows %s', (_, others, bounds) => {
  expect(faceCrop(face, picture, others)).toEqual(bounds)
})
