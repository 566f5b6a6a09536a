/*
 * Draws a chair, its mirror image and a box into one picture, and expects both searches to bring
 * back the other chair alone. A made-up session plays the model: a tap on a drawn shape gets that
 * shape as its mask, so the outcome rests on how the shapes are compared.
 */
import { expect, test } from 'vitest'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'
import { twinOf, twinsOf } from '@/engine/vision/trained/twins'

const side = 256
type Shape = (x: number, y: number) => boolean
const seat = (x: number, y: number) => x >= 0 && x < 60 && y >= 130 && y < 170 && (x > 44 || y > 145)
/** The same chair from both sides, and a box between its twin and the wall. */
const [right, left, box]: Shape[] = [
  (x, y) => seat(x - 170, y),
  (x, y) => seat(89 - x, y),
  (x, y) => x >= 2 && x < 24 && y >= 120 && y < 170,
] as const
const shapes = [right!, left!, box!]
const at = (place: number) => [place % side, Math.floor(place / side)] as const

const data = new Uint8ClampedArray(side * side * 4).fill(40)
for (let place = 0; place < side * side; place++)
  if (shapes.some((shape) => shape(...at(place)))) data.set([120, 130, 140], place * 4)

const sessions: Sessions = async () => async (inputs: Record<string, Numbers>) => {
  // Points arrive at four times the picture's size: a tap at 60 comes as 240. Only the first point
  // counts.
  const [x, y] = Array.from(inputs.point_coords!.data, (value) => value / 4) as [number, number]
  const found = shapes.find((shape) => shape(x, y))
  const mask = Float32Array.from({ length: side * side }, (_, place) => (found?.(...at(place)) ? 10 : -10))
  return [Float32Array.from([...mask, ...mask]), Float32Array.of(1, found ? 1 : 0)]
}

const inside = Uint8Array.from({ length: side * side }, (_, place) => (right!(...at(place)) ? 1 : 0))
/**
 * 24 full rows of 60 and 16 rows of 15 make 1680. The box has 1100, a ratio of about 1.53 and
 * under `mostLarger`, so size alone does not rule it out.
 */
const area = inside.reduce((sum, value) => sum + value, 0)
const thing = { inside, area, worth: 1, like: 1 }
const picture = { width: side, height: side, data }
const seen = { width: side, height: side, features: new Float32Array() }

test('the other one of a pair is known by its form, seen from its other side', async () => {
  const twin = await twinOf(picture, seen, thing, 'left', sessions)
  expect([60, 10].map((x) => twin?.inside[160 * side + x])).toEqual([1, 0])
})

// Column 200 is on the thing itself, and a single row means that the chair was not listed twice.
test('all that look like one thing are found with it, each once, and nothing else', async () => {
  const twins = await twinsOf(picture, seen, [thing], sessions)
  expect(twins.map((twin) => [60, 10, 200].map((x) => twin.inside[160 * side + x]))).toEqual([[1, 0, 0]])
})
