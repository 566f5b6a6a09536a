/*
 * Checks `paintIn` on small painted pictures with known colours, each reaching its result another
 * way: by hue alone, by shapes on a colourless thing, and by setting aside a colour that misses
 * the outline. Paint values have soft edges, so single pixels well inside each area are rounded to
 * 0 or 1.
 */
import { paintIn } from '@server/generator/paint'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('finds the paint of a thing in light and shade, but neither its window nor its lamp', async () => {
  const side = 120
  const picture = emptyPicture(side, side, [0.9, 0.45, 0.1])
  const mask = new Float32Array(side * side).fill(1)
  const fill = (top: number, [red, green, blue]: readonly [number, number, number]) => {
    for (let y = top; y < top + 30; y++)
      for (let x = 0; x < side; x++) {
        picture.red[y * side + x] = red
        picture.green[y * side + x] = green
        picture.blue[y * side + x] = blue
      }
  }
  // Four bands of 30 rows: lit orange, dark glass, the same orange at half the light, and a pale
  // lamp. The sampled rows are their middles.
  fill(30, [0.2, 0.24, 0.28])
  fill(60, [0.45, 0.22, 0.05])
  fill(90, [0.9, 0.9, 0.8])
  const paint = await paintIn(picture, mask)
  expect([15, 45, 75, 105].map((y) => Math.round(paint[y * side + 60]!))).toEqual([1, 0, 1, 0])
})

it('finds white paint in the shade as well, but not a window that mirrors the sky', async () => {
  const [width, height] = [320, 240]
  const picture = emptyPicture(width, height, [0.3, 0.4, 0.25])
  const thing = new Float32Array(width * height)
  for (let y = 60; y < 200; y++)
    for (let x = 40; x < 280; x++) {
      const isWindow = x > 110 && x < 210 && y > 80 && y < 125
      // Brightness alone can't decide here: the window reaches 0.64 at its top, while the paint
      // sinks to about 0.59 at its foot.
      const light = isWindow ? 0.42 + (125 - y) / 200 : 0.95 - Math.max(0, y - 130) / 190
      for (const plane of [picture.red, picture.green, picture.blue]) plane[y * width + x] = light
      thing[y * width + x] = 1
    }
  const paint = await paintIn(picture, thing)
  const places = [
    [70, 90],
    [160, 185],
    [160, 102],
  ] as const
  expect(places.map(([x, y]) => Math.round(paint[y * width + x]!))).toEqual([1, 1, 0])
})

it('takes the coffee in a white cup for no paint, nor the milk on it', async () => {
  const side = 200
  const picture = emptyPicture(side, side, [0.25, 0.14, 0.1])
  const cup = new Float32Array(side * side)
  for (let at = 0; at < cup.length; at++) {
    const away = Math.hypot((at % side) - 100, Math.floor(at / side) - 100)
    if (away > 80) continue
    // Milk and cup share one colour, so only the place tells them apart: the milk lies within the
    // span of the coffee ring.
    const colour = away > 55 || away < 12 ? [0.85, 0.88, 0.9] : [0.7, 0.42, 0.2]
    for (const [index, plane] of [picture.red, picture.green, picture.blue].entries()) plane[at] = colour[index]!
    cup[at] = 1
  }
  const paint = await paintIn(picture, cup)
  expect([100, 130, 168].map((x) => Math.round(paint[100 * side + x]!))).toEqual([0, 0, 1])
})
