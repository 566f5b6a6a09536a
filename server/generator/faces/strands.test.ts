import { strandFlow } from '@server/generator/faces/strands'
import { randomFrom } from '@server/generator/pixels/random'
import { describe, expect, it } from 'vitest'

const side = 160
const fall = { from: { x: side / 2, y: 0 }, reach: 20 }

/** The mean of how much hair goes down rather than across, from 0 to 1, at places of a column right below the crown. */
function downwards(light: (x: number, y: number) => number, from: number, until: number): number {
  const values = Float32Array.from({ length: side * side }, (_, at) => light(at % side, Math.floor(at / side)))
  const { down } = strandFlow(values, side, side, 1, 4, fall)
  let sum = 0
  for (let y = from; y < until; y++) sum += down[y * side + side / 2]! ** 2
  return sum / (until - from)
}

describe('the way that hair lies', () => {
  const random = randomFrom(4)
  const grain = Float32Array.from({ length: side * side }, () => random() * 0.1)

  it('runs down from the crown where the photo shows nothing but grain', () => {
    expect(downwards((x, y) => grain[y * side + x]!, 20, 140)).toBeGreaterThan(0.8)
  })

  it('stays as it is seen where strands are clear, and goes on from there', () => {
    const combedAside = (x: number, y: number) => (y < 100 ? Math.sin(y) * 0.5 : 0) + grain[y * side + x]!
    expect(downwards(combedAside, 20, 90)).toBeLessThan(0.05)
    expect(downwards(combedAside, 102, 112)).toBeLessThan(0.4)
  })
})
