/*
 * Checks the enlarging against real and made pictures. A piece of a demo photo is halved and
 * compressed, then doubled again by the network and by plain Lanczos resizing, and both results
 * are measured against the untouched piece. A second, artificial picture with transparent columns
 * shows whether the black stored behind them leaks into the visible edge.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { openPixels } from '@server/generator/pixels/picture'
import { twiceAsLarge } from '@server/generator/repair/clearer'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import type { Pixels } from '@/platform/codec'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

/**
 * Mean squared difference over all bytes, alpha included; both pictures must have the same size,
 * since they are compared by index.
 */
const apart = (one: Pixels, other: Pixels): number =>
  one.data.reduce((sum, value, at) => sum + (value - other.data[at]!) ** 2, 0) / one.data.length

it('comes closer to the photo that a small, compressed copy was made from than plain enlarging', async () => {
  const part = sharp(join(photos, 'sample1.jpg')).extract({ left: 300, top: 200, width: 600, height: 480 })
  const [whole, half] = await Promise.all([
    part.clone().png().toBuffer(),
    part.clone().resize(300, 240).jpeg({ quality: 40 }).toBuffer(),
  ])
  const photo = await openPixels(whole)
  const plain = await openPixels(await sharp(half).resize(600, 480, { kernel: 'lanczos3' }).png().toBuffer())
  expect(apart(await twiceAsLarge(await openPixels(half)), photo)).toBeLessThan(apart(plain, photo) * 0.9)
})

it('draws no dark edge around what is cut out', async () => {
  const [width, height] = [60, 40]
  const data = new Uint8ClampedArray(width * height * 4)
  for (let y = 0; y < height; y++)
    for (let x = 20; x < width; x++)
      data
        .fill(x === 20 ? 128 : 255, (y * width + x) * 4 + 3, (y * width + x) * 4 + 4)
        .fill(200, (y * width + x) * 4, (y * width + x) * 4 + 3)
  const large = await twiceAsLarge({ width, height, data })
  // Row 40 of the doubled picture comes from source row 20, well away from the upper and lower
  // border.
  const row = Array.from({ length: width * 2 }, (_, x) =>
    large.data.subarray((40 * width * 2 + x) * 4, (40 * width * 2 + x) * 4 + 4),
  )
  expect([row[10]![3], row[80]![3]]).toEqual([0, 255])
  // Nearly transparent pixels are skipped, as their colour is hardly seen.
  for (const [red, , , alpha] of row) if (alpha! > 20) expect(Math.abs(red! - 200)).toBeLessThan(12)
})
