import { brimmedHat } from '@server/generator/characters/hats'
import { hex } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [straw, red, skin]: [Colour, Colour, Colour] = [
  [0.85, 0.8, 0.7],
  [0.8, 0.1, 0.1],
  [0.8, 0.6, 0.5],
]

it('reads a hat with its brim and band, and leaves a cap as it is', () => {
  const crown = (x: number, y: number) => (Math.abs(x) < 7.5 && y > 8 && y < 16 ? (y < 10.5 ? red : straw) : null)
  const hat = brimmedHat((x, y) => (Math.abs(x) < 12.5 && y > 7 && y <= 8 ? straw : crown(x, y)), skin)!
  const [colour, band] = [hex(hat.colour), hex(hat.band)]
  expect(hat.wide).toBeGreaterThan(11)
  expect(hat.back).toBeLessThan(0.1)
  expect(Math.min(...colour)).toBeGreaterThan(0.6)
  expect(band[0]).toBeGreaterThan(band[1] * 3)
  expect(brimmedHat(crown, skin)).toBeNull()
})
