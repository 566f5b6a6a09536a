/*
 * Feeds `isDrawn` synthetic grey pictures, fully known, including two where burnt-out or black
 * areas could mislead it.
 */
import { expect, test } from 'vitest'
import { isDrawn } from '@/engine/vision/fill/drawn'
import { randomIntegers } from '@/engine/vision/randomIntegers'

const side = 120
const random = randomIntegers()
const grain = () => random(100) / 2000

// The sofa's grainy band fills 35 of 120 rows, above the 0.2 share, so clipped rows are ignored;
// the letters cover about 6%, so the white paper counts.
test.each([
  ['a sign with even areas', (x: number) => (x % 40 < 20 ? 0.3 : 0.7), true],
  ['letters on white paper', (x: number, y: number) => (y % 30 < 5 && x % 8 < 3 ? 0.1 + grain() : 1), true],
  ['a photo', () => 0.4 + grain(), false],
  [
    'a black sofa before a burnt-out window',
    (_: number, y: number) => (y < 50 ? 1 : y < 85 ? 0.4 + grain() : 0),
    false,
  ],
])('%s is told from the other kind', (_, colour, drawn) => {
  const plane = Float32Array.from({ length: side * side }, (_, at) => colour(at % side, Math.floor(at / side)))
  expect(isDrawn([plane, plane, plane], new Uint8Array(plane.length).fill(1))).toBe(drawn)
})
