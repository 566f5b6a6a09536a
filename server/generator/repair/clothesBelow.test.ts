/*
 * Builds a portrait whose lower edge cuts through clothes of a chosen light, with an empty half
 * below, and checks what is laid there. Picture and hole are changed in place, so both are read
 * after the call, along with the returned mask.
 */
import { emptyPicture, openPicture, type Picture, planesOf, resized } from '@server/generator/pixels/picture'
import { clothesBelow } from '@server/generator/repair/clothesBelow'
import { expect, it } from 'vitest'

const side = 312

/** Somebody down to the chest in a jumper of this light, with as much room below. */
async function portrait(lightAt: (x: number) => number): Promise<Picture> {
  const person = await resized(await openPicture('tools/content/people/zoe/studio.jpg'), side, side)
  const result = emptyPicture(side, side * 2)
  for (const [channel, plane] of planesOf(result).entries()) {
    plane.set(planesOf(person)[channel]!)
    for (let y = 200; y < side; y++)
      for (let x = 0; x < side; x++) {
        const isBeside = x < 45 || x >= 265
        // Rows 302 to 311 are the ten that get averaged, as 312 * 0.03 rounds up to 10.
        if (isBeside || y >= 302) plane[y * side + x] = isBeside ? 0.45 : lightAt(x)
      }
  }
  return result
}

// The strap is 9 columns wide, so a median over about 25 columns to each side ignores it. The
// stripes stray from their median by 0.4 in four of ten columns, 0.16 on average and above the
// limit of 0.05.
it.each([
  ['plain clothes', () => 0.8, 0.8],
  ['plain clothes with a strap', (x: number) => (x > 150 && x < 160 ? 0.5 : 0.8), 0.8],
  ['no pattern', (x: number) => (x % 10 < 4 ? 0.55 : 0.95), 0],
])('leads to %s below a photo, and leaves the rest to be painted', async (_what, lightAt, expected) => {
  const picture = await portrait(lightAt)
  const hole = new Float32Array(side * side * 2).fill(1, side * side)
  const frame = { left: 0, top: 0, right: side - 1, bottom: side - 1 }
  const laid = await clothesBelow(picture, hole, frame, 500)
  const [below, beside, between] = [550 * side + 155, 550 * side + 5, 400 * side + 155]
  expect(picture.red[below]).toBeCloseTo(expected)
  expect(laid?.[below] ?? 0).toBe(1 - hole[below]!)
  expect([hole[below], hole[beside], hole[between]]).toEqual([expected ? 0 : 1, 1, 1])
})
