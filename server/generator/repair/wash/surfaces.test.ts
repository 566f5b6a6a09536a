/*
 * Checks that trueSurfaces tells grass from other ground by texture alone: greenOf paints a flat
 * upper half and a given pattern below, passes in the same lawn-green wash each time, and reads
 * back how much green is left.
 */
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { trueSurfaces } from '@server/generator/repair/wash/surfaces'
import { expect, it } from 'vitest'

const [width, height] = [320, 240]
const grid = { width: 32, height: 24 }

/** Below a blue sky lies what the network took for a lawn; how green is it then? */
function greenOf(lightAt: (x: number, y: number) => number): number {
  const grey = emptyPicture(width, height)
  for (const plane of planesOf(grey))
    for (let at = 0; at < plane.length; at++)
      plane[at] = at < plane.length / 2 ? 0.7 : lightAt(at % width, Math.floor(at / width))
  const below = Float32Array.from({ length: 32 * 24 }, (_, at) => (at < 32 * 12 ? 0 : 1))
  const red = below.map((isGround) => (isGround ? 0 : -0.1))
  const blue = below.map((isGround) => (isGround ? -0.15 : 0.1))
  trueSurfaces({ ...grid, red, blue, skin: below }, [below], grey)
  // Row 20 of 24 lies well inside the ground. An unchanged -0.15 gives 1, while bare ground under
  // this sky ends at 0.04 and gives about -0.27.
  return -blue[20 * 32 + 16]! / 0.15
}

it('leaves a lawn green, but no road, no floor and no water', () => {
  const random = randomFrom(1)
  const grit = Float32Array.from({ length: width * height }, () => (random() - 0.5) * 0.3)
  // Blocks of 5 by 5 pixels share one value, which makes tufts.
  const tuftAt = (x: number, y: number) => grit[Math.floor(y / 5) * width + Math.floor(x / 5)]!
  expect(greenOf((x, y) => 0.4 + tuftAt(x, y) + grit[y * width + x]! / 2)).toBeGreaterThan(0.9)
  expect(greenOf((x, y) => 0.4 + grit[y * width + x]!)).toBeLessThan(0)
  expect(greenOf(() => 0.4)).toBeLessThan(0)
  expect(greenOf((x, y) => 0.4 + 0.15 * Math.sin(y * 1.2 + x / 9))).toBeLessThan(0)
})
