import { expect, it } from 'vitest'
import { scaledBox, snapped, twist } from '@/editing/canvas/boxes'
import type { Placement } from '@/engine/vision/visionEngine'

const box: Placement = { x: 0.3, y: 0.3, width: 0.2, height: 0.1, angle: 0 }
const landscape = 2

it.each<[string, Partial<Placement>, Partial<Placement>, string[]]>([
  ['stays where nothing is near', {}, { x: 0.3, y: 0.3 }, []],
  ['the middle', { x: 0.505, y: 0.49 }, { x: 0.5, y: 0.5 }, ['x0.5', 'y0.5']],
  ['the left edge', { x: 0.104 }, { x: 0.1 }, ['x0']],
  // The picture is half as high as it is wide: 0.1 of its width is 0.2 of its height.
  ['the lower edge', { y: 0.905 }, { y: 0.9 }, ['y1']],
  [
    'the edge, with the sides that a turned box has',
    { x: 0.055, angle: Math.PI / 2 + 0.05 },
    { x: 0.05, angle: Math.PI / 2 },
    ['x0'],
  ],
  ['no angle in between', { angle: 0.3 }, { angle: 0.3 }, []],
])('a box snaps to %s', (_, given, expected, lines) => {
  const result = snapped({ ...box, ...given }, landscape, 0.008)
  for (const [key, value] of Object.entries(expected)) expect(result.box[key as keyof Placement]).toBeCloseTo(value, 9)
  expect(result.guides.map(({ axis, at }) => `${axis}${at}`)).toEqual(lines)
})

it('holds on to a guide longer than it needs to reach it', () => {
  const away = { ...box, x: 0.512 }
  expect(snapped(away, landscape, 0.008).guides).toEqual([])
  expect(snapped(away, landscape, 0.008, [{ axis: 'x', at: 0.5 }]).box.x).toBe(0.5)
})

it('turns the short way when a finger passes behind the middle', () => {
  const middle = { x: 0, y: 0 }
  const { angle, scale } = twist([middle, { x: -10, y: 1 }], [middle, { x: -20, y: -2 }])
  expect(angle).toBeCloseTo(0.2, 2)
  expect(scale).toBeCloseTo(2, 1)
})

it('keeps its shape at the limits', () => {
  expect(scaledBox(box, 100, 0.05, 1)).toMatchObject({ width: 1, height: 0.5 })
  expect(scaledBox(box, 0.01, 0.05, 1)).toMatchObject({ width: 0.05, height: 0.025 })
})
