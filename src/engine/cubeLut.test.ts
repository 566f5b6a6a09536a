import { describe, expect, test } from 'vitest'
import { fitCubeLutToMatrix, identityMatrix, lerpColorMatrix, readCubeLut, relativeColorMatrix } from '@/engine/cubeLut'

/** A table of two steps per channel whose colours come from `color`. */
function cube(color: (red: number, green: number, blue: number) => number[]): string {
  const rows = Array.from({ length: 8 }, (_, at) => color(at % 2, (at >> 1) % 2, at >> 2).join(' '))
  return ['TITLE "look"', '# note', 'LUT_3D_SIZE 2', 'DOMAIN_MIN 0 0 0', '', ...rows].join('\r\n')
}
const round = (matrix: number[] | null) => matrix?.map((value) => Math.round(value * 1e6) / 1e6 + 0)

describe('a colour table', () => {
  test('is read with red fastest, clamped, and 1 for what is no number', () => {
    const text = cube((red, green, blue) => [red * 1.5, green - 0.5, blue]).replace(/0 -0.5 0/, 'nan -0.5 0')
    const table = readCubeLut(text)!
    expect(table.size).toBe(2)
    expect([...table.values.subarray(0, 6)]).toEqual([1, 0, 0, 1, 0, 0])
    expect([...table.values.subarray(6, 9)]).toEqual([0, 0.5, 0])
  })

  test.each([
    ['a missing row', cube((...color) => color).replace(/\r\n[^\r]+$/, '')],
    ['no size', cube((...color) => color).replace('LUT_3D_SIZE 2', '')],
    ['a size that is no number', cube((...color) => color).replace('SIZE 2', 'SIZE two')],
    ['only a 1D size', 'LUT_1D_SIZE 1\n0 0 0'],
  ])('with %s is none', (_, text) => {
    expect(readCubeLut(text)).toBeNull()
    expect(fitCubeLutToMatrix(text)).toBeNull()
  })

  test('becomes the matrix it was made from', () => {
    const matrix = fitCubeLutToMatrix(cube((red, green, blue) => [0.5 * red + 0.2, green, 0.3 * red + 0.7 * blue]))
    expect(round(matrix)).toEqual([0.5, 0, 0, 0, 51, 0, 1, 0, 0, 0, 0.3, 0, 0.7, 0, 0, 0, 0, 0, 1, 0])
  })
})

test('a relative matrix brings one look to another', () => {
  const warm = fitCubeLutToMatrix(cube((red, green, blue) => [0.8 * red + 0.2, green, 0.5 * blue]))!
  const cold = fitCubeLutToMatrix(cube((red, green, blue) => [0.6 * red, 0.9 * green, blue + 0.1 * red]))!
  expect(round(relativeColorMatrix(warm, warm))).toEqual(identityMatrix)
  const step = relativeColorMatrix(warm, cold)!
  const apply = (matrix: number[], color: number[]) =>
    [0, 1, 2].map((row) => color.reduce((sum, value, at) => sum + value * matrix[row * 5 + at]!, matrix[row * 5 + 4]!))
  const direct = apply(cold, [100, 150, 200])
  for (const [at, value] of apply(step, apply(warm, [100, 150, 200])).entries())
    expect(value).toBeCloseTo(direct[at]!, 6)
  expect(relativeColorMatrix(lerpColorMatrix(identityMatrix, 0).fill(0, 0, 5), warm)).toBeNull()
})
