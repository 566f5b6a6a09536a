/*
 * Paints a light head and body of 190, with a cap of hair of 66, before a wall of 60, and checks
 * that the matte keeps the hair and leaves the wall empty.
 */
import { expect, test } from 'vitest'
import { matteOf } from '@/engine/vision/subject/matte'

const side = 400
const from = (make: (x: number, y: number) => number) =>
  Float32Array.from({ length: side * side }, (_, at) => make(at % side, Math.floor(at / side)))
const away = (x: number, y: number) => Math.hypot(x - 200, y - 60)

test('somebody far away keeps their thin hair, though it is nearly as dark as the wall behind', async () => {
  const isHair = (x: number, y: number) => y < 60 && away(x, y) > 16 && away(x, y) < 22
  const isThere = (x: number, y: number) => away(x, y) < 22 || (y > 80 && Math.abs(x - 200) < 150)
  const shade = from((x, y) => (isHair(x, y) ? 66 : isThere(x, y) ? 190 : 60))
  const picture = { width: side, height: side, data: new Uint8ClampedArray(side * side * 4).fill(255) }
  for (const [at, value] of shade.entries()) picture.data.fill(value, at * 4, at * 4 + 3)
  const mask = (is: (x: number, y: number) => boolean) => ({
    width: side,
    height: side,
    data: from((x, y) => Number(is(x, y))),
  })
  // The cap has about 358 pixels of hair, so hair widens the doubtful edge by only about 19 * 0.08
  // = 1.5 pixels. The usual share would be over 5, nearly the cap's whole thickness of 6.
  const alpha = await matteOf(picture, mask(isThere), { hair: mask(isHair) })
  expect(alpha[41 * side + 200]).toBeGreaterThan(200)
  expect(alpha[20 * side + 200]).toBe(0)
})
