/*
 * Checks on a small painted cloth how a print takes another colour. The helper builds stripes and
 * a garment that covers them all; one test recolours them and compares single pixels, the other
 * makes sure that cloth without a print, and a wish for white, are told apart.
 */
import { hasTones, inNewTones, isColourless } from '@server/generator/byWords/prints'
import type { Garment } from '@server/generator/people/garment'
import { type Colour, emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [width, height] = [60, 40]
const [red, white, blue]: Colour[] = [
  [0.7, 0.1, 0.15],
  [0.92, 0.9, 0.88],
  [0.18, 0.42, 0.78],
]
/** A red cloth, with every third stripe in another colour. */
function cloth(other: Colour): { picture: Picture; garment: Garment } {
  const picture = emptyPicture(width, height, red)
  // Stripes are 5 pixels wide: columns 0 to 4 get the other colour, 5 to 14 stay red, and so on.
  for (let at = 0; at < width * height; at++)
    if (Math.floor((at % width) / 5) % 3 === 0) [picture.red[at], picture.green[at], picture.blue[at]] = other
  const mask = new Float32Array(width * height).fill(1)
  const area = { x: 0, y: 0, width, height }
  const garment = { area, mask, wearer: { size: 30 }, exposure: 1 }
  return { picture, garment: garment as unknown as Garment }
}
const colourAt = ({ red, green, blue }: Picture, at: number) => [red[at]!, green[at]!, blue[at]!]

it('dyes a printed cloth and leaves its white flowers white', () => {
  const { picture, garment } = cloth(white!)
  expect(hasTones(picture, garment)).toBe(true)
  const fresh = inNewTones(picture, garment, blue!)
  // In the top row, column 2 lies in a white stripe and column 10 in a red one.
  const [flower, ground] = [colourAt(fresh, 2), colourAt(fresh, 10)] as [number[], number[]]
  expect(Math.max(...flower) - Math.min(...flower)).toBeLessThan(0.1)
  expect(Math.min(...flower)).toBeGreaterThan(0.8)
  expect(ground[2]! - ground[0]!).toBeGreaterThan(0.3)
})

it('gives plain cloth, and whoever wants white or black, a new one', () => {
  // Red stripes on red leave one even colour, with neither other tones nor fine detail.
  const { picture, garment } = cloth(red!)
  expect(hasTones(picture, garment)).toBe(false)
  expect([white!, blue!].map(isColourless)).toEqual([true, false])
})
