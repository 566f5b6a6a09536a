/*
 * Runs `holeOf` on scenes painted from boxes, where only the main thing is marked, and checks
 * which unmarked pixels go with it. Each test builds its colours and marks at the same size, so
 * that one index serves for the picture, the marks and the hole. Places far from the thing have to
 * be exactly 0 in the last two tests.
 */
import { expect, test } from 'vitest'
import { holeOf } from '@/engine/vision/fill/hole'

const [width, height] = [300, 200]
type Box = readonly [left: number, top: number, right: number, bottom: number]
const isIn = ([left, top, right, bottom]: Box, at: number) => {
  const [x, y] = [at % width, Math.floor(at / width)]
  return x >= left && x < right && y >= top && y < bottom
}

const tower: Box = [120, 60, 180, 150]
const mast: Box = [148, 45, 152, 60]
/**
 * In the same colour as the tower, but 40 columns away from it: colour alone must not be enough to
 * be taken.
 */
const bird: Box = [220, 20, 226, 24]
const shade: Box = [180, 136, 215, 150]
const meadow: Box = [0, 100, width, height]

test('a thing goes with its thin end and its shadow on grass, and a bird stays', () => {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) {
    const isDark = [tower, mast, bird].some((box) => isIn(box, at))
    const ground = isIn(shade, at) ? [35, 75, 23] : isIn(meadow, at) ? [160, 195, 95] : [130, 170, 230]
    data.set(isDark ? [90, 60, 50, 255] : [...ground, 255], at * 4)
  }
  const values = Float32Array.from({ length: width * height }, (_, at) => (isIn(tower, at) ? 1 : 0))
  const hole = holeOf({ width, height, data }, { width, height, values }, { shadow: true })
  const shareOf = (box: Box) => {
    const inside = hole.filter((_, at) => isIn(box, at))
    return inside.filter((value) => value > 200).length / inside.length
  }
  // Rounding to tenths forgives a few edge pixels: a share from 0.95 on counts as 1, one below
  // 0.05 as 0.
  expect([tower, mast, shade, bird].map((box) => Math.round(shareOf(box) * 10) / 10)).toEqual([1, 1, 1, 0])
})

test('what looks like a thin end stays where it belongs to a neighbour', () => {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++)
    data.set(isIn(tower, at) || isIn(mast, at) ? [90, 60, 50, 255] : [130, 170, 230, 255], at * 4)
  const values = Float32Array.from({ length: width * height }, (_, at) => (isIn(tower, at) ? 1 : 0))
  const staying = Uint8ClampedArray.from(values, (_, at) => (isIn(mast, at) ? 255 : 0))
  const takenOf = (hole: Uint8ClampedArray) =>
    hole.filter((value, at) => value > 200 && isIn([148, 46, 152, 56], at)).length
  const marked = { width, height, values }
  // The counted box holds 40 pixels of the mast. That over 30 go here shows that the 0 below is
  // owed to `staying`.
  expect(takenOf(holeOf({ width, height, data }, marked))).toBeGreaterThan(30)
  expect(takenOf(holeOf({ width, height, data }, marked, { staying }))).toBe(0)
})

test('a reflection goes as well, also where it runs out of the picture', () => {
  const bird: Box = [130, 40, 170, 120]
  const mirrored: Box = [130, 122, 170, height]
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) {
    const y = Math.floor(at / width)
    const isBright = isIn(bird, at) || isIn(mirrored, at)
    // Rows are mirrored about 121: row 123 shows the bird's last row, 119, and the picture's last
    // row, 199, shows 43. The image of rows 40 to 42 would lie below the picture.
    const row = y < 121 ? y : 242 - y
    data.set(isBright ? [240, 150 + row, 200, 255] : [40, 70 + row / 4, 90, 255], at * 4)
  }
  const values = Float32Array.from({ length: width * height }, (_, at) => (isIn(bird, at) ? 1 : 0))
  const hole = holeOf({ width, height, data }, { width, height, values }, { shadow: true })
  const left = hole.filter((value, at) => isIn(mirrored, at) && value < 200)
  expect(left.length).toBe(0)
  expect(hole.filter((value, at) => value && at % width < 100).length).toBe(0)
})

test('the dark stripes of a rug are no shadow', () => {
  const rug: Box = [60, 130, 240, 170]
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) {
    // Of twelve rows eight are dark, at about 0.27 of the light colour in all three channels, as
    // an even shadow would make them.
    const isDark = isIn(rug, at) && Math.floor(at / width) % 12 > 3
    data.set([...(isIn(tower, at) ? [200, 60, 50] : isDark ? [60, 57, 54] : [220, 210, 200]), 255], at * 4)
  }
  const values = Float32Array.from({ length: width * height }, (_, at) => (isIn(tower, at) ? 1 : 0))
  const hole = holeOf({ width, height, data }, { width, height, values }, { shadow: true })
  // Ends 15 columns short of the tower, so that the rim taken around the marks is not counted.
  const beside: Box = [60, 130, 105, 170]
  expect(hole.filter((value, at) => value && isIn(beside, at)).length).toBe(0)
})
