import { emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { printIn } from '@server/generator/repair/paper'
import { hasOneTone } from '@server/generator/repair/restore'
import { expect, it } from 'vitest'

const [width, height] = [400, 300]

function painted(colourAt: (x: number, y: number) => readonly [number, number, number]): Picture {
  const picture = emptyPicture(width, height)
  const planes = planesOf(picture)
  for (let at = 0; at < width * height; at++) {
    const colour = colourAt(at % width, Math.floor(at / width))
    for (const [index, plane] of planes.entries()) plane[at] = colour[index]!
  }
  return picture
}

const scene = (x: number, y: number) => 0.45 + 0.3 * Math.sin(x / 11) * Math.cos(y / 13)
const grey = (light: number) => [light, light, light] as const

it.each([
  ['inside its margin', (x: number, y: number) => x >= 20 && x < 380 && y >= 24 && y < 276, [21, 25, 358, 250]],
  ['that lies askew', (x: number, y: number) => x >= 20 + y / 100 && x < 380 && y >= 24 && y < 276, [23, 25, 356, 250]],
  ['that reaches to the edges', () => true, null],
  ['under a white sky', (_x: number, y: number) => y >= 24, null],
] as const)('finds a print %s', (_, isPrint, expected) => {
  const box = printIn(painted((x, y) => grey(isPrint(x, y) ? scene(x, y) : 0.92)))
  expect(box && [box.x, box.y, box.width, box.height]).toEqual(expected)
})

it.each([
  ['a grey print', (x: number, y: number) => grey(scene(x, y)), true],
  [
    'one that yellowed from left to right',
    (x: number, y: number) => [scene(x, y), scene(x, y) * 0.95, scene(x, y) * (0.9 - x / 1300)],
    true,
  ],
  ['a faded photo of two colours', (x: number, y: number) => [scene(x, y), 0.45, 0.6 - scene(y, x) * 0.3], false],
] as const)('tells by its tone whether %s was black and white', (_, colourAt, expected) => {
  expect(hasOneTone(painted((x, y) => colourAt(x, y) as readonly [number, number, number]))).toBe(expected)
})
