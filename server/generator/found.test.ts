/*
 * Draws bodies and holes as rectangles in small masks and reads single pixels of the results, to
 * pin down which gaps count as part of a person.
 */
import { hiddenIn, wholly } from '@server/generator/found'
import { expect, test } from 'vitest'

const [width, height] = [120, 200]
type Place = readonly [left: number, top: number, right: number, bottom: number]
const maskOf = (...places: Place[]) =>
  Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return places.some(([left, top, right, bottom]) => x >= left && x < right && y >= top && y < bottom) ? 1 : 0
  })

test('a waist that somebody stood before is theirs who stay, and the room beside them is not', () => {
  const stays = maskOf([40, 20, 80, 80], [40, 120, 80, 190])
  const hidden = hiddenIn(maskOf([0, 20, 40, 190], [40, 80, 80, 120]), stays, width, height)!
  // Read in turn: the gap between both body parts, the room beside them, and the body itself,
  // which is not hidden.
  expect([hidden[100 * width + 60], hidden[100 * width + 20], hidden[50 * width + 60]]).toEqual([1, 0, 0])
  expect(hiddenIn(maskOf([0, 20, 40, 190]), stays, width, height)).toBeNull()
  // The upper part is hair, and what ends there is a head.
  expect(hiddenIn(maskOf([40, 80, 80, 120]), stays, width, height, 90)).toBeNull()
})

test('the small gap under an arm goes with whoever is taken away, an open room does not', () => {
  const around = (hole: Place) => {
    const open = maskOf(hole)
    return maskOf([10, 10, 110, 190]).map((value, at) => value - open[at]!)
  }
  // The first hole has 100 pixels, below 2 percent of the 17900 around it; the second has 4800 of
  // 13200 and stays open.
  const middle = 100 * width + 60
  expect(wholly(around([55, 95, 65, 105]), width, height)[middle]).toBe(1)
  expect(wholly(around([30, 60, 90, 140]), width, height)[middle]).toBe(0)
})
