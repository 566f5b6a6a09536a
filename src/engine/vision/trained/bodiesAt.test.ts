/*
 * Runs bodiesAt and bodiesWithoutFaces on a scene of rectangles, with both models replaced by
 * functions that answer from lists of places. Each test lets the two models agree or disagree
 * about a place, then reads the resulting masks at the middle of the places in question.
 */
import { expect, test } from 'vitest'
import type { Box } from '@/engine/vision/seen'
import { bodiesAt, bodiesWithoutFaces } from '@/engine/vision/trained/bodiesAt'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'

/**
 * Less than the 640 at which bodies are put together, so the scale is 1 and places keep their
 * coordinates.
 */
const side = 256
type Place = readonly [left: number, top: number, right: number, bottom: number]
const isIn = ([left, top, right, bottom]: Place, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom
const coat: Place = [60, 60, 100, 160]
const shoes: Place = [60, 160, 100, 172]
const neighbour: Place = [101, 40, 150, 200]
const maskOf = (...places: Place[]) =>
  Uint8ClampedArray.from({ length: side * side }, (_, at) =>
    places.some((place) => isIn(place, at % side, Math.floor(at / side))) ? 255 : 0,
  )

/** `bodies` is what the body model sees, `together` what the tap model takes for one thing; the rest it denies. */
function scene(bodies: Place[], together: Place[], denied = -4): [Studied, Sessions] {
  const data = new Uint8ClampedArray(side * side * 4).fill(255)
  const shown = maskOf(coat, shoes, neighbour)
  for (let at = 0; at < shown.length; at++) data.fill(shown[at] ? 40 : 200, at * 4, at * 4 + 3)
  const picture = { width: side, height: side, data }
  const findBodies = async (_: unknown, box: Box) => ({
    width: side,
    height: side,
    data: Float32Array.from({ length: side * side }, (_, at) => {
      // Leads each place of the answer back from the box to the picture, so that a narrower look
      // sees the same bodies.
      const [x, y] = [box.x + ((at % side) * box.width) / side, box.y + (Math.floor(at / side) * box.height) / side]
      return bodies.some((place) => isIn(place, x, y)) ? 1 : 0
    }),
  })
  // 10 is above the 3 from which the tap model may add something. Where it denies with -4, that is
  // still above the -5 of a neighbour, so shoes that the body model saw are kept; with -10 they
  // are dropped.
  const answer = Float32Array.from(maskOf(...together), (value) => (value ? 10 : denied))
  const decoder = async (_: Record<string, Numbers>) => [answer, Float32Array.of(1)]
  const seenPicture = { width: side, height: side, features: new Float32Array() }
  return [{ picture, seenPicture, models: { findBodies } } as unknown as Studied, async () => decoder]
}

const covers = (mask: Uint8ClampedArray | undefined, [left, top, right, bottom]: Place) =>
  mask ? mask[Math.floor((top + bottom) / 2) * side + Math.floor((left + right) / 2)]! > 127 : null

test.each([
  ['shoes that only the tap model sees', [coat], [coat, shoes], -4, true],
  ['shoes that only the body model sees', [coat, shoes], [coat], -4, true],
  ['no shoes where neither sees any', [coat], [coat], -4, false],
  ['no shoes of somebody behind', [coat, shoes], [coat], -10, false],
])('somebody with a face gets %s, and nothing of a neighbour', async (_name, bodies, together, denied, expected) => {
  const [all, sessions] = scene([...bodies, neighbour], [...together, neighbour], denied)
  const people = await bodiesAt(maskOf(coat), [maskOf(coat), maskOf(neighbour)], all, sessions)
  expect(people.map((mask) => [covers(mask, coat), covers(mask, shoes), covers(mask, neighbour)])).toEqual([
    [true, expected, false],
    [false, false, true],
  ])
})

test('somebody seen from behind is found whole, and a thing is nobody', async () => {
  const [all, sessions] = scene([coat, shoes], [coat, shoes])
  const [found, ...others] = await bodiesAt(maskOf(coat), [], all, sessions)
  expect([covers(found, coat), covers(found, shoes), others.length]).toEqual([true, true, 0])
  // Without a body seen by the body model, what the tap model holds together is not enough for a
  // mask.
  expect(await bodiesAt(maskOf(coat), [], ...scene([], [coat]))).toEqual([])
})

test('a gap between two people is nobody', async () => {
  const gap: Place = [100, 60, 103, 160]
  const [left, right] = [maskOf(coat), maskOf([103, 40, 150, 200])]
  const [all, sessions] = scene([coat, gap, [103, 40, 150, 200]], [gap])
  // The mark covers 1500 of 4000 places on the left and 1700 of 7520 on the right, both above the
  // share of 0.2 that counts as meant. The gap has about 300 places, less than 0.15 of the 3500
  // marked, so it can't become a third body.
  expect(await bodiesAt(maskOf([85, 60, 120, 160]), [left, right], all, sessions)).toHaveLength(2)
})

test('who shows no face is found without a mark, from left to right', async () => {
  // The right body is larger (4800 places against 4000) and is handled first, so the order comes
  // from the final sort. The tap model denies everything here; as that would leave less than half
  // of a body, the body model's shape stays.
  const found = await bodiesWithoutFaces(...scene([coat, [130, 40, 160, 200]], []))
  expect(found.map((mask) => [covers(mask, coat), covers(mask, [130, 40, 160, 200])])).toEqual([
    [true, false],
    [false, true],
  ])
  expect(await bodiesWithoutFaces(...scene([], [coat]))).toEqual([])
})
