/*
 * Edits a painted photo in known ways, works out each edit from the plain and the edited version,
 * and applies it to the plain one, which must then nearly match the edited one. Also covers an
 * unchanged photo and two refusals: mirrored content and swapped sides.
 */
import { expect, it } from 'vitest'
import { retouched, retouchSince } from '@/engine/vision/retouch'
import type { Pixels } from '@/platform/codec'

type Colour = readonly [red: number, green: number, blue: number]

const [width, height] = [160, 120]
const painted = (colour: (x: number, y: number) => Colour): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) data.set([...colour(at % width, Math.floor(at / width)), 255], at * 4)
  return { width, height, data }
}
const colourAt = ({ data }: Pixels, x: number, y: number): Colour => {
  const at = (y * width + x) * 4
  return [data[at]!, data[at + 1]!, data[at + 2]!]
}
const changed = (picture: Pixels, change: (colour: Colour, x: number, y: number) => Colour): Pixels =>
  painted((x, y) => change(colourAt(picture, x, y), x, y))

/** Fields of many colours, unlike from left to right. */
const photo = painted((x, y) => {
  // Fields are 13 × 11 pixels. At (70, 20) column 5 and row 1 give red 444 % 256 = 188, green 842
  // % 256 = 74 and blue 128.
  const [column, row] = [Math.floor(x / 13), Math.floor(y / 11)]
  return [(column * 83 + row * 29) % 256, (column * column * 31 + row * 67) % 256, (column * 17 + row * row * 43) % 256]
})

it.each<[string, (colour: Colour, x: number, y: number) => Colour]>([
  ['darker', ([red, green, blue]) => [red * 0.6, green * 0.6, blue * 0.6]],
  ['warmer', ([red, green, blue]) => [red * 0.8 + 40, green, blue * 0.7]],
  [
    'grey',
    ([red, green, blue]) => {
      const light = red * 0.3 + green * 0.59 + blue * 0.11
      return [light, light, light]
    },
  ],
  // What was painted over tells nothing of the rest.
  [
    'darker with a part erased',
    ([red, green, blue], x) => (x < 40 ? [90, 90, 90] : [red * 0.6, green * 0.6, blue * 0.6]),
  ],
])('makes a %s photo of an older copy', (_how, change) => {
  const now = changed(photo, change)
  const same = retouched(photo, retouchSince(photo, now)!)
  // The places start at x 70, well clear of the erased strip below 40, whose leftover change is
  // evened out only a few pixels beyond its edge.
  for (const [x, y] of [
    [70, 20],
    [110, 60],
    [150, 115],
  ] as const)
    for (const [channel, value] of colourAt(same, x, y).entries())
      expect(Math.abs(value - colourAt(now, x, y)[channel]!)).toBeLessThan(8)
})

it('leaves a picture alone when nothing has changed, and knows what shows something else by now', () => {
  // `toBe` asks for the very same object: with no change to apply, `retouched` hands its input
  // back uncopied.
  expect(retouched(photo, retouchSince(photo, photo)!)).toBe(photo)
  const mirrored = painted((x, y) => colourAt(photo, width - 1 - x, y))
  expect(retouchSince(photo, mirrored)).toBeNull()
  // 160 × 120 against 120 × 160 fails on shape alone, before any colours are compared.
  expect(retouchSince(photo, { width: height, height: width, data: photo.data })).toBeNull()
})
