/*
 * Paints one head by formula and runs withStrands over it, with mask, shape or hair altered as a
 * test needs. The arrays are new at every call of head, so a test may write into its mask.
 */
import { expect, it } from 'vitest'
import { withStrands } from '@/engine/vision/subject/strands'

const side = 200

/** A head of dark hair before a pale wall: a single hair stands out of it, and a dark shelf hangs beside. */
function head() {
  const data = new Uint8ClampedArray(side * side * 4)
  const hair = new Float32Array(side * side)
  for (let at = 0; at < hair.length; at++) {
    const [x, y] = [at % side, Math.floor(at / side)]
    const inHair = Math.hypot(x - 100, y - 110) < 50
    const isStrand = (x === 100 || x === 101) && y > 45 && y < 70
    const isShelf = x > 168 && y > 90 && y < 130
    // Hair shines here and there, and a wall is not even.
    const light =
      inHair || isStrand ? 35 + 25 * ((x * 7 + y * 3) % 5 === 0 ? 1 : 0) : isShelf ? 40 : 205 + ((x * y) % 7)
    data.set([light, light * 0.9, light * 0.8, 255], at * 4)
    // The strand is in the colours alone: shape and mask end at the circle, whose top row here is
    // 61.
    hair[at] = inHair ? 1 : 0
  }
  const shape = { width: side, height: side, data: hair }
  return {
    picture: { width: side, height: side, data },
    shape,
    mask: Uint8ClampedArray.from(hair, (value) => value * 255),
  }
}

it('finds a single hair that the shape knows nothing of, and neither the wall beside it nor a dark shelf', () => {
  const { picture, shape, mask } = head()
  const found = withStrands(picture, mask, shape, shape)
  const at = (x: number, y: number) => found[y * side + x]!
  expect(at(100, 54)).toBeGreaterThan(150)
  expect(at(106, 54)).toBeLessThan(10)
  expect(at(175, 110)).toBeLessThan(10)
  expect(at(100, 110)).toBe(255)
})

it('fills what only shines in the hair', () => {
  const { picture, shape, mask } = head()
  mask[110 * side + 101] = 40
  expect(withStrands(picture, mask, shape, shape)[110 * side + 101]).toBeGreaterThan(240)
})

it('opens no hole where hair is only half believed in', () => {
  const { picture, shape, mask } = head()
  // At 0.6 the hair still passes the 0.5 that boxOf asks, so the work is done, but not the 0.9 of
  // deepHair, so no place gives a sure hair colour.
  const doubtful = { ...shape, data: shape.data.map((value) => value * 0.6) }
  const found = withStrands(picture, mask, shape, doubtful)
  expect(
    found.filter((value, at) => mask[at] === 255 && value < 250 && Math.hypot((at % side) - 100, at / side - 110) < 45),
  ).toHaveLength(0)
})

it('shows nothing through the line where hair meets a hand', () => {
  const { picture, shape, mask } = head()
  // Below row 120 the shape goes on without hair, which makes that part the hand.
  const hair = { ...shape, data: shape.data.map((value, at) => (at < 120 * side ? value : 0)) }
  // 150 of 255 is about 0.59, above the 0.55 from which strandsOf lets an enclosed place fill up
  // wholly.
  for (let x = 80; x < 120; x++) mask[120 * side + x] = 150
  const found = withStrands(picture, mask, shape, hair)
  expect(Math.min(...found.subarray(120 * side + 80, 120 * side + 120))).toBeGreaterThan(250)
})
