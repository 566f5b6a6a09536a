/*
 * Draws letters as upright bars inside a generous mark and checks what `writingIn` leaves of that
 * mark. The bars stand on a wall with uneven light or in a bubble of one colour. Results are
 * counted as shares of the letters' own area, so the same measure serves thin and wide strokes.
 */
import { expect, test } from 'vitest'
import { writingIn } from '@/engine/vision/fill/writing'
import type { Pixels } from '@/platform/codec'

const [width, height] = [600, 300]
/** A wall in changing light, with some grain. */
const wall = (x: number, y: number) => 90 + x / 8 + y / 6 + ((x * 7 + y * 13) % 9)
const isMarked = (x: number, y: number) => x > 60 && x < 540 && y > 70 && y < 230

function found(isLetter: (x: number, y: number) => boolean, colour: number[]) {
  const picture: Pixels = { width, height, data: new Uint8ClampedArray(width * height * 4).fill(255) }
  const values = new Float32Array(width * height)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      const light = wall(x, y)
      // Three values are set per pixel, which leaves the alpha at 255.
      picture.data.set(isLetter(x, y) ? colour : [light, light - 10, light - 20], at * 4)
      if (isMarked(x, y)) values[at] = 1
    }
  }
  const writing = writingIn(picture, { width, height, values })
  let [letters, taken, wrong] = [0, 0, 0]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (isLetter(x, y)) letters++
      if (writing.values[at]) isLetter(x, y) ? taken++ : wrong++
    }
  return { taken: taken / letters, wrong: wrong / letters }
}

test.each([
  // Each with a rim around it, which is nearly as much as thin strokes themselves.
  ['thin strokes', 60, 5, 1.6],
  ['a title as wide as a thumb', 120, 44, 0.3],
])('%s go to their last pixel, and what stands between them stays', (_name, every, stroke, rim) => {
  // At a longer side of 600 the widest stroke comes to 7 pixels: bars of 5 stay below it, those of
  // 44 go far beyond.
  const isLetter = (x: number, y: number) => x > 100 && x < 500 && y > 100 && y < 200 && x % every < stroke
  const { taken, wrong } = found(isLetter, [250, 225, 70])
  // A mark handed back unchanged would pass here too, but its wrong share would be about 21 for
  // the thin strokes and 4 for the title.
  expect(taken).toBe(1)
  expect(wrong).toBeLessThan(rim)
})

test('of a speech bubble only the words go', () => {
  const picture: Pixels = { width, height, data: new Uint8ClampedArray(width * height * 4).fill(245) }
  const isWord = (x: number, y: number) => x > 120 && x < 400 && y > 130 && y < 160 && x % 14 < 4
  const values = Float32Array.from({ length: width * height }, (_, at) =>
    isMarked(at % width, Math.floor(at / width)) ? 1 : 0,
  )
  for (let y = 100, at = 100 * width; y < 190; y++)
    for (let x = 0; x < width; x++, at++)
      if (x > 80 && x < 520) picture.data.set(isWord(x, y) ? [20, 20, 20] : [190, 215, 250], at * 4)
  const writing = writingIn(picture, { width, height, values })
  expect(writing.values[145 * width + 126]).toBe(1)
  // This place lies in the mark and in the bubble but right of the last word, so it shows that the
  // mark was narrowed.
  expect(writing.values[145 * width + 480]).toBe(0)
})
