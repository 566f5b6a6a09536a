/*
 * Checks the geometry of boxes on a picture with plain numbers, without a page. Middles are shares
 * of the picture's own width or height, while the sides of a box are shares of the picture's
 * longer side, so vertical extents count double on the wide picture used here.
 */
import { expect, it } from 'vitest'
import { isIn, scaledBox, snapped, snappedSize, twist, withinReach } from '@/editing/canvas/boxes'
import type { Placement } from '@/engine/vision/visionEngine'

/**
 * Reaches 0.1 from its middle both ways, as half its height, 0.05, is divided by 0.5; it spans 0.2
 * to 0.4 on each axis.
 */
const box: Placement = { x: 0.3, y: 0.3, width: 0.2, height: 0.1, angle: 0 }
/**
 * Its vertical lines lie at 0.75, 0.8 and 0.85, its horizontal ones at 0.56, 0.62 and 0.68. They
 * catch at half the reach.
 */
const other: Placement = { x: 0.8, y: 0.62, width: 0.1, height: 0.06, angle: 0 }
/** Half as high as it is wide: 0.1 of its width is 0.2 of its height. */
const ground = { shape: 2, reach: 0.008, others: [other] }
const named = (guides: ReturnType<typeof snapped>['guides']) => guides.map(({ axis, at }) => `${axis}${+at.toFixed(6)}`)

// Each row gives what differs from the box, what must come out, and the guides. At x 0.648 the
// right edge is at 0.748, which is 0.002 from the neighbour's 0.75 and within its reach of 0.004.
it.each<[string, Partial<Placement>, Partial<Placement>, string[]]>([
  ['stays where nothing is near', {}, { x: 0.3, y: 0.3 }, []],
  ['the middle', { x: 0.505, y: 0.49 }, { x: 0.5, y: 0.5 }, ['x0.5', 'y0.5']],
  ['the left edge', { x: 0.104 }, { x: 0.1 }, ['x0']],
  ['the lower edge', { y: 0.905 }, { y: 0.9 }, ['y1']],
  [
    'the edge, with the sides that a turned box has',
    { x: 0.055, y: 0.33, angle: Math.PI / 2 + 0.05 },
    { x: 0.05, angle: Math.PI / 2 },
    ['x0'],
  ],
  ['half a right angle', { y: 0.38, angle: 0.8 }, { angle: Math.PI / 4 }, []],
  ['no angle in between', { angle: 0.3 }, { angle: 0.3 }, []],
  ['an edge of something beside it', { x: 0.648 }, { x: 0.65 }, ['x0.75']],
  ['its middle', { y: 0.625 }, { y: 0.62 }, ['y0.62']],
])('a box snaps to %s', (_, given, expected, lines) => {
  const result = snapped({ ...box, ...given }, ground)
  for (const [key, value] of Object.entries(expected)) expect(result.box[key as keyof Placement]).toBeCloseTo(value, 9)
  expect(named(result.guides)).toEqual(lines)
})

it('holds on to a guide longer than it needs to reach it', () => {
  // The middle is 0.012 away: beyond the reach of 0.008, but within the doubled 0.016 of a held
  // guide.
  const away = { ...box, x: 0.512 }
  expect(snapped(away, ground).guides).toEqual([])
  expect(snapped(away, { ...ground, held: [{ axis: 'x', at: 0.5 }] }).box.x).toBe(0.5)
})

it('stays straight longer than it needs to become so', () => {
  // One angle below the 5 degrees that catch, one between those and the 12 that hold, and one
  // beyond both.
  const angles = [4, 8, 13].map((degrees) => (degrees * Math.PI) / 180)
  const turnedFrom = (before: number) => angles.map((angle) => snapped({ ...box, angle }, { ...ground, angle: before }))
  expect(turnedFrom(0.3).map(({ box }) => box.angle)).toEqual([0, angles[1], angles[2]])
  expect(turnedFrom(0).map(({ box }) => box.angle)).toEqual([0, 0, angles[2]])
})

it('grows to an edge without leaving its middle, and not to nothing', () => {
  // Half the width is 0.298 and the edge is 0.3 away, so the box grows by 0.3 / 0.298. The upper
  // edge is equally near, but a tie keeps the first axis.
  const grown = snappedSize({ ...box, width: 0.596, height: 0.298 }, ground)
  expect(named(grown.guides)).toEqual(['x0'])
  expect(grown.box).toMatchObject({ x: 0.3, y: 0.3 })
  expect([grown.box.width, grown.box.height].map((side) => +side.toFixed(9))).toEqual([0.6, 0.3])
  // The middle line is only 0.001 away; fitting the box to it would shrink the width to 0.002.
  expect(snappedSize({ ...box, x: 0.499, width: 0.01, height: 0.005 }, ground).box.width).toBe(0.01)
})

it('turns the short way when a finger passes behind the middle', () => {
  const middle = { x: 0, y: 0 }
  // The raw difference is about -6.08 radians, nearly a full turn; the short way is 0.2.
  const { angle, scale } = twist([middle, { x: -10, y: 1 }], [middle, { x: -20, y: -2 }])
  expect(angle).toBeCloseTo(0.2, 2)
  expect(scale).toBeCloseTo(2, 1)
})

it('keeps its shape at the limits, and a part of it on the picture', () => {
  expect(scaledBox(box, 100, 0.05, 1)).toMatchObject({ width: 1, height: 0.5 })
  expect(scaledBox(box, 0.01, 0.05, 1)).toMatchObject({ width: 0.05, height: 0.025 })
  // Half the box is 0.1 and 0.06 must stay visible, so its middle may go 0.04 past the edge.
  expect(withinReach({ ...box, x: 3, y: 0.5 }, 2)).toMatchObject({ x: 1.04, y: 0.5 })
})

it('is met where it lies, also turned', () => {
  const turned = { ...box, angle: Math.PI / 2 }
  // 0.07 beside the middle is within half the width, 0.1, but outside half the height, 0.05, which
  // counts once the box is turned.
  const at = { x: 0.37, y: 0.3 }
  expect([isIn(box, at, 2), isIn(turned, at, 2), isIn(turned, { x: 0.3, y: 0.45 }, 2)]).toEqual([true, false, true])
})
