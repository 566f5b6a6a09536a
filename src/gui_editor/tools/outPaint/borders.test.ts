/*
 * Checks the arithmetic of the frame around a photo: border sizes, where the photo stands by
 * default, and what a clip restricts. The last case covers the square that the variations cut out
 * of a photo. Results are shares of the photo, in the order top, right, bottom, left where they
 * are listed.
 */
import { expect, it } from 'vitest'
import {
  bordersOf,
  dragged,
  type Frame,
  freeSides,
  noBorders,
  placeIn,
  usualPlace,
} from '@/gui_editor/tools/outPaint/borders'
import { partOf, withinPhoto } from '@/gui_editor/tools/variations/square'

const frame = (change: Partial<Frame>): Frame => ({ shape: 'ratio', zoom: 0, place: 0.5, free: noBorders, ...change })

// For the square photo in 16:9, 16/9 - 1 leaves 0.778 of room across, and a place of 0.5 halves it
// to 0.389 on each side.
it.each([
  ['half as large in its own shape', frame({ zoom: 100 }), 1.5, [0.5, 0.5, 0.5, 0.5]],
  ['a square photo in 16:9', frame({ shape: 'sixteenNine' }), 1, [0, 0.389, 0, 0.389]],
  ['moved to the left of a wider frame', frame({ shape: 'oneOne', place: 0 }), 0.5, [0, 1, 0, 0]],
  ['a wide photo in an upright frame', frame({ shape: 'oneTwo' }), 1, [0.5, 0, 0.5, 0]],
  ['above and beside a photo that keeps its lower edge', frame({ zoom: 100, place: 1 }), 1.5, [1, 0.5, 0, 0.5]],
  ['a side that was dragged too far', frame({ shape: 'free', free: dragged(noBorders, 'top', 3) }), 1, [0.4, 0, 0, 0]],
])('paints around %s', (_what, given, photo, expected) => {
  const { top, right, bottom, left } = bordersOf(given, photo)
  expect([top, right, bottom, left].map((share) => Number(share.toFixed(3)))).toEqual(expected)
})

// People cut by 0.8 and 0.7 differ by less than 0.15, so neither side wins and the photo stays in
// the middle.
it.each([
  ['nobody', 'story', {}, 0.5],
  ['somebody down to the waist', 'story', { bottom: 0.7 }, 1],
  ['the same in a frame of its own shape', 'ratio', { bottom: 0.7 }, 1],
  ['the same in a wider frame', 'sixteenNine', { bottom: 0.7 }, 0.5],
  ['somebody at the left edge', 'sixteenNine', { left: 0.9, bottom: 0.6 }, 0],
  ['people from one side to the other', 'sixteenNine', { left: 0.8, right: 0.7 }, 0.5],
  ['a face without its forehead', 'story', { top: 0.3, bottom: 0.9 }, 1],
] as const)('keeps the edge that cuts people at the edge of the frame: %s', (_who, shape, cuts, place) => {
  expect(usualPlace(shape, 0.8, { ...noBorders, ...cuts })).toBe(place)
})

it('never goes on below people who move', () => {
  const cuts = { ...noBorders, bottom: 0.7 }
  // The person asks for 0.3 each time; only a clip with a known cut at the bottom overrules it.
  const moved = (isClip: boolean, known = cuts) => placeIn('story', 0.8, 0.3, isClip, known)
  expect([moved(false), moved(true), moved(true, noBorders)]).toEqual([0.3, 1, 0.3])
  expect([freeSides(false, cuts).length, freeSides(true, cuts)]).toEqual([4, ['top', 'right', 'left']])
})

it('keeps the square of the variations inside the photo', () => {
  const whole = withinPhoto({ x: 0, y: 0, width: 1, height: 1, angle: 0 }, 1000, 500)
  expect(whole).toMatchObject({ x: 0.25, y: 0.5, width: 0.5 })
  // The square is 500 pixels wide around x 0.25, so it spans the left half and the right border is
  // -0.5. `toEqual` tells -0 from 0, hence the signs.
  expect(partOf(whole, 1000, 500)).toEqual({ top: -0, right: -0.5, bottom: -0, left: -0 })
})
