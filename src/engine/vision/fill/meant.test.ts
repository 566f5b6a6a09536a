/*
 * Checks with small made-up masks how a rough mark is read: which people go or stay, and whether a
 * thing is meant. People are stretches of a single row, so shares can be counted by hand; things
 * brushed over are boxes in a square.
 */
import { expect, test } from 'vitest'
import { isBrushedOver, isEncircled, peopleMeant, whoStays, withoutOthers } from '@/engine/vision/fill/meant'

const size = { width: 100, height: 1 }
const row = (from: number, until: number) =>
  Uint8ClampedArray.from({ length: size.width }, (_, at) => (at >= from && at < until ? 255 : 0))
/** Two people. */
const [left, right] = [row(0, 30), row(35, 65)]

// In the first case the mark covers 25 of 30 places on the left and 7 of 30 on the right, less
// than three quarters of the better share, so one person goes. The margin is 2 places here, so the
// mask ends at 32; with everybody marked, place 32 itself stays free between the two margins.
test.each([
  ['most of a person is that person, with what is marked close by', row(5, 42), row(0, 32), right],
  ['a spot on a person stays a spot, and the person is not hidden from what fills it', row(10, 15), row(10, 15), right],
  [
    'something beside people leaves them all',
    row(68, 72),
    row(68, 72),
    Uint8ClampedArray.from(left, (value, at) => value || right[at]!),
  ],
  ['everybody', row(5, 60), Uint8ClampedArray.from(row(0, 32), (value, at) => value || row(33, 65)[at]!), null],
])('%s', (_name, marked, whole, staying) => {
  const { mask } = peopleMeant(marked, [left, right], size)
  expect([...mask]).toEqual([...whole])
  expect(whoStays(mask, [left, right])).toEqual(staying)
})

test('whoever was only brushed beside a marked person stays whole', () => {
  const marked = row(14, 65)
  // The left has 16 of 30 marked, over the 0.4 for a whole person but under 0.75 of the right's
  // full share.
  const { mask } = peopleMeant(marked, [left, right], size)
  const goes = withoutOthers(marked, mask, [left, right])
  expect(goes).toEqual(row(30, 65))
  expect(whoStays(goes, [left, right])).toEqual(left)
  // A spot on somebody is about them.
  expect(withoutOthers(row(10, 15), row(10, 15), [left, right])).toEqual(row(10, 15))
})

const square = { width: 40, height: 40 }
const box = (left: number, top: number, right: number, bottom: number) =>
  Uint8ClampedArray.from({ length: 1600 }, (_, at) => {
    const [x, y] = [at % 40, Math.floor(at / 40)]
    return x >= left && x < right && y >= top && y < bottom ? 255 : 0
  })
// The thing covers 400 places. The middle box covers 225, or 0.5625, just over the 0.55 needed
// when the thing reaches out on all four sides.
test.each([
  ['two thirds of a barrier, from above', box(5, 5, 35, 23), true],
  ['one half of it, aslant of its side', box(0, 5, 21, 35), true],
  ['its middle, nearly to the ends', box(13, 13, 28, 28), true],
  ['a bee that sits in the middle of a flower', box(15, 15, 25, 25), false],
  ['what only grazes it', box(0, 5, 16, 35), false],
])('a brush over %s', (_name, marked, isMeant) => {
  expect(isBrushedOver(box(10, 10, 30, 30), marked, square)).toBe(isMeant)
})

// The necklace is only its two ends, but its width of 60 counts against the mark's 70; the spot's
// 10 is under half. The full row has just 0.7 of itself inside the mark, less than 0.85.
test('a box drawn around a necklace means it, and not the spot in its middle', () => {
  const necklace = row(20, 80).map((value, at) => (at > 24 && at < 75 ? 0 : value))
  expect(isEncircled(necklace, row(15, 85), size)).toBe(true)
  expect(isEncircled(row(45, 55), row(15, 85), size)).toBe(false)
  expect(isEncircled(row(0, 100), row(15, 85), size)).toBe(false)
})
