import { describe, expect, test } from 'vitest'
import { readCubeLut } from '@/engine/cubeLut'

/** A table of two steps per channel whose colours come from `color`. */
function cube(color: (red: number, green: number, blue: number) => number[]): string {
  const rows = Array.from({ length: 8 }, (_, at) => color(at % 2, (at >> 1) % 2, at >> 2).join(' '))
  return ['TITLE "look"', '# note', 'LUT_3D_SIZE 2', 'DOMAIN_MIN 0 0 0', '', ...rows].join('\r\n')
}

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
  })
})
