/*
 * Checks `spanned` on a plane where only the ten columns at either side are known.
 */
import { spanned } from '@server/generator/pixels/spanned'
import { expect, test } from 'vitest'

test('what is unknown lies evenly between what is known, whatever stands there', () => {
  const [width, height] = [60, 40]
  const known = new Float32Array(width * height).map((_, at) => (at % width < 10 || at % width >= 50 ? 1 : 0))
  // The 99 would show at once if an unknown value leaked into the result.
  const values = known.map((isKnown, at) => (isKnown ? (at % width < 10 ? 0.2 : 0.8) : 99))
  const [result] = spanned([values], known, width, height)
  const row = Array.from({ length: 6 }, (_, index) => result![20 * width + index * 10 + 5]!)
  expect(row[0]).toBeCloseTo(0.2)
  expect(row[5]).toBeCloseTo(0.8)
  // Expects 0.25, 0.4, 0.55 and 0.7 at columns 15 to 45, each within 0.05.
  for (let index = 1; index < row.length - 1; index++) expect(row[index]).toBeCloseTo(0.12 + 0.15 * index - 0.02, 1)
})
