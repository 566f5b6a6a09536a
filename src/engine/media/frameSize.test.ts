/*
 * Holds the size rules to worked cases, those that give null included.
 */
import { expect, test } from 'vitest'
import { cappedArea, encodableSize, evenFitSize } from '@/engine/media/frameSize'

// In the second row 1000 × 999 / 1001 is about 998.002, and both sides go down to the even 998.
test.each([
  [3840, 2160, 1920, { width: 1920, height: 1080 }],
  [1000, 1001, 999, { width: 998, height: 998 }],
  [1280, 720, 1920, null],
  [1280, 720, 0, null],
])('%i × %i fitted to %i', (width, height, longest, size) => {
  expect(evenFitSize(width, height, longest)).toEqual(size)
})

// 64 × 100 is doubled so that 64 reaches 128; a side of 1 rounds down to 0, hence null.
test.each([
  [1281, 721, { width: 1280, height: 720 }],
  [64, 100, { width: 128, height: 200 }],
  [1, 500, null],
])('%i × %i as encoders take it', (width, height, size) => {
  expect(encodableSize({ width, height })).toEqual(size)
})

test('a picture is capped by its area', () => {
  const { width, height } = cappedArea({ width: 4000, height: 2000 }, 2_000_000)
  expect([width, height]).toEqual([2000, 1000])
})
