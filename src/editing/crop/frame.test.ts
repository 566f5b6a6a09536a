/*
 * Checks the crop arithmetic on a picture of 4 to 3. A cut goes through the frame functions, and
 * where pixels matter, `cropOf` fits it and `partOf` turns it into a start corner and two
 * directions. Some tests then measure where the corners land in a picture of 4000 × 3000, others
 * compare the frame's numbers directly.
 */
import { expect, it, test } from 'vitest'
import {
  angleOf,
  type Cut,
  changesNothing,
  cropOf,
  dragged,
  type Frame,
  fitted,
  mirroredCut,
  moved,
  scaled,
  shaped,
  turnedRight,
  wholePicture,
} from '@/editing/crop/frame'
import { type Crop, partOf } from '@/engine/vision/crop'

const sides = { width: 1, height: 0.75 }
const whole = wholePicture(sides)
const least = 0.1

/** How far the farthest corner of a part reaches out of a picture of 4000 × 3000, in pixels. */
function outside(crop: Crop): number {
  // Each corner is tested against both edges on both axes. A point at x = 4010 gives -4010 and 10,
  // so a positive result is the overshoot and zero or less means that all corners are inside.
  const { start, across, down, width, height } = partOf({ width: 4000, height: 3000 }, crop)
  return Math.max(
    ...[0, width].flatMap((x) =>
      [0, height].flatMap((y) =>
        ([0, 1] as const).flatMap((axis) => {
          const at = start[axis] + x * across[axis] + y * down[axis]
          return [-at, at - (axis ? 3000 : 4000)]
        }),
      ),
    ),
  )
}

test.each([-45, -12.5, 0, 3, 30, 45])(
  'a picture turned by %d degrees fills its frame, wherever that is dragged',
  (tilt) => {
    for (const turns of [0, 1, 2, 3]) {
      const cut: Cut = { ...whole, tilt, turns }
      // Odd quarter turns swap the picture's sides, so the same frame has different room.
      const angle = angleOf(cut)
      const options = { angle, ratio: null, least }
      const first = fitted(sides, cut.frame, angle)
      const small = scaled(sides, first, 0.6, angle, least)
      // The moves and drags aim far past the picture, so that `reached` has to stop them at its
      // edge.
      const frames: Frame[] = [
        first,
        small,
        moved(sides, small, 5, 5, angle),
        dragged(sides, small, { x: 1, y: 1 }, { x: 3, y: 3 }, options),
        dragged(sides, small, { x: -1, y: 0 }, { x: -3, y: 0 }, options),
        dragged(sides, small, { x: 1, y: -1 }, { x: 3, y: -3 }, { ...options, ratio: 16 / 9 }),
        shaped(sides, cut, 9 / 20).frame,
      ]
      for (const frame of frames) expect(outside(cropOf(sides, { ...cut, frame }))).toBeLessThan(1)
    }
  },
)

it('gives back what a free turn took, once the turn is taken back', () => {
  const tilted = { ...whole, tilt: 20 }
  // At 20 degrees the height is the tighter limit: 0.75 / 1.047 scales the frame to about 0.72.
  // `fitted` returns a new frame and leaves the wanted one whole, which is why tilt 0 restores it.
  expect(cropOf(sides, tilted).width).toBeLessThan(0.8)
  expect(cropOf(sides, { ...tilted, tilt: 0 })).toMatchObject({ x: 0, y: 0, ...sides })
})

it('keeps a chosen shape and the shortest side while a corner is dragged', () => {
  // The shape 2 starts as 1 × 0.5. Dragging the left corner inwards by 0.3 leaves 0.7 × 0.35.
  const wide = dragged(
    sides,
    shaped(sides, whole, 2).frame,
    { x: -1, y: -1 },
    { x: 0.3, y: 0 },
    { angle: 0, ratio: 2, least },
  )
  expect(wide.width / wide.height).toBeCloseTo(2)
  // The opposite corner stays.
  expect([wide.width, wide.x + wide.width / 2, wide.y + wide.height / 2]).toEqual([0.7, 0.5, 0.25])
  // The drag asks for a width of 1 - 5 = -4, which `least` raises to 0.1.
  const tiny = dragged(sides, whole.frame, { x: 1, y: 1 }, { x: -5, y: -5 }, { angle: 0, ratio: null, least })
  expect([tiny.width, tiny.height]).toEqual([least, least])
})

it('comes back to the whole picture after four turns or two mirrorings', () => {
  const part: Cut = { ...whole, tilt: 5, turns: 1, frame: { x: 0.1, y: 0.05, width: 0.3, height: 0.4 } }
  // The numbers only count the calls; `turnedRight` reads nothing but the cut.
  const four = [1, 2, 3, 4].reduce(turnedRight, part)
  const twice = mirroredCut(mirroredCut(part))
  for (const same of [four, twice]) {
    expect(same).toMatchObject({ turns: 1, tilt: 5, mirrored: false })
    expect(same.frame.x).toBeCloseTo(0.1)
    expect(same.frame.y).toBeCloseTo(0.05)
  }
  expect([changesNothing(sides, whole), changesNothing(sides, mirroredCut(whole))]).toEqual([true, false])
})

it('keeps the same part of the picture when it is turned or mirrored', () => {
  const part: Cut = { ...whole, frame: { x: 0.2, y: -0.1, width: 0.3, height: 0.2 } }
  const picture = { width: 4000, height: 3000 }
  const corners = (cut: Cut) => {
    const { start, across, down, width, height } = partOf(picture, cropOf(sides, cut))
    const ends = ([0, 1] as const).map((axis) => [
      start[axis],
      start[axis] + width * across[axis] + height * down[axis],
    ])
    // Turning or mirroring can change which corner comes first, so each axis is sorted before
    // comparing.
    return ends.map((pair) => pair.sort((one, other) => one! - other!))
  }
  expect(corners(turnedRight(part))).toEqual(corners(part))
  expect(corners(mirroredCut(part))).toEqual(corners(part))
})
