/*
 * Paints small flat pictures with matching masks and checks three things: whether a region counts
 * as sky, which hour a wish leads to, and how evening light colours land.
 */
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { inLightOf, isSky } from '@server/generator/repair/sky'
import { daylightOf } from '@server/generator/scenes/daylight'
import { skyFor } from '@server/generator/scenes/scene'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

const [width, height] = [90, 60]

/** A bright or blue part down to a row, dark land below it, and perhaps a person before both. */
function view(colour: readonly [number, number, number], until: number, someone: boolean) {
  const picture = emptyPicture(width, height, [0.35, 0.33, 0.28])
  const [region, person] = [new Float32Array(width * height), new Float32Array(width * height)]
  for (let at = 0; at < region.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    // The person widens downwards: in row 59 the half width is 10 + 59 * 0.6 = 45.4, which covers
    // the picture. The white wall therefore hardly reaches the lower edge, and is refused because
    // no column has free land below it.
    if (someone && y > 20 && Math.abs(x - 45) < 10 + y * 0.6) person[at] = 1
    else if (y < until) {
      region[at] = 1
      for (const [index, plane] of planesOf(picture).entries()) plane[at] = colour[index]!
    }
  }
  return isSky(picture, region, person)
}

// The warm wall has land below it like a sky, so its score must refuse it: 5 * (0.55 - 0.74) takes
// off 0.95.
it.each([
  ['a blue sky over land', [0.4, 0.62, 0.9], 30, false, true],
  ['a white sky behind somebody in a field', [0.93, 0.94, 0.95], 40, true, true],
  ['a white wall that goes down to the lower edge', [0.93, 0.94, 0.95], height, true, false],
  ['a blue wall that goes down to the lower edge', [0.4, 0.62, 0.9], height, false, false],
  ['a warm wall over a floor', [0.74, 0.66, 0.55], 35, false, false],
] as const)('knows %s', (_, colour, until, someone, expected) => {
  expect(view(colour, until, someone)).toBe(expected)
})

it.each([
  ['make the sky blue', 'day'],
  ['a pink sky', 'sunset'],
  ['a cloudy sky', 'day'],
  ['a starry sky at night', 'night'],
])('"%s" is seen by %s', (words, time) => expect(skyFor(readWish(words)).time).toBe(time))

it('turns a green meadow golden at sunset, neither brown nor violet', () => {
  const nobody = new Float32Array(width * height)
  // An empty person mask lets the full light through; sunset multiplies bright red by about 1.07,
  // green by 0.85 and blue by 0.61.
  const meadow = inLightOf(emptyPicture(width, height, [0.45, 0.55, 0.3]), daylightOf('sunset', 'clear', 0.3), nobody)
  const [red, green, blue] = planesOf(meadow).map((plane) => plane[0]!) as [number, number, number]
  expect([red > green, green > blue * 1.5, red > 0.42]).toEqual([true, true, true])
})
