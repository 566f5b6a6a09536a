/*
 * Paints one small picture of a jacket over a parted shirt, then checks single places to see which
 * garment each falls to.
 */
import { jacketAround, upToSeams } from '@server/generator/people/seams'
import type { TappedClothes } from '@server/generator/people/taps'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [side, unit] = [120, 30]
/**
 * Here x counts from the middle column, so a place is found again at y * side + 60 + x.
 */
const places = Array.from({ length: side * side }, (_, at) => ({ x: (at % side) - 60, y: Math.floor(at / side) }))
const shapeOf = (holds: (x: number, y: number) => boolean) =>
  Uint8Array.from(places, ({ x, y }) => (y >= 30 && holds(x, y) ? 1 : 0))

/** A jeans jacket over an open grey shirt, below which something black is worn. */
const isShirt = (x: number) => Math.abs(x) < 14 && Math.abs(x) > 4
const picture = emptyPicture(side, side)
for (const [index, plane] of planesOf(picture).entries())
  for (const [at, { x }] of places.entries())
    plane[at] = (isShirt(x) ? [0.6, 0.6, 0.62] : Math.abs(x) < 14 ? [0.05, 0.05, 0.05] : [0.2, 0.3, 0.5])[index]!
const tapped = {
  ...{ box: { x: 0, y: 0, width: side, height: side }, part: picture, width: side, height: side },
  ...{ unit, chin: { x: 60, y: 20 } },
} as TappedClothes
const worn = shapeOf((x) => Math.abs(x) < 44)

it('gives a lapel that passed for the shirt back to the jacket', () => {
  // The false lapel touches the right half of the shirt, so only its colour can part them.
  const rough = shapeOf((x, y) => isShirt(x) || (x >= 14 && x < 22 && y > 60 && y < 85))
  const shirt = upToSeams(rough, worn, tapped)
  expect([-9, 9, 18].map((x) => shirt[72 * side + 60 + x])).toEqual([1, 1, 0])
})

it('takes what is seen between the halves of a shirt for no part of the jacket', () => {
  // The gap has 9 × 90 = 810 places, below 15% of the 6210 outside the shirt, and is centred on
  // the chin; each jacket side has 2700 and stays.
  const jacket = jacketAround(shapeOf(isShirt), worn, tapped)
  expect([-30, 0, 9, 30].map((x) => jacket[80 * side + 60 + x])).toEqual([1, 0, 0, 1])
})
