/*
 * Checks when one mask is split into two people and when it stays whole. The stubbed model answers
 * with the rectangle under the tap, so the outcome rests on where the taps land and how tall each
 * claim is.
 */
import { expect, test } from 'vitest'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'
import { sideBySide } from '@/engine/vision/trained/sideBySide'

const side = 256
type Shape = (x: number, y: number) => boolean
const box =
  (left: number, top: number, right: number, bottom: number): Shape =>
  (x, y) =>
    x >= left && x < right && y >= top && y < bottom

/** Each tap answers with the shape that it lies on. */
const sessionsFor =
  (shapes: readonly Shape[]): Sessions =>
  async () =>
  async (inputs: Record<string, Numbers>) => {
    const labels = Array.from(inputs.point_labels!.data)
    const places = Array.from(inputs.point_coords!.data, (value) => value / 4)
    // Label 1 marks the tap that is meant; the other person's tap is sent along too and must not
    // choose the shape.
    const own = labels.indexOf(1)
    const found = shapes.find((shape) => shape(places[own * 2]!, places[own * 2 + 1]!))
    const mask = Float32Array.from({ length: side * side }, (_, at) =>
      found?.(at % side, Math.floor(at / side)) ? 10 : -10,
    )
    return [Float32Array.from([...mask, ...mask]), Float32Array.of(1, 1)]
  }

// A claim must be taller than 0.7 of both together, here 210 rows. The two walkers have 210 and
// 200; the coat has 100 and the suitcase 140, about 0.67, so those masks stay whole.
test.each([
  ['two who walk arm in arm are two', [box(60, 20, 110, 230), box(110, 30, 160, 230)], 2],
  ['the coat and the trousers of one are one', [box(60, 20, 160, 120), box(80, 120, 140, 230)], 1],
  ['somebody with a suitcase is one', [box(60, 20, 120, 230), box(120, 90, 170, 230)], 1],
])('%s', async (_, shapes, count) => {
  const mask = Uint8ClampedArray.from({ length: side * side }, (_, at) =>
    shapes.some((shape) => shape(at % side, Math.floor(at / side))) ? 255 : 0,
  )
  const size = { width: side, height: side }
  const people = await sideBySide(mask, size, { ...size, features: new Float32Array() }, sessionsFor(shapes))
  expect(people.length).toBe(count)
  if (count === 1) return
  // Row 100 crosses both people, at column 80 the left one and at 140 the right one; the left
  // comes first.
  expect(people.map((one) => [80, 140].map((x) => one[100 * side + x]))).toEqual([
    [255, 0],
    [0, 255],
  ])
})
