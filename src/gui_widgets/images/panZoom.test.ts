/*
 * Checks the zoom arithmetic without a page: the round of double taps, the scale bounds and the
 * clamping of positions, all against one upright view.
 */
import { expect, it } from 'vitest'
import {
  clampPosition,
  scaleBounds,
  scaleOfState,
  stateAfterDoubleTap,
  type ZoomScaleState,
} from '@/gui_widgets/images/panZoom'

const view = { width: 400, height: 800 }

it('takes a landscape photo through its three sizes with double taps', () => {
  // The width fits at 400 / 4000 = 0.1 and the height at 800 / 2000 = 0.4, so contained is 0.1 and
  // covered 0.4.
  const bounds = scaleBounds({ width: 4000, height: 2000 }, view, 'contained', Number.POSITIVE_INFINITY)
  const visited: [ZoomScaleState, number][] = []
  let state: ZoomScaleState = 'initial'
  for (let tap = 0; tap < 3; tap++) {
    state = stateAfterDoubleTap(state, scaleOfState(state, bounds), bounds)
    visited.push([state, scaleOfState(state, bounds)])
  }
  expect(visited).toEqual([
    ['covering', 0.4],
    ['originalSize', 1],
    ['initial', 0.1],
  ])
})

it('has nowhere to go when every size is the same, and leads zoomed pictures back', () => {
  const canvas = scaleBounds(view, view, 1, 4)
  // Contained, covered and original size are all 1 here, so no step changes the scale.
  expect(stateAfterDoubleTap('initial', 1, canvas)).toBe('initial')
  expect(stateAfterDoubleTap('zoomedIn', 2.5, canvas)).toBe('initial')
})

it('never lets the most be less than the least', () => {
  expect(scaleBounds(view, view, 2, 1)).toMatchObject({ min: 2, max: 2 })
})

it('keeps the edges of a large picture out of the view and a small one in the middle', () => {
  const child = { width: 1000, height: 500 }
  // The reach across is (1000 - 400) / 2 = 300; the height of 500 fits into 800, so y goes to 0.
  expect(clampPosition({ x: 900, y: 90 }, 1, child, view)).toEqual({ x: 300, y: 0 })
  expect(clampPosition({ x: -900, y: -900 }, 2, child, view)).toEqual({ x: -800, y: -100 })
})
