/*
 * Runs gradedColour over six skin tones and each look of the imported groups: an empty grading
 * must change nothing, and a look must keep skins skin-like and greys in order.
 */
import { expect, test } from 'vitest'
import { groups } from './colourLooks'
import { gradedColour } from './grading'

/** Skin in the light and in the shade, from very dark to very fair. */
const skins = [
  [60, 38, 30],
  [92, 60, 46],
  [141, 94, 70],
  [198, 145, 115],
  [232, 190, 165],
  [248, 222, 206],
].map((skin) => skin.map((value) => value / 255) as [number, number, number])

const looks = Object.entries(groups).flatMap(([group, { looks }]) =>
  Object.entries(looks).map(([name, grading]) => ({ group, name, grading })),
)

test('a colour without a look stays as it is', () => {
  for (const skin of [...skins, [0, 0, 0], [1, 1, 1], [0, 0.2, 1]] as [number, number, number][])
    for (const [at, value] of gradedColour(skin, {}).entries()) expect(value).toBeCloseTo(skin[at]!, 3)
})

test('every look keeps every skin a skin, and light lighter than dark', () => {
  expect(looks.length).toBeGreaterThanOrEqual(40)
  for (const { group, name, grading } of looks) {
    const graded = skins.map((skin) => gradedColour(skin, grading))
    // Black-and-white looks are left out because equal channels can't pass these strict
    // comparisons.
    if (group !== 'blackAndWhite')
      for (const [red, green, blue] of graded)
        expect(red > green && green > blue, `${name}: ${red} ${green} ${blue}`).toBe(true)
    const greys = Array.from({ length: 33 }, (_, at) => gradedColour([at / 32, at / 32, at / 32], grading)[1])
    // toSorted returns a copy, so the ramp is compared with its own ascending order; equal
    // neighbours pass, a falling step fails.
    expect(greys, name).toEqual(greys.toSorted((one, other) => one - other))
  }
})
