/*
 * Checks `carriedOn` on a made-up cloth whose hidden part is known, and on the case where there is
 * nothing to copy from.
 */
import { carriedOn } from '@server/generator/hair/carried'
import { statisticsOf } from '@server/generator/pixels/values'
import { expect, test } from 'vitest'

const [width, height] = [160, 120]
const plane = (valueAt: (x: number, y: number) => number) =>
  Float32Array.from({ length: width * height }, (_, at) => valueAt(at % width, Math.floor(at / width)))

test('cloth goes on behind hair with its own threads and in its own light', () => {
  const cloth = plane((x, y) => 0.3 + 0.002 * x + (y % 6 < 3 ? 0.08 : -0.08))
  // The hole spans columns 61 to 99 and so mirrors onto itself around 80: the other side offers no
  // help here.
  const open = plane((x, y) => (x > 60 && x < 100 && y < 70 ? 1 : 0))
  const seen = open.map((value) => 1 - value)
  const dark = cloth.map((value, at) => (open[at] ? 0 : value))
  const [made] = carriedOn([dark, dark, dark], { width, height, seen, open, fineness: 12, middle: 80 })
  const wrong = made!.map((value, at) => Math.abs(value - cloth[at]!))
  expect(statisticsOf(wrong, seen).mean).toBe(0)
  // Right light without the stripes would be off by 0.08 everywhere, so this limit demands the
  // threads, too.
  expect(statisticsOf(wrong, open).mean).toBeLessThan(0.03)
})

test('what nothing is seen of stays even', () => {
  const none = plane(() => 0)
  const open = plane((x) => (x > 80 ? 1 : 0))
  const grey = plane(() => 0.5)
  const [made] = carriedOn([grey, grey, grey], { width, height, seen: none, open, fineness: 12, middle: 80 })
  // Without sources no patches are copied, and dividing by a share of zero must not give NaN.
  expect(made!.every(Number.isFinite)).toBe(true)
})
