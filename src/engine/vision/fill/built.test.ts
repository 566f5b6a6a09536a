/*
 * Paints brightness patterns over a fully known square and checks which of them isBuilt takes for
 * straight-lined surroundings.
 */
import { expect, test } from 'vitest'
import { isBuilt } from '@/engine/vision/fill/built'
import { seenSide } from '@/engine/vision/fill/material'

const blobs = (x: number, y: number) => Math.sin(x / 5 + 2 * Math.sin(y / 9)) * Math.sin(y / 6 + 2 * Math.sin(x / 11))

// The shore has level edges but hardly any upright ones, so level lines alone must not count. The
// bare sky has no edges, and 0 > 0 keeps it false.
test.each([
  ['window posts', (x: number) => (x % 40 < 12 ? 0.9 : 0.2), true],
  ['shelves with a few things on them', (x: number, y: number) => (y % 40 < 8 || x % 200 < 30 ? 0.9 : 0.4), true],
  ['a shore', (x: number, y: number) => (y < 250 ? 0.9 : 0.4 + blobs(x, y) / 40), false],
  ['leaves', (x: number, y: number) => 0.5 + blobs(x, y) / 2, false],
  ['a bare sky', () => 0.7, false],
])('%s', (_, lightAt, expected) => {
  const plane = Float32Array.from({ length: seenSide ** 2 }, (_, at) =>
    lightAt(at % seenSide, Math.floor(at / seenSide)),
  )
  expect(isBuilt({ colours: [plane, plane, plane], known: new Uint8Array(plane.length).fill(1) })).toBe(expected)
})
