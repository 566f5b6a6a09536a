/*
 * Fills a scratch across two surfaces with flat colour, then checks that grain returns only where
 * the surface around it has some.
 */
import { emptyPicture, planesOf, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { withTexture } from '@server/generator/repair/texture'
import { expect, it } from 'vitest'

const [width, height] = [120, 90]

it('gives a closed scratch the grain of the surface that it lies on', () => {
  const random = randomFrom(3)
  const picture = emptyPicture(width, height)
  // Rows 43 to 47, across the full width.
  const isScratch = (at: number) => Math.abs(Math.floor(at / width) - 45) < 3
  // Dark cloth is grainy on the left, and a bright wall on the right is even.
  for (let at = 0; at < picture.red.length; at++) {
    const isCloth = at % width < 60
    const light = isCloth && !isScratch(at) ? 0.3 + (random() - 0.5) * 0.1 : isCloth ? 0.3 : 0.8
    for (const plane of planesOf(picture)) plane[at] = light
  }
  const mask = picture.red.map((_, at) => (isScratch(at) ? 1 : 0))
  const { red } = withTexture(picture, mask)
  const spreadOf = (values: Values, left: number) => {
    // Both windows of 40 columns stay clear of the border at column 60, where the surfaces meet.
    const part = Array.from(values).filter((_, at) => isScratch(at) && at % width >= left && at % width < left + 40)
    const mean = part.reduce((sum, value) => sum + value, 0) / part.length
    return Math.sqrt(part.reduce((sum, value) => sum + (value - mean) ** 2, 0) / part.length)
  }
  // Even noise 0.1 wide has a spread of about 0.029, so most of it must come back. The wall
  // differs from the cloth by 0.5, too much to borrow its grain.
  expect(spreadOf(red, 5)).toBeGreaterThan(0.02)
  expect(spreadOf(red, 75)).toBeLessThan(0.002)
  expect(red.every((value, at) => mask[at] || value === picture.red[at])).toBe(true)
})
