import { expect, test } from 'vitest'
import { isEncircled, peopleMeant, thingMeant, whoStays, withoutOthers } from '@/engine/vision/fill/meant'

const size = { width: 100, height: 1 }
const row = (from: number, until: number) =>
  Uint8ClampedArray.from({ length: size.width }, (_, at) => (at >= from && at < until ? 255 : 0))
/** Two people, and a cup beside them. */
const [left, right, cup] = [row(0, 30), row(35, 65), row(75, 95)]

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
  const { mask } = peopleMeant(marked, [left, right], size)
  const goes = withoutOthers(marked, mask, [left, right])
  expect(goes).toEqual(row(30, 65))
  expect(whoStays(goes, [left, right])).toEqual(left)
  // A spot on somebody is about them.
  expect(withoutOthers(row(10, 15), row(10, 15), [left, right])).toEqual(row(10, 15))
})

test('a cup goes with its handle and without the table that was painted over, but not for a spot on it', () => {
  expect(thingMeant(row(72, 92), cup, size)).toEqual(row(73, 95))
  expect(thingMeant(row(80, 84), cup, size)).toEqual(row(80, 84))
  // Its ends were not worth the trouble.
  expect(thingMeant(row(78, 93), cup, size)).toEqual(cup)
  // Of a flower with a bee on it the rest stays.
  expect(thingMeant(row(80, 90), cup, size)).toEqual(row(80, 90))
  const part = row(78, 84)
  expect(thingMeant(row(72, 92), part, size)).toEqual(row(72, 92))
})

test('a box drawn around a necklace means it, and not the spot in its middle', () => {
  const necklace = row(20, 80).map((value, at) => (at > 24 && at < 75 ? 0 : value))
  expect(isEncircled(necklace, row(15, 85), size)).toBe(true)
  expect(isEncircled(row(45, 55), row(15, 85), size)).toBe(false)
  expect(isEncircled(row(0, 100), row(15, 85), size)).toBe(false)
})
