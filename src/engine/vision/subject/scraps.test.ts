/*
 * Draws a block with a thing at its side, runs withoutScraps over both and reads one place in the
 * thing, so that a case ends in a plain 0 or 1.
 */
import { expect, it } from 'vitest'
import { withoutScraps } from '@/engine/vision/subject/scraps'

const side = 120

/** Somebody as a wide block, who is touched by something of a height on their right. */
function touchedBy(tall: number) {
  const isBody = (x: number, y: number) => x > 20 && x < 80 && y > 20
  const isThing = (x: number, y: number) => x >= 80 && x < 95 && y > 50 && y < 50 + tall
  const plane = (value: (x: number, y: number) => boolean) =>
    Float32Array.from({ length: side * side }, (_, at) => (value(at % side, Math.floor(at / side)) ? 1 : 0))
  const size = { width: side, height: side }
  const shape = { ...size, data: plane((x, y) => isBody(x, y) || isThing(x, y)) }
  const nobody = { ...size, data: plane((x, y) => !isBody(x, y)) }
  return (hair: Float32Array) => withoutScraps(shape, nobody, hair).data[53 * side + 88]
}

// Height 6 gives 5 rows of 15, or 75 places; without those beside the body it falls below 0.012 *
// 5916, about 71.
it.each([
  ['a leaf goes', 6, 0, 0],
  ['a bag stays', 60, 0, 1],
  ['a loose lock stays', 6, 1, 1],
])('tells scraps of the room from what belongs to somebody: %s', (_, tall, hair, kept) => {
  expect(touchedBy(tall)(new Float32Array(side * side).fill(hair))).toBe(kept)
})
