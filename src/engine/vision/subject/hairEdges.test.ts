import { expect, test } from 'vitest'
import { seenThroughHair } from '@/engine/vision/subject/hairEdges'

const side = 200
const [wall, hair, gloss] = [
  [0.3, 0.5, 0.8],
  [0.5, 0.2, 0.1],
  [0.9, 0.36, 0.18],
] as const

/** A head of hair that takes up the lower part; its rim, of so many rows, passes for hair but is half wall. */
function seen(rim: number) {
  const colourAt = (at: number, c: number) => {
    const y = Math.floor(at / side)
    if (y < 80) return wall[c]!
    const own = at % 7 ? hair[c]! : gloss[c]!
    return y < 80 + rim ? (own + wall[c]!) / 2 : own
  }
  const [red, green, blue] = [0, 1, 2].map((c) =>
    Float32Array.from({ length: side * side }, (_, at) => colourAt(at, c)),
  ) as [Float32Array, Float32Array, Float32Array]
  const share = red.map((_, at) => (at < 80 * side ? 0 : 1))
  const behind = seenThroughHair({ width: side, height: side, red, green, blue }, share, share, undefined, side)
  return (y: number, x = 101) => behind[y * side + x]!
}

test('a frizzy rim shows the wall behind it, glossy strands and the hair within do not', () => {
  const frizzy = seen(6)
  expect(frizzy(83)).toBeCloseTo(0.5, 1)
  expect(frizzy(100)).toBe(0)
  const firm = seen(0)
  // Each seventh column is glossy.
  for (let x = 100; x < 107; x++) expect(firm(83, x)).toBe(0)
})
