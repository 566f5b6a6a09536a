/*
 * Runs strangersIn on a black picture with a square hole, while a fake tap model answers with one
 * fixed square, so the results differ only by that square and the seams.
 */
import { expect, test } from 'vitest'
import { strangersIn } from '@/engine/vision/fill/strangers'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'

const side = 256
const isIn = (from: number, to: number) => (_: unknown, at: number) => {
  const [x, y] = [at % side, Math.floor(at / side)]
  return x >= from && x < to && y >= from && y < to ? 1 : 0
}
const wanted = Uint8Array.from({ length: side * side }, isIn(80, 180))
const scene = { width: side, height: side, colours: new Float32Array(side * side * 3), known: wanted, wanted }

/** A tap model that takes the same square for a thing wherever it is asked. */
const seeing = (from: number, to: number): Sessions => {
  const mask = Float32Array.from({ length: side * side }, isIn(from, to)).map((value) => (value ? 10 : -10))
  return async (name) => async (_: Record<string, Numbers>) =>
    name === 'sam-decoder' ? [Float32Array.from([...mask, ...mask]), Float32Array.of(1, 1)] : [new Float32Array(1)]
}
/**
 * A frame two pixels wide, just inside the square's border.
 */
const cutAt = (from: number, to: number) =>
  Uint8Array.from({ length: side * side }, (_, at) => (isIn(from, to)(_, at) && !isIn(from + 2, to - 2)(_, at) ? 1 : 0))

// The gap covers 40 * 40 of the hole's 100 * 100 places, hence 0.16. The stone's outline is
// nowhere near the seams, and only about a quarter of the wall lies in the hole.
test.each([
  ['a gap that was cut out of a trunk', 110, 150, cutAt(110, 150), 0.16],
  ['a stone that was copied as a whole', 110, 150, cutAt(80, 180), 0],
  ['a wall that goes on beside the hole', 20, 230, cutAt(110, 150), 0],
])('%s', async (_, from, to, seams, share) => {
  expect(await strangersIn(scene, seeing(from, to), seams)).toBeCloseTo(share, 1)
})
