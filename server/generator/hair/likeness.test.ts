/*
 * Small painted pictures check that colours thought up behind hair are held to what is seen beside
 * them. `madeOf` sends a hole between navy and skin through `withoutStrange` and hands back its
 * middle pixel; the last test sends a grey wall through `withinSeen`. In both, `seen` is the exact
 * complement of the hole.
 */
import { withinSeen, withoutStrange } from '@server/generator/hair/likeness'
import { type Colour, emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const [width, height, size] = [120, 80, 50]
const [navy, skin, orange] = [
  [0.08, 0.1, 0.2],
  [0.8, 0.6, 0.5],
  [1, 0.5, 0],
] as const satisfies Colour[]

/** Navy cloth on the left, skin on the right, and between them a place that was thought up in this colour. */
function madeOf(colour: Colour): Colour {
  const picture = emptyPicture(width, height, navy)
  const hole = picture.red.map((_, at) => (Math.abs((at % width) - 60) < 20 ? 1 : 0))
  const colourAt = (at: number) => (hole[at] ? colour : at % width < 60 ? navy : skin)
  for (const [channel, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = colourAt(at)[channel]!
  // Navy goes on behind the whole hole, so a rejected colour has to come out navy, not skin.
  const usual = navy.map((value) => new Float32Array(width * height).fill(value))
  const seen = hole.map((value) => 1 - value)
  const made = withoutStrange({ picture, size, hole, seen, usual })
  return planesOf(made).map((plane) => plane[40 * width + 60]!) as unknown as Colour
}

// Shaded navy is about 0.10 from navy by `apart`, below the limit of 0.14, so it stays. Its blue,
// 0.12 against 0.2, shows that it was not replaced, as one digit tolerates only 0.05.
test.each([
  ['skin', skin, skin],
  ['navy in the shade', [0.05, 0.06, 0.12], [0.05, 0.06, 0.12]],
  ['a thing in a colour of its own', orange, navy],
] as const)('behind the hair %s is only kept where the rest looks like it', (_, colour, expected) => {
  for (const [channel, value] of madeOf(colour).entries()) expect(value).toBeCloseTo(expected[channel]!, 1)
})

test('behind the hair a grey wall gets no red line of its own', () => {
  const hole = new Float32Array(width * height).map((_, at) => (Math.abs((at % width) - 60) < 20 ? 1 : 0))
  const wall = emptyPicture(width, height)
  // The sine gives the wall a spread of about 0.02, from which `withinSeen` takes how far a tone
  // may stray.
  for (const [channel, plane] of planesOf(wall).entries())
    for (let at = 0; at < plane.length; at++)
      plane[at] = at % width === 60 ? [0.9, 0.3, 0.3][channel]! : 0.55 + 0.03 * Math.sin(at)
  const { red, green } = withinSeen(
    wall,
    size,
    hole,
    hole.map((value) => 1 - value),
  )
  const line = 40 * width + 60
  expect([red[line], green[line]].map((value) => Math.abs(value! - 0.55) < 0.08)).toEqual([true, true])
})
