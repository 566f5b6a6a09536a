/*
 * Cuts a hole out of generated pictures and checks that `repeated` continues a tile pattern into
 * it, flat or in perspective, and returns null where nothing repeats. `seen` keeps the full
 * picture as truth and blanks the hole in what is handed over.
 */
import { expect, test } from 'vitest'
import type { Seen } from '@/engine/vision/fill/material'
import { repeated } from '@/engine/vision/fill/repeated'

const side = 512
/** Somebody in the middle, whose feet are below the picture. */
const isHole = (x: number, y: number) => Math.abs(x - 250) < 80 && y > 120

function seen(lightAt: (x: number, y: number) => number): { truth: Float32Array; seen: Seen } {
  const truth = Float32Array.from({ length: side * side }, (_, at) => lightAt(at % side, Math.floor(at / side)))
  const wanted = Uint8Array.from(truth, (_, at) => (isHole(at % side, Math.floor(at / side)) ? 1 : 0))
  const known = wanted.map((value) => 1 - value)
  const plane = truth.map((value, at) => value * known[at]!)
  return { truth, seen: { colours: [plane, plane, plane], known, wanted } }
}

/**
 * Computed from the position, so each run gets the same noise, from 0 to 0.099.
 */
const grain = (x: number, y: number) => ((Math.imul(y * side + x + 1, 48_271) >>> 8) % 100) / 1000

// In the second case tiles of 45 shrink to about 28 by 36 pixels at the right border.
test.each([
  ['tiles from the front', (x: number, y: number) => [x, y]],
  ['tiles that run away to the right', (x: number, y: number) => [x / (1 - x / 2500), (y - 256) / (1 - x / 2500)]],
] as const)('%s go on behind somebody, in the light that falls there', (_name, placeOn) => {
  const { truth, seen: photo } = seen((x, y) => {
    const [right, below] = placeOn(x, y)
    // Adding 5000 keeps the remainder positive where `y - 256` is negative.
    const isJoint = (right! + 5000) % 45 < 15 || (below! + 5000) % 45 < 15
    return (isJoint ? 0.25 : 0.6) * (0.8 + x / 1500) + grain(x, y) / 2
  })
  const { colours, known } = repeated(photo, side)!
  const holes = photo.known.filter((isKnown) => !isKnown).length
  const found = known.filter((isKnown, at) => isKnown && !photo.known[at]).length
  // The sum also covers pixels known before, so changing those would raise the error too.
  const away = truth.reduce((sum, value, at) => sum + (known[at] ? Math.abs(colours[0]![at]! - value) : 0), 0)
  expect(found / holes).toBeGreaterThan(0.85)
  // One colour for everything would be away by 0.15.
  expect(away / found).toBeLessThan(0.07)
})

test('grass and a horizon are left to the network', () => {
  const { seen: photo } = seen((x, y) => (y < 200 ? 0.8 : 0.4) + 3 * grain(x >> 2, y >> 2))
  expect(repeated(photo, side)).toBeNull()
})
